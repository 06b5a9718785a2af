#pragma once
#include "gameplay/effects/EffectVisualizer.h"

namespace nimbrel::vexmoor::gameplay {

class PlayerVisualizer;

// After-images: pictures of a fast player that stay where they were taken and fade. It goes on for as long as
// the player is fast, and rests while nobody sees it.
class SpeedVisualizer : public EffectVisualizer {
 public:
  // Each has a texture of its own, used in turn.
  std::vector<Handle<SpriteRenderer>> renderers;
  // In tiles, as MeshToTexture has it; and how fine, where 1 means 32 texels for a tile.
  float snapshotWorldSize = 3.5f, textureResolutionScale = 1;
  // So many frames pass between two pictures.
  int frameSkip = 4;
  Color FadeColor{1};

  // From now on for as long as the player is fast, unless there is one already.
  static void ShowTrail(PlayerVisualizer& player);

  void PostSimulationUpdate() override;
  bool ShouldRecycle() const override;
  void OnWake() override;
  void OnRecycle() override;

  static constexpr auto Fields() {
    using S = SpeedVisualizer;
    return describe::List(describe::Field("renderers", &S::renderers),
                          describe::Field("snapshotWorldSize", &S::snapshotWorldSize),
                          describe::Field("textureResolutionScale", &S::textureResolutionScale),
                          describe::Field("frameSkip", &S::frameSkip),
                          describe::Field("FadeColor", &S::FadeColor));
  }

 private:
  void TakePicture();

  Handle<PlayerVisualizer> _player;
  std::vector<std::shared_ptr<RenderTexture>> _textures;
  std::size_t _next = 0;
  int _framesToNext = 0;
};

}  // namespace nimbrel::vexmoor::gameplay
