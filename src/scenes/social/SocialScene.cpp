/*
 * Opens the social screen and switches between its pages. Open notes the wanted tab before the
 * scene loads; OnStart uses it once and then forgets it. The value of a SocialTab is also its
 * index in Pages and Buttons, so their orders must agree.
 */
#include "scenes/social/SocialScene.h"

#include "network/PartyModule.h"
#include "network/SocialServer.h"
#include "records/servers/RequestTypes.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

using navigation::ChangeScene;
using network::SocialServer;

void SocialScene::Open(SocialTab tab, FriendsTab friendsTab) {
  _tabToAutoSelect = tab;
  _friendsTabToAutoSelect = friendsTab;
  ChangeScene::LoadScene(ChangeScene::Social, true, true);
}

void SocialScene::OnStart() {
  SocialServer::Instance().SendRequest(
      core::Request(records::VexRequestTypes::Normal::GetDirectMessageInbox));
  Buttons->OnSelectTabIndex = [this](int index) { SetActiveTab(static_cast<SocialTab>(index)); };
  inbox->OnOpenMessage = [this](const model::DirectMessagePtr& message) {
    SetActiveTab(SocialTab::Messages);
    messages->Show(message);
  };
  const bool inParty = network::PartyModule::Instance().InParty();
  // Without a wanted tab, a player in a party starts at the group and others at the inbox.
  SetActiveTab(_tabToAutoSelect.value_or(inParty ? SocialTab::Group : SocialTab::Inbox));
  if (_tabToAutoSelect == SocialTab::Friends && _friendsTabToAutoSelect == FriendsTab::Search)
    friends->ShowSearch();
  // Otherwise the next start would go to this tab again. The friends' tab can stay, as it counts
  // only together with SocialTab::Friends.
  _tabToAutoSelect.reset();
}

void SocialScene::SetActiveTab(SocialTab tab) {
  const auto index = static_cast<std::size_t>(tab);
  // Whoever leaves goes first: the party's chat tells how far it has been read.
  for (std::size_t i = 0; i < Pages.size(); ++i) {
    if (i != index) Pages[i]->SetActive(false);
  }
  Pages.at(index)->SetActive(true);
  // An opened message is left by its own button.
  Buttons->Owner().SetActive(tab != SocialTab::Messages);
  // Keeps the buttons in step when the code has chosen the tab and not a tap.
  if (tab != SocialTab::Messages) Buttons->Select(static_cast<int>(index));
}

}  // namespace nimbrel::vexmoor::scenes
