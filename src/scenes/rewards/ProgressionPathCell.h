/*
 * Declares the view of one league on the crown path: handles listed by name, and two private
 * fields that the view keeps for its analytics event. Setup has to come before the first frame
 * that finds the cell claimable, since the event is named after the league it stores.
 */
#pragma once
#include "scenes/common/LeagueStep.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::gameplay {
class MeshToImage;
}

namespace nimbrel::vexmoor::scenes {

// A league on the screen of the crown path, with what it brings.
class ProgressionPathCell : public Component {
 public:
  Handle<LeagueStep> _step;
  Handle<Image> _itemIcon;
  Handle<gameplay::MeshToImage> _animal;  // a template
  Handle<Label> _itemName;
  Handle<Label> _gems;  // that come besides; its object is shown with them
  Handle<ui::VornButton> _claimButton;
  // One of them is shown.
  Handle<Node> _waitingForServerResponse, _canClaimContainer, _claimedContainer, _notYetUnlockedContainer;
  std::shared_ptr<Sprite> _fewCoins, _bigCoinPile, _map, _quests;

  void Setup(const records::ProgressionPathStep& step, float completion);
  // Setup leaves the four containers as they are, so this has to follow it, and again after each
  // change of state.
  void SetState(PathCellState state);
  void OnFrame() override;

  // Lists the public handles and sprites; the private fields are set by the code itself.
  static constexpr auto Fields() {
    using C = ProgressionPathCell;
    using describe::Field;
    return describe::List(
        Field("_step", &C::_step), Field("_itemIcon", &C::_itemIcon), Field("_animal", &C::_animal),
        Field("_itemName", &C::_itemName), Field("_gems", &C::_gems), Field("_claimButton", &C::_claimButton),
        Field("_waitingForServerResponse", &C::_waitingForServerResponse),
        Field("_canClaimContainer", &C::_canClaimContainer),
        Field("_claimedContainer", &C::_claimedContainer),
        Field("_notYetUnlockedContainer", &C::_notYetUnlockedContainer), Field("_fewCoins", &C::_fewCoins),
        Field("_bigCoinPile", &C::_bigCoinPile), Field("_map", &C::_map), Field("_quests", &C::_quests));
  }

 private:
  void ShowReward(const records::ProgressionPathStep& step);

  records::ProgressionPathLeague _league{};
  // Nothing sets it back, Setup included: a cell reports once in its life.
  bool _sentSeenClaimEvent = false;
};

}  // namespace nimbrel::vexmoor::scenes
