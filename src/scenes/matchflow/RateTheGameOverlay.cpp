#include "scenes/matchflow/RateTheGameOverlay.h"

#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "navigation/ChangeScene.h"
#include "network/SocialServer.h"
#include "records/servers/AccountMessages.h"
#include "scenes/startup/SystemScreens.h"

namespace nimbrel::vexmoor::scenes {

using model::VexAnalytics;
using navigation::ChangeScene;
using records::RateAppState;

static void Answer(bool isYes, bool neverAgain) {
  VexAnalytics::LogRateApp(isYes);
  model::Storage::Instance().PlayerAccount->RateAppDone(neverAgain);
  if (neverAgain)
    network::SocialServer::Instance().SendRequest(
        records::RateTheGameRequest(isYes ? RateAppState::Rated : RateAppState::Never));
}

void RateTheGameOverlay::ShowRateAppPrompt() {
  ChangeScene::LoadScene(ChangeScene::RateTheApp, true);
}

void RateTheGameOverlay::RateNow() {
  Answer(true, true);
  UpdateApp::OpenAppStores();
  RemoveSelf();
}

void RateTheGameOverlay::RateLater() {
  Answer(false, false);
  RemoveSelf();
}

void RateTheGameOverlay::RateNever() {
  Answer(false, true);
  RemoveSelf();
}

void RateTheGameOverlay::RemoveSelf() {
  ChangeScene::UnloadScene(ChangeScene::RateTheApp);
}

}  // namespace nimbrel::vexmoor::scenes
