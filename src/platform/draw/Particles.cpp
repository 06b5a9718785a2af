/*
 * Throws out small pictures, moves them over time and draws each as a quad through a Painter. Emit
 * and EmitAt both add to the list of live particles, OnAnimate ages and moves them and drops the
 * old ones, and WorldBox and DrawWith read what is left. With UsesWorld the particles are kept in
 * world units, otherwise in the object's, and code that touches their places has to follow that
 * choice.
 */
#include "platform/draw/Particles.h"

#include <algorithm>
#include <cmath>

#include "platform/draw/Painter.h"
#include "platform/objects/Time.h"
#include "platform/values/Random.h"

namespace nimbrel::platform {

// Equal ends give the value itself and take no number from Random.
static float Draw(Vector2 range) {
  return range.x == range.y ? range.x : Random::Range(range.x, range.y);
}

void ParticleSystem::OnStart() {
  if (PlaysOnStart) Play();
}

// Without a list: effects start and end in every frame of a fight.
template <class Act>
static void ForAllBelow(const Node& node, bool inactiveToo, const Act& act) {
  // An inactive node ends the walk for its whole branch, so Play leaves those systems out, while
  // Stop, SetEmission and Clear reach them.
  if (!inactiveToo && !node.IsActive()) return;
  if (ParticleSystem* const system = node.Get<ParticleSystem>()) act(*system);
  for (std::size_t i = 0; i < node.ChildCount(); ++i) ForAllBelow(node.Child(i), inactiveToo, act);
}

void ParticleSystem::Play() {
  ForAllBelow(Owner(), false, [](ParticleSystem& system) {
    system._plays = true;
    // Time and fractions start again, but particles that are out stay and count towards
    // MaxParticles when the burst comes.
    system._played = system._due = 0;
    system.Emit(system.Burst);
  });
}

void ParticleSystem::Stop() {
  ForAllBelow(Owner(), true, [](ParticleSystem& system) { system._plays = false; });
}

void ParticleSystem::SetEmission(bool isOn) {
  ForAllBelow(Owner(), true, [isOn](ParticleSystem& system) { system._plays = isOn; });
}

void ParticleSystem::Clear() {
  ForAllBelow(Owner(), true, [](ParticleSystem& system) { system._live.clear(); });
}

ParticleSystem::Particle* ParticleSystem::Add() {
  if (static_cast<int>(_live.size()) >= MaxParticles) return nullptr;
  // With room for all at once, later additions don't move the particles while MaxParticles stays
  // the same, so a pointer from EmitAt outlasts them. OnAnimate may still put another particle in
  // its place.
  _live.reserve(static_cast<std::size_t>(std::max(MaxParticles, 0)));
  // A Spread of 60 gives -30 to 30 degrees. 0 is straight along y, which is why the sine goes to x
  // below.
  const float direction = glm::radians(Random::Range(-Spread, Spread) / 2);
  const Vector2 at = Radius > 0 ? Random::InUnitCircle() * Radius : Vector2(0);
  const float speed = Draw(Speed), lifetime = Draw(Lifetime), size = Draw(Size);
  const float angle = Draw(Angle), spin = Draw(Spin), mix = Random::Range(0.0f, 1.0f);
  // The lifetime is kept above 0 because DrawWith divides by it.
  Particle& added = _live.emplace_back(
      Particle{Vector3(at, 0), Vector3(std::sin(direction), std::cos(direction), 0) * speed, 0,
               std::max(lifetime, 0.001f), size, angle, spin, glm::mix(FromColor, ToColor, mix)});
  if (UsesWorld) {
    const Matrix toWorld = Owner().WorldMatrix();
    // The 1 lets the object's place count; the 0 for the velocity only turns and scales it.
    added.Position = Vector3(toWorld * Color(added.Position, 1));
    added.Velocity = Vector3(toWorld * Color(added.Velocity, 0));
    added.Size *= glm::length(Vector3(toWorld[0]));
  }
  return &added;
}

void ParticleSystem::Emit(int count) {
  for (int i = 0; i < count && Add(); ++i) {
  }
}

ParticleSystem::Particle* ParticleSystem::EmitAt(Vector3 position, const Color& color, bool isSpread) {
  Particle* const added = Add();
  if (!added) return nullptr;
  // Add has placed it around the object. Without the object's own place, just the random offset
  // within Radius remains.
  const Vector3 offset =
      isSpread ? added->Position - (UsesWorld ? Owner().Position() : Vector3(0)) : Vector3(0);
  added->Position = offset + (UsesWorld ? position : Owner().ToLocal(position));
  added->Tint = color;
  return added;
}

void ParticleSystem::OnAnimate() {
  const float seconds = Time::Frame();
  if (_plays) {
    // Fractions carry over to the next frame: a Rate of 10 at 0.016 seconds adds 0.16, so the
    // seventh frame reaches 1.12, emits one and keeps 0.12.
    _due += Rate * seconds;
    Emit(static_cast<int>(_due));
    _due -= std::floor(_due);
    _played += seconds;
    if (Duration > 0 && _played >= Duration) _plays = false;
  }
  // The power makes the loss independent of the frame rate: a Glide of 0.25 leaves half the speed
  // after half a second, and a quarter after two such steps.
  const float glide = Glide == 1 ? 1 : std::pow(std::max(Glide, 0.0f), seconds);
  // In the units that they fly in.
  const bool isScaled = UsesWorld && Gravity != Vector3(0) && !_live.empty();
  const Vector3 pull = Gravity * (isScaled ? glm::length(Vector3(Owner().WorldMatrix()[0])) : 1) * seconds;
  std::size_t kept = 0;
  // Survivors move up in their order. kept doesn't pass the particle being read, so none is
  // overwritten before its turn.
  for (Particle& particle : _live) {
    particle.Age += seconds;
    if (particle.Age >= particle.Lifetime) continue;
    particle.Velocity = (particle.Velocity + pull) * glide;
    particle.Position += particle.Velocity * seconds;
    particle.Angle += particle.Spin * seconds;
    _live[kept++] = particle;
  }
  _live.resize(kept);
}

Box ParticleSystem::WorldBox() const {
  const Vector3 place = Owner().Position();
  if (_live.empty()) return {place, place};
  Box box{_live[0].Position, _live[0].Position};
  float largest = 0;
  for (const Particle& particle : _live) {
    box.Min = glm::min(box.Min, particle.Position);
    box.Max = glm::max(box.Max, particle.Position);
    largest = std::max(largest, particle.Size);
  }
  // A square picture's corners reach about 0.71 of its size from the middle, so a margin of the
  // whole size holds it however it is turned, as long as SizeOverLife stays within 1.
  box = {box.Min - largest, box.Max + largest};
  return UsesWorld ? box : box.Turned(Owner().WorldMatrix());
}

void ParticleSystem::DrawWith(Painter& painter,
                              const std::shared_ptr<const platform::Material>& material) const {
  if (_live.empty()) return;
  painter.Use(material, &Values);
  const std::shared_ptr<const Texture>& texture = Sprite ? Sprite->Texture : Painter::White();
  const Vector2 uvMin = Sprite ? Sprite->UvMin() : Vector2(0), uvMax = Sprite ? Sprite->UvMax() : Vector2(1);
  // Size is the height, and the width follows the sprite: 64 by 32 gives (2, 1).
  const Vector2 shape =
      Sprite && Sprite->Size.y > 0 ? Vector2(Sprite->Size.x / Sprite->Size.y, 1) : Vector2(1);
  // Particles kept in the world are already where they belong; the object's matrix would move them
  // twice.
  const Matrix toWorld = UsesWorld ? Matrix(1) : painter.ToWorld();
  for (const Particle& particle : _live) {
    const float life = particle.Age / particle.Lifetime;
    const float size = particle.Size * (SizeOverLife.Keys.empty() ? 1 : SizeOverLife.At(life));
    Color color = particle.Tint * glm::mix(Color(1), EndTint, life);
    if (!AlphaOverLife.Keys.empty()) color.a *= AlphaOverLife.At(life);
    const std::uint32_t packed = painter.Pack(color, AddsLight);
    const float angle = glm::radians(particle.Angle);
    // Halved, because the quad reaches from its middle to both sides.
    const float cosine = std::cos(angle) * size / 2, sine = std::sin(angle) * size / 2;
    const Vector3 at(toWorld * Color(particle.Position, 1));
    const Vector3 right(toWorld * Color(cosine * shape.x, sine * shape.x, 0, 0));
    const Vector3 up(toWorld * Color(-sine, cosine, 0, 0));
    painter.Quad({{{at - right - up, uvMin, packed, 0, 0, 0, 0},
                   {at + right - up, {uvMax.x, uvMin.y}, packed, 65535, 0, 0, 0},
                   {at + right + up, uvMax, packed, 65535, 65535, 0, 0},
                   {at - right + up, {uvMin.x, uvMax.y}, packed, 0, 65535, 0, 0}}},
                 texture);
  }
}

}  // namespace nimbrel::platform
