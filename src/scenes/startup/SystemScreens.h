#pragma once
#include "navigation/BaseScene.h"
#include "platform/objects/Routine.h"
#include "platform/ui/Localisation.h"
#include "ui/LocalizationParams.h"

// Screens that the game or its server opens in the place of all others, because there is no going on as
// before.
namespace nimbrel::vexmoor::scenes {

// Takes the running game down to nothing, and begins anew with the loading screen.
class SoftRestart : public Component {
 public:
  void OnStart() override { Run(Restart()); }

 private:
  Routine Restart();
  static void Unload();
};

// The servers want a newer version of the game.
class UpdateApp : public Component {
 public:
  static void OpenAppStores();
  void GoToAppStore() { OpenAppStores(); }

  static constexpr auto Operations() {
    return std::tuple(Operation("GoToAppStore", &UpdateApp::GoToAppStore));
  }
};

// The servers are being worked on: cuts all connections, and tries again when they should be back.
class MaintenanceScene : public Component {
 public:
  Handle<Label> InfoText;
  Handle<ui::LocalizationTimeManager> TimeText;

  void OnStart() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("InfoText", &MaintenanceScene::InfoText),
                          describe::Field("TimeText", &MaintenanceScene::TimeText));
  }

 private:
  Routine ConnectLater();
};

// The account will be deleted, unless the player thinks better of it.
class ScheduledDeletionScene : public navigation::BaseScene {
 public:
  Handle<ui::LocalizationTimeManager> TimeText;

  void BUTTON_CancelDeletion();
  void OnStart() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("TimeText", &ScheduledDeletionScene::TimeText));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("BUTTON_CancelDeletion", &ScheduledDeletionScene::BUTTON_CancelDeletion));
  }
};

}  // namespace nimbrel::vexmoor::scenes
