#include "scenes/Components.h"

#include "gameplay/Components.h"
#include "network/SocialServerModule.h"
#include "platform/describe/RegisterComponent.h"
#include "scenes/common/AdInfoOverlay.h"
#include "scenes/matchflow/FindingGame.h"
#include "scenes/matchflow/PostGameScene.h"
#include "scenes/menu/MainMenu.h"
#include "scenes/startup/LoadingScene.h"
#include "ui/Components.h"
#include "ui/ads/AdServiceHandler.h"

namespace nimbrel::vexmoor::scenes {

void RegisterClient() {
  ui::RegisterWidgets();
  gameplay::RegisterMappers();
  gameplay::RegisterAvatar();
  gameplay::RegisterMatch();
  RegisterComponent<AdInfoOverlay>("AdInfoOverlay");
  RegisterComponent<FindingGame>("FindingGame");
  RegisterComponent<MainMenu>("MainMenu");
  RegisterComponent<LoadingScene>("LoadingScene");
  RegisterComponent<KeptAssets>("KeptAssets");
  RegisterComponent<PostGameScene>("PostGameScene");
  RegisterComponent<network::SocialServerModule>("SocialServerModule");
}

}  // namespace nimbrel::vexmoor::scenes
