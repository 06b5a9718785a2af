#include "scenes/startup/ChooseNameScene.h"

#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "navigation/ChangeScene.h"
#include "platform/objects/Time.h"
#include "records/servers/AccountMessages.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;

void ChooseNameScene::OnWake() {
  ToggleRaycastButtons(false);
}

void ChooseNameScene::ToggleRaycastButtons(bool canLeave) {
  Backgroun->CatchesTaps = canLeave;
  QuitButton->SetActive(canLeave);
}

void ChooseNameScene::OnFrame() {
  if (TurnOnExitButtonsTimer <= 0) return;
  TurnOnExitButtonsTimer -= Time::Frame();
  if (TurnOnExitButtonsTimer <= 0) ToggleRaycastButtons(true);
}

void ChooseNameScene::SuccessCallback(const core::Response& reply) {
  if (!dynamic_cast<const records::ChangeUsernameResponse*>(&reply)) return;
  Storage::Instance().VexOnboardingState->HasSatNameOnce.Set(true);
  // It was the free one: the settings needn't offer another that the server refuses.
  Storage::Instance().PlayerAccount->HaveFreeNameChange = false;
  model::VexAnalytics::LogSimpleEvent("set_username");
  navigation::ChangeScene::UnloadSceneOf(*this);
}

void ChooseNameScene::ErrorCallback(const core::Response& reply) {
  if (dynamic_cast<const records::ChangeUsernameResponse*>(&reply))
    ChangeNameScript->SetServerErrorFeedback(reply);
}

}  // namespace nimbrel::vexmoor::scenes
