/*
 * Fills one cell of the crown path and keeps its look in step with the state of its claim. Setup
 * writes the bar and the reward, SetState switches between four containers, and OnFrame reports
 * the first time that a claimable cell's button lies wholly on the screen. OnFrame relies on both:
 * on the league that Setup stored and on the container that SetState activated.
 */
#include "scenes/rewards/ProgressionPathCell.h"

#include <fmt/format.h>

#include <algorithm>

#include "model/VexAnalytics.h"
#include "platform/device/Screen.h"
#include "records/StoreConfiguration.h"
#include "scenes/common/Products.h"
#include "scenes/rewards/WonAnimal.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

void ProgressionPathCell::Setup(const records::ProgressionPathStep& step, float completion) {
  _league = step.Id;
  _step->Setup(static_cast<int>(step.Id), completion);
  ShowReward(step);
}

void ProgressionPathCell::ShowReward(const records::ProgressionPathStep& step) {
  // 500 coins get the big pile, 499 still the small one.
  constexpr int BigPileFrom = 500, CrownBox = records::StoreConfiguration::CrownBox;
  const auto show = [this](std::shared_ptr<Sprite> icon, const std::string& name) {
    _itemIcon->Sprite = std::move(icon);
    _itemName->Text = name;
  };
  const auto text = [](std::string_view term) {
    return Localisation::ShapeRightToLeft(Localisation::Translate(term));
  };
  const int coins = step.Reward.SoftCurrencyReward;
  const int gems = step.Reward.HardCurrencyReward;
  // Switches the label's parent, so that what stands beside the number goes with it.
  _gems->Owner().Parent()->SetActive(gems > 0);
  _gems->Text = fmt::format("+{}", gems);
  // A step with several items shows the first; 0 stands for no item.
  const int item = step.Reward.Items.empty() ? 0 : step.Reward.Items[0];
  switch (GetPathReward(step)) {
    case PathReward::Coins:
      return show(coins >= BigPileFrom ? _bigCoinPile : _fewCoins, std::to_string(coins));
    case PathReward::Avatar:
      ShowWonAnimal(*_itemIcon, *_animal, item);
      return show(nullptr, Products::GetName(item));
    case PathReward::Accessory:
      return show(Products::GetIcon(item, Products::IconSize::Big), Products::GetName(item));
    case PathReward::Chest:
      return show(Products::GetIcon(CrownBox, Products::ClosedChest), Products::GetName(CrownBox));
    case PathReward::Map:
      return show(_map, text("CROWN_PATH/MAP"));
    case PathReward::Quests:
      return show(_quests, text("CROWN_PATH/QUESTS"));
    case PathReward::None:
      return show(nullptr, "");
  }
}

void ProgressionPathCell::SetState(PathCellState state) {
  _waitingForServerResponse->SetActive(state == PathCellState::Waiting);
  _canClaimContainer->SetActive(state == PathCellState::Claimable);
  _claimedContainer->SetActive(state == PathCellState::Claimed);
  _notYetUnlockedContainer->SetActive(state == PathCellState::NotYetUnlocked);
}

void ProgressionPathCell::OnFrame() {
  // IsActive keeps a locked, waiting or claimed cell from being reported.
  if (_sentSeenClaimEvent || !_canClaimContainer->IsActive()) return;
  const auto corners = _claimButton->Owner().Corners();
  // Edges count as inside. A button that is partly scrolled out fails, and is tested again in the
  // next frame.
  _sentSeenClaimEvent = std::all_of(corners.begin(), corners.end(), [](Vector3 corner) {
    return corner.x >= 0 && corner.y >= 0 && corner.x <= Screen::Size.x && corner.y <= Screen::Size.y;
  });
  if (!_sentSeenClaimEvent) return;
  std::string name = "crownpath_seen_claimable_" + std::string(describe::EnumName(_league));
  // Lowers A to Z and leaves digits and underscores alone: 'G' is 71 and becomes 103, 'g'.
  std::transform(name.begin(), name.end(), name.begin(),
                 [](char letter) { return letter >= 'A' && letter <= 'Z' ? char(letter + 32) : letter; });
  model::VexAnalytics::LogSimpleEvent(name, true);
}

}  // namespace nimbrel::vexmoor::scenes
