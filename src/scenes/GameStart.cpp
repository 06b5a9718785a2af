/*
 * Brings the client up in a fixed order, from logging and components through settings and sound to
 * the first screen.
 */
#include "scenes/GameStart.h"

#include "config/ApplicationConfig.h"
#include "config/Config.h"
#include "model/VexAnalytics.h"
#include "navigation/ChangeScene.h"
#include "platform/audio/Audio.h"
#include "platform/loading/SceneFiles.h"
#include "scenes/Components.h"
#include "utils/ConsoleRedirector.h"

namespace nimbrel::vexmoor::scenes {

using navigation::ChangeScene;

void StartGame(std::function<void()> first) {
  utils::ConsoleRedirector::RedirectLoggers();
  RegisterClient();
  config::ApplicationConfig::GlobalSettings();
  config::Config::ReloadOrFallBack();
  Audio::Open();
  // Needs RegisterClient done, since a template can name components.
  SceneFiles::Template("Match/Camera")->Copy().KeepAlive();
  // Returns at once, so the loading screen is skipped when `first` is given.
  if (first) return model::VexAnalytics::CheckDependencies(std::move(first));
  ChangeScene::LoadScene(ChangeScene::loadingAssets, false);
}

}  // namespace nimbrel::vexmoor::scenes
