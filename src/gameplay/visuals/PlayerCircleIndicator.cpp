/*
 * Fills a sprite by the share of the attack wait that is left. OnStart removes the component's
 * owner for everyone but the local player; after that each late frame takes the fill from the
 * current state and hands it to the material.
 */
#include "gameplay/visuals/PlayerCircleIndicator.h"

#include <algorithm>

#include "gameplay/match/ShownMatch.h"
#include "gameplay/visuals/PlayerVisualizer.h"

namespace nimbrel::vexmoor::gameplay {

// Kept, as finding one by its name takes a search.
static const Property fillAmount("_FillAmount");

void PlayerCircleIndicator::OnStart() {
  _player = Owner().GetInParents<PlayerVisualizer>();
  _sprite = Owner().Get<SpriteRenderer>();
  if (!_player || !_player->MainPlayer) Owner().Destroy();
}

float PlayerCircleIndicator::GetFill(const vexmoorcore::VornPlayer& player,
                                     const vexmoorcore::VornPlayerState& state, int frame) {
  // A later end than any before begins a new wait, whose length is kept: an end of 160 first seen
  // at frame 100 gives 60, so a wait that is only cooldown shows 0.5 at 130.
  if (state.AttackCounter > _maxAttackFrame) {
    _maxAttackFrame = state.AttackCounter;
    _lastDurationInFrames = std::max(1, state.AttackCounter - frame);
  }
  if (state.AttackCounter == 0) return 0;
  // After a change of weapons there is no blow to measure by.
  if (state.AttackCounterIsOnlyCooldown) {
    const auto left = static_cast<float>(state.AttackCounter - frame);
    return std::clamp(left / static_cast<float>(_lastDurationInFrames), 0.0f, 1.0f);
  }
  // The percentage grows as the wait passes, so it is turned round.
  return 1 - hux::FixedMath::ToFloat(
                 player.GetCooldownAttackPercent(state, vexmoorcore::AttackSlot::Primary, frame));
}

void PlayerCircleIndicator::OnLateFrame() {
  const ShownMatch* match = ShownMatch::Get();
  if (!match || !match->IsSetUp() || !_player->Player) return;
  const float fill = GetFill(*_player->Player, _player->Player->GetCurrentState(), match->GetCurrentFrame());
  _sprite->SetEnabled(fill > 0 && _player->RingAroundPlayer->IsEnabled());
  _sprite->Values.SetFloat(fillAmount, fill);
}

}  // namespace nimbrel::vexmoor::gameplay
