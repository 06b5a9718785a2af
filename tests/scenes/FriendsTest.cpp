#include <fmt/format.h>

#include "gameplay/assets/VornSpriteMapper.h"
#include "model/Storage.h"
#include "network/Screens.h"
#include "network/SocialServer.h"
#include "network/VexRequestMaps.h"
#include "platform/input/Input.h"
#include "platform/loading/SceneFiles.h"
#include "platform/loading/Scenes.h"
#include "records/servers/FriendMessages.h"
#include "scenes/Components.h"
#include "scenes/menu/MainMenuPlayerSlot.h"
#include "scenes/menu/PartyPopups.h"
#include "scenes/social/ChatPage.h"
#include "scenes/social/FriendActions.h"
#include "scenes/social/Friends.h"
#include "scenes/social/PlayerSearch.h"
#include "support/Buttons.h"
#include "support/ModelTest.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::vexmoor::scenes;
using network::SocialServer;
using nimbrel::tests::ObjectOf;
using records::Friend;
using testing::ElementsAre;
using testing::IsEmpty;
using Code = records::SocialServerErrorCodes;
using Normal = records::VexRequestTypes::Normal;

class FriendsTest : public nimbrel::tests::ModelTest {
 protected:
  FriendsTest() {
    RegisterClient();
    SocialServer::Instance().SetAuthenticated();
    network::Screens::ShowFloatingText = [this](const std::string& term, float) { Said.push_back(term); };
    // What it counts with is the account's.
    Friends().SetFriends({Make("ann"), Make("bob")}, {Make("cleo"), Make("dan")});
  }
  ~FriendsTest() override {
    SignInAnew();
    SocialServer::Instance().Reset();
    // There is no server that could hear the requests.
    std::erase_if(Errors, [](const std::string& line) { return line.starts_with("NetworkSocial:"); });
  }
  static Friend Make(const std::string& name) {
    Friend one;
    one.PlayerId = one.Username = name;
    return one;
  }
  static model::FriendsState& Friends() { return *Data().FriendsState; }
  static std::vector<std::string> Names(const model::FriendList& list) {
    std::vector<std::string> names;
    for (const auto& one : list) names.push_back(one->Username);
    return names;
  }
  static void SignInAnew() {
    SocialServer::Instance().Reset();
    SocialServer::Instance().SetAuthenticated();
  }
  static void Answer(Normal request, int error = 0) {
    nimbrel::core::Response reply;
    reply.RequestType = static_cast<int>(request);
    reply.ErrorCode = error;
    SocialServer::Instance().OnReply(reply);
  }
};

TEST_F(FriendsTest, ASearchReadsNamesWithCodesHoweverTheyAreTyped) {
  const struct {
    std::string Typed, Name;
    int Code;
    std::string Shown;
    bool IsValid = true;
  } cases[] = {{" B ob # 4 2", "Bob", 42, "Bob#42"}, {"Bo#x", "Bo", 0, "Bo"},
               {"Bob#12#99", "Bob", 12, "Bob#12"},   {"Bob#99999999999", "Bob", 0, "Bob"},
               {"B\u00f6<b>b", "Bbb", 0, "Bbb"},     {"a#12", "a", 12, "a#12", false},
               {"#12", "", 12, "#12", false},        {"", "", 0, "", false}};
  for (const auto& [typed, name, code, shown, isValid] : cases) {
    SCOPED_TRACE(typed);
    const PlayerSearch search = PlayerSearch::Parse(typed);
    EXPECT_EQ(search.Name, name);
    EXPECT_EQ(search.Code, code);
    EXPECT_EQ(search.Text(), shown);
    EXPECT_EQ(search.IsValid(), isValid);
    EXPECT_EQ(search.Request().UsernameCode, code > 0 ? std::optional(code) : std::nullopt);
  }
}

