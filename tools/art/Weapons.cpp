/*
 * Builds weapons, gear and shots as lists of painted solids, and saves a held one as a skinned
 * model file. The long ones stand along y with the handle about the origin, and SaveHeld counts on
 * that when it lays them into a palm. Weapons and Gear give the things numbers, Thrown gives them
 * names, and all three build them anew at every call. SaveHeld sculpts the pieces once, arranges
 * them, and only then copies the surface to one palm or both.
 */
#include "tools/art/Weapons.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "tools/art/Glb.h"

namespace nimbrel::art {
namespace {

// A blade along y: its outline, and how thick it is in the middle.
Solid Blade(Shape outline, float thick) {
  // The outline is negative inside, and half the thickness grows with the way in from the edge:
  // for a thick of 0.026 it is 0.0031 at the rim, 0.013 at 0.0225 inside and full from 0.045. The
  // sloping faces make `deep` climb faster than the true distance, up to about 1.34 times for a
  // thick of 0.04; 0.7 brings that down to 0.94, so a ray doesn't overstep.
  return [=](Vector3 at) {
    // Ground to both sides.
    const float edge = outline(Vector2(at)),
                deep = std::abs(at.z) - thick * glm::clamp(-edge / 0.045f, 0.12f, 1.0f);
    return std::max(edge, deep * 0.7f);
  };
}

Bit Grip(const char* color, float from, float to, float radius = 0.032f) {
  const Color dark = Hex(color);
  const Coat bound = [=](Vector3 at) {
    // One slanted band to every 1/22 of height, three tenths of it dark. floor also serves below
    // the origin, where a cut towards zero would not: at y = -0.01 and x = 0, -0.22 becomes 0.78,
    // which is plain.
    const float turn = at.y * 22 + at.x * 5;
    return turn - std::floor(turn) < 0.3f ? Color(Vector3(dark) * 0.7f, 1) : dark;
  };
  return {Can({0, from, 0}, {0, to, 0}, radius, radius, 0.012f), bound, 0.1f, 0.02f};
}

Thing Plank() {
  const Coat wood = [](Vector3 at) {
    const float grain = std::sin(at.x * 70 + std::sin(at.y * 9) * 2.2f);
    return grain > 0.75f ? Hex("#A8693A") : Hex("#CF8E52");
  };
  Thing thing = {{Box({0, 0.42f, 0}, {0.085f, 0.36f, 0.035f}, 0.02f), wood, 0.1f, 0.022f},
                 {Can({0, -0.14f, 0}, {0, 0.1f, 0}, 0.032f, 0.036f, 0.015f), Plain("#B57845"), 0.1f, 0.022f},
                 {Box({0, 0.05f, 0}, {0.05f, 0.035f, 0.045f}, 0.015f), Plain("#6E5A8C"), 0.2f, 0.022f}};
  for (const Vector3 nail :
       {Vector3(1, 0.68f, 0), Vector3(-1, 0.58f, 0), Vector3(1, 0.46f, 0), Vector3(-1, 0.36f, 0)}) {
    thing.push_back({Limb({nail.x * 0.07f, nail.y, 0}, {nail.x * 0.18f, nail.y + 0.02f, 0}, 0.022f, 0.005f),
                     Plain("#C9D2E6"), 0.7f, 0.012f, false});
  }
  return thing;
}

Thing Sword(const char* steel, const char* light, const char* guard, const char* grip, float length,
            float width) {
  // `width` is half the blade. The tip starts 1.7 widths below `length`: 0.8 and 0.07 put the
  // shoulders at y = 0.681. `length` must stay above 0.1 + 1.7 widths, or the outline crosses
  // itself.
  const Shape outline = Polygon({{-width, 0.1f},
                                 {width, 0.1f},
                                 {width * 0.92f, length - width * 1.7f},
                                 {0, length},
                                 {-width * 0.92f, length - width * 1.7f}},
                                0.008f);
  return {{Blade(outline, 0.026f), Steel(steel, light, width), 0.6f, 0.016f, false},
          {Box({0, 0.085f, 0}, {0.135f, 0.03f, 0.042f}, 0.024f), Plain(guard), 0.5f, 0.018f},
          Grip(grip, -0.12f, 0.07f),
          {Ball({0, -0.14f, 0}, Vector3(0.045f)), Plain(guard), 0.5f, 0.018f}};
}

Thing ShroomSword() {
  const Coat cap = [](Vector3 at) {
    // Divides the blade into cells of 0.12 by 0.15 and rounds to the nearest centre, so a quarter
    // of a cell makes a dot that reaches 0.03 sideways and 0.0375 up. At (0.01, 0.26) the place is
    // (0.08, 1.07) and the centre (0, 1); the gap of 0.11 lies inside a dot.
    const Vector2 place(at.x / 0.12f, (at.y - 0.1f) / 0.15f);
    const Vector2 cell = glm::floor(place + 0.5f);
    return glm::distance(place, cell) < 0.25f && std::abs(at.x) < 0.13f ? Hex("#FFF3E2") : Hex("#F0484F");
  };
  const Shape outline = Polygon({{-0.07f, 0.12f},
                                 {0.07f, 0.12f},
                                 {0.12f, 0.56f},
                                 {0.08f, 0.76f},
                                 {0, 0.84f},
                                 {-0.08f, 0.76f},
                                 {-0.12f, 0.56f}},
                                0.015f);
  return {{Blade(outline, 0.04f), cap, 0.35f, 0.016f},
          {Lathe(Overlap(Circle({0, 0.06f}, 0.15f), [](Vector2 at) { return 0.075f - at.y; })),
           Plain("#FFE6C4"), 0.1f, 0.02f},
          {Can({0, -0.13f, 0}, {0, 0.09f, 0}, 0.042f, 0.034f, 0.015f), Plain("#F7D9B0"), 0.1f, 0.02f},
          {Ball({0, -0.14f, 0}, {0.06f, 0.035f, 0.06f}), Plain("#D94A58"), 0.3f, 0.018f}};
}

Thing SteelGreatsword() {
  const Shape outline =
      Polygon({{-0.12f, 0.14f}, {0.12f, 0.14f}, {0.14f, 0.9f}, {0.02f, 1.16f}, {-0.14f, 1.0f}}, 0.01f);
  const Shape notch = Polygon({{-0.2f, 0.42f}, {-0.2f, 0.56f}, {-0.08f, 0.49f}}, 0.01f);
  return {{Blade(Without(outline, notch), 0.035f), Steel("#8FA3C4", "#DCE7F7", 0.135f), 0.6f, 0.018f, false},
          {Box({0, 0.12f, 0}, {0.2f, 0.036f, 0.05f}, 0.02f), Plain("#5E6C92"), 0.5f, 0.02f},
          Grip("#8C4A3A", -0.2f, 0.1f, 0.036f),
          {Box({0, -0.22f, 0}, {0.05f, 0.04f, 0.05f}, 0.02f), Plain("#5E6C92"), 0.5f, 0.02f}};
}

Thing Greatsword() {
  // Old gold, and a stone that glows in its guard.
  const Shape outline = Polygon({{-0.09f, 0.16f},
                                 {0.09f, 0.16f},
                                 {0.1f, 0.4f},
                                 {0.16f, 0.9f},
                                 {0, 1.22f},
                                 {-0.16f, 0.9f},
                                 {-0.1f, 0.4f}},
                                0.012f);
  const Coat blade = [](Vector3 at) {
    // fmod leaves four bars of 0.115 with gaps of 0.045, the first from 0.32 to 0.435 and the last
    // from 0.8 to 0.915.
    const bool isRune =
        std::abs(at.x) < 0.026f && at.y < 0.92f && at.y > 0.28f && std::fmod(at.y, 0.16f) < 0.115f;
    if (isRune) return Hex("#9CF6FF");
    return std::abs(at.x) > 0.062f + 0.05f * glm::smoothstep(0.4f, 0.9f, at.y) ? Hex("#FFF0C2")
                                                                               : Hex("#7C6BD8");
  };
  return {{Blade(outline, 0.036f), blade, 0.55f, 0.018f},
          {Mirror(Rope({{0, 0.13f, 0, 0.05f}, {0.15f, 0.13f, 0, 0.04f}, {0.24f, 0.21f, 0, 0.018f}})),
           Plain("#FFB92E"), 0.7f, 0.018f},
          {Ball({0, 0.13f, 0.03f}, {0.05f, 0.05f, 0.04f}), Plain("#4BE3F2"), 1, 0.016f},
          Grip("#5B2E8C", -0.2f, 0.1f, 0.036f),
          {Ball({0, -0.22f, 0}, Vector3(0.055f)), Plain("#FFB92E"), 0.7f, 0.018f}};
}

Thing Spear() {
  const Shape outline =
      Polygon({{-0.03f, 0.7f}, {0.03f, 0.7f}, {0.095f, 0.84f}, {0, 1.12f}, {-0.095f, 0.84f}}, 0.008f);
  return {{Blade(outline, 0.03f), Steel("#9FB2D2", "#EAF2FF", 0.09f), 0.6f, 0.016f, false},
          {Can({0, -0.46f, 0}, {0, 0.74f, 0}, 0.026f, 0.026f, 0.01f), Plain("#B57845"), 0.1f, 0.03f},
          {Can({0, 0.64f, 0}, {0, 0.73f, 0}, 0.042f, 0.038f, 0.012f), Plain("#FFB92E"), 0.6f, 0.018f},
          {Ball({0, 0.6f, 0}, {0.06f, 0.045f, 0.06f}), Plain("#E8436A"), 0.1f, 0.018f},
          {Mirror(Limb({0.035f, 0.6f, 0}, {0.075f, 0.46f, 0}, 0.026f, 0.01f), 0.01f), Plain("#E8436A"), 0.1f,
           0.016f}};
}

// A ball on a shaft, with thorns around it.
Thing Mace(const char* ball, const char* thorn, const char* shaft, float radius, int thorns, float long_) {
  std::vector<std::pair<Vector3, Vector3>> spikes;
  for (int i = 0; i < thorns; ++i) {
    // Heights are evenly spaced and each thorn is turned about 137.5 degrees on from the last,
    // which spreads them over the ball without rows. The half step keeps them off the poles: of
    // 14, the first has y = 0.929 and side = 0.371.
    const float y = 1 - 2 * (float(i) + 0.5f) / float(thorns), turn = float(i) * 2.3999632f;
    const float side = std::sqrt(1 - y * y);
    const Vector3 way(side * std::cos(turn), y, side * std::sin(turn));
    const Vector3 middle(0, 0.58f, 0);
    // Starts inside the ball, so that no gap shows at the root: a radius of 0.14 and a long_ of
    // 0.07 give a thorn from 0.112 to 0.21 from the middle.
    spikes.emplace_back(middle + way * radius * 0.8f, middle + way * (radius + long_));
  }
  const Solid spiked = [=](Vector3 at) {
    float nearest = 1e9f;
    for (const auto& [from, to] : spikes) {
      const Vector3 along = to - from;
      const float share = glm::clamp(glm::dot(at - from, along) / glm::dot(along, along), 0.0f, 1.0f);
      nearest = std::min(nearest, glm::distance(at, from + along * share) - glm::mix(0.05f, 0.008f, share));
    }
    return nearest;
  };
  return {{Ball({0, 0.58f, 0}, Vector3(radius)), Plain(ball), 0.55f, 0.025f},
          {spiked, Plain(thorn), 0.6f, 0.018f, false},
          {Can({0, -0.12f, 0}, {0, 0.46f, 0}, 0.03f, 0.034f, 0.012f), Plain(shaft), 0.2f, 0.025f},
          {Can({0, 0.38f, 0}, {0, 0.43f, 0}, 0.055f, 0.06f, 0.012f), Plain("#FFB92E"), 0.6f, 0.02f},
          Grip("#7A3B4A", -0.14f, 0.08f, 0.038f)};
}

Thing Dagger(const char* steel, const char* light, const char* guard, const char* grip) {
  const Shape outline =
      Polygon({{-0.05f, 0.06f}, {0.05f, 0.06f}, {0.058f, 0.26f}, {0, 0.42f}, {-0.05f, 0.3f}}, 0.008f);
  return {{Blade(outline, 0.022f), Steel(steel, light, 0.055f), 0.6f, 0.014f, false},
          {Box({0, 0.05f, 0}, {0.085f, 0.022f, 0.034f}, 0.018f), Plain(guard), 0.5f, 0.016f},
          Grip(grip, -0.1f, 0.04f, 0.028f)};
}

Thing ScarabDagger() {
  // A disc with another taken out of its right side leaves a crescent: at y = 0.2 it spans from x
  // = -0.12 to about 0.016.
  const Shape outline = Without(Circle({0.11f, 0.2f}, 0.23f), Circle({0.24f, 0.22f}, 0.225f));
  const Coat shell = [](Vector3 at) {
    return at.z > 0 && std::abs(at.x) < 0.007f ? Hex("#0E6B64") : Hex("#21C7A8");
  };
  return {
      {Blade(Move(outline, {0, 0.02f}), 0.024f), Fade("#FF9F1C", "#FFE98A", 0.1f, 0.4f), 0.7f, 0.012f, false},
      {Ball({0, 0.03f, 0}, {0.07f, 0.06f, 0.05f}), shell, 0.9f, 0.014f},
      Grip("#3C2A78", -0.11f, 0.01f, 0.028f),
      {Ball({0, -0.12f, 0}, Vector3(0.035f)), Plain("#FFB92E"), 0.7f, 0.014f}};
}

}  // namespace

// Number, look, hand, angles and size; what is left out keeps Held's defaults. SaveHeld uses the
// hand and the size but not the angles, so changing those leaves the saved model as it is.
std::vector<Held> Weapons() {
  return {{8001, Plank()},
          {8002, Sword("#A9BAD6", "#EEF5FF", "#E0A33A", "#8C4A3A", 0.8f, 0.07f)},
          {8003, ShroomSword()},
          {8004, SteelGreatsword(), Held::Right, {0, 0, -42}, 1.1f},
          {8005, Greatsword(), Held::Right, {0, 0, -42}, 1.1f},
          {8006, Spear(), Held::Right, {0, 0, -42}, 1.2f},
          {8007, Mace("#7F8DB0", "#C9D5EC", "#8C5A3A", 0.14f, 14, 0.07f)},
          {8008, Mace("#FFF1D6", "#FFD88A", "#6B3FA0", 0.17f, 18, 0.1f)},
          {8009, Dagger("#A9BAD6", "#EEF5FF", "#E0A33A", "#3F6FB5"), Held::Pair, {0, 0, -42}, 1.5f},
          {8010, ScarabDagger(), Held::Pair, {0, 0, -42}, 1.4f},
          {8012, Dagger("#B7A38C", "#E9DCC6", "#8A5A3A", "#6B4630"), Held::Pair, {0, 0, -42}, 1.5f}};
}

// ---------------------------------------------------------------- gear

namespace {

// Arrows fly along y, so the bow lies across.
Thing Bow() {
  const Solid stave = Mirror(Rope({{0, 0.09f, 0, 0.036f},
                                   {0.16f, 0.08f, 0, 0.034f},
                                   {0.31f, -0.02f, 0, 0.028f},
                                   {0.4f, -0.14f, 0, 0.02f},
                                   {0.46f, -0.13f, 0, 0.014f}},
                                  0.03f),
                             0.02f);
  const Coat wood = [](Vector3 at) {
    return std::abs(at.x) < 0.07f ? Hex("#8C4A3A") : std::abs(at.x) > 0.36f ? Hex("#FFB92E") : Hex("#C77F43");
  };
  return {{stave, wood, 0.25f, 0.02f},
          {Mirror(Limb({0, -0.14f, 0}, {0.42f, -0.135f, 0}, 0.009f, 0.009f), 0.001f), Plain("#F5EBD8"), 0,
           0.012f}};
}

Thing Arrow() {
  return {
      {Can({0, -0.24f, 0}, {0, 0.36f, 0}, 0.014f, 0.014f, 0.004f), Plain("#D79A5B"), 0.1f, 0.014f},
      {Blade(Polygon({{-0.06f, 0.34f}, {0.06f, 0.34f}, {0, 0.48f}}, 0.006f), 0.02f), Plain("#DCE7F7"), 0.6f,
       0.012f},
      {Plate(Polygon(
                 {{0, -0.12f}, {0.06f, -0.2f}, {0.06f, -0.3f}, {0, -0.24f}, {-0.06f, -0.3f}, {-0.06f, -0.2f}},
                 0.004f),
             0, 0.01f, 0.004f),
       Plain("#E8436A"), 0, 0.012f}};
}

Thing Bomb() {
  const Coat ball = [](Vector3 at) { return at.y > 0.2f && at.y < 0.25f ? Hex("#5C5A8C") : Hex("#3E3A63"); };
  return {{Ball({0, 0.12f, 0}, Vector3(0.19f)), ball, 0.85f, 0.035f},
          {Can({0, 0.27f, 0}, {0, 0.35f, 0}, 0.07f, 0.065f, 0.015f), Plain("#8A93B8"), 0.5f, 0.022f},
          {Rope({{0, 0.34f, 0, 0.02f}, {0.02f, 0.42f, 0, 0.02f}, {0.09f, 0.47f, 0, 0.018f}}),
           Plain("#E9CFA0"), 0, 0.016f, false},
          {Ball({0.11f, 0.49f, 0}, Vector3(0.04f)), Plain("#FF9F1C"), 1, 0.018f, false},
          {Ball({0.11f, 0.495f, 0.03f}, Vector3(0.022f)), Plain("#FFF3B8"), 1, 0.014f, false}};
}

// Open, on its plate, as it lies on the ground: teeth up.
Thing BearTrap(float closed) {
  // Both jaws turn about the hinges at the sides, until their teeth meet.
  Solid teeth;
  for (int i = 0; i < 6; ++i) {
    // Six teeth from 18 to 162 degrees, on the half with positive z only, as `jaws` mirrors them.
    // Each rises by 0.13 and leans in to 0.82 of the ring's radius.
    const float turn = 0.32f + float(i) * 0.5f;
    const Vector3 foot(0.27f * std::cos(turn), 0, 0.27f * std::sin(turn));
    const Solid tooth = Limb(foot, foot * Vector3(0.82f, 1, 0.82f) + Vector3(0, 0.13f, 0), 0.045f, 0.008f);
    teeth = teeth ? Both(teeth, tooth) : tooth;
  }
  // Keeps what has z above -0.01, a little past the hinge line, so that the two mirrored halves
  // overlap there.
  const Solid bow = Overlap(Ring({0, 0, 0}, 0.27f, 0.035f), [](Vector3 at) { return -0.01f - at.z; });
  const auto jaws = [=](const Solid& half) -> Solid {
    // Turns about the hinge line first and is lifted by 0.06 afterwards. At `closed` = 1 the front
    // of the bow, at z = 0.27, swings up to about y = 0.32 and z = 0.06. The back jaw is the same
    // solid asked at -z, so both move alike.
    const Solid front = Put(half, {0, 0.06f, 0}, {-78 * closed, 0, 0});
    return [=](Vector3 at) { return std::min(front(at), front({at.x, at.y, -at.z})); };
  };
  return {
      {jaws(bow), Plain("#8E9BC0"), 0.5f, 0.025f},
      {jaws(teeth), Plain("#DCE7F7"), 0.6f, 0.016f, false},
      {Can({0, 0.02f, 0}, {0, 0.07f, 0}, 0.13f, 0.13f, 0.015f), Plain("#E8436A"), 0.4f, 0.025f},
      {Mirror(Box({0.33f, 0.05f, 0}, {0.06f, 0.04f, 0.05f}, 0.02f), 0.01f), Plain("#5E6C92"), 0.4f, 0.02f}};
}

Thing Magnet() {
  // A horse shoe that opens upwards.
  const Shape arch = [](Vector2 at) {
    // Above y = 0.05 the min gives 0 and the length is just |x|, which makes straight legs; below
    // it the same formula bends round a circle. The band reaches 0.058 to each side of a radius of
    // 0.15, so the right leg spans 0.092 to 0.208.
    const float bow = std::abs(glm::length(Vector2(at.x, std::min(at.y - 0.05f, 0.0f))) - 0.15f) - 0.058f;
    return std::max(bow, at.y - 0.3f);
  };
  const Coat paint = [](Vector3 at) {
    return at.y > 0.2f ? Hex("#EEF5FF") : at.x > 0 ? Hex("#3F8CF0") : Hex("#F0434F");
  };
  return {{Plate(arch, 0, 0.06f, 0.022f), paint, 0.6f, 0.022f, false}};
}

Thing SawBlade() {
  const Solid teeth = [](Vector3 at) {
    // Counts ten teeth round the circle. Within each the radius climbs from 0.13 to 0.175 and then
    // drops sheer: 18 degrees give half a tooth and 0.1525. A whole number of teeth hides the jump
    // of atan2 at 180 degrees. The 0.7 below shortens the steps, as the value is no true distance
    // near a drop.
    const float turn = std::atan2(at.y, at.x) / 6.2832f * 10;
    const float tooth = turn - std::floor(turn);
    return std::max(glm::length(Vector2(at)) - 0.13f - 0.045f * tooth, std::abs(at.z) - 0.018f) * 0.7f;
  };
  return {{teeth, Plain("#DCE7F7"), 0.7f, 0.014f, false},
          {Can({0, 0, -0.03f}, {0, 0, 0.03f}, 0.045f, 0.045f, 0.01f), Plain("#E8436A"), 0.5f, 0.016f}};
}

Thing Sawbow() {
  const Thing body = {
      {Box({0, 0.02f, 0}, {0.05f, 0.2f, 0.05f}, 0.025f), Plain("#C77F43"), 0.2f, 0.022f},
      {Mirror(Rope({{0, 0.16f, 0, 0.036f}, {0.16f, 0.13f, 0, 0.032f}, {0.28f, 0.03f, 0, 0.022f}}), 0.02f),
       Plain("#5E6C92"), 0.5f, 0.02f}};
  return body + Put(SawBlade(), {0, 0.27f, 0});
}

Thing SyrupGun() {
  return {{Can({0, 0, 0}, {0, 0.34f, 0}, 0.075f, 0.055f, 0.02f), Plain("#E8436A"), 0.4f, 0.022f},
          {Can({0, 0.32f, 0}, {0, 0.42f, 0}, 0.07f, 0.09f, 0.015f), Plain("#FFD24A"), 0.5f, 0.02f},
          {Ball({-0.15f, 0.1f, 0}, {0.115f, 0.14f, 0.11f}), Fade("#C8611A", "#FFB347", 0.0f, 0.2f), 1, 0.025f,
           false},
          {Can({-0.15f, 0.22f, 0}, {-0.15f, 0.27f, 0}, 0.05f, 0.05f, 0.012f), Plain("#FFF3DC"), 0.3f, 0.018f,
           false},
          {Box({0.1f, 0.02f, 0}, {0.07f, 0.035f, 0.035f}, 0.02f), Plain("#7A3B4A"), 0.2f, 0.018f, false}};
}

Thing HealingTotem() {
  const Coat face = [](Vector3 at) {
    const Vector2 side(std::abs(at.x), at.y);
    if (at.z > 0.04f && glm::length((side - Vector2(0.055f, 0.24f)) / Vector2(0.022f, 0.03f)) < 1)
      return Hex("#5B2E2A");
    // 0.0036 is 0.06 squared, so the corners of the mouth lie at y = 0.17 and its middle dips to
    // about 0.164: a smile. The abs in `side` draws both halves, and both eyes, at once.
    if (at.z > 0.04f && std::abs(side.y - 0.17f + 1.6f * (0.0036f - side.x * side.x)) < 0.01f &&
        side.x < 0.06f)
      return Hex("#5B2E2A");
    return at.y > 0.33f || at.y < 0.07f ? Hex("#A8693A") : Hex("#D9985B");
  };
  return {
      {Can({0, 0, 0}, {0, 0.4f, 0}, 0.13f, 0.15f, 0.03f), face, 0.15f, 0.025f},
      {Mirror(Limb({0.12f, 0.3f, 0}, {0.26f, 0.38f, 0}, 0.05f, 0.03f), 0.01f), Plain("#6CCB45"), 0.2f, 0.02f},
      {Plate(Heart({0, 0.53f}, 0.26f), 0, 0.05f, 0.03f), Fade("#E8274F", "#FF7A8F", 0.44f, 0.6f), 0.7f,
       0.018f}};
}

}  // namespace

std::vector<Flying> Thrown() {
  const Solid drop =
      Melt(Ball({0, -0.1f, 0}, Vector3(0.2f)), Ball({0, 0.14f, 0}, {0.09f, 0.16f, 0.09f}), 0.12f);
  return {{"arrow", Arrow()},
          {"saw", SawBlade()},
          {"syrup-shot", {{drop, Fade("#D9781B", "#FFC24A", -0.3f, 0.2f), 1}}, {0, 0, 180}},
          {"trap-open", BearTrap(0), {36, 0, 0}},
          {"trap-closed", BearTrap(1), {24, 0, 0}}};
}

// The bow's entry ends with a second thing, its arrow. SaveHeld sculpts only Look, so the arrow
// stays out of the bow's model.
std::vector<Held> Gear() {
  return {{9000, Bow(), Held::Left, {0, 0, 45}, 1.15f, Arrow()},
          {9001, Bomb(), Held::Right, {10, -20, 0}},
          {9002, Sawbow(), Held::Left, {0, 0, -42}},
          {9003, BearTrap(0), Held::Right, {32, 20, 0}},
          {9004, Magnet(), Held::Right, {0, 0, -30}},
          {9009, SyrupGun(), Held::Right, {0, 20, -55}},
          {9010, HealingTotem(), Held::Right, {12, -18, 0}}};
}

void SaveHeld(const Held& held, const std::string& path) {
  Sculpture sculpture(128, 128);
  std::vector<int> bits;
  Solid all;
  for (const Bit& bit : held.Look) {
    // `bit` must be a reference into held.Look, since Others leaves it out by address. Rigid(Root)
    // is only a start; the palm's weights replace it below.
    bits.push_back(sculpture.Add(
        Piece{bit.Body, bit.Paint, Rigid(Root), bit.Step, 0.0035f, bit.IsEven, 1, Others(held.Look, bit)}));
    all = all ? Both(all, bit.Body) : bit.Body;
  }
  sculpture.Arrange({0, 0}, {1, 1});
  Surface upright;
  for (const int bit : bits) upright.Add(sculpture.SurfaceOf(bit));
  Surface surface;
  for (const Joint palm : {RightPalm, LeftPalm}) {
    // A Pair skips neither palm, so the file gets two copies of the surface, which share one
    // texture.
    if (palm == RightPalm ? held.Hand == Held::Left : held.Hand == Held::Right) continue;
    Surface turned = upright;
    // Along the palm's -z axis, with the edge down.
    for (std::size_t i = 0; i < turned.Places.size(); ++i) {
      // (x, y, z) becomes (z, -x, -y): a tip at y = 0.8 ends up 0.8 along the palm's -z, and the
      // edge at positive x looks down. This is a turn without mirroring, so the triangles keep
      // their facing. Normals are turned alike but not scaled, as one size for all axes leaves
      // directions alone.
      const Vector3 at = turned.Places[i] * held.Size, normal = turned.Normals[i];
      turned.Places[i] = joints[palm].At + Vector3(at.z, -at.x, -at.y);
      turned.Normals[i] = {normal.z, -normal.x, -normal.y};
      // One joint with the full weight, so the thing follows the palm rigidly. The palm's number
      // is an index into `joints`, which is why the file gets that whole table in its own order.
      turned.Weights[i] = {{std::uint16_t(palm)}, {1}};
    }
    surface.Add(turned);
  }
  Glb file({joints, joints + JointCount});
  file.SetTexture(sculpture.Texture(all));
  file.AddMesh("Mesh", surface);
  file.Save(path);
}

}  // namespace nimbrel::art
