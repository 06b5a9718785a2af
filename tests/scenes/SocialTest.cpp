#include "core/json/JsonForm.h"
#include "network/SocialServer.h"
#include "network/VexRequestMaps.h"
#include "platform/loading/Scenes.h"
#include "records/servers/FriendMessages.h"
#include "records/servers/PlayMessages.h"
#include "scenes/Components.h"
#include "scenes/social/PartyChatLine.h"
#include "scenes/social/SocialScene.h"
#include "support/Buttons.h"
#include "support/ModelTest.h"
#include "ui/TextInput.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::platform;
using network::ChatMessageBacklog;
using network::PartyMessageType;
using nimbrel::tests::IsInteractable;
using scenes::InboxEntry;
using scenes::PartyChatLine;

TEST(PartyChat, LinesAreShownToTheirParty) {
  struct Case {
    ChatMessageBacklog Line;
    std::string Shown;
  };
  const Case cases[] = {
      {{PartyMessageType::Chat, {"me", "Hi"}}, "me says Hi (mine)"},
      {{PartyMessageType::Chat, {"a", "<b>"}}, "Ann says <b> (0)"},
      {{PartyMessageType::Chat, {"b", ""}}, "Bob says  (1)"},
      {{PartyMessageType::Chat, {"gone", "Bye"}}, "nothing"},
      {{PartyMessageType::Chat, {"cat", "Bye"}, {}, {{.playerId = "cat", .username = "Cat"}}},
       "Cat says Bye (0)"},
      {{PartyMessageType::Joined, {"Bob"}}, "CHAT/PARTY_PLAYER_JOINED Bob"},
      {{PartyMessageType::Left, {"Bob"}}, "CHAT/PARTY_PLAYER_LEFT Bob"},
      {{PartyMessageType::YouAreTheLeader, {}}, "CHAT/PARTY_YOU_ARE_THE_LEADER_NOW "},
  };
  const network::PartyModule::Party party("", "party",
                                          {{.playerId = "a", .username = "Ann"},
                                           {.playerId = "me", .username = "me"},
                                           {.playerId = "b", .username = "Bob"}});
  for (const Case& one : cases) {
    const auto line = PartyChatLine::Of(one.Line, party, "me");
    std::string shown = "nothing";
    if (line && !line->Term.empty()) {
      shown = std::string(line->Term) + " " + line->Username;
    } else if (line) {
      shown = line->Username + " says " + line->Text + " (" +
              (line->IsMine ? "mine" : std::to_string(line->MateIndex)) + ")";
    }
    EXPECT_EQ(shown, one.Shown);
  }
}

TEST(Inbox, EachPartSaysWhenItIsEmpty) {
  using Kind = InboxEntry::Kind;
  const std::vector<InboxEntry> expected = {{Kind::Headline, "SOCIAL/INVITES", 0},
                                            {Kind::Nothing, "SOCIAL/NO_INVITES", 0},
                                            {Kind::Headline, "SOCIAL/REQUESTS", 2},
                                            {Kind::Request, {}, 0},
                                            {Kind::Request, {}, 1},
                                            {Kind::Headline, "SOCIAL/MESSAGES", 1},
                                            {Kind::Message, {}, 0}};
  EXPECT_EQ(InboxEntry::ListOf(0, 2, 1), expected);
}

// The overlay by itself, with a message that brings something.
class SocialScreen : public nimbrel::tests::ModelTest {
 protected:
  SocialScreen() {
    scenes::RegisterClient();
    auto message = model::DirectMessagesState::Create("Hello", "", "").AddCoinReward(50);
    message.id = "a";
    message.timeStamp -= 180'000;
    Data().DirectMessagesState->Set({message});
    Scenes::Load("social", LoadMode::Single);
    TickFor(0.5);
  }
  static void Touch(const char* path) {
    const Node* const node = Node::FindByName(path);
    ASSERT_TRUE(node) << path;
    Tap(*node);
    TickFor(0.1);
  }
  static void Answer(int errorCode) {
    records::ClaimDirectMessageResponse reply;
    reply.ErrorCode = errorCode;
    reply.DirectMessageId = "a";
    navigation::BaseScene::Tell(reply);
  }
  // The number on the tab of the inbox.
  static std::string InboxBadge() {
    const Node* const place = Node::FindByName("Inbox/Badge");
    const auto* const number = place ? place->GetBelow<RichLabel>() : nullptr;
    return number && number->Owner().IsActive() ? number->Text : "";
  }
  static bool CanClaim() {
    const Node* const claim = Node::FindByName("Message/Claim");
    return claim && claim->IsActive() && IsInteractable(*nimbrel::tests::ButtonOf(*claim));
  }
};