TEST_F(FriendsTest, WhatTheServerRefusesIsAsBefore) {
  FriendActions::AcceptRequest("cleo");
  FriendActions::DeclineRequest("dan");
  FriendActions::Delete("ann");
  EXPECT_THAT(Names(Friends().FriendsFromAuthentication), ElementsAre("bob", "cleo"));
  EXPECT_THAT(Names(Friends().FriendRequestsFromAuthentication), IsEmpty());
  EXPECT_THAT(Names(Friends().AllFriends), ElementsAre("bob", "cleo"));

  Answer(Normal::RemoveFriendRequest);
  Answer(Normal::AcceptFriendRequest, Code::InvalidMessage);
  Answer(Normal::RemoveFriend, Code::InvalidMessage);
  EXPECT_THAT(Names(Friends().FriendsFromAuthentication), ElementsAre("bob", "ann"));
  EXPECT_THAT(Names(Friends().FriendRequestsFromAuthentication), ElementsAre("cleo"));
  EXPECT_THAT(Names(Friends().AllFriends), ElementsAre("bob", "cleo", "ann"));

  Friends().AllFriends[0]->State = records::PlayerState::Online;
  FriendActions::Invite("bob");
  EXPECT_TRUE(FriendActions::IsInvited("bob"));
  Answer(Normal::RequestPartyServer, Code::InvalidMessage);
  EXPECT_TRUE(FriendActions::CanInvite("bob"));

  FriendActions::DeclineAllRequests();
  EXPECT_THAT(Names(Friends().FriendRequestsFromAuthentication), IsEmpty());
  Answer(Normal::RemoveAllFriendRequests, Code::InvalidMessage);
  EXPECT_THAT(Names(Friends().FriendRequestsFromAuthentication), ElementsAre("cleo"));
  EXPECT_THAT(TakeSaid(), testing::Contains("MISC/TRY_AGAIN_LATER_BODY").Times(3));
}

TEST_F(FriendsTest, WhoeverAsksTheAskerHasAFriendWithOneState) {
  const auto hear = [](const std::string& text) { network::VexRequestMaps::Normal().Parse(text)->Execute(); };
  Clock.Advance(std::chrono::hours(1));
  hear(R"({"m":33,"r":0,"f":{"p":"cleo","n":"cleo"}})");
  hear(R"({"m":33,"r":0,"f":{"p":"dan","n":"dan","l":90}})");
  const auto& friends = Friends().FriendsFromAuthentication;
  ASSERT_THAT(Names(friends), ElementsAre("ann", "bob", "cleo", "dan"));
  EXPECT_EQ(friends[2]->State, records::PlayerState::Online);
  EXPECT_EQ(friends[3]->State, records::PlayerState::Offline);
  EXPECT_EQ(Presence::Of(*friends[3], false, false).Text, "Offline for 90 minutes");
  hear(R"({"m":32,"r":0,"f":{"p":"eve","n":"eve","l":90}})");
  EXPECT_EQ(Presence::Of(*Friends().GetFriendForId("eve"), false, false).Text, "Offline for 90 minutes");
  Friends().FriendStateChanges.push_back({"cleo", records::PlayerState::Playing, {}, {}});
  Friends().ApplyFriendStateChanges();
  EXPECT_EQ(friends[2]->State, records::PlayerState::Playing);
  Clock.Advance(std::chrono::hours(1));
  Friends().FriendStateChanges.push_back({"cleo", records::PlayerState::Offline, {}, {}});
  Friends().ApplyFriendStateChanges();
  EXPECT_EQ(Presence::Of(*friends[2], false, false).Text, "Offline for 1 minute");
}

// The server repeats an invitation before it shows the account.
TEST_F(FriendsTest, WhatWasDeclinedDoesNotComeBack) {
  const auto hear = [](const char* party) {
    network::VexRequestMaps::Normal()
        .Parse(fmt::format(R"({{"m":140,"r":0,"p":"ann","n":"ann","a":"server","i":"{}"}})", party))
        ->Execute();
    return Friends().GetPartyInvites().size();
  };
  ASSERT_EQ(hear("first"), 1u);
  FriendActions::DeclineInvite(Friends().GetPartyInvites()[0]);
  SocialServer::Instance().Reset();
  EXPECT_EQ(hear("first"), 0u);
  EXPECT_EQ(hear("second"), 1u);
  FriendActions::DeclineAllInvites();
  EXPECT_EQ(hear("second"), 0u);
  SocialServer::Instance().SetAuthenticated();
  EXPECT_EQ(hear("second"), 1u) << "she means it anew";
}

