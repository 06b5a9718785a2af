/*
 * Models a jelly-like creature as one solid, paints its skin and face, and writes it with its
 * clips to a file. The solid `drop` shapes the body, carries the face patch and is used again for
 * the texture, while one weight function binds both surfaces to the two upper joints. The clips
 * are small functions from a share of the clip's length to a Jelly. Move samples them 30 times a
 * second, turns height, lean and size into joint tracks, and lets Thin drop needless keys before
 * the clip is added.
 */
#include "tools/art/Slime.h"

#include <cmath>
#include <functional>
#include <glm/geometric.hpp>

#include "tools/art/Glb.h"
#include "tools/art/Thing.h"

namespace nimbrel::art {
namespace {

// The values are indices into `skeleton`, so both must keep the same order.
enum { Ground, Body, Top };
const std::vector<JointInfo> skeleton = {
    {"Root", -1, {0, 0, 0}}, {"Body", Ground, {0, 0.02f, 0}}, {"Top", Body, {0, 0.36f, 0}}};

// How it stands: wider when it is flat, so that there is always as much of it.
struct Jelly {
  // Scale along y. The clips fill the struct by position, so the order of the fields matters.
  float High = 1;
  Vector3 Lean{0};  // degrees, of its upper half
  float Up = 0;
  float Size = 1;
};

Clip Move(const char* name, float length, bool loops, const std::function<Jelly(float share)>& at) {
  Clip clip{name, loops, {}, {}};
  // The order must match that of `values` below, which are handed out by index.
  clip.Tracks = {{Body, Clip::Size, {}, {}}, {Body, Clip::Move, {}, {}}, {Top, Clip::Turn, {}, {}}};
  // There is one key more than frames, so both ends are noted: 1.2 seconds give 36 frames and 37
  // keys. The length must make at least one frame, as the share is divided by it.
  const int frames = static_cast<int>(std::lround(length * 30));
  for (int i = 0; i <= frames; ++i) {
    const Jelly jelly = at(float(i) / float(frames));
    // Height times width squared stays 1: a height of 0.64 gives a width of 1.25. The lower limit
    // keeps the root away from zero and the width below 4.5.
    const float wide = 1 / std::sqrt(std::max(jelly.High, 0.05f));
    const Rotation turn(glm::radians(jelly.Lean));
    const Color values[] = {Color(Vector3(wide, jelly.High, wide) * jelly.Size, 0),
                            Color(0, 0.02f + jelly.Up, 0, 0), Color(turn.x, turn.y, turn.z, turn.w)};
    for (int k = 0; k < 3; ++k) {
      clip.Tracks[k].Times.push_back(float(i) / 30);
      clip.Tracks[k].Values.push_back(values[k]);
    }
  }
  // With Up at 0 the Move track equals the resting place, and Thin removes it.
  Thin(clip, skeleton);
  return clip;
}

// Swings out, less and less.
float Ring(float seconds, float turns) {
  // Zero at the start, so it can be added to a pose without a jump.
  return std::sin(seconds * turns * 6.2832f) * std::exp(-seconds * 5.5f);
}

}  // namespace

void SaveSlime(const std::string& path) {
  const Solid drop = Overlap(
      Melt(Melt(Ball({0, 0.27f, 0}, {0.41f, 0.33f, 0.39f}), Ball({0, 0.1f, 0}, {0.49f, 0.14f, 0.46f}), 0.12f),
           Ball({0, 0.56f, -0.02f}, {0.13f, 0.13f, 0.13f}), 0.16f),
      [](Vector3 at) { return 0.005f - at.y; });
  const Weights soft = [](Vector3 at) {
    // Up to 0.12 the skin follows Body alone, from 0.6 on Top alone; at 0.36 they share it
    // equally. The two weights add up to 1.
    const float share = glm::smoothstep(0.12f, 0.6f, at.y);
    return platform::BoneWeight{{Body, Top}, {1 - share, share}};
  };
  const Coat skin = [](Vector3 at) {
    // Lighter where light leaves it again, with some bubbles inside.
    Color color = glm::mix(Hex("#D1308C"), Hex("#FF8CCB"), glm::smoothstep(0.05f, 0.5f, at.y));
    for (const Vector3 bubble : {Vector3(0.3f, 0.2f, 0.22f), Vector3(-0.32f, 0.3f, 0.1f),
                                 Vector3(0.2f, 0.42f, -0.2f), Vector3(-0.2f, 0.16f, -0.34f)}) {
      const float far = glm::distance(at, bubble);
      if (far < 0.085f) color = glm::mix(color, Hex("#FFC4E6"), 0.7f);
    }
    // An ellipse seen from the front; the test of z keeps it off the back.
    const bool isShine =
        glm::length((Vector2(at) - Vector2(-0.17f, 0.5f)) / Vector2(0.09f, 0.055f)) < 1 && at.z > 0;
    return isShine ? Color(1) : color;
  };
  Sculpture sculpture(128, 128);
  const int body = sculpture.Add(Piece{drop, skin, soft, 0.03f, 0.002f});
  Patch face;
  face.Over = drop;
  face.Min = {-0.25f, -0.13f};
  face.Max = {0.25f, 0.13f};
  face.Places = {{0, 0.27f}};
  // The same weights as the skin beneath, so that the face bends with it.
  face.Weight = soft;
  face.Lift = 0.012f;
  face.Detail = 1.6f;
  face.Paint = [](Vector2 at) {
    const Vector2 side(std::abs(at.x), at.y);
    const Color ink = Hex("#3A1040");
    const Vector2 eye = (side - Vector2(0.155f, 0.025f)) / Vector2(0.05f, 0.078f);
    // Brows that come down in the middle.
    if (glm::length(eye) < 1) {
      // Uses the unmirrored place: both glints sit 0.017 to the same side of their eye's middle.
      if (glm::distance(at, Vector2(at.x > 0 ? 0.138f : -0.172f, 0.055f)) < 0.019f) return Color(1);
      return ink;
    }
    const float mouth = side.y + 0.065f;
    // Flat on top and a half ellipse below. The inner limit is needed because 0.055 squared is
    // slightly more than 0.003, which would make the root's argument negative.
    if (side.x < 0.055f && mouth > -0.045f * std::sqrt(std::max(1 - side.x * side.x / 0.003f, 0.0f)) &&
        mouth < 0.008f) {
      return std::abs(side.x - 0.032f) < 0.01f && mouth > -0.014f ? Color(1) : ink;
    }
    return Color(Vector3(ink), 0);
  };
  const int front = sculpture.Add(face);
  sculpture.Arrange({0, 0}, {1, 1});
  Surface surface = sculpture.SurfaceOf(body);
  surface.Add(sculpture.SurfaceOf(front));

  Glb file(skeleton);
  file.SetTexture(sculpture.Texture(drop));
  file.AddMesh("Mesh", surface);
  // One full round over the clip, so Idle ends as it began.
  const auto wave = [](float share) { return std::sin(share * 6.2832f); };
  file.AddClip(Move("Idle", 1.2f, true, [=](float t) {
    return Jelly{1 + 0.07f * wave(t), {4 * wave(t + 0.2f), 0, 3 * wave(t + 0.3f)}};
  }));
  // Half a second flat on the ground, then off, a long way through the air, and down with a splash.
  file.AddClip(Move("JumpCharge", 0.5f, false, [=](float t) {
    // Pressed down by 0.55 and held there at a height of about 0.6, where Jump takes over.
    const float press = glm::smoothstep(0.0f, 0.55f, t);
    return Jelly{1 - 0.4f * press + 0.02f * std::sin(t * 60) * press, {-9 * press, 0, 0}};
  }));
  file.AddClip(Move("Jump", 1.2f, false, [=](float t) {
    if (t < 0.12f)
      return Jelly{glm::mix(0.6f, 1.5f, glm::smoothstep(0.0f, 0.12f, t)), {16 * t / 0.12f, 0, 0}};
    if (t < 0.78f)
      return Jelly{
          glm::mix(1.5f, 1.06f, glm::smoothstep(0.12f, 0.5f, t)) + 0.1f * glm::smoothstep(0.6f, 0.78f, t),
          {16 - 30 * (t - 0.12f) / 0.66f, 0, 0}};
    // Seconds since landing, 1.2 being the clip's length. The lean goes on from -14 degrees, while
    // the height drops at once from 1.16 to 0.54 for the impact.
    const float since = (t - 0.78f) * 1.2f;
    return Jelly{1.0f - 0.46f * std::exp(-since * 14) + 0.24f * Ring(since, 3.2f),
                 {-14 * std::exp(-since * 12), 0, 0}};
  }));
  file.AddClip(Move("Attack", 0.6f, false, [=](float t) {
    // Reversed limits make a smoothstep fall, so each product rises and then fades. The lean
    // swings from -26 to 44 degrees as one takes over from the other.
    const float back = glm::smoothstep(0.0f, 0.25f, t) * glm::smoothstep(0.42f, 0.3f, t),
                bite = glm::smoothstep(0.3f, 0.42f, t) * glm::smoothstep(1.0f, 0.5f, t);
    return Jelly{1 + 0.22f * back - 0.25f * bite + 0.1f * Ring(std::max(t - 0.5f, 0.0f), 4),
                 {-26 * back + 44 * bite, 0, 0}};
  }));
  file.AddClip(Move("Damaged", 0.5f, false, [=](float t) {
    const float seconds = t * 0.5f;
    return Jelly{1 - 0.34f * std::exp(-seconds * 10) * std::cos(seconds * 26),
                 {-34 * std::exp(-seconds * 8) * std::cos(seconds * 22), 0, 0}};
  }));
  file.AddClip(Move("Death", 0.8f, false, [=](float t) {
    // Swells to 1.35 first, then sinks to 0.22 while the size falls to 0.65. From 0.85 on nothing
    // changes.
    const float swell = glm::smoothstep(0.0f, 0.3f, t), melt = glm::smoothstep(0.3f, 0.85f, t);
    return Jelly{
        glm::mix(1 + 0.35f * swell, 0.22f, melt), {10 * wave(t * 2) * (1 - melt), 0, 0}, 0, 1 - 0.35f * melt};
  }));
  file.AddClip(Move("Spawn", 0.7f, false, [=](float t) {
    const float grow = glm::smoothstep(0.0f, 0.35f, t);
    // The swinging starts at a share of about 0.23, before the growth ends at 0.35.
    return Jelly{0.15f + 0.85f * grow + 0.4f * Ring(std::max(t * 0.7f - 0.16f, 0.0f), 3),
                 {0, 0, 0},
                 0,
                 0.3f + 0.7f * grow};
  }));
  file.Save(path);
}

}  // namespace nimbrel::art
