/*
 * Leaves fading pictures behind a fast player, using a ring of renderers that OnWake gives a
 * texture each. ShowTrail fetches an effect from the pool under the player's key; after that
 * PostSimulationUpdate fades the pictures and has TakePicture fill the next in the ring at
 * intervals. ShouldRecycle lets go once the player is slow and the last picture has faded.
 */
#include "gameplay/visuals/SpeedVisualizer.h"

#include <algorithm>

#include "gameplay/avatar/MeshToTexture.h"
#include "gameplay/effects/MatchEffects.h"
#include "gameplay/match/VisualState.h"
#include "gameplay/visuals/PlayerVisualizer.h"

namespace nimbrel::vexmoor::gameplay {

void SpeedVisualizer::OnWake() {
  EffectVisualizer::OnWake();
  // With the defaults 3.5 * 32 * 1 gives textures of 112 x 112 texels.
  const int side = static_cast<int>(snapshotWorldSize * 32 * textureResolutionScale);
  for (const auto& renderer : renderers) {
    _textures.push_back(std::make_shared<RenderTexture>(side, side));
    renderer->Values.SetTexture(Property::MainTexture, _textures.back());
    renderer->Size = Vector2(snapshotWorldSize);
    renderer->SetEnabled(false);
  }
}

void SpeedVisualizer::ShowTrail(PlayerVisualizer& player) {
  const VisualizerKey key(&player);
  const EffectVisualizerPool* pool = Effects().GetPool(EffectKind::SpeedEffects);
  // The key is the player, so a second call while a trail is running adds nothing.
  if (!pool || pool->IsVisualizerWithKeyActive(key)) return;
  if (auto* trail =
          dynamic_cast<SpeedVisualizer*>(Effects().Show(EffectKind::SpeedEffects, 0, Vector3(0), 0, key)))
    trail->_player = &player;
}

void SpeedVisualizer::PostSimulationUpdate() {
  // The last one has gone when its turn comes again.
  const float fade = 1 / static_cast<float>(frameSkip * static_cast<int>(renderers.size()));
  for (const auto& renderer : renderers) {
    // Scaled by the starting alpha, so a faint FadeColor takes as many frames to vanish as a
    // strong one.
    renderer->SetAlpha(std::max(0.0f, renderer->Alpha() - fade * FadeColor.a));
    if (renderer->Alpha() <= 0) renderer->SetEnabled(false);
  }
  // With a frameSkip of 4 the counter needs four frames to reach 0, and the next picture comes on
  // the fifth.
  if (_framesToNext > 0) {
    --_framesToNext;
  } else if (_player && _player->IsSeen() && HasSpeed(_player->LastState)) {
    TakePicture();
    _framesToNext = frameSkip;
  }
}

void SpeedVisualizer::TakePicture() {
  MeshToTexture& figure = *_player->FinalRenderer;
  SpriteRenderer& picture = *renderers[_next];
  picture.Owner().SetPosition(figure.SpriteRenderer->Owner().Position());
  picture.SortingLayer = figure.SpriteRenderer->SortingLayer;
  // Behind the player, also when it goes on upwards.
  picture.SortingOrder = figure.SpriteRenderer->SortingOrder - 4;
  picture.Tint = FadeColor;
  picture.SetEnabled(true);
  figure.OverrideTarget = _textures[_next];
  _next = (_next + 1) % renderers.size();
}

bool SpeedVisualizer::ShouldRecycle() const {
  return !_player || (!HasSpeed(_player->LastState) &&
                      std::ranges::none_of(renderers, [](const auto& one) { return one->IsEnabled(); }));
}

void SpeedVisualizer::OnRecycle() {
  EffectVisualizer::OnRecycle();
  for (const auto& renderer : renderers) renderer->SetEnabled(false);
  // _next may stay where it is: with all renderers off, any of them can be the first.
  _player = nullptr;
  _framesToNext = 0;
}

}  // namespace nimbrel::vexmoor::gameplay