TEST_F(FriendsTest, APlayerIsAskedOnceUntilTheServerRefusesOrTheConnectionBreaks) {
  EXPECT_TRUE(FriendActions::SendRequest("eve", "socialSearch"));
  EXPECT_TRUE(FriendActions::SendRequest("fay", "party"));
  EXPECT_FALSE(FriendActions::SendRequest("eve", "party"));
  EXPECT_THAT(TakeSaid(),
              ElementsAre("friend_request_sent source=socialSearch", "friend_request_sent source=party"));
  Answer(Normal::FriendRequest);
  Answer(Normal::FriendRequest, Code::FriendRequestTooManyRequests);
  EXPECT_TRUE(FriendActions::HasSentRequest("eve"));
  EXPECT_FALSE(FriendActions::HasSentRequest("fay"));

  FriendActions::SendRequest("gil", "party");
  // Another device has changed the account.
  SocialServer::Instance().SetAuthenticated();
  Answer(Normal::Autentication);
  EXPECT_TRUE(FriendActions::HasSentRequest("gil"));
  SignInAnew();
  EXPECT_TRUE(FriendActions::HasSentRequest("eve"));
  EXPECT_FALSE(FriendActions::HasSentRequest("gil"));

  // Without a connection nothing is lost.
  SocialServer::Instance().Reset();
  TakeSaid();
  EXPECT_FALSE(FriendActions::SendRequest("gil", "party"));
  FriendActions::Delete("ann");
  EXPECT_THAT(TakeSaid(), ElementsAre("MISC/DISCONNECTED_LABEL", "MISC/DISCONNECTED_LABEL"));
  EXPECT_FALSE(FriendActions::HasSentRequest("gil"));
  EXPECT_THAT(Names(Friends().FriendsFromAuthentication), ElementsAre("ann", "bob"));
}

// The kinds of all lines in a word: Header, Person, Add friends, Clear all, End.
std::string KindsOf(const FriendList& list) {
  std::string kinds;
  for (const FriendListRow& row : list.Rows()) kinds += "HPACSE"[static_cast<int>(row.Is)];
  return kinds;
}

TEST_F(FriendsTest, TheListShowsWhatThereIsAndOpensWhatIsNew) {
  Friends().SetFriends({}, {Make("cleo"), Make("dan"), Make("eve")});
  records::GiftModel gift;
  gift.FriendUsername = "Vexmoor";
  Account().SetGifts(std::vector{gift, gift});
  FriendList list;
  list.OpenNews();
  list.Build();
  EXPECT_EQ(KindsOf(list),
            "HPPE"
            "HPPPE"
            "HAE");
  EXPECT_EQ(list.Rows()[0].Name, "Gifts  (2)");
  EXPECT_EQ(list.Rows()[1].Name, "Vexmoor");
  EXPECT_EQ(list.Rows()[1].Icon, 20);

  // The next time only what has grown.
  Friends().SetFriends({}, {Make("cleo"), Make("dan"), Make("eve"), Make("fay")});
  FriendList next;
  next.OpenNews();
  next.Build();
  EXPECT_EQ(KindsOf(next),
            "HE"
            "HPPPPCE"
            "HAE");
  next.Toggle(FriendListCategory::FriendRequests);
  next.Toggle(FriendListCategory::Friends);
  next.Build();
  EXPECT_EQ(KindsOf(next),
            "HE"
            "HE"
            "HE");

  // Invites last a minute, and come from whomever.
  records::PartyInvite invite;
  invite.playerId = "nobody";
  Friends().AddPartyInvite(invite);
  next.Open(FriendListCategory::GameInvites);
  next.Build();
  EXPECT_EQ(KindsOf(next),
            "HE"
            "HPE"
            "HE"
            "HE");
  EXPECT_EQ(next.Rows()[3].Name, "Somebody");
  Clock.Advance(std::chrono::minutes(1));
  next.Build();
  EXPECT_EQ(KindsOf(next),
            "HE"
            "HE"
            "HE");
}

