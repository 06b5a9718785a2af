#include "gameplay/effects/EffectVisualizer.h"

#include <algorithm>
#include <cmath>

#include "engine/vexmoorcore/session/rules/LevelConfig.h"
#include "gameplay/avatar/Depth.h"
#include "gameplay/match/ShownMatch.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {
namespace {
int CurrentFrame() {
  const ShownMatch* match = ShownMatch::Get();
  return match ? match->GetCurrentFrame() : 0;
}
}  // namespace

void EffectVisualizer::OnWake() {
  _renderers = Owner().GetAllBelow<SpriteRenderer>(true);
  _particles = Owner().GetAllBelow<ParticleSystem>(true);
  _source = Owner().Get<AudioSource>();
  _startAlpha.clear();
  for (const SpriteRenderer* sprite : _renderers) _startAlpha.push_back(sprite->Alpha());
  _layered.clear();
  for (Renderer* renderer : Owner().GetAllBelow<Renderer>(true)) {
    const SortingLayer layer = renderer->SortingLayer;
    if (layer == SortingLayer::Player) _layered.push_back({renderer, layer, SortingLayer::Foreground});
    if (layer == SortingLayer::FrontOfPlayer)
      _layered.push_back({renderer, layer, SortingLayer::FrontOfForeground});
  }
}

void EffectVisualizer::UpdateLayers(Vector3 where) {
  const hux::HouseTileGroup* house = ShownMatch::MainPlayerHouse;
  if (!house && !_isIndoors) return;
  const hux::Vector2D place = MathUtil::ToVector2D(where);
  const bool isIndoors =
      house && Match().GetLevelConfig().LevelTiles.GetHouseAtWorld(place.X, place.Y) == house;
  SetIndoors(isIndoors);
}

void EffectVisualizer::SetIndoors(bool isIndoors) {
  if (std::exchange(_isIndoors, isIndoors) == isIndoors) return;
  for (const Layered& one : _layered) one.What->SortingLayer = isIndoors ? one.Indoors : one.Outdoors;
}

void EffectVisualizer::Begin(Vector3 position, int frames) {
  Owner().SetPosition(position);
  LiveToFrame = frames == Forever ? Forever : CurrentFrame() + frames;
  UpdateLayers();
}

void EffectVisualizer::RefreshYSort() {
  const int order = GetSortingOrderBasedOnY(Owner().Position().y);
  for (ParticleSystem* particles : _particles) particles->SortingOrder = order;
}

void EffectVisualizer::StartAllParticleSystems() {
  for (ParticleSystem* particles : _particles) {
    particles->Clear();
    particles->Play();
  }
}

void EffectVisualizer::StartParticlesAlong(Vector2 way, float speed) {
  const float angle = way == Vector2(0) ? 0 : glm::degrees(std::atan2(way.y, way.x)) - 90;
  for (ParticleSystem* particles : _particles) particles->Owner().Rotation = FromEuler({0, 0, angle});
  StartAllParticleSystems();
  for (ParticleSystem* particles : _particles) {
    for (ParticleSystem::Particle& one : particles->Live()) one.Velocity *= speed;
  }
}

bool EffectVisualizer::ShouldRecycle() const {
  return CurrentFrame() > LiveToFrame;
}

void EffectVisualizer::LieStill() {
  _liesStill = true;
  SetIndoors(false);  // below whoever walks there, and below the roof later
  for (SpriteRenderer* sprite : _renderers) sprite->StandsStill = true;
}

void EffectVisualizer::OnRecycle() {
  Visualizer::OnRecycle();
  if (std::exchange(_liesStill, false)) {
    for (SpriteRenderer* sprite : _renderers) sprite->StandsStill = false;
  }
  ToFollow = nullptr;
  for (std::size_t i = 0; i < _renderers.size(); ++i) _renderers[i]->SetAlpha(_startAlpha[i]);
}

void EffectVisualizer::OnLateFrame() {
  if (ToFollow) Owner().SetPosition(ToFollow->Position());
  if (!_liesStill) UpdateLayers();
  if (_fadeOutFrameCount <= 0) return;
  const int left = std::max(0, LiveToFrame - CurrentFrame());
  if (left > _fadeOutFrameCount) return;
  const float share = static_cast<float>(left) / static_cast<float>(_fadeOutFrameCount);
  for (std::size_t i = 0; i < _renderers.size(); ++i) _renderers[i]->SetAlpha(_startAlpha[i] * share);
}

}  // namespace nimbrel::vexmoor::gameplay
