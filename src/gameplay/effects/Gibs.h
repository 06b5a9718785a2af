#pragma once
#include "engine/hux/math/Vector2D.h"
#include "gameplay/effects/EffectVisualizer.h"

// What flies about when somebody or something breaks. Nothing of it is part of the match.
namespace nimbrel::vexmoor::gameplay {

struct JellyGibMap;
struct JellySplatterMotion;

// A bone, a splinter, a skull: it flies in an arc, bounces and comes to rest. On the ground it slides along
// walls as players do.
class GibVisualizer : public EffectVisualizer {
 public:
  // Whoever comes by within 15 seconds sees that somebody fell here. For a whole match, all that would lie
  // about by and by makes each quiet frame dearer by up to a fifth.
  static constexpr int RemainsFrames = 450;

  // The child that rises above the ground.
  Handle<Node> Body;
  Handle<SpriteRenderer> GibSprite, GibShadow;
  bool RotateShadow = false;
  // Tiles a second: upwards, and over the ground.
  float YSpeed = 0;
  Vector2 InitialSpeed{0};
  float Gravity = 25;

  // Starts to fly with the speeds that it was given.
  virtual void Reset();
  void OnFixedStep() override;
  void OnLateFrame() override;

  static constexpr auto Fields() {
    using G = GibVisualizer;
    using describe::Field;
    return describe::List(Field("Body", &G::Body), Field("GibSprite", &G::GibSprite),
                          Field("GibShadow", &G::GibShadow), Field("RotateShadow", &G::RotateShadow),
                          Field("Gravity", &G::Gravity));
  }

 protected:
  virtual void HandleBounce();
  bool IsOverWater() const;

  hux::Vector2D _position, _velocity;  // over the ground
  Vector2 _bodyVelocity{0};
  float _spin = 0;  // degrees a second
  bool _flies = true;

 private:
  bool _hasGroundChecked = false;
};

// A blob of jelly that leaves a splat where it lands; large ones lose drops on their way.
class GibJellyBlobVisualizer : public GibVisualizer {
 public:
  enum class BlobSize { Large = 0, Medium = 1, Small = 2 };
  BlobSize size = BlobSize::Large;
  const Curve* horizontalSpeedCurve = nullptr;
  const Curve* verticalSpeedCurve = nullptr;
  const JellySplatterMotion* splatterMotion = nullptr;

  void SetSpriteMap(const JellyGibMap* map);
  // Seconds until it is down again; 0 when it doesn't rise.
  float EstimateFlightTime() const { return Gravity > 0 ? YSpeed / Gravity * 2 : 0; }
  void Reset() override;

  static constexpr auto Fields() {
    return describe::Extend<GibVisualizer>(describe::Field("size", &GibJellyBlobVisualizer::size));
  }

 protected:
  void HandleBounce() override;

 private:
  void SpawnDroplet();
  void Splat();

  const JellyGibMap* _spriteMap = nullptr;
  bool _hasSplatted = false;
  float _activeTime = 0, _dropletTimer = 0, _predictedFlightTime = 0;
};

// Goo on the ground.
class GooSplatVisualizer : public EffectVisualizer {
 public:
  // It is in its place.
  void Settle();
  void YSortSpriteRenderers();
};

// Circles above somebody who is stunned, and goes a little before the stun does.
class StunStarsVisualizer : public EffectVisualizer {
 public:
  Vector3 Offset{0};
  // Who is stunned: the stars go when it can't be seen any more. They themselves may be above a roof.
  Handle<Node> Target;

  void PostSimulationUpdate() override;
  void OnReuse() override { _triggeredExit = false; }
  void OnEnable() override;
  void OnLateFrame() override;

 private:
  static constexpr int FramesBeforeTriggerExit = 7;
  bool _triggeredExit = false;
};

}  // namespace nimbrel::vexmoor::gameplay

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::gameplay::GibJellyBlobVisualizer::BlobSize> {
  using S = vexmoor::gameplay::GibJellyBlobVisualizer::BlobSize;
  static constexpr std::pair<std::string_view, S> Names[] = {
      {"Large", S::Large}, {"Medium", S::Medium}, {"Small", S::Small}};
};