TEST_F(FriendsTest, ARowKeepsNothingOfThePlayerBefore) {
  Node& canvas = MakeCanvas();
  PersonRow& row = *SceneFiles::Template("Social/PersonRow")->Copy(&canvas).Get<PersonRow>();
  Friend ann = Make("ann");
  ann.ProgressionRating = 100'000;
  row.Show(ann);
  EXPECT_EQ(row.League->Owner().Get<Image>()->Sprite,
            row.League->spriteMapper->ProgressionPathMapper.back().Ring);
  auto& said = *SceneFiles::Template("Social/ChatOther")->Copy(&canvas).Get<ChatCellContainer>();
  said.Set({.Username = "ann", .Text = "Hi", .Crowns = ann.ProgressionRating}, *row.League->spriteMapper);
  EXPECT_EQ(said.League->Owner().Get<Image>()->Sprite, row.League->Owner().Get<Image>()->Sprite)
      << "another league in the chat";
  said.Owner().Destroy();
  row.SetYes(row.Invite, Say("invite ann"));
  row.SetNo(row.Decline);
  Engine::Tick(0.01);
  Tap(ObjectOf(*row.Yes));
  EXPECT_THAT(TakeSaid(), ElementsAre("invite ann"));

  // The list changes under the finger.
  const Vector2 yes = MiddleOf(ObjectOf(*row.Yes));
  Input::Down(yes);
  Engine::Tick(0.01);
  row.Show("bob", "bob", 3, -1);
  EXPECT_FALSE(ObjectOf(*row.Yes).IsActive());
  EXPECT_FALSE(ObjectOf(*row.No).IsActive());
  EXPECT_EQ(row.Line->Text, "");
  EXPECT_FALSE(row.League->Owner().Get<Image>()->IsEnabled()) << "nobody knows it";
  row.SetYes(row.Remove, Say("remove bob"));
  Input::Up(yes);
  Engine::Tick(0.01);
  EXPECT_THAT(TakeSaid(), IsEmpty());
  Tap(ObjectOf(*row.Yes));
  EXPECT_THAT(TakeSaid(), ElementsAre("remove bob"));
}

TEST_F(FriendsTest, ASearchThatFailsCanBeTriedAgain) {
  Scenes::Load("friends", LoadMode::Single);
  TickFor(1);
  scenes::Friends& screen = *Node::FindComponent<scenes::Friends>();
  const auto search = [&](const std::string& name) {
    screen.SearchField->SetText(name);
    Tap(*Node::FindByName("Go"));
  };
  // What the screen says, and how many lines of players and buttons it shows.
  const auto shown = [&] {
    const std::string feedback = screen.Feedback->Owner().IsActive() ? screen.Feedback->Term() : "";
    return fmt::format("{0}{1} {2}", screen.Loading->IsActive() ? "..." : "", feedback,
                       screen.Results->Count());
  };
  const auto answer = [&](int error, std::vector<Friend> matches) {
    records::PlayerSearchResponse reply;
    reply.RequestType = static_cast<int>(Normal::PlayerSearch);
    reply.ErrorCode = error;
    reply.Matches = std::move(matches);
    navigation::BaseScene::Tell(reply);
  };
  screen.ToggleFriendView();
  Engine::Tick(0.01);
  EXPECT_EQ(shown(), "FRIENDS/SEARCH_HINT 1");
  search("g");
  EXPECT_EQ(shown(), "FRIENDS/NO_PLAYER_FOUND_WARNING_LABEL 1");
  screen.SearchField->SetText("gi");
  EXPECT_EQ(shown(), "FRIENDS/SEARCH_HINT 1") << "that name is another one";
  search("gil");
  EXPECT_EQ(shown(), "... 1");
  answer(Code::InvalidMessage, {});
  EXPECT_EQ(shown(), "MISC/TRY_AGAIN_LATER_BODY 1");
  search("gil");
  TickFor(10);
  EXPECT_EQ(shown(), "MISC/TRY_AGAIN_LATER_BODY 1");
  search("gil");
  answer(0, {Make("gil"), Make("gil")});
  EXPECT_EQ(shown(), " 3");
}

TEST_F(FriendsTest, RowsSayWhatFriendsDo) {
  using State = records::PlayerState;
  const struct {
    State Is;
    bool AmInAParty, IsInMine;
    std::string Text;
  } cases[] = {{State::Online, true, true, "Online"},
               {State::Playing, true, false, "In a match"},
               {State::Playing, true, true, "In your party, in a match"},
               {State::InFriendParty, false, false, "In a party"},
               {State::InFriendParty, true, false, "In another party"},
               {State::InFriendParty, true, true, "In your party"},
               {State::Offline, false, false, "Offline for 25 hours"}};
  for (const auto& [is, amInAParty, isInMine, text] : cases) {
    Friend one = Make("ann");
    one.State = is;
    one.LastOnline = 1440;
    one.ReceivedAtTimestamp = services::Clock::Steady().Now() - std::chrono::hours(1);
    EXPECT_EQ(Presence::Of(one, amInAParty, isInMine).Text, text);
  }
  const std::pair<std::int64_t, std::string> times[] = {
      {-5, "1 minute"}, {2, "2 minutes"},   {119, "119 minutes"},  {120, "2 hours"},      {2879, "47 hours"},
      {2880, "2 days"}, {87839, "60 days"}, {87840, "> 2 months"}, {131040, "> 3 months"}};
  for (const auto& [minutes, text] : times) EXPECT_EQ(Presence::LastOnline(minutes), "Offline for " + text);
}

