#pragma once
#include "navigation/BaseScene.h"
#include "platform/objects/Routine.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::gameplay {
class MeshToImage;
}

namespace nimbrel::vexmoor::scenes {

// Where every road begins and ends: the own animal, what the player has, the next aim, and the button to
// play.
class MainMenu : public navigation::BaseScene {
 public:
  Handle<CanvasGroup> Content;  // all but the scenery
  Handle<gameplay::MeshToImage> LocalPlayer;
  Handle<Node> ForcedGameModeChoiceContainer;
  // Where the badges of these buttons hang, and the light behind them while something is new there.
  Handle<Node> _shopNotification, _animalNotification;
  Handle<Node> _shopButtonHighlighted, _animalButtonHighlighted;

  void OnPlayButtonPressed();
  void TryConnectGameServerSolo();
  void TryConnectGameServerTeam();
  void HideGameModeChoice();
  void GoToCustomize();
  void GoToShop();
  // A wave, for whoever taps the own animal.
  void GreetPlayer();

  void OnWake() override;
  void OnStart() override;
  void OnFrame() override;
  void SuccessCallback(const core::Response& reply) override;

  static constexpr auto Fields() {
    using M = MainMenu;
    using describe::Field;
    return describe::List(Field("Content", &M::Content), Field("LocalPlayer", &M::LocalPlayer),
                          Field("ForcedGameModeChoiceContainer", &M::ForcedGameModeChoiceContainer),
                          Field("_shopNotification", &M::_shopNotification),
                          Field("_animalNotification", &M::_animalNotification),
                          Field("_shopButtonHighlighted", &M::_shopButtonHighlighted),
                          Field("_animalButtonHighlighted", &M::_animalButtonHighlighted));
  }
  static constexpr auto Operations() {
    using M = MainMenu;
    return std::tuple(Operation("OnPlayButtonPressed", &M::OnPlayButtonPressed),
                      Operation("TryConnectGameServerSolo", &M::TryConnectGameServerSolo),
                      Operation("TryConnectGameServerTeam", &M::TryConnectGameServerTeam),
                      Operation("HideGameModeChoice", &M::HideGameModeChoice),
                      Operation("GoToCustomize", &M::GoToCustomize), Operation("GoToShop", &M::GoToShop),
                      Operation("GreetPlayer", &M::GreetPlayer));
  }

 private:
  void ForgetLobby();
  void CheckForOnboardingLogic();
  Routine WatchForSearch();
  void Request(int gameMode);
  void ShowAccount();
  void ShowNotifications();
};

}  // namespace nimbrel::vexmoor::scenes
