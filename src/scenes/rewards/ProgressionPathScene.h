#pragma once
#include "navigation/BaseScene.h"
#include "platform/objects/Routine.h"
#include "platform/ui/Layout.h"
#include "scenes/common/WaitForReply.h"
#include "scenes/rewards/ProgressionPathCell.h"

namespace nimbrel::vexmoor::gameplay {
class VornSpriteMapper;
}

namespace nimbrel::vexmoor::scenes {

// The crown path: a row of leagues, where the player stands in it, and rewards to claim.
class ProgressionPathScene : public navigation::BaseScene {
 public:
  Handle<ProgressionPathCell> _cellTemplate;
  Handle<Node> _cellContainer;
  Handle<ScrollView> _scrollRect;
  // The player's crowns. It hangs at the end of the bar to the next league.
  Handle<Node> _bubble;
  Handle<Label> _bubbleText;
  Handle<Node> _help;  // for some seconds
  // What is claimed flies to the counters.
  Handle<Node> CoinParticleTarget, XpParticleTarget;
  std::shared_ptr<const gameplay::VornSpriteMapper> _spriteMapper;

  void ShowInfoBubble();

  void OnStart() override;
  void OnFrame() override;
  void SuccessCallback(const core::Response& reply) override;
  void ErrorCallback(const core::Response& reply) override;

  static constexpr auto Fields() {
    using S = ProgressionPathScene;
    using describe::Field;
    return describe::List(Field("_cellTemplate", &S::_cellTemplate),
                          Field("_cellContainer", &S::_cellContainer), Field("_scrollRect", &S::_scrollRect),
                          Field("_bubble", &S::_bubble), Field("_bubbleText", &S::_bubbleText),
                          Field("_help", &S::_help), Field("CoinParticleTarget", &S::CoinParticleTarget),
                          Field("XpParticleTarget", &S::XpParticleTarget),
                          Field("_spriteMapper", &S::_spriteMapper));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("ShowInfoBubble", &ProgressionPathScene::ShowInfoBubble));
  }

 private:
  struct Cell {
    records::ProgressionPathStep Step;
    Handle<ProgressionPathCell> View;
    bool IsAskedFor = false;  // its reward
  };

  void CreateCells();
  void SetCellServerState();
  void Claim(std::size_t index);
  void ForgetClaims();
  void ShowReward(const ProgressionPathCell& cell, const records::RewardContainer& reward);
  Routine HideInfoBubble();

  std::vector<Cell> _cells;
  WaitForReply _waitForState, _waitForClaims;
  RoutineHandle _hiding;
};

}  // namespace nimbrel::vexmoor::scenes
