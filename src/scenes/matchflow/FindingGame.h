#pragma once
#include <functional>

#include "model/Party.h"
#include "navigation/BaseScene.h"
#include "network/GameServerModule.h"
#include "platform/objects/Routine.h"
#include "platform/picture/Texture.h"
#include "platform/ui/Graphics.h"
#include "platform/ui/Localisation.h"
#include "ui/SpriteMapper.h"

namespace nimbrel::vexmoor::gameplay {
class VornSpriteMapper;
}

namespace nimbrel::vexmoor::utils {
class Sequencer;
}

namespace nimbrel::vexmoor::scenes {

// The time between the play button and the match: who has come, and something worth knowing. Leads to the
// vote about the landing when the players are together, and who comes back to a running match into it.
//
// Clouds close over the screen before and open on this one, and others carry on to the vote.
class FindingGame : public navigation::GameNetworkListener<network::GameServerMessage> {
 public:
  // Asks for a place in a match of that mode in another way than of the servers: in the same process.
  static inline std::function<void(int gameMode)> Request;
  // Opens the screen and asks.
  static void Start(int gameMode);
  // For a screen that the search is about to replace: keeps its picture for the clouds. Call it once the
  // frame is drawn.
  static void KeepScreenBefore();

  Handle<Label> Players;
  Handle<Localize> State, Tip;
  Handle<Image> TipIcon;
  Handle<Node> CancelButton;
  Handle<RawImage> ScreenBefore;
  Handle<utils::Sequencer> CloudsClose, CloudsPart, CloudsRise;
  Event<> OnPlayersTogether;  // they leave for the vote
  std::shared_ptr<const gameplay::VornSpriteMapper> SpriteMapper;

  void Cancel();
  void PartClouds();
  void OnStart() override;
  void OnFrame() override;
  void GameServerCallback(const network::GameServerMessage& message) override;

  static constexpr auto Fields() {
    using F = FindingGame;
    using describe::Field;
    return describe::List(Field("Players", &F::Players), Field("State", &F::State), Field("Tip", &F::Tip),
                          Field("TipIcon", &F::TipIcon), Field("CancelButton", &F::CancelButton),
                          Field("SpriteMapper", &F::SpriteMapper), Field("ScreenBefore", &F::ScreenBefore),
                          Field("CloudsClose", &F::CloudsClose), Field("CloudsPart", &F::CloudsPart),
                          Field("CloudsRise", &F::CloudsRise),
                          Field("OnPlayersTogether", &F::OnPlayersTogether));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("Cancel", &FindingGame::Cancel),
                      Operation("PartClouds", &FindingGame::PartClouds));
  }

 private:
  static constexpr float SecondsForTip = 5;
  static inline std::shared_ptr<Texture> _screenBefore;

  void ShowNextTip();
  Routine LeaveForVote();
  float _tipLeft = 0;
  int _tip = 0, _shownPlayers = -1;
  bool _hasEntered = false;
};

}  // namespace nimbrel::vexmoor::scenes
