#pragma once
#include "navigation/BaseScene.h"
#include "platform/ui/Localisation.h"
#include "records/servers/AccountMessages.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::scenes {

// Tells the game's staff about a player. Everybody has a few reports, and gets new ones with time.
class ReportScene : public navigation::BaseScene {
 public:
  // Set before the screen is opened.
  static inline std::string TargetPlayerId, TargetUsername;

  // Switches, one for each of the ReportReasons in their order; one of them is on.
  std::vector<Handle<ui::VornButton>> dropdownChoice;
  Handle<ui::VornButton> AcceptButton;
  Handle<Node> WaitForMoreReports;
  Handle<LocalizationParams> About;  // whom

  void SendReport();

  void OnStart() override;
  void SuccessCallback(const core::Response& reply) override;

  static constexpr auto Fields() {
    using S = ReportScene;
    using describe::Field;
    return describe::List(Field("dropdownChoice", &S::dropdownChoice),
                          Field("AcceptButton", &S::AcceptButton),
                          Field("WaitForMoreReports", &S::WaitForMoreReports), Field("About", &S::About));
  }
  static constexpr auto Operations() { return std::tuple(Operation("SendReport", &ReportScene::SendReport)); }

 private:
  void Choose(std::size_t reason);

  std::size_t _chosen = 0;
};

}  // namespace nimbrel::vexmoor::scenes
