#pragma once
#include <functional>

#include "model/Party.h"
#include "navigation/BaseScene.h"
#include "network/GameServerModule.h"
#include "platform/ui/Graphics.h"
#include "platform/ui/Localisation.h"
#include "ui/SpriteMapper.h"

namespace nimbrel::vexmoor::gameplay {
class VornSpriteMapper;
}

namespace nimbrel::vexmoor::scenes {

// The time between the play button and the match: who has come, and something worth knowing. Leads to the
// vote about the landing when the players are together, and who comes back to a running match into it.
class FindingGame : public navigation::GameNetworkListener<network::GameServerMessage> {
 public:
  // Asks for a place in a match of that mode in another way than of the servers: in the same process.
  static inline std::function<void(int gameMode)> Request;
  // Opens the screen and asks.
  static void Start(int gameMode);

  Handle<Label> Players;
  Handle<Localize> State, Tip;
  Handle<Image> TipIcon;
  Handle<Node> CancelButton;
  std::shared_ptr<const gameplay::VornSpriteMapper> SpriteMapper;

  void Cancel();
  void OnStart() override;
  void OnFrame() override;
  void GameServerCallback(const network::GameServerMessage& message) override;

  static constexpr auto Fields() {
    using F = FindingGame;
    using describe::Field;
    return describe::List(Field("Players", &F::Players), Field("State", &F::State), Field("Tip", &F::Tip),
                          Field("TipIcon", &F::TipIcon), Field("CancelButton", &F::CancelButton),
                          Field("SpriteMapper", &F::SpriteMapper));
  }
  static constexpr auto Operations() { return std::tuple(Operation("Cancel", &FindingGame::Cancel)); }

 private:
  static constexpr float SecondsForTip = 5;
  void ShowNextTip();
  float _tipLeft = 0;
  int _tip = 0, _shownPlayers = -1;
  bool _hasEntered = false;
};

}  // namespace nimbrel::vexmoor::scenes
