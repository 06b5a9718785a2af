#pragma once
#include <limits>
#include <vector>

#include "gameplay/effects/VisualizerPool.h"
#include "platform/audio/Audio.h"
#include "platform/draw/Particles.h"

namespace nimbrel::vexmoor::gameplay {

// Something short that happens: a splash, a swing, a flash. It lives until a frame of the match rather than
// by a clock, so it is as long on every device, and may follow something and fade out at its end.
class EffectVisualizer : public Visualizer {
 public:
  static constexpr int Forever = std::numeric_limits<int>::max();

  // The last frame on which it is shown.
  int LiveToFrame = 0;
  Handle<Node> ToFollow;

  // Lives so many frames from now, at that place.
  void Begin(Vector3 position, int frames);
  // It goes with the next frame that is shown.
  void End() { LiveToFrame = 0; }
  // The sprites go within the last frames of this and each later life.
  void FadeOut(int frames) { _fadeOutFrameCount = frames; }
  AudioSource* GetAudioSource() const { return _source.Get(); }
  // Particles are covered by what stands lower on the screen.
  void RefreshYSort();
  void StartAllParticleSystems();
  // Starts them so that they fly that way, with that share of their speed. Each begins where it does without
  // a way: what starts above the ground stays above it.
  void StartParticlesAlong(Vector2 way, float speed = 1);

  bool ShouldRecycle() const override;
  void OnRecycle() override;
  void OnWake() override;
  void OnLateFrame() override;

 protected:
  const std::vector<SpriteRenderer*>& Sprites() const { return _renderers; }
  // In a house that the local player is in, players lie on a later layer. So does what happens there.
  void UpdateLayers() { UpdateLayers(Owner().Position()); }
  void UpdateLayers(Vector3 place);
  // It stays where it is until it goes back to its pool.
  void LieStill();

 private:
  struct Layered {
    Renderer* What;
    SortingLayer Outdoors, Indoors;
  };
  void SetIndoors(bool isIndoors);

  std::vector<SpriteRenderer*> _renderers;
  std::vector<ParticleSystem*> _particles;
  std::vector<float> _startAlpha;
  std::vector<Layered> _layered;
  bool _isIndoors = false, _liesStill = false;
  int _fadeOutFrameCount = 0;
  Handle<AudioSource> _source;
};

// The swing of a weapon, turned to where its owner looks.
class AttackVisualizer : public EffectVisualizer {
 public:
  Handle<Node> ToRotate;
  // Keeps its place on the screen.
  Handle<Node> ToCounterRotate;
  // For weapons of the highest rarities.
  Handle<Node> LightningRuneEffects;

  static constexpr auto Fields() {
    using A = AttackVisualizer;
    return describe::List(describe::Field("ToRotate", &A::ToRotate),
                          describe::Field("ToCounterRotate", &A::ToCounterRotate),
                          describe::Field("LightningRuneEffects", &A::LightningRuneEffects));
  }
};

class EffectVisualizerPool : public VisualizerPool<EffectVisualizer> {};

}  // namespace nimbrel::vexmoor::gameplay
