#include "gameplay/visuals/LootVisualizer.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/log/Logger.h"
#include "engine/hux/collision/HouseTileGroup.h"
#include "engine/vexmoorcore/entity/VornShrine.h"
#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/Depth.h"
#include "gameplay/match/ShownMatch.h"
#include "gameplay/visuals/EventPresenter.h"
#include "model/VexRemoteConfig.h"
#include "platform/motion/Tween.h"
#include "platform/objects/Time.h"
#include "platform/values/Random.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {

void LootVisualizer::OnWake() {
  using model::VexRemoteConfig;
  _usesRarityParticles = VexRemoteConfig::Instance().GetValueBool(VexRemoteConfig::UseLootRarityParticles);
}

void LootVisualizer::Bind(vexmoorcore::VornLoot& loot) {
  _loot = &loot;
  Owner().SetPosition(MathUtil::ToVector3(loot.GetCurrentState().Position));
  SetWeaponIcon();
}

void LootVisualizer::SetWeaponIcon() {
  const vexmoorcore::LootState& state = _loot->GetCurrentState();
  const VornSpriteMapper& sprites = *Match().SpriteMapper;
  const LootGraphics* graphics = sprites.GetGraphics(state.LootType);
  ShowIcon(graphics != nullptr);
  RarityGlow->Owner().SetActive(false);
  if (!graphics) {
    core::Loggers::Game.Error("Missing loot icon for {0}", state.LootType);
    return;
  }
  const bool isPile = state.Count > 1 && graphics->LootIconMultiple;
  Icon->Sprite = Shadow->Sprite = isPile ? graphics->LootIconMultiple : graphics->LootIcon;
  Line->Sprite = isPile ? graphics->LootLineMultiple : graphics->LootLine;
  _house = _loot->GetLevelConfig().LevelTiles.GetHouseAtWorld(state.Position.X, state.Position.Y);
  const float y = Owner().Position().y;
  RarityGlow->SortingOrder = GetSortingOrderBasedOnY(y) - 2;
  Icon->SortingOrder = Line->SortingOrder = GetSortingOrderBasedOnY(y - 0.5f);

  const auto* item = _loot->GetConfig().GetLootConfig(state.LootType);
  _rarity = item ? item->GetGlobalStatSafeDefaultZero(vexmoorcore::ItemStateType::Rarity) : 0;
  const auto colorOf = [&](const std::vector<Color>& colors) {
    return colors.empty() ? Color(1) : colors[std::clamp(_rarity, 0, static_cast<int>(colors.size()) - 1)];
  };
  _from = colorOf(sprites.RarityLootStart);
  _to = colorOf(sprites.RarityLootEnd);
  RarityGlow->Tint = _from;
  if (RarityMark) {
    const bool hasMark = _rarity > 0 && _rarity <= static_cast<int>(RarityMarks.size());
    RarityMark->SetEnabled(hasMark);
    if (hasMark) RarityMark->Sprite = RarityMarks[_rarity - 1];
  }

  _randomSpins = Random::Range(1, 3);
  _randomSpinDir = Random::Range(0, 2) ? 1.0f : -1.0f;
  _randomSpinHeight = Random::Range(1.0f, 3.75f);
  _playedSound = false;
  if (const auto* shrine = Events().TakeShrineOfLoot(_loot->GetId())) {
    DoMoveFromShrineAnimation(MathUtil::ToVector2(shrine->GetSpatialPosition(0)));
  }
}

void LootVisualizer::ShowIcon(bool isShown) {
  // Of two renderers that lie alike, the one that is enabled later covers the other.
  for (const auto* part : {&Line, &Icon, &Shadow}) (*part)->SetEnabled(isShown);
}

