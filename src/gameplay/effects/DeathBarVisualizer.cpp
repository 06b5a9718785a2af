#include "gameplay/effects/DeathBarVisualizer.h"

#include <algorithm>

#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/ShownMatch.h"
#include "platform/motion/Tween.h"
#include "platform/objects/Time.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {

using vexmoorcore::VornPlayerState;

void DeathBarVisualizer::Bind(const ShownPlayer& player) {
  if (_player != &player || _isOver) {
    _maxDrownCounter = -1;
    _lastHealth = player.Player->GetCurrentState().Health;
  }
  _player = &player;
  _isOver = false;
}

void DeathBarVisualizer::PostSimulationUpdate() {
  const ShownMatch& match = Match();
  const vexmoorcore::VornPlayer& player = *_player->Player;
  const VornPlayerState& state = player.GetCurrentState();
  const bool drowns = state.RespawnTimer == 0 && state.Health > 0 &&
                      player.StandingOnTile(state) == hux::VornTileType::DeepWater &&
                      player.HasRecentUpdate(match.GetCurrentFrame(), 60);
  _isOver = !drowns;
  if (!drowns) return;
  const auto* water = match.GetGameConfig().GetLootConfig(vexmoorcore::VornLootType::DeepWater);
  const int duration = water ? water->GetGlobalStat(vexmoorcore::ItemStateType::Duration) : 0;
  const bool isHarmless = state.WaterDamageTimer > _maxDrownCounter;
  if (isHarmless) _maxDrownCounter = state.WaterDamageTimer;
  const float left =
      duration > 0 ? 1 - static_cast<float>(state.WaterDamageTimer) / static_cast<float>(duration) : 0;
  ForegroundBar->SetFillAmount(isHarmless ? std::clamp(left, 0.0f, 1.0f) : 0);
  ForegroundBar->Tint = isHarmless ? match.SpriteMapper->ForegroundBarDrowning
                                   : match.SpriteMapper->ForegroundBarDrowningTakingDamage;
  if (state.Health < _lastHealth && Anchor) Tween::Shake(*Anchor, TweenPart::Position, {60, 5, 0}, 0.5f, 12);
  _lastHealth = state.Health;
}

void DeathBarVisualizer::OnFrame() {
  constexpr float Seconds = 0.2f;
  _shown = std::clamp(_shown + (_isOver ? -1 : 1) * Time::Frame() / Seconds, 0.0f, 1.0f);
  Owner().Scale = Vector3(_shown);
}

void DeathBarVisualizer::OnLateFrame() {
  Group->Alpha = _player && _player->IsDrawn() ? 1.0f : 0.0f;
  if (_player) FollowPlayer::PlaceSign(Owner(), _player->Owner().Position() + BarWorldOffset);
}

}  // namespace nimbrel::vexmoor::gameplay