TEST_F(SocialScreen, AClaimThatFailsCanBeMadeAgain) {
  // Below two empty parts and the headline.
  const Node& row = *Node::FindComponent<scenes::InboxPage>()->List->RowAt(5);
  EXPECT_EQ(row.Get<scenes::InboxRow>()->timeStamp->GetParameterValue("TIME"), "3m 0s");
  Tap(row);
  TickFor(0.1);
  EXPECT_TRUE(CanClaim());
  EXPECT_TRUE(Data().DirectMessagesState->Messages[0]->read);
  EXPECT_EQ(Data().DirectMessagesState->GetUnreadMessages(), 1) << "what it brings would be forgotten";
  Touch("Message/Claim");
  EXPECT_FALSE(CanClaim());
  Answer(1);
  EXPECT_TRUE(CanClaim());
  EXPECT_THAT(Errors.back(), testing::HasSubstr(R"({"m":184})")) << "was it claimed before?";
  Touch("Message/Claim");
  TickFor(scenes::WaitForReply::GivesUpAfter + 1);
  EXPECT_TRUE(CanClaim()) << "nobody has answered";
  Touch("Message/Claim");
  Errors.clear();
  network::SocialServer::Instance().SetAuthenticated();
  navigation::BaseScene::Tell(records::AuthenticationResponse());
  network::SocialServer::Instance().Reset();
  EXPECT_TRUE(CanClaim()) << "the answer went with the old connection";
  EXPECT_THAT(Errors, Contains(testing::HasSubstr(R"({"m":184})"))) << "did it arrive before the line died?";
  Touch("Message/Claim");
  Answer(0);
  EXPECT_FALSE(CanClaim());
  EXPECT_EQ(Data().DirectMessagesState->GetUnreadMessages(), 0);
  EXPECT_TRUE(Node::FindByName("Message/Claimed")->IsActive());
  Touch("Message/Delete");
  EXPECT_TRUE(Data().DirectMessagesState->Messages.empty());
  EXPECT_TRUE(Node::FindComponent<scenes::InboxPage>()) << "back in the inbox";
  EXPECT_EQ(InboxBadge(), "") << "nothing waits there any more";
  Errors.clear();  // nobody is connected
}

TEST_F(SocialScreen, AMateWhoNeverStopsTalkingFillsNoMemory) {
  network::PartyModule& party = network::PartyModule::Instance();
  network::PartyServerMessage state, chat, joined;
  state.partyState = {.players = {{.playerId = "a", .username = "Ann"}}, .partyId = "party"};
  party.FireTestMessage(state);
  Touch("Tabs/Group");
  for (int i = 0; i < 250; ++i) {
    chat.chatMessage = {.playerId = "a", .messageText = std::to_string(i)};
    party.FireTestMessage(chat);
  }
  // A name stays a name among the words around it.
  joined.playerJoinedMessage = {.state = {{.playerId = "b", .username = "<b>\u202EBob"}}};
  party.FireTestMessage(joined);
  const Node& lines = *Node::FindByName("View/Lines");
  EXPECT_EQ(party.GetChatMessages().size(), network::PartyModule::MostChatLines);
  ASSERT_EQ(lines.ChildCount(), network::PartyModule::MostChatLines);
  EXPECT_THAT(lines.Child(lines.ChildCount() - 1).Find("Text")->Get<Label>()->Text,
              testing::EndsWith("Bob\u2069 is here!"));

  // What was said can still be reported, until there is another party.
  party.LeaveParty();
  EXPECT_GE(lines.ChildCount(), network::PartyModule::MostChatLines);
  state.partyState->partyId = "next";
  party.FireTestMessage(state);
  EXPECT_TRUE(party.GetChatMessages().empty()) << "the next party talks of other things";
  party.LeaveParty();
  Errors.clear();
}