TEST_F(FriendsTest, WhatComesWhereNoNoticeStandsIsAnnouncedByTheNextScreen) {
  const auto notice = [] {
    const Node* const text = Node::FindByName("Notice/Text");
    return text && text->IsActive() ? text->Get<RichLabel>()->Text : "";
  };
  const auto open = [](const char* scene) {
    Scenes::Load(scene, LoadMode::Single);
    TickFor(0.1);
  };
  open("playerprofile");
  for (const std::string name : {"eve", "fay"}) {
    const auto push = network::VexRequestMaps::Normal().Parse(
        fmt::format(R"({{"m":32,"r":0,"f":{{"p":"{0}","n":"{0}"}}}})", name));
    push->Execute();
  }
  open("progression");
  EXPECT_THAT(notice(), testing::HasSubstr("fay"));
  open("shop");
  EXPECT_EQ(notice(), "") << "once is enough";
}

TEST_F(FriendsTest, TheMenuSaysWhatAFriendIsDoing) {
  Account().GamesPlayed.Set(model::OnboardingState::GamesOfOnboarding);
  Scenes::Load("mainmenu", LoadMode::Single);
  TickFor(0.1);
  const auto tell = [](records::PlayerState state) {
    Friends().FriendStateChanges.push_back({"bob", state, {}, {}});
    Friends().ApplyFriendStateChanges();
    return Node::FindByName("Online/Text")->Get<RichLabel>()->Text;
  };
  const std::string playing = tell(records::PlayerState::Playing);
  EXPECT_NE(playing, tell(records::PlayerState::Online));

  // A mate stands there, and says what keeps them from playing.
  using State = nimbrel::netplay::partyserver::PlayerState;
  for (const auto& [state, says] :
       {std::pair(State::IN_STORE, "FRIENDS/FRIEND_IN_SHOP_LABEL"),
        std::pair(State::IN_GAME, "FRIENDS/FRIEND_IN_RACE_LABEL"), std::pair(State::ONLINE, "")}) {
    const network::PartyModule::Party party(
        "", "party", {{.playerId = "me"}, {.playerId = "bob", .outfit = {1000}, .state = state}});
    MainMenuPlayerSlot& place = *Node::FindByName("Safe/Right")->Get<MainMenuPlayerSlot>();
    place.SetFilled(*PartyStage::Of(&party, nullptr, "me", 0).Right, Color(1));
    EXPECT_EQ(place.Doing->Owner().IsActive() ? place.Doing->Term() : "", says);
  }
}

TEST_F(FriendsTest, EachMateStaysOnTheirSideFromTheMenuToTheResult) {
  const auto getX = [](const char* name) { return Node::FindByName(name)->Position().x; };
  const std::tuple<const char*, const char*, const char*> screens[] = {
      {"mainmenu", "Safe/Right", "Safe/Left"},
      {"maptips", "Second", "Third"},
      {"postgame", "Second", "Third"}};
  for (const auto& [scene, first, second] : screens) {
    Scenes::Load(scene, LoadMode::Single);
    Engine::Tick(0.01);
    EXPECT_GT(getX(first), getX(second)) << scene;
  }
  Errors.clear();  // there is no vote
}

TEST_F(FriendsTest, WhoComesWhileTheMenuAsksWhomToInviteCanBeInvited) {
  Account().GamesPlayed.Set(model::OnboardingState::GamesOfOnboarding);
  Scenes::Load("mainmenu", LoadMode::Single);
  TickFor(0.1);
  Tap(*Node::FindByName("Right/Open/Add"));
  TickFor(0.1);
  const auto firstRow = [] { return Node::FindComponent<InvitePopup>()->List->RowAt(0)->Get<PersonRow>(); };
  EXPECT_FALSE(ObjectOf(*firstRow()->Yes).IsActive());
  Friends().FriendStateChanges.push_back({"bob", records::PlayerState::Online, {}, {}});
  Friends().ApplyFriendStateChanges();
  Answer(Normal::SetPlayerState);
  TickFor(0.1);
  EXPECT_EQ(firstRow()->GetPlayerId(), "bob");
  EXPECT_TRUE(ObjectOf(*firstRow()->Yes).IsActive());
}

}  // namespace