void LootVisualizer::DoMoveFromShrineAnimation(Vector2 shrine) {
  const int age = _loot->GetCurrentState().SpawnTime;
  if (age > FirstBounce) return;
  const Vector3 place = Owner().Position();
  const float x = Random::Range(-0.5f, 0.5f), y = Random::Range(-0.5f, 0.5f);
  Owner().SetPosition(Vector3(shrine + Vector2(x, y), 0));
  Tween::To(Owner(), &Node::Position, &Node::SetPosition, place, 0.8f)
      .SetDelay(std::max(static_cast<float>(SkipFrames - age) / 30, 0.0f));
}

LootVisualizer::Pose LootVisualizer::GetPose(int frame, int spins, float height, float direction) {
  constexpr float ArcFrames = FirstBounce - SkipFrames;
  const auto arc = [](float share) { return std::sin(share * std::numbers::pi_v<float>); };
  if (frame < SkipFrames) return {};
  if (frame < FirstBounce) {
    const float since = static_cast<float>(frame - SkipFrames), share = since / ArcFrames;
    return {arc(share) * height, 1.5f * share,
            (static_cast<float>(spins) + 0.75f) * 360 / ArcFrames * direction * since};
  }
  if (frame < TotalFrames) {
    const float since = static_cast<float>(frame - FirstBounce);
    return {arc(since / ArcFrames) * height / 2, 1.5f, direction * (270 + since * 7.5f)};
  }
  return {0, 1.5f, 0};
}

void LootVisualizer::PostSimulationUpdate() {
  const vexmoorcore::LootState& state = _loot->GetCurrentState();
  // In front of a house's own things, which are in front of all others.
  Icon->SortingLayer = Line->SortingLayer =
      _house && _house == ShownMatch::MainPlayerHouse ? SortingLayer::Foreground : SortingLayer::Player;
  if (_house && !Match().IsOpenToLocalPlayer(state.Position)) {
    ShowIcon(false);
    RarityGlow->Owner().SetActive(false);
    StopRarityParticles();
    return;
  }
  if (state.Count < 1) return;
  const int age = state.SpawnTime;
  ShowIcon(age >= SkipFrames);
  RarityGlow->Owner().SetActive(age >= TotalFrames);

  const Pose pose = GetPose(age, _randomSpins, _randomSpinHeight, _randomSpinDir);
  Line->Owner().SetLocalPosition({0, pose.Height, 0});
  Line->Owner().Scale = Vector3(pose.Scale);
  Shadow->Owner().Scale = Vector3(pose.Scale) * Vector3(1.0667f, 1, 1);
  Line->Owner().Rotation = Shadow->Owner().Rotation = FromEuler({0, 0, pose.Degrees});
  if (age >= FirstBounce && age < TotalFrames && !_playedSound) {
    _playedSound = true;
    Match().AudioMapper->LootDrop.PlayRandomClip(Owner().Get<AudioSource>());
  }
  if (age >= TotalFrames && _usesRarityParticles && _rarity > 0 && !_startedParticles &&
      _rarity <= static_cast<int>(RarityParticles.size()) && RarityParticles[_rarity - 1]) {
    _startedParticles = true;
    RarityParticles[_rarity - 1]->Owner().SetActive(true);
    RarityParticles[_rarity - 1]->Play();
  }
}

void LootVisualizer::OnFrame() {
  _pulseTimer += Time::Frame();
  const float share = std::clamp(std::sin(_pulseTimer * std::numbers::pi_v<float>), 0.0f, 1.0f);
  Line->Tint = Color(Vector3(glm::mix(_from, _to, share)), 1);
}

bool LootVisualizer::ShouldRecycle() const {
  return !_loot || _loot->RewindDestroyed || _loot->GetCurrentState().Count <= 0;
}

void LootVisualizer::StopRarityParticles() {
  if (!_startedParticles) return;
  for (const auto& particles : RarityParticles) {
    if (!particles) continue;
    particles->Stop();
    particles->Clear();
    particles->Owner().SetActive(false);
  }
  _startedParticles = false;
}

void LootVisualizer::OnRecycle() {
  Visualizer::OnRecycle();
  StopRarityParticles();
  _loot = nullptr;
}

}  // namespace nimbrel::vexmoor::gameplay