TEST_F(SocialScreen, OnAPhoneALineIsSaidOnceAndTheKeyboardGoesWithItsPage) {
  Device::Kind = Platform::Android;
  Node::Make("Keyboard").Add<ui::MobileKeyboardController>().Owner().KeepAlive();
  Scenes::Load("social", LoadMode::Single);
  TickFor(0.5);
  network::PartyModule& party = network::PartyModule::Instance();
  network::PartyServerMessage state;
  state.partyState = {.players = {{.playerId = "a"}, {.playerId = "b"}}, .partyId = "party"};
  party.FireTestMessage(state);
  Touch("Tabs/Group");
  Touch("Group/Field");
  ASSERT_TRUE(ScreenKeyboard::IsVisible());
  ScreenKeyboard::Current()->Text = "Hi";
  TickFor(0.1);
  Touch("Group/Send");
  EXPECT_FALSE(ScreenKeyboard::IsVisible()) << "it still holds the line, and would say it again";
  EXPECT_EQ(party.GetChatMessages().size(), 1u);
  for (const char* away : {"Tabs/Friends", "Tabs/Group"}) {
    away == std::string("Tabs/Friends") ? Touch("Group/Field")
                                        : Node::FindComponent<scenes::FriendsPage>()->ShowSearch();
    ASSERT_TRUE(ScreenKeyboard::IsVisible());
    Touch(away);
    EXPECT_FALSE(ScreenKeyboard::IsVisible()) << away;
  }
  party.LeaveParty();
  Errors.clear();  // nobody is connected
}

TEST_F(SocialScreen, InvitesEndAfterAMinuteAndCanBeRepeated) {
  records::Friend bob;
  bob.PlayerId = "bob";
  Data().FriendsState->SetFriends({bob}, {});
  Data().FriendsState->FriendsFromAuthentication[0]->State = records::PlayerState::Online;
  network::SocialServer::Instance().SetAuthenticated();
  records::ReceivePartyInviteResponse invite;
  invite.RequestType = static_cast<int>(records::VexRequestTypes::Normal::ReceivePartyInvite);
  invite.playerId = invite.partyId = "ann";
  const auto told = network::VexRequestMaps::Normal().Parse(nimbrel::core::Serialize(invite));
  told->Execute();
  network::SocialServer::Instance().OnReply(*told);
  EXPECT_EQ(InboxBadge(), "2") << "the invite, and the message";
  const auto hasInvite = [] {
    const auto& list = *Node::FindComponent<scenes::InboxPage>()->List;
    return list.RowAt(1)->Get<scenes::InboxRow>()->Person->IsActive();
  };
  EXPECT_TRUE(hasInvite());
  Clock.Advance(std::chrono::seconds(61));
  TickFor(0.1);
  EXPECT_FALSE(hasInvite());
  EXPECT_EQ(InboxBadge(), "1");
  // Who has accepted it may be told once more.
  network::Wanted& wanted = network::Together::Instance().Wants;
  wanted.PartyId = invite.partyId;
  told->Execute();
  network::SocialServer::Instance().OnReply(*told);
  EXPECT_EQ(InboxBadge(), "1");
  wanted = {};

  Node::FindComponent<scenes::SocialScene>()->SetActiveTab(scenes::SocialTab::Friends);
  const auto& button = *Node::FindComponent<scenes::FriendsPage>()->inviteFriendButton;
  Tap(nimbrel::tests::ObjectOf(button));
  EXPECT_FALSE(IsInteractable(button));
  Clock.Advance(std::chrono::seconds(61));
  TickFor(0.1);
  EXPECT_TRUE(IsInteractable(button));
  network::SocialServer::Instance().Reset();
  Errors.clear();  // nobody is connected
}

TEST_F(SocialScreen, ASearchSaysWhatHasBecomeOfIt) {
  Touch("Tabs/Friends");
  scenes::FriendsPage& page = *Node::FindComponent<scenes::FriendsPage>();
  const auto said = [&] { return page.noResults->Owner().IsActive() ? page.noResults->Term() : ""; };
  const auto search = [&] {
    page.searchInput->SetText("Bob");
    page.Search();
    EXPECT_EQ(said(), "");
  };
  page.ShowSearch();
  EXPECT_EQ(said(), "FRIENDS/SEARCH_HINT");
  search();
  page.ErrorCallback(records::PlayerSearchResponse());
  EXPECT_EQ(said(), "MISC/TRY_AGAIN_LATER_BODY");
  search();
  page.SuccessCallback(records::PlayerSearchResponse());
  EXPECT_EQ(said(), "FRIENDS/NO_PLAYER_FOUND_WARNING_LABEL");
  page.searchInput->SetText("Bobb");
  EXPECT_EQ(said(), "FRIENDS/SEARCH_HINT") << "that name is another one";
  search();
  TickFor(9);
  EXPECT_EQ(said(), "MISC/TRY_AGAIN_LATER_BODY");
  network::SocialServer::Instance().Reset();
  Errors.clear();  // nobody is connected
}

}  // namespace
