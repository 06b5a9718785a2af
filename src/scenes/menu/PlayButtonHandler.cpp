#include "scenes/menu/PlayButtonHandler.h"

#include "network/FindingBase.h"
#include "network/PartyModule.h"

namespace nimbrel::vexmoor::scenes {

using network::PartyModule;

void PlayButtonHandler::OnStart() {
  PartyModule::Instance().OnPartyChanged.Add(*this, [this] { OnUpdate(); });
  OnUpdate();
}

void PlayButtonHandler::OnUpdate() {
  const PartyModule& party = PartyModule::Instance();
  const auto* const own = party.InParty() ? party.GetLocalPlayer() : nullptr;
  const bool isAlone = !party.HasMates() || network::FindingBase::Instance().CanReturnToMatch();
  buttonLabel->SetTerm(isAlone                   ? "MAIN_MENU/PLAY_BUTTON_LABEL"
                       : own && own->readyToPlay ? "MAIN_MENU/NOT_READY_LABEL"
                                                 : "MAIN_MENU/READY_LABEL");
}

}  // namespace nimbrel::vexmoor::scenes
