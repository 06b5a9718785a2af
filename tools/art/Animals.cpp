/*
 * Builds animals from solids, functions that give a point's distance to a surface, negative
 * inside, and from coats, which give its colour. LookOf turns an animal into a Look, the recipe
 * that the public functions share. HeadOf and FigureOf return solids with the face painted into
 * the coat, while SaveAnimal meshes the parts, lays them out in one texture, ties them to bones
 * and writes a file with three faces. Patches carry the faces: small pictures around a place on
 * the head, whose alpha says where the fur shows through. Coats use the space of the shapes, so a
 * part that moves must take its colours along.
 */
#include "tools/art/Animals.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <stdexcept>

#include "tools/art/Glb.h"

namespace nimbrel::art {
namespace {

const Color ink = Hex("#2B1838");

// Places on the head are measured from the neck.
Vector3 H(float x, float y, float z) {
  return {x, neckY + y, z};
}
// Undoes H and folds the left half onto the right, so a coat that uses nothing else is the same on
// both sides. Patterns that should differ need the point itself, as the frog's spots do.
Vector3 FromNeck(Vector3 at) {
  return {std::abs(at.x), at.y - neckY, at.z};
}

// Scales the ellipse to a circle of radius 1; the border itself counts as outside. With a middle
// of (0, 0.5) and radii of (0.22, 0.27), the point (0.11, 0.5) gives 0.5 and is in. No radius may
// be 0.
bool IsIn(Vector2 at, Vector2 middle, Vector2 radii) {
  return glm::length((at - middle) / radii) < 1;
}

struct Eyes {
  Vector2 Radii{0.078f, 0.112f};
  // Shines up from below; the white around it; the line around both.
  Color Iris = Hex("#8A4B2A");
  // An alpha of 0 means that there is none; the iris then fills the ring around the pupil.
  Color White{0};
  // An alpha of 0 leaves the rim out, and the eye ends at its radii.
  Color Rim{0};
  // Share of the eye that the pupil takes. At 1 the whole eye is dark with a glow of the iris
  // below; less than 1 shows a coloured ring around it.
  float Pupil = 1;
  // Gives the pupil a fixed narrow shape instead of the share above. It still needs a share below
  // 1, or EyeAt never gets to the pupil.
  bool IsSlit = false;
  float Y = 0;  // above those of others
  // The line of a closed one.
  Color Closed = ink;
};

// What sets one animal apart from another; the body's shape and the places of eyes and blush are
// common to them. The functions below fill it in once, and the patches and coats keep copies of
// what they need.
struct Look {
  Coat Body, Head, Ears, Tail;
  // Head and ears must be set. The tail may be left empty, and whoever uses it has to ask first.
  Solid HeadShape, EarShape, TailShape;
  // Of single pieces on the head, such as a nose.
  std::vector<std::pair<Solid, Coat>> More;
  Eyes Eye;
  Color Blush = Hex("#FF6F8F");
  Color Brow = ink;
  // The height is measured from the neck, and the width goes from the middle to one side. Beyond
  // 0.2 the smile is one wide bow instead of two small ones.
  float MouthY = 0.125f, MouthWidth = 0.1f;
  float MouthLift = 0.01f;  // above the fur; more on a snout that bends strongly
  // Leaves out all mouths, as the beak is a piece of its own in More.
  bool HasBeak = false;
  // Must point to a literal, because EdgeOf hands it out after its Look is gone.
  const char* Edge = "#2A1650";
  // Size of the steps in which the ears are meshed. A tenth of it is the error allowed.
  float EarStep = 0.025f;
};

// A little darker towards the ground, so that the head stands out.
Color Toned(const Color& color, Vector3 at) {
  // The higher edge comes first, so this is 0 from a height of 0.75 up and 0.16 from 0.1 down.
  // There red keeps about 0.955 of itself, green 0.939 and blue 0.968, which turns the shade
  // slightly violet.
  const float low = glm::smoothstep(0.75f, 0.1f, at.y) * 0.16f;
  return Color(Vector3(color) * glm::mix(Vector3(1), Vector3(0.72f, 0.62f, 0.8f), low), 1);
}

Coat Furry(const char* color) {
  const Color paint = Hex(color);
  return [=](Vector3 at) { return Toned(paint, at); };
}
// The light is a place in the same space as the solid. It should lie close to the surface, since
// the spot is what falls within 0.035 of it.
Coat Glossy(const char* color, Vector3 light) {
  const Color paint = Hex(color);
  return [=](Vector3 at) { return glm::distance(at, light) < 0.035f ? Color(1, 1, 1, 1) : paint; };
}

// Fur, a light belly, and darker hands and feet.
Coat BodyCoat(const char* fur, const char* belly, const char* hands, const char* feet) {
  // The colours are read once here and not again for each point that is painted.
  const Color all = Hex(fur), light = Hex(belly), hand = Hex(hands), foot = Hex(feet);
  return [=](Vector3 at) {
    const float x = std::abs(at.x);
    Color color = all;
    // Later lines win: a foot over a hand, and a hand over the belly. The belly is kept to the
    // front, as the ellipse alone would go through to the back.
    if (at.z > 0.05f && IsIn({x, at.y}, {0, 0.5f}, {0.22f, 0.27f})) color = light;
    if (AlongArm(at) > 0.21f) color = hand;
    if (at.y < 0.155f) color = foot;
    return Toned(color, at);
  };
}

Look Fox() {
  Look look;
  look.Body = BodyCoat("#FF8A2B", "#FFF4E2", "#5B2C3A", "#5B2C3A");
  const Color fur = Hex("#FF8A2B"), light = Hex("#FFF6E8"), dark = Hex("#5B2C3A"), inner = Hex("#FFD9B8");
  // One side is shaped, a round cheek with a tip of fur drawn outwards, and then mirrored. The
  // same pattern returns in the other heads.
  const Solid cheeks = Mirror(Melt(Ball(H(0.3f, 0.2f, 0.1f), {0.27f, 0.2f, 0.26f}),
                                   Limb(H(0.44f, 0.17f, 0.06f), H(0.66f, 0.1f, 0.01f), 0.12f, 0.05f), 0.08f));
  look.HeadShape = Melt(Melt(SkullSolid(), cheeks, 0.12f),
                        Limb(H(0, 0.165f, 0.38f), H(0, 0.155f, 0.6f), 0.145f, 0.075f), 0.12f);
  look.Head = [=](Vector3 at) {
    const Vector3 from = FromNeck(at);
    // The mask's upper edge starts at 0.2 in the middle, climbs to 0.37 at about x = 0.46 and
    // sinks again. The limit of 2.2 stops the sine there, so the edge stays near 0.34 further out.
    const bool isMask = from.z > -0.06f && from.y < 0.2f + 0.17f * std::sin(std::min(from.x * 3.4f, 2.2f));
    return isMask ? light : fur;
  };
  // The light lies just outside the nose, up and to one side, so that a small round spot of the
  // surface comes within its reach.
  look.More = {
      {Ball(H(0, 0.2f, 0.645f), {0.062f, 0.05f, 0.05f}), Glossy("#3A2038", H(-0.02f, 0.235f, 0.685f))}};
  look.EarShape = Mirror(Flat(Limb(H(0.32f, 0.7f, 0), H(0.42f, 1.08f, 0), 0.2f, 0.05f), 0.5f));
  // The ear before it is flattened, shrunk by 0.045. It is asked at z = 0 below, so the inner
  // colour follows the ear's outline and leaves a rim of fur.
  const Solid hollow = Grow(Mirror(Limb(H(0.32f, 0.7f, 0), H(0.42f, 1.08f, 0), 0.2f, 0.05f)), -0.045f);
  look.Ears = [=](Vector3 at) {
    if (at.z > 0.02f && hollow({at.x, at.y, 0}) < 0) return inner;
    return at.y > neckY + 0.94f ? dark : fur;
  };
  look.TailShape = Rope({{0, 0.36f, -0.22f, 0.07f},
                         {0, 0.34f, -0.46f, 0.14f},
                         {0, 0.46f, -0.68f, 0.17f},
                         {0, 0.74f, -0.78f, 0.1f},
                         {0, 0.86f, -0.76f, 0.03f}},
                        0.06f);
  // The sine moves the border between 0.55 and 0.65, which gives the light tip a jagged edge.
  look.Tail = [=](Vector3 at) { return at.y > 0.6f - 0.05f * std::sin(at.x * 60) ? light : Toned(fur, at); };
  look.Edge = "#4A1B2E";
  return look;
}

Look Rabbit() {
  Look look;
  look.Body = BodyCoat("#E6D8FF", "#FFFFFF", "#FFFFFF", "#C6AEF0");
  const Color fur = Hex("#E6D8FF"), light = Hex("#FFFFFF"), inner = Hex("#FF9FC2");
  look.HeadShape = Melt(Melt(SkullSolid(), Mirror(Ball(H(0.3f, 0.2f, 0.12f), {0.28f, 0.2f, 0.27f})), 0.12f),
                        Melt(Mirror(Ball(H(0.07f, 0.15f, 0.47f), {0.1f, 0.085f, 0.09f}), 0.03f),
                             Ball(H(0, 0.1f, 0.44f), {0.07f, 0.06f, 0.07f}), 0.04f),
                        0.06f);
  look.Head = [=](Vector3 at) {
    const Vector3 from = FromNeck(at);
    return from.z > 0.1f && IsIn(Vector2(from), {0, 0.15f}, {0.24f, 0.15f}) ? light : fur;
  };
  look.More = {
      {Ball(H(0, 0.225f, 0.545f), {0.05f, 0.036f, 0.035f}), Glossy("#F0608E", H(-0.015f, 0.25f, 0.575f))},
      {Box(H(0, 0.05f, 0.5f), {0.05f, 0.045f, 0.02f}, 0.018f), Furry("#FFFFFF")}};
  // Kept as one side and not flattened, because the coat below asks it for the distance to the
  // outline.
  const Solid ear = Melt(Limb(H(0.2f, 0.74f, 0), H(0.3f, 1.3f, 0), 0.1f, 0.135f),
                         Ball(H(0.2f, 0.72f, 0), Vector3(0.1f)), 0.03f);
  look.EarShape = Mirror(Flat(ear, 0.5f));
  look.Ears = [=](Vector3 at) {
    // The solid is on one side, so the point is folded onto it. The limit on z keeps the inner
    // colour off the back of the ear.
    return at.z > 0.01f && ear({std::abs(at.x), at.y, 0}) < -0.045f ? inner : fur;
  };
  look.TailShape = Ball({0, 0.42f, -0.34f}, Vector3(0.15f));
  look.Tail = Furry("#FFFFFF");
  look.Eye.Iris = Hex("#A8427E");
  look.Edge = "#4B2F7D";
  look.MouthY = 0.13f;
  return look;
}

Look Bear() {
  Look look;
  look.Body = BodyCoat("#A5633A", "#EFC695", "#7A4328", "#7A4328");
  const Color fur = Hex("#A5633A"), light = Hex("#F2CFA0"), inner = Hex("#E8A27C");
  look.HeadShape = Melt(Melt(SkullSolid(), Mirror(Ball(H(0.31f, 0.2f, 0.08f), {0.28f, 0.23f, 0.28f})), 0.12f),
                        Ball(H(0, 0.165f, 0.44f), {0.2f, 0.135f, 0.15f}), 0.07f);
  look.Head = [=](Vector3 at) {
    const Vector3 from = FromNeck(at);
    // The ellipse follows the ball of the snout in the head's shape; if one changes, so must the
    // other.
    return from.z > 0.2f && IsIn(Vector2(from), {0, 0.165f}, {0.2f, 0.145f}) ? light : fur;
  };
  look.More = {
      {Ball(H(0, 0.235f, 0.57f), {0.075f, 0.05f, 0.045f}), Glossy("#3A2038", H(-0.025f, 0.265f, 0.6f))}};
  const Solid ear = Ball(H(0.41f, 0.76f, 0), Vector3(0.19f, 0.19f, 0.19f));
  look.EarShape = Mirror(Flat(ear, 0.6f));
  look.Ears = [=](Vector3 at) {
    return at.z > 0.02f && ear({std::abs(at.x), at.y, 0}) < -0.065f ? inner : fur;
  };
  look.TailShape = Ball({0, 0.44f, -0.3f}, Vector3(0.1f));
  look.Tail = Furry("#A5633A");
  look.Edge = "#3F1B2B";
  look.MouthY = 0.12f;
  return look;
}

Look Frog() {
  Look look;
  look.Body = BodyCoat("#63C740", "#EEF9B4", "#45A636", "#45A636");
  const Color fur = Hex("#63C740"), light = Hex("#EEF9B4"), spot = Hex("#45A636");
  look.HeadShape = Melt(SkullSolid(), Ball(H(0, 0.2f, 0.07f), {0.66f, 0.25f, 0.47f}), 0.12f);
  look.Head = [=](Vector3 at) {
    const Vector3 from = FromNeck(at);
    // The edge of the light chin rises outwards: 0.115 in the middle and 0.151 at x = 0.6.
    if (from.z > -0.2f && from.y < 0.115f + 0.1f * from.x * from.x) return light;
    // Uses the point as it is, not folded, so the two spots on the back of the head differ in
    // place and size.
    const bool isSpot = at.z < 0 && (IsIn(Vector2(at), {0.2f, neckY + 0.55f}, {0.12f, 0.1f}) ||
                                     IsIn(Vector2(at), {-0.14f, neckY + 0.36f}, {0.15f, 0.12f}));
    return isSpot ? spot : fur;
  };
  look.EarShape = Mirror(Ball(H(0.29f, 0.67f, 0.17f), {0.2f, 0.2f, 0.2f}));
  look.Ears = [=](Vector3) { return fur; };
  // No tail: the mesh, the figure and the whole solid all leave it out.
  look.TailShape = nullptr;
  // The order is that of the fields: radii, iris, white, rim, pupil, slit and height. The line of
  // the closed eye keeps its default.
  look.Eye = {{0.125f, 0.14f}, Hex("#7A5A1E"), Hex("#FFFFFF"), Hex("#45A636"), 0.7f, false, 0.09f};
  look.MouthY = 0.17f;
  // Wide enough for the smile of one bow.
  look.MouthWidth = 0.3f;
  look.Edge = "#12443B";
  return look;
}

Look Cat() {
  Look look;
  look.Body = BodyCoat("#4C4766", "#FFF7F2", "#FFF7F2", "#FFF7F2");
  const Color fur = Hex("#4C4766"), light = Hex("#FFF7F2"), inner = Hex("#FF9DB5");
  look.HeadShape =
      Melt(Melt(SkullSolid(),
                Mirror(Melt(Ball(H(0.3f, 0.2f, 0.1f), {0.28f, 0.2f, 0.26f}),
                            Limb(H(0.46f, 0.18f, 0.06f), H(0.63f, 0.16f, 0.02f), 0.1f, 0.045f), 0.06f)),
                0.12f),
           Mirror(Ball(H(0.07f, 0.15f, 0.455f), {0.105f, 0.085f, 0.09f}), 0.03f), 0.07f);
  look.Head = [=](Vector3 at) {
    const Vector3 from = FromNeck(at);
    // An ellipse around the mouth, joined by a blaze up the forehead. The blaze is 0.079 to each
    // side at a height of 0.1 and narrows to almost nothing at 0.56.
    const bool isFace =
        from.z > 0.08f && (IsIn(Vector2(from), {0, 0.1f}, {0.29f, 0.17f}) ||
                           (from.x < 0.055f - (from.y - 0.24f) * 0.17f && from.y < 0.56f && from.y > 0.1f));
    return isFace ? light : fur;
  };
  look.More = {
      {Ball(H(0, 0.225f, 0.53f), {0.045f, 0.032f, 0.03f}), Glossy("#FF7C9C", H(-0.015f, 0.245f, 0.555f))}};
  const Solid ear = Limb(H(0.34f, 0.68f, 0), H(0.44f, 0.96f, 0), 0.2f, 0.05f);
  look.EarShape = Mirror(Flat(ear, 0.5f));
  look.Ears = [=](Vector3 at) {
    return at.z > 0.02f && ear({std::abs(at.x), at.y, 0}) < -0.05f ? inner : fur;
  };
  look.TailShape = Rope({{0, 0.38f, -0.24f, 0.06f},
                         {0, 0.3f, -0.5f, 0.065f},
                         {0, 0.42f, -0.72f, 0.068f},
                         {0, 0.7f, -0.76f, 0.068f},
                         {0.0f, 0.92f, -0.66f, 0.07f}},
                        0.03f);
  look.Tail = [=](Vector3 at) { return at.y > 0.8f ? light : Toned(fur, at); };
  look.Eye = {{0.088f, 0.108f}, Hex("#FFD84A"), Color(0), Hex("#2B2740"), 0.6f, true, 0};
  // Lids take the colour of the fur, and the default dark line would hardly show on fur as dark as
  // this.
  look.Eye.Closed = Hex("#CFC8EE");
  look.Edge = "#1F1840";
  look.MouthY = 0.125f;
  return look;
}

Look Badger() {
  Look look;
  look.Body = BodyCoat("#858CA6", "#3A3650", "#3A3650", "#3A3650");
  const Color light = Hex("#FFFFFF"), dark = Hex("#35314B"), grey = Hex("#858CA6");
  look.HeadShape =
      Melt(Melt(SkullSolid(), Mirror(Ball(H(0.32f, 0.19f, 0.08f), {0.29f, 0.21f, 0.27f})), 0.12f),
           Limb(H(0, 0.17f, 0.36f), H(0, 0.15f, 0.56f), 0.15f, 0.1f), 0.12f);
  look.Head = [=](Vector3 at) {
    const Vector3 from = FromNeck(at);
    // Two bands from the nose over the eyes to the neck. They end in points, above the mouth.
    const float middle = 0.25f - 0.6f * std::max(0.25f - from.y, 0.0f);
    // Above 0.25 a band reaches from 0.135 to 0.365. Below, it narrows by 1.1 for each unit of
    // height and moves inwards, until it ends at about 0.145 high and 0.19 out.
    const bool isBand = std::abs(from.x - middle) < 0.115f - 1.1f * std::max(0.25f - from.y, 0.0f);
    // At the back the bands go on, but the white is kept to a strip between them and the sides
    // turn grey.
    if (at.z < -0.15f) return isBand ? dark : std::abs(from.x) < 0.13f ? light : grey;
    return isBand ? dark : light;
  };
  look.More = {
      {Ball(H(0, 0.195f, 0.635f), {0.07f, 0.05f, 0.045f}), Glossy("#2B1838", H(-0.02f, 0.225f, 0.67f))}};
  const Solid ear = Ball(H(0.46f, 0.68f, 0), Vector3(0.135f));
  look.EarShape = Mirror(Flat(ear, 0.6f));
  look.Ears = [=](Vector3 at) {
    return ear({std::abs(at.x), at.y, 0}) < -0.045f && at.z > 0 ? Hex("#FFB7C2")
           : at.y > neckY + 0.72f                               ? light
                                                                : dark;
  };
  look.TailShape = Rope({{0, 0.4f, -0.24f, 0.1f}, {0, 0.46f, -0.48f, 0.09f}, {0, 0.52f, -0.56f, 0.04f}});
  look.Tail = [=](Vector3 at) { return at.z < -0.46f ? light : Toned(grey, at); };
  look.Eye.Rim = Hex("#FFFFFF");
  look.Eye.Radii = {0.07f, 0.098f};
  look.Eye.Iris = Hex("#5C4A9C");
  look.Eye.Closed = Hex("#FFFFFF");
  // Lighter than the bands that run over the eyes, so that the brows of the focused face can be
  // seen.
  look.Brow = Hex("#8D8AA8");
  look.Edge = "#1F1840";
  look.MouthLift = 0.02f;
  return look;
}

// Thorns all over the back of the head, each leaning back a little.
Solid Quills() {
  // Each thorn goes from its foot to its tip.
  std::vector<std::pair<Vector3, Vector3>> thorns;
  constexpr int count = 46;
  const Vector3 middle = H(0, 0.36f, -0.05f);
  for (int i = 0; i < count; ++i) {
    // Evenly spread, from the crown at the back to the face.
    const float z = -1 + 1.22f * (float(i) + 0.5f) / count, turn = float(i) * 2.3999632f;
    // Since z runs from about -0.987 to 0.207, the root is never taken of a negative number. Each
    // thorn is turned some 2.4 radians on from the last, so those next to each other in depth lie
    // far apart around the head.
    const float side = std::sqrt(1 - z * z);
    const Vector3 way(side * std::sin(turn), side * std::cos(turn), z);
    // The solid folds the left half onto the right, so thorns on the left would be wasted; those
    // just across the middle stay to close the seam. Those pointing steeply down are left out as
    // well.
    if (way.x < -0.06f || way.y < -0.72f) continue;
    const Vector3 foot = middle + way * Vector3(0.55f, 0.47f, 0.47f);
    // Made a unit long after leaning back, so that all thorns are 0.32 long.
    thorns.emplace_back(foot, foot + glm::normalize(way + Vector3(0, 0.1f, -0.35f)) * 0.32f);
  }
  // A cap under the thorns fills the gaps between them, and the box cuts it off before the face.
  const Solid base =
      Overlap(Ball(middle, {0.61f, 0.52f, 0.52f}), Box(H(0, 0.4f, -0.5f), {1, 0.42f, 0.54f}, 0.02f));
  // Walks through all thorns for each point asked, so more of them slow down meshing and painting
  // alike.
  return [=](Vector3 at) {
    at.x = std::abs(at.x);
    float nearest = base(at);
    for (const auto& [foot, tip] : thorns) {
      const Vector3 along = tip - foot;
      // Finds the nearest place along the thorn, 0 at the foot and 1 at the tip. The limits keep
      // points beyond the ends from measuring against the endless line. A thorn has a length, so
      // nothing is divided by 0.
      const float share = glm::clamp(glm::dot(at - foot, along) / glm::dot(along, along), 0.0f, 1.0f);
      // The thorn is 0.145 thick at the foot and 0.02 at the tip. Taking the smallest distance
      // joins all thorns and the cap into one solid.
      nearest = std::min(nearest, glm::distance(at, foot + along * share) - glm::mix(0.145f, 0.02f, share));
    }
    return nearest;
  };
}

Look Hedgehog() {
  Look look;
  const Color skin = Hex("#FFE3BC"), quill = Hex("#8A5240"), tip = Hex("#F3C99A");
  look.Body = [=](Vector3 at) {
    // The quills go on down the back; hands and feet are asked first and keep their own colour.
    const bool isBack = at.z < 0.02f && std::abs(at.x) < 0.36f && at.y > 0.2f;
    return at.y < 0.155f || AlongArm(at) > 0.23f ? Toned(Hex("#E8B888"), at)
           : isBack                              ? Toned(quill, at)
                                                 : Toned(skin, at);
  };
  look.HeadShape = Melt(Melt(SkullSolid(), Mirror(Ball(H(0.3f, 0.2f, 0.1f), {0.27f, 0.2f, 0.26f})), 0.12f),
                        Limb(H(0, 0.17f, 0.38f), H(0, 0.2f, 0.6f), 0.12f, 0.055f), 0.1f);
  look.Head = [=](Vector3 at) {
    const Vector3 from = FromNeck(at);
    // The quills grow to a point between the eyes.
    const bool isFace =
        from.z > 0.02f && from.y < 0.6f - 0.16f * std::exp(-from.x * from.x * 60) - from.x * 0.12f;
    return isFace ? skin : quill;
  };
  look.More = {
      {Ball(H(0, 0.225f, 0.635f), {0.06f, 0.05f, 0.048f}), Glossy("#3A2038", H(-0.02f, 0.255f, 0.67f))}};
  const Solid quills = Quills();
  // Quills and ears are one solid, so the coat below has to tell them apart by depth.
  look.EarShape = Both(quills, Mirror(Flat(Ball(H(0.42f, 0.64f, 0.13f), Vector3(0.12f)), 0.6f)));
  look.Ears = [=](Vector3 at) {
    if (at.z > 0.085f) return at.z > 0.15f ? Hex("#FFB7A0") : skin;
    // Distance from the middle of the quills in radii of their cap: about 1 on the cap and more
    // along a thorn, which therefore turns light towards its tip.
    const float far = glm::length((at - H(0, 0.36f, -0.05f)) / Vector3(0.61f, 0.53f, 0.53f));
    return glm::mix(quill, tip, glm::smoothstep(1.12f, 1.36f, far));
  };
  look.EarStep = 0.035f;
  look.TailShape = nullptr;
  look.Edge = "#3F1B2B";
  return look;
}

Look Raccoon() {
  Look look;
  look.Body = BodyCoat("#7E94C0", "#E4ECFA", "#3B3858", "#3B3858");
  const Color fur = Hex("#7E94C0"), light = Hex("#F1F5FF"), dark = Hex("#3B3858");
  look.HeadShape =
      Melt(Melt(SkullSolid(),
                Mirror(Melt(Ball(H(0.3f, 0.2f, 0.1f), {0.28f, 0.2f, 0.26f}),
                            Limb(H(0.44f, 0.2f, 0.04f), H(0.66f, 0.14f, 0.01f), 0.12f, 0.05f), 0.07f)),
                0.12f),
           Limb(H(0, 0.165f, 0.38f), H(0, 0.155f, 0.55f), 0.13f, 0.085f), 0.1f);
  // Tests an ellipse that is turned by the given degrees. With -24 its long axis sinks as it goes
  // outwards, and the folded point makes it do so on both sides.
  const auto band = [](Vector3 from, Vector2 middle, Vector2 radii, float degrees) {
    const float c = std::cos(glm::radians(degrees)), n = std::sin(glm::radians(degrees));
    const Vector2 at = Vector2(from) - middle;
    return glm::length(Vector2(c * at.x + n * at.y, c * at.y - n * at.x) / radii) < 1;
  };
  look.Head = [=](Vector3 at) {
    const Vector3 from = FromNeck(at);
    if (from.z < 0) return fur;
    // Must come before the light band, which has the same size and lies 0.09 higher. What the dark
    // one leaves of it is the stripe over the eye.
    if (band(from, {0.3f, 0.31f}, {0.27f, 0.145f}, -24)) return dark;
    if (band(from, {0.28f, 0.4f}, {0.27f, 0.145f}, -24)) return light;
    // A dark line down the middle, and light cheeks.
    if (from.x < 0.05f && from.y > 0.24f && from.y < 0.62f) return dark;
    return from.y < 0.23f + 0.1f * from.x ? light : fur;
  };
  look.More = {
      {Ball(H(0, 0.205f, 0.62f), {0.06f, 0.047f, 0.045f}), Glossy("#2B1838", H(-0.02f, 0.235f, 0.655f))}};
  const Solid ear =
      Melt(Ball(H(0.39f, 0.74f, 0), Vector3(0.17f)), Ball(H(0.45f, 0.84f, 0), Vector3(0.08f)), 0.1f);
  look.EarShape = Mirror(Flat(ear, 0.55f));
  look.Ears = [=](Vector3 at) {
    return at.z > 0.02f && ear({std::abs(at.x), at.y, 0}) < -0.05f ? light : fur;
  };
  look.TailShape = Rope({{0, 0.36f, -0.22f, 0.08f},
                         {0, 0.33f, -0.44f, 0.135f},
                         {0, 0.42f, -0.66f, 0.155f},
                         {0, 0.66f, -0.78f, 0.14f},
                         {0, 0.88f, -0.76f, 0.06f}},
                        0.05f);
  look.Tail = [=](Vector3 at) {
    // The angle around a point before the tail, so that the rings cross it where it bends upwards.
    // Light and dark take turns about every 21.5 degrees, and the end above 0.86 is dark in any
    // case.
    const float along = std::atan2(at.y - 0.75f, at.z + 0.3f) * 4.4f;
    return std::sin(along * 1.9f) > 0 || at.y > 0.86f ? dark : Toned(Hex("#A9BBDE"), at);
  };
  look.Eye.Rim = Hex("#F1F5FF");
  look.Eye.Radii = {0.07f, 0.098f};
  look.Eye.Iris = Hex("#4F6FC0");
  look.Eye.Closed = Hex("#F1F5FF");
  look.Brow = Hex("#8FA3CC");
  look.Edge = "#1F1840";
  return look;
}

Look Deer() {
  Look look;
  const Color fur = Hex("#E0A35C"), light = Hex("#FFF3DC"), inner = Hex("#FFC9B0");
  const Coat plain = BodyCoat("#E0A35C", "#FFF3DC", "#8A5232", "#8A5232");
  const auto isSpotted = [](Vector3 at) {
    // Every other row is shifted by half a column. At y = 0.36, the third row, spots lie at x =
    // 0.065 to either side; at 0.48 they lie at 0 and 0.13.
    const Vector2 grid(at.x / 0.13f + (std::lround(at.y / 0.12f) % 2 ? 0.5f : 0.0f), at.y / 0.12f);
    // Turns the distance to the nearest crossing back into units, so that the spots are round
    // although the grid is not square.
    return glm::length((grid - glm::round(grid)) * Vector2(0.13f, 0.12f)) < 0.03f;
  };
  look.Body = [=](Vector3 at) {
    const bool isBack = at.z < -0.05f && std::abs(at.x) < 0.3f && at.y > 0.36f;
    return isBack && isSpotted(at) ? light : plain(at);
  };
  look.HeadShape = Melt(Melt(SkullSolid(), Mirror(Ball(H(0.28f, 0.2f, 0.1f), {0.26f, 0.2f, 0.26f})), 0.12f),
                        Limb(H(0, 0.18f, 0.38f), H(0, 0.145f, 0.57f), 0.135f, 0.105f), 0.1f);
  look.Head = [=](Vector3 at) {
    const Vector3 from = FromNeck(at);
    // The order counts: the snout first, then the rings around the eyes, and then spots on top of
    // the head, which would otherwise run into the face.
    if (from.z > 0.3f && from.y < 0.175f - 0.9f * from.x * from.x) return light;
    if (from.z > 0.2f && IsIn(Vector2(from), {0.235f, 0.38f}, {0.135f, 0.17f})) return light;
    if (from.z < 0.3f && from.y > 0.5f && isSpotted(at) && from.z > -0.3f) return light;
    return fur;
  };
  look.More = {
      {Ball(H(0, 0.2f, 0.655f), {0.068f, 0.05f, 0.045f}), Glossy("#3A2038", H(-0.02f, 0.23f, 0.69f))}};
  // Ears to the sides, antlers above.
  const Solid ear = Limb(H(0.47f, 0.62f, -0.02f), H(0.78f, 0.78f, -0.02f), 0.09f, 0.04f);
  const Solid wide = Melt(ear, Ball(H(0.62f, 0.7f, -0.02f), Vector3(0.13f, 0.11f, 0.1f)), 0.08f);
  const Solid antler = Melt(Rope({{0.19f, neckY + 0.78f, 0.02f, 0.055f},
                                  {0.27f, neckY + 1.0f, 0, 0.05f},
                                  {0.42f, neckY + 1.14f, 0, 0.045f},
                                  {0.46f, neckY + 1.32f, 0, 0.035f}}),
                            Limb(H(0.28f, 1.01f, 0), H(0.19f, 1.2f, 0.03f), 0.045f, 0.035f), 0.03f);
  // The antlers belong to the solid of the ears, so they share its mesh and its bones.
  look.EarShape = Both(Mirror(Flat(wide, 0.55f)), Mirror(antler));
  look.Ears = [=](Vector3 at) {
    // Asked first, with a little room, since a point of the mesh lies only roughly on the surface
    // and would otherwise get patches of fur.
    if (antler({std::abs(at.x), at.y, at.z}) < 0.012f) return Hex("#7A4A34");
    // The ear's axis lies at z = -0.02, so the outline is measured there and not at 0.
    return at.z > 0 && wide({std::abs(at.x), at.y, -0.02f}) < -0.04f ? inner : fur;
  };
  look.TailShape = Limb({0, 0.34f, -0.26f}, {0, 0.41f, -0.4f}, 0.085f, 0.05f);
  look.Tail = [=](Vector3 at) { return at.z < -0.34f ? light : Toned(fur, at); };
  look.Edge = "#4A1F2B";
  look.MouthY = 0.105f;
  look.MouthWidth = 0.07f;
  look.MouthLift = 0.02f;
  return look;
}

Look Owl() {
  Look look;
  const Color fur = Hex("#B2437F"), light = Hex("#FFEFD9"), dark = Hex("#7C2A66"), gold = Hex("#FFB62E");
  look.Body = [=](Vector3 at) {
    const float x = std::abs(at.x);
    if (at.y < 0.155f) return gold;
    if (at.z > 0.05f && IsIn({x, at.y}, {0, 0.5f}, {0.24f, 0.29f})) {
      // Rows of small feathers.
      const float row = at.y / 0.1f, shift = std::lround(std::floor(row)) % 2 ? 0.5f : 0.0f;
      // Moves every other row by half a feather, so that they overlap like tiles.
      const float column = at.x / 0.13f + shift;
      const float bow = 0.35f * std::cos((column - std::floor(column) - 0.5f) * 3.14f);
      // Dark lines follow a bow: they lie at 0.45 of the row between two feathers and sink to 0.1
      // in the middle of each.
      const float part = row - std::floor(row) - 0.45f + bow;
      return Toned(std::abs(part) < 0.11f ? Hex("#E9B98F") : light, at);
    }
    // Wings end in darker feathers.
    if (const float along = AlongArm(at); along > 0.1f) {
      // Feathers end in bows.
      const float tip = along + 0.02f * std::cos(at.z * 45);
      // The cosine shifts the borders by 0.02 at most, so the dark tips begin between 0.18 and
      // 0.22 along the arm.
      return Toned(tip > 0.2f ? dark : tip > 0.15f ? Hex("#D9699C") : fur, at);
    }
    return Toned(fur, at);
  };
  look.HeadShape = Melt(SkullSolid(), Mirror(Ball(H(0.26f, 0.3f, 0.16f), {0.3f, 0.3f, 0.3f})), 0.1f);
  look.Head = [=](Vector3 at) {
    const Vector3 from = FromNeck(at);
    if (from.z < 0.05f) return fur;
    const float disc =
        std::min(glm::length((Vector2(from) - Vector2(0.21f, 0.33f)) / Vector2(1, 1.06f)), 9.0f);
    // A light disc around each eye up to 0.235, then a dark ring up to 0.285.
    return disc < 0.235f ? light : disc < 0.285f ? dark : fur;
  };
  look.More = {{Melt(Limb(H(0, 0.3f, 0.46f), H(0, 0.2f, 0.56f), 0.07f, 0.03f),
                     Ball(H(0, 0.27f, 0.47f), {0.07f, 0.06f, 0.07f}), 0.03f),
                Furry("#FFB62E")}};
  const Solid tuft = Limb(H(0.32f, 0.68f, 0.05f), H(0.57f, 0.98f, -0.02f), 0.17f, 0.045f);
  look.EarShape = Mirror(Flat(tuft, 0.6f));
  look.Ears = [=](Vector3 at) { return at.y > neckY + 0.86f ? dark : fur; };
  look.TailShape = Flat(Limb({0, 0.4f, -0.5f}, {0, 0.26f, -0.8f}, 0.13f, 0.16f), 0.6f);
  look.TailShape = Put(Box({0, 0, -0.16f}, {0.17f, 0.045f, 0.2f}, 0.04f), {0, 0.4f, -0.2f}, {-25, 0, 0});
  look.Tail = Furry("#7C2A66");
  look.Eye = {{0.125f, 0.135f}, Hex("#FFC233"), Color(0), Hex("#5A1B4E"), 0.62f, false, 0};
  look.HasBeak = true;
  look.Edge = "#3A1040";
  return look;
}

// Builds the whole look at each call. An animal without a case falls through to the exception
// instead of getting some default shape.
Look LookOf(Animal animal) {
  switch (animal) {
    case Animal::Fox:
      return Fox();
    case Animal::Rabbit:
      return Rabbit();
    case Animal::Bear:
      return Bear();
    case Animal::Frog:
      return Frog();
    case Animal::Cat:
      return Cat();
    case Animal::Badger:
      return Badger();
    case Animal::Hedgehog:
      return Hedgehog();
    case Animal::Raccoon:
      return Raccoon();
    case Animal::Deer:
      return Deer();
    case Animal::Owl:
      return Owl();
  }
  throw std::logic_error("An animal has no shape yet: write it beside the others.");
}

// ---------------------------------------------------------------- faces

Color Clear(const Color& near) {
  // Keeps the colour with an alpha of 0, so that blending across the edge of a picture brings in
  // no foreign tint.
  return Color(Vector3(near), 0);
}

// An open eye around the origin.
Color EyeAt(const Eyes& eyes, Vector2 at) {
  // Measured in radii, so the eye ends at 1 whatever its shape. A rim of 0.018 on an eye 0.07 wide
  // reaches to about 1.26.
  const Vector2 share = at / eyes.Radii;
  const float far = glm::length(share);
  const float rim = eyes.Rim.a > 0 ? 0.018f / eyes.Radii.x : 0;
  if (far > 1 + rim) return Clear(eyes.Rim.a > 0 ? eyes.Rim : ink);
  if (far > 1) return eyes.Rim;
  // The two lights come before pupil and iris and so lie on top of them. The large one is up on
  // one side, the small one down on the other.
  if (glm::distance(share, {-0.3f, 0.38f}) < 0.31f) return Color(1);
  if (glm::distance(share, {0.34f, -0.38f}) < 0.15f) return Color(1, 1, 1, 1);
  const Vector2 pupil = eyes.IsSlit ? Vector2(0.42f, 0.86f) : Vector2(eyes.Pupil);
  if (eyes.Pupil < 1) {
    const Color around = eyes.White.a > 0 ? eyes.White : eyes.Iris;
    if (glm::length(share / pupil) > 1) {
      // A lid throws its shadow on the eye.
      return Color(Vector3(around) * (share.y > 0.55f ? 0.82f : 1.0f), 1);
    }
    return ink;
  }
  // Light that has come in from above leaves from below.
  const float glow = glm::smoothstep(-0.1f, -0.95f, share.y) * glm::smoothstep(1.05f, 0.8f, far);
  // The glow grows downwards from just below the middle and fades again near the edge, which
  // leaves a dark outline.
  return glm::mix(ink, eyes.Iris, glow);
}

Patch EyePatch(const Look& look, const Solid& over, float moreLift = 0) {
  // The margin has to hold the rim and the ends of the brows. Paint outside the patch is lost.
  const Vector2 half = look.Eye.Radii + 0.045f;
  Patch patch;
  patch.Over = over;
  patch.Min = {-half.x, -half.y};
  patch.Max = {half.x, half.y + 0.03f};
  patch.Weight = Rigid(Head);
  patch.Detail = 2;
  const float y = eyeY + look.Eye.Y;
  patch.Places = {{eyeX, y}, {-eyeX, y}};
  // Keeps the picture just off the fur. Lids ask for more, so that they lie over the eyes.
  patch.Lift = 0.008f + moreLift;
  return patch;
}

Patch OpenEyes(const Look& look, const Solid& over) {
  Patch patch = EyePatch(look, over);
  patch.Paint = [eyes = look.Eye](Vector2 at) { return EyeAt(eyes, at); };
  return patch;
}

// Half closed under brows that meet in the middle.
Patch KeenEyes(const Look& look, const Solid& over) {
  Patch patch = EyePatch(look, over);
  patch.IsMirrored = true;
  patch.Paint = [look](Vector2 at) {
    const Vector2 radii = look.Eye.Radii;
    // Here x grows outwards, so the lid sinks towards the nose. The patch is mirrored for that
    // reason; otherwise both brows would slant the same way.
    const float lid = radii.y * 0.42f + at.x * 0.42f;
    const float far = at.y - lid;
    if (std::abs(at.x) < radii.x * 1.15f && far > 0 && far < 0.034f) return look.Brow;
    // Above the lid the patch is clear, so fur takes the place of the eye's upper part.
    return far > 0 ? Clear(look.Brow) : EyeAt(look.Eye, at);
  };
  return patch;
}

Patch HurtEyes(const Look& look, const Solid& over) {
  Patch patch = EyePatch(look, over);
  patch.IsMirrored = true;
  const float w = look.Eye.Radii.x, thick = 0.034f;
  // Two strokes that meet on the side of the nose and open outwards, mirrored for the other eye.
  const Shape line = Both(Stroke({-w * 0.85f, 0}, {w * 0.9f, 0.06f}, thick),
                          Stroke({-w * 0.85f, 0}, {w * 0.9f, -0.06f}, thick));
  const Color color = look.Eye.Closed;
  patch.Detail = 1.4f;
  patch.Paint = [=](Vector2 at) { return line(at) < 0 ? color : Clear(color); };
  return patch;
}

Patch Lids(const Look& look, const Solid& over) {
  Patch patch = EyePatch(look, over, 0.006f);
  patch.Detail = 1.4f;
  // Reaches past the sides of the eye: a rim adds 0.018 and the lid then 0.024.
  const Vector2 radii = look.Eye.Radii + (look.Eye.Rim.a > 0 ? 0.024f : 0.008f);
  const float y = eyeY + look.Eye.Y;
  const Color line = look.Eye.Closed;
  patch.Paint = [=](Vector2 at) {
    // Asks the head's coat for the colour at the eye, so that the lid matches the fur there. One
    // side stands for both, and the depth is fixed at the front of the face.
    const Vector3 place(eyeX + at.x, y + at.y, 0.4f);
    const Color fur = look.Head(place);
    if (glm::length(at / radii) > 1) return Clear(fur);
    // A ring whose middle lies at a tenth of the eye's height. Cutting it off there leaves the
    // lower half, a closed eye that bows down.
    const float bow =
        std::abs(glm::length(at / Vector2(radii.x * 0.9f, radii.y * 0.5f) - Vector2(0, 0.2f)) - 0.8f);
    return bow < 0.19f && at.y < 0.1f * radii.y ? line : fur;
  };
  return patch;
}

// The order matches the eyes in SaveAnimal, which turns an index into a mouth: open eyes smile,
// keen ones are firm and hurt ones cry out.
enum class Mouth { Smile, Firm, Ouch };

Patch MouthPatch(const Look& look, const Solid& over, Mouth mouth) {
  Patch patch;
  patch.Over = over;
  const float w = look.MouthWidth, y = neckY + look.MouthY;
  patch.Min = {-w - 0.03f, -0.075f};
  patch.Max = {w + 0.03f, 0.065f};
  patch.Places = {{0, y}};
  patch.Weight = Rigid(Head);
  patch.Lift = look.MouthLift;
  patch.Detail = 1.8f;
  constexpr float thick = 0.0115f;
  patch.Paint = [=](Vector2 at) {
    const Vector2 side(std::abs(at.x), at.y);
    const bool isWide = w > 0.2f;
    switch (mouth) {
      case Mouth::Smile: {
        if (isWide) {
          // The wide smile is at -0.025 in the middle and rises to 0.03 at the corners.
          const float bow = 0.03f - 0.055f * std::cos(side.x / w * 1.5708f);
          return side.x < w && std::abs(side.y - bow) < thick * 1.1f ? ink : Clear(ink);
        }
        // Two bows below the nose.
        const float bow = std::abs(glm::distance(side, Vector2(w / 2, 0.02f)) - w / 2);
        // Two circles of radius w / 2 touch below the nose; the limit on the height keeps their
        // lower halves.
        return bow < thick && side.y < 0.022f ? ink : Clear(ink);
      }
      case Mouth::Firm:
        return side.x < w * 0.7f && std::abs(side.y + 0.01f + side.x * side.x * 2) < thick * 1.1f
                   ? ink
                   : Clear(ink);
      default: {
        // Grows with the mouth up to 0.075, so that the widest mouth does not gape across the
        // whole face.
        const Vector2 half(std::min(w * 0.62f, 0.075f), 0.05f);
        const float far = glm::length((at - Vector2(0, -0.01f)) / half);
        if (far > 1) return Clear(ink);
        // The tongue is a smaller oval set lower. It is asked after the edge of the mouth, which
        // cuts off what would hang out.
        return glm::length((at - Vector2(0, -0.045f)) / half / 0.75f) < 1 ? Hex("#FF6F8F") : Hex("#5A1B3A");
      }
    }
  };
  return patch;
}

Patch Blush(const Look& look, const Solid& over) {
  Patch patch;
  patch.Over = over;
  patch.Min = {-0.1f, -0.07f};
  patch.Max = {0.1f, 0.07f};
  patch.Places = {{0.42f, neckY + 0.2f}, {-0.42f, neckY + 0.2f}};
  patch.Weight = Rigid(Head);
  patch.Detail = 0.6f;
  patch.Paint = [color = look.Blush](Vector2 at) {
    // Fades to nothing at 0.098, just inside the patch, so that no edge shows.
    return Color(Vector3(color),
                 0.62f * glm::smoothstep(1.0f, 0.45f, glm::length(at / Vector2(0.098f, 0.066f))));
  };
  return patch;
}

// Joins the large parts into one solid for the texture. Noses and other single pieces are not in
// it.
Solid All(const Look& look) {
  Solid all = Both(Both(BodySolid(), look.HeadShape), look.EarShape);
  return look.TailShape ? Both(all, look.TailShape) : all;
}

}  // namespace

Thing HeadOf(Animal animal) {
  const Look look = LookOf(animal);
  // Later patches are painted over earlier ones, so the blush stays under the eyes.
  std::vector<Patch> face = {Blush(look, look.HeadShape), OpenEyes(look, look.HeadShape)};
  if (!look.HasBeak) face.push_back(MouthPatch(look, look.HeadShape, Mouth::Smile));
  const Coat painted = [=](Vector3 at) {
    Color color = look.Head(at);
    // Patches are looked up by x and y alone, and without this the face would appear on the back
    // of the head too.
    if (at.z < 0.1f) return color;
    for (const Patch& patch : face) {
      for (const Vector2 place : patch.Places) {
        // Takes no notice of IsMirrored, which none of these patches sets. The keen or hurt eyes
        // would come out wrong on one side.
        const Vector2 from = Vector2(at) - place;
        if (from.x < patch.Min.x || from.x > patch.Max.x || from.y < patch.Min.y || from.y > patch.Max.y)
          continue;
        const Color over = patch.Paint(from);
        // Mixes by the patch's alpha and returns an opaque colour, as a clear patch must leave the
        // fur as it is.
        color = Color(glm::mix(Vector3(color), Vector3(over), over.a), 1);
      }
    }
    return color;
  };
  Thing head = {{look.HeadShape, painted, 0.1f}, {look.EarShape, look.Ears, 0.1f}};
  for (const auto& [solid, paint] : look.More) head.push_back({solid, paint, 0.4f});
  return head;
}

Thing FigureOf(Animal animal) {
  const Look look = LookOf(animal);
  Thing figure = HeadOf(animal) + Thing{{BodySolid(), look.Body, 0.1f}};
  if (look.TailShape) figure.push_back({look.TailShape, look.Tail, 0.1f});
  return figure;
}

const char* EdgeOf(Animal animal) {
  return LookOf(animal).Edge;
}

void SaveAnimal(Animal animal, const std::string& path) {
  const Look look = LookOf(animal);
  Sculpture sculpture(skinWidth, skinHeight);
  // The body comes first and alone, so that it lies in the texture as on every other animal.
  const int body = sculpture.Add(Piece{BodySolid(), look.Body, BodyWeight, bodyStep, bodyError});
  // Gives the body the left part of the texture. The second call below lays out what was added
  // since in the rest, so pieces must be added before the call that is to place them.
  const float fine = sculpture.Arrange({0, 0}, {bodyShare, 1});

  const int tail =
      look.TailShape ? sculpture.Add(Piece{look.TailShape, look.Tail,
                                           [](Vector3 at) {
                                             // The tip's bone takes over from z = -0.4 to -0.7,
                                             // half at -0.55. The bear's short tail ends at -0.4
                                             // and so stays with the first bone.
                                             const float share = glm::smoothstep(-0.4f, -0.7f, at.z);
                                             return platform::BoneWeight{{Tail, TailTip}, {1 - share, share}};
                                           },
                                           0.035f, 0.0035f, true, 0.7f})
                     : -1;
  const int head = sculpture.Add(Piece{look.HeadShape, look.Head, Rigid(Head), 0.04f, 0.0025f, true, 1});
  std::vector<int> more;
  for (const auto& [solid, paint] : look.More)
    more.push_back(sculpture.Add(Piece{solid, paint, Rigid(Head), 0.018f, 0.003f, true, 1.2f}));
  const int ears = sculpture.Add(Piece{
      look.EarShape, look.Ears,
      [](Vector3 at) {
        // The foot of the ear moves with the head alone, so it does not come off when the ear
        // bends. The ear's own bone has full hold from 1.15 above the neck.
        const float share = glm::smoothstep(neckY + 0.72f, neckY + 1.15f, at.y);
        return platform::BoneWeight{{Head, std::uint16_t(at.x > 0 ? LeftEar : RightEar)}, {1 - share, share}};
      },
      look.EarStep, look.EarStep * 0.1f, true, 0.8f});
  const int blush = sculpture.Add(Blush(look, look.HeadShape));
  const std::array<int, 3> eyes = {sculpture.Add(OpenEyes(look, look.HeadShape)),
                                   sculpture.Add(KeenEyes(look, look.HeadShape)),
                                   sculpture.Add(HurtEyes(look, look.HeadShape))};
  // Stays at -1 for a beak, and the faces then get eyes alone.
  std::array<int, 3> mouths = {-1, -1, -1};
  if (!look.HasBeak) {
    for (int i = 0; i < 3; ++i) mouths[i] = sculpture.Add(MouthPatch(look, look.HeadShape, Mouth(i)));
  }
  const int lids = sculpture.Add(Lids(look, look.HeadShape));
  const float rest = sculpture.Arrange({bodyShare, 0}, {1, 1});
  std::printf("%s: %.0f and %.0f texels a unit\n", path.c_str(), double(fine), double(rest));

  Glb file({joints, joints + JointCount});
  file.SetTexture(sculpture.Texture(All(look)));
  Surface whole = sculpture.SurfaceOf(body);
  if (tail >= 0) whole.Add(sculpture.SurfaceOf(tail));
  file.AddMesh("Body", whole);
  // The three faces share their corners; each has the triangles of its eyes and mouth.
  Surface face = sculpture.SurfaceOf(head);
  for (const int piece : more) face.Add(sculpture.SurfaceOf(piece));
  face.Add(sculpture.SurfaceOf(blush));
  // Taken before any eyes or mouths are added: head, single pieces and blush belong to all three
  // faces.
  const std::vector<std::uint32_t> common = face.Triangles;
  std::array<std::vector<std::uint32_t>, 3> faces = {common, common, common};
  for (int i = 0; i < 3; ++i) {
    // Triangles from here on belong to this face. The corners pile up in one surface, and the
    // lists pick out what each face shows.
    const std::size_t before = face.Triangles.size();
    face.Add(sculpture.SurfaceOf(eyes[i]));
    if (mouths[i] >= 0) face.Add(sculpture.SurfaceOf(mouths[i]));
    faces[i].insert(faces[i].end(), face.Triangles.begin() + std::ptrdiff_t(before), face.Triangles.end());
  }
  // Has to wait until the loop is done, because the three meshes share the corners of all eyes and
  // mouths.
  file.AddMesh("Head", face, faces[0]);
  file.AddMesh("HeadFocused", face, faces[1]);
  file.AddMesh("HeadHurt", face, faces[2]);
  file.AddMesh("Ears", sculpture.SurfaceOf(ears));
  file.AddMesh("EyeLids", sculpture.SurfaceOf(lids));
  file.Save(path);
}

}  // namespace nimbrel::art
