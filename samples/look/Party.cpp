#include "model/GameStateData.h"
#include "model/Storage.h"
#include "network/FindingBase.h"
#include "network/PartyModule.h"
#include "network/Screens.h"
#include "network/SocialServer.h"
#include "platform/loop/Engine.h"
#include "records/servers/FriendMessages.h"
#include "samples/look/Example.h"
#include "scenes/matchflow/FindingGame.h"
#include "scenes/menu/MenuParty.h"
#include "scenes/social/SocialScene.h"
#include "services/Clock.h"

namespace nimbrel::vexmoor::look {
namespace {

using model::Storage;
using netplay::partyserver::MessageType;
using network::PartyModule;
using network::PartyServerMessage;
using network::PlayerLobbyState;
using records::Friend;
using records::PlayerState;
using scenes::FriendsTab;
using scenes::SocialScene;
using scenes::SocialTab;

void FillAccount() {
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  account.SetIdentity("me", "token");
  account.SetUsername("Marigold");
  account.SetLevel(7, false);
  std::vector<Friend> friends, requests;
  const char* const names[] = {"Bramble", "Pip", "<b>Thistledown</b>", "Fern", "Wwwwwwwwwwwwwww", "Moss"};
  for (int i = 0; i < 6; ++i) {
    friends.push_back({.PlayerId = "f" + std::to_string(i),
                       .Username = names[i],
                       .UsernameCode = 40 + i,
                       .Picture = i + 1,
                       .LastOnline = 70 * i,
                       .ProgressionRating = i * i * 60});
  }
  requests.push_back({.PlayerId = "r1", .Username = "Juniper", .Picture = 4});
  model::FriendsState& state = *Storage::Instance().FriendsState;
  state.SetFriends(friends, requests);
  state.FriendStateChanges = {{"f0", PlayerState::Online, {}, {}}, {"f1", PlayerState::Playing, {}, {}}};
  state.ApplyFriendStateChanges();
}

void FormParty(int players, int leader) {
  FillAccount();
  PartyServerMessage message{.type = MessageType::PARTY_STATE};
  message.partyState = {.partyId = "party"};
  const PlayerLobbyState members[] = {
      {.playerId = "me", .username = "Marigold", .outfit = {1000}, .avatarLevel = 3},
      {.playerId = "f0",
       .username = "Bramble",
       .outfit = {1003, 2003, 0, 0, 0},
       .level = 12,
       .icon = 1,
       .readyToPlay = true,
       .progressionRating = 240,
       .avatarLevel = 5,
       .avatarProgression = 120},
      {.playerId = "f4",
       .username = "Wwwwwwwwwwwwwww",
       .outfit = {1006},
       .level = 3,
       .state = netplay::partyserver::PlayerState::IN_GAME,
       .icon = 5}};
  for (int i = 0; i < players; ++i) message.partyState->players.push_back(members[(i + leader) % players]);
  PartyModule::Instance().FireTestMessage(message);
}

void Say(const std::string& playerId, const std::string& text) {
  PartyServerMessage message{.type = MessageType::CHAT};
  message.chatMessage = {.playerId = playerId, .messageText = text};
  PartyModule::Instance().FireTestMessage(message);
}

void FillInbox() {
  FillAccount();
  Storage::Instance().FriendsState->AddPartyInvite(
      {.playerId = "f0", .inviterUsername = "Bramble", .serverAddress = "", .partyId = "party"});
  auto welcome = model::DirectMessagesState::Create(
      "Welcome to the meadow!",
      "Everybody begins with a fox and two paws. Play with friends, open the shrines, "
      "and mind the storm.\n\nHere is something for your first steps.",
      "Enjoy it!");
  welcome.id = "a";
  welcome.AddCoinReward(200).AddExperienceReward(50).AddItemReward(2003);
  const auto now = services::Clock::Now().time_since_epoch();
  welcome.timeStamp = std::chrono::duration_cast<std::chrono::milliseconds>(now).count() - 7'500'000;
  records::DirectMessage news = welcome;
  news.id = "b";
  news.subject = "A new map";
  news.read = true;
  news.reward.reset();
  Storage::Instance().DirectMessagesState->Set({news, welcome});
}

scenes::MenuParty& Menu() {
  return *Node::FindComponent<scenes::MenuParty>();
}

const Example pair("mainmenu/two", [] { FormParty(2, 0); });
const Example three("mainmenu/three", [] { FormParty(3, 1); });
const Example ready("mainmenu/ready", [] {
  FormParty(2, 1);
  PlayerLobbyState own = *PartyModule::Instance().GetLocalPlayer();
  own.readyToPlay = true;
  PartyModule::Instance().SendUpdatePlayerLobbyState(own);
});
void GatherPlayers() {
  FormParty(2, 0);
  netplay::gameserver::LobbyState lobby;
  lobby.players = {{.playerId = "me", .avatar = 1000},
                   {.playerId = "f0"},
                   {.playerId = "x", .username = "Hazel", .avatar = 1004}};
  Storage::Instance().GameStateData->LobbyState = lobby;
  network::FindingBase::Instance().PlayersFound = 7;
  network::FindingBase::Instance().PlayersWanted = 12;
}
const Example searching("findinggame/party", GatherPlayers);
// For half a second and more: the team jumps, and clouds follow.
const Example leaving("findinggame/leaving", GatherPlayers, [] {
  for (int i = 0; i < 64; ++i) Engine::Tick(1.0 / 32);
  network::GameServerMessage vote{.type = netplay::gameserver::MessageType::GAME_STATE_CHANGE};
  vote.gameStateUpdate = {.state = netplay::gameserver::GameStateUpdate::GameState::VOTING};
  Node::FindComponent<scenes::FindingGame>()->GameServerCallback(vote);
});
const Example invite("mainmenu/invite", FillAccount, [] { Menu().RightFriend->Tap(); });
const Example mate(
    "mainmenu/mate", [] { FormParty(3, 0); }, [] { Menu().RightFriend->Tap(); });
const Example notice("mainmenu/notice", FillAccount, [] {
  network::Screens::OnFriendRequest(*Storage::Instance().FriendsState->FriendRequestsFromAuthentication[0]);
});

const Example inbox("social/inbox", FillInbox);
const Example message("social/message", FillInbox, [] {
  SocialScene& scene = *Node::FindComponent<SocialScene>();
  scene.inbox->OnOpenMessage(Storage::Instance().DirectMessagesState->TryFind("a"));
});
const Example friends(
    "social/friends", [] { FillAccount(); },
    [] {
      Node::FindComponent<SocialScene>()->SetActiveTab(SocialTab::Friends);
      records::GetLeaderboardDetailsResponse details;
      details.Player.PlayerId = "f1";
      details.Player.ActiveOutfit = records::Outfit({1003, 2003});
      Node::FindComponent<scenes::FriendsPage>()->SuccessCallback(details);
    });
const Example search(
    "social/search", [] { FillAccount(); },
    [] {
      Node::FindComponent<SocialScene>()->SetActiveTab(SocialTab::Friends);
      scenes::FriendsPage& page = *Node::FindComponent<scenes::FriendsPage>();
      page.ShowSearch();
      page.searchInput->SetText("Bram");
      page.Search();
      records::PlayerSearchResponse found;
      for (int i = 0; i < 7; ++i)
        found.Matches.push_back({.PlayerId = "s" + std::to_string(i),
                                 .Username = "Bramble",
                                 .UsernameCode = 7 + 90 * i,
                                 .Picture = i});
      page.SuccessCallback(found);
    });
const Example chat("social/chat", [] {
  FormParty(3, 0);
  Say("f0", "Ready when you are");
  PartyModule::Instance().SendChatMessage("One moment, I need another hat!");
  Say("f4",
      "<color=red>This is as it was written</color>, and it goes on and on until there is no room left in "
      "one line of the chat.");
  Say("f0", "مرحبا يا أصدقاء");
  PartyServerMessage left{.type = MessageType::PLAYER_JOINED};
  left.playerJoinedMessage = {.state = PlayerLobbyState{.playerId = "f9", .username = "<i>Pip</i>"}};
  PartyModule::Instance().FireTestMessage(left);
});

}  // namespace
}  // namespace nimbrel::vexmoor::look
