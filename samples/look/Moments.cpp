// What lies between the usual moments: waiting, refusals, nothing there yet, and far too much of it.
#include "model/Storage.h"
#include "network/PartyModule.h"
#include "network/Screens.h"
#include "network/SocialServer.h"
#include "platform/device/Device.h"
#include "platform/loop/Engine.h"
#include "records/servers/AccountMessages.h"
#include "records/servers/FriendMessages.h"
#include "samples/look/Example.h"
#include "scenes/common/ChangeName.h"
#include "scenes/menu/LinkDevice.h"
#include "scenes/menu/MainMenu.h"
#include "scenes/menu/MenuParty.h"
#include "scenes/social/Friends.h"
#include "scenes/social/SocialScene.h"
#include "ui/FloatingText.h"
#include "ui/ModalDialogue.h"

namespace nimbrel::vexmoor::look {
namespace {

using model::Storage;
using network::PartyModule;
using network::PlayerLobbyState;
using records::Friend;
using scenes::SocialScene;
using scenes::SocialTab;
using ui::ModalDialogue;

const std::string names[] = {"سارة ومحمد", "🦊Foxy🔥", "WWWWWWWWWWWWWWW", "Zoë Žofie", "小狐狸"};

model::PlayerAccount& Account() {
  return *Storage::Instance().PlayerAccount;
}

void FillWith(int friends) {
  Account().SetIdentity("me", "token");
  Account().SetUsername(names[0]);
  std::vector<Friend> all;
  for (int i = 0; i < friends; ++i) {
    all.push_back({.PlayerId = "f" + std::to_string(i),
                   .Username = i < 5 ? names[i] : "Friend" + std::to_string(i),
                   .UsernameCode = 10000 + i,
                   .Picture = i % 20,
                   .LastOnline = 60 * i});
  }
  Storage::Instance().FriendsState->SetFriends(all, {});
  for (std::size_t i = 0; i < Storage::Instance().FriendsState->AllFriends.size() && i < 3; ++i)
    Storage::Instance().FriendsState->AllFriends[i]->State = records::PlayerState::Online;
}

void FillWithMany() {
  FillWith(5000);
}

// --- The menu ---

const Example rich("mainmenu/rich", [] {
  FillWithMany();
  Account().SoftCurrency = 12345678;
  Account().HardCurrency = 1234567;
  Account().SetLevel(100, false);
  Account().SetProgressionRating(1000, 500);
  Account().SetProgressionRating(1003, 500);
  Account().SetProgressionRating(1006, 500);
});
const Example namesOfMates("mainmenu/names", [] {
  FillWith(3);
  network::PartyServerMessage message{.type = netplay::partyserver::MessageType::PARTY_STATE};
  message.partyState = {.partyId = "party"};
  message.partyState->players = {
      {.playerId = "f0", .username = names[0], .outfit = {1003}, .level = 100, .avatarLevel = 9},
      {.playerId = "me", .username = "Marigold", .outfit = {1000}},
      {.playerId = "f1", .username = names[1], .outfit = {1006}, .level = 3}};
  PartyModule::Instance().FireTestMessage(message);
});
const Example inviteMany("mainmenu/invite-many", FillWithMany,
                         [] { Node::FindComponent<scenes::MenuParty>()->RightFriend->Tap(); });
const Example inviteNobody(
    "mainmenu/invite-nobody", [] { FillWith(0); },
    [] { Node::FindComponent<scenes::MenuParty>()->LeftFriend->Tap(); });
const Example invited("mainmenu/invited", FillWithMany, [] {
  const records::PartyInvite invite{.playerId = "f2", .inviterUsername = names[2]};
  Storage::Instance().FriendsState->AddPartyInvite(invite);
  network::Screens::OnPartyInvite(invite);
});

const Example mode(
    "mainmenu/mode", [] { FillWith(0); },
    [] { Node::FindComponent<scenes::MainMenu>()->ForcedGameModeChoiceContainer->SetActive(true); });

// --- Dialogues ---

const Example question("mainmenu/question", FillWithMany, [] {
  ModalDialogue::Create("FRIENDS/REMOVE_FRIEND_LABEL", "FRIENDS/REMOVE_FRIEND_WARNING_BODY", {}, {}, {}, {},
                        {{"FRIEND NAME", RichLabel::Plain(names[2])}});
});
const Example told("mainmenu/told", FillWithMany, [] {
  ModalDialogue::CreateForceYes("SETTINGS/GOOGLE_PLAY_GAMES_ERROR_HEADER",
                                "SETTINGS/GOOGLE_PLAY_GAMES_ERROR_BODY");
});
const Example warned("mainmenu/warned", FillWithMany, [] {
  ModalDialogue::CreateRedYesButton("SETTINGS/WARNING_LABEL", "SETTINGS/LOGIN_LOSE_ACCOUNT_WARNING_BODY", {},
                                    {}, {}, "SETTINGS/DELETE_YES", "SETTINGS/DELETE_NO", {},
                                    {{"ACCOUNT", "Marigold"}});
});
const Example floating("mainmenu/floating", FillWithMany,
                       [] { ui::FloatingText::CreateFloatingText("MISC/TRY_AGAIN_LATER_BODY", 10); });

// --- Friends ---

const Example many("friends/many", FillWithMany);
scenes::Friends& Search() {
  auto& screen = *Node::FindComponent<scenes::Friends>();
  screen.ToggleFriendView();
  screen.SearchField->SetText(names[0]);
  return screen;
}
const Example searching(
    "friends/searching", [] { FillWith(0); },
    [] {
      scenes::Friends& screen = Search();
      screen.Feedback->Owner().SetActive(false);
      screen.Loading->SetActive(true);
    });
const Example nobody(
    "friends/nobody", [] { FillWith(0); }, [] { Search().SuccessCallback(records::PlayerSearchResponse()); });

scenes::FriendsPage& OpenFriends() {
  Node::FindComponent<SocialScene>()->SetActiveTab(SocialTab::Friends);
  return *Node::FindComponent<scenes::FriendsPage>();
}
const Example manyInSocial("social/many", FillWithMany, [] { OpenFriends(); });
const Example alone(
    "social/alone", [] { FillWith(0); }, [] { OpenFriends(); });
const Example beforeSearch(
    "social/before-search", [] { FillWith(0); }, [] { OpenFriends().ShowSearch(); });
const Example waiting(
    "social/searching", [] { FillWith(0); },
    [] {
      scenes::FriendsPage& page = OpenFriends();
      page.ShowSearch();
      page.searchInput->SetText("Bramble");
      page.Search();
    });
const Example found(
    "social/nobody", [] { FillWith(0); },
    [] {
      scenes::FriendsPage& page = OpenFriends();
      page.ShowSearch();
      page.searchInput->SetText("Bramble");
      page.Search();
      page.SuccessCallback(records::PlayerSearchResponse());
    });
const Example unknown("social/unknown", FillWithMany, [] {
  records::GetLeaderboardDetailsResponse refusal;
  OpenFriends().ErrorCallback(refusal);
});
const Example group(
    "social/group", [] { FillWith(0); },
    [] { Node::FindComponent<SocialScene>()->SetActiveTab(SocialTab::Group); });

// --- Windows ---

const Example noCode("support/waiting", [] {});
const Example noReports(
    "report/none", [] {}, [] { navigation::BaseScene::Tell(records::RequestRemainingReportsResponse()); });
const Example refused(
    "choosename/refused", [] { Account().HaveFreeNameChange = true; },
    [] {
      Node::FindComponent<scenes::ChangeName>()->SetServerErrorFeedback(records::ChangeUsernameResponse());
    });
const Example changed("choosename/changed", [] {
  Account().SetUsername("Marigold");
  Account().HaveFreeNameChange = false;
});
const Example noLink(
    "Menu/LinkDevice/waiting",
    [] {
      platform::Device::Kind = platform::Platform::Android;
      Account().SetBackEndGoogleId = true;
    },
    [] {
      platform::Engine::Tick(0.1);
      Node::FindComponent<scenes::LinkDevice>()->GetCode();
    });
const Example said("maintenance/said", [] {
  network::Screens::MaintenanceText =
      "We are bringing a new map and new clothes to the meadow. Everything will be back at 14:00 UTC.";
});
const Example deletion("scheduleddeletion", [] { network::Screens::DeletionSeconds = 29 * 86400 + 3600; });

}  // namespace
}  // namespace nimbrel::vexmoor::look
