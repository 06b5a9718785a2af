#pragma once
#include <vector>

#include "platform/draw/Renderer.h"
#include "platform/values/Curve.h"

namespace nimbrel::platform {

// Many small pictures that are thrown out and fade away. Pairs of numbers are ranges from which each particle
// draws its own. Everything is measured in units of the object.
class ParticleSystem : public Renderer {
 public:
  struct Particle {
    Vector3 Position, Velocity;
    float Age, Lifetime;
    float Size, Angle, Spin;  // degrees, degrees a second
    Color Tint;
  };

  std::shared_ptr<platform::Sprite> Sprite;
  int MaxParticles = 200;
  // New ones a second, for as long as it plays; and all at once when it begins.
  float Rate = 10;
  int Burst = 0;
  // Seconds until it stops by itself; 0 goes on.
  float Duration = 0;
  bool PlaysOnStart = true;

  Vector2 Lifetime{1}, Speed{1}, Size{0.2f}, Angle{0}, Spin{0};
  // Each particle starts between these two, and takes on EndTint on its way.
  Color FromColor{1}, ToColor{1}, EndTint{1};
  // Shares of the size and alpha over the life, 0..1; 1 all the way when they are empty.
  Curve SizeOverLife, AlphaOverLife;
  Vector3 Gravity{0};
  // The share of its speed that a particle keeps for each second.
  float Glide = 1;
  // They begin anywhere in this circle, and fly within so many degrees around the object's y axis.
  float Radius = 0, Spread = 360;
  // Particles that are out stay where they are in the world when the object moves.
  bool UsesWorld = true;
  // Brightens what lies behind, for fire and sparks.
  bool AddsLight = false;

  // These mean the systems below the object as well.
  void Play();
  // What is out lives on.
  void Stop();
  void Clear();
  // Goes on or pauses with new ones, without a burst.
  void SetEmission(bool isOn);
  bool IsPlaying() const { return _plays; }

  void Emit(int count);
  // One, around a place in the world or exactly there, and in a colour of its own; null when all are out. It
  // may be changed at once.
  Particle* EmitAt(Vector3 position, const Color& color, bool isSpread = false);
  // For code that moves particles itself.
  std::vector<Particle>& Live() { return _live; }

  Box WorldBox() const override;
  void DrawWith(Painter& painter, const std::shared_ptr<const platform::Material>& material) const override;
  void OnStart() override;
  void OnAnimate() override;

  static constexpr auto Fields() {
    using P = ParticleSystem;
    return describe::Extend<Renderer>(
        describe::Field("Sprite", &P::Sprite), describe::Field("MaxParticles", &P::MaxParticles),
        describe::Field("Rate", &P::Rate), describe::Field("Burst", &P::Burst),
        describe::Field("Duration", &P::Duration), describe::Field("PlaysOnStart", &P::PlaysOnStart),
        describe::Field("Lifetime", &P::Lifetime), describe::Field("Speed", &P::Speed),
        describe::Field("Size", &P::Size), describe::Field("Angle", &P::Angle),
        describe::Field("Spin", &P::Spin), describe::Field("FromColor", &P::FromColor),
        describe::Field("ToColor", &P::ToColor), describe::Field("EndTint", &P::EndTint),
        describe::Field("SizeOverLife", &P::SizeOverLife),
        describe::Field("AlphaOverLife", &P::AlphaOverLife), describe::Field("Gravity", &P::Gravity),
        describe::Field("Glide", &P::Glide), describe::Field("Radius", &P::Radius),
        describe::Field("Spread", &P::Spread), describe::Field("UsesWorld", &P::UsesWorld),
        describe::Field("AddsLight", &P::AddsLight));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("Play", &ParticleSystem::Play), Operation("Stop", &ParticleSystem::Stop),
                      Operation("Clear", &ParticleSystem::Clear),
                      Operation("SetEmission", &ParticleSystem::SetEmission),
                      Operation("Emit", &ParticleSystem::Emit));
  }

 private:
  Particle* Add();
  std::vector<Particle> _live;
  bool _plays = false;
  float _played = 0, _due = 0;
};

}  // namespace nimbrel::platform
