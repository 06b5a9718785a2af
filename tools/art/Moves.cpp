/*
 * Computes the animals' clips from poses written as numbers. AnimalClips lets AddStyle make the
 * same ten clips for each entry of styles, then AddCommon and AddMenus append those that don't
 * depend on a weapon. A clip comes from Play, fed either with a function from time to Stance or
 * with a list of key poses. The helpers take a Stance by value, change it and hand it back, some
 * adding to it and some setting it, so the order of steps matters. Loops run through whole waves
 * so that their end meets their start, and clips that follow one another share a pose where they
 * join. The names are looked up by SaveAnimations in Mappers.cpp.
 */
#include <cmath>

#include "tools/art/Stance.h"

namespace nimbrel::art {
namespace {

// Counts in whole turns, not radians: 0 gives 0, 0.25 gives 1, 0.5 gives 0 and 0.75 gives -1. A
// loop is seamless when share grows by a whole number over its length; an added constant just
// shifts the wave.
float Wave(float share) {
  return std::sin(share * 2 * 3.14159265f);
}
// A wave that stays longer at its ends.
float Beat(float share) {
  // tanh flattens the peaks, and the division brings them back to 1 and -1. A Wave of 0.5 becomes
  // about 0.72, so more of the time is spent near the ends.
  return std::tanh(Wave(share) * 1.6f) / std::tanh(1.6f);
}

// How a kind of weapon is carried and swung.
struct Style {
  // Starts the names of the clips, and AddStyle asks for Throw by it.
  const char* Name;
  // Standing and running.
  Grip Left, Right;
  // When aiming, and at the start, the middle and the end of a blow.
  Grip AimLeft, AimRight, BackLeft, BackRight, MidLeft, MidRight, EndLeft, EndRight;
  // How far the trunk turns back and through, in degrees, and how deep it bows into the blow.
  float Back, Through, Bow;
  // 0 light, 1 heavy: how slowly it gets going, how far it carries on.
  float Weight;
};

// Turns a grip of the left hand into the same one for the right, as left is the positive side of
// x. Doing it twice gives the first grip back.
Grip Mirrored(const Grip& grip) {
  const Vector3 flip(-1, 1, 1);
  return {grip.At * flip, grip.Blade * flip, grip.Edge * flip};
}

// Shorthand for the table and the poses below. Unless told otherwise, the edge points down.
constexpr Grip At(float x, float y, float z, Vector3 blade, Vector3 edge = {0, -1, 0.2f}) {
  return {{x, y, z}, blade, edge};
}

// Variables of one file are set up from top to bottom, so these grips must stand above styles,
// which copies them.
const Grip freeLeft = At(0.46f, 0.56f, 0.1f, {-0.2f, -0.3f, 1});
const Grip fistLeft = At(0.36f, 0.68f, 0.26f, {-0.3f, 0.4f, 1}), fistRight = Mirrored(fistLeft);

// The values go by place: name, the pairs of grips in the order of Style, then Back, Through, Bow
// and Weight. Sword ends in 42, 50, 12 and 0.3: back 42 degrees, through 50, a bow of 12, rather
// light. Fist must stay first, since AddCommon and AddMenus take styles[0] as their pose at rest.
// A negative Back or Through, as for Bow, turns the trunk the other way.
const Style styles[] = {
    {"Fist", At(0.45f, 0.57f, 0.12f, {-0.1f, 0, 1}), At(-0.45f, 0.57f, 0.12f, {0.1f, 0, 1}), fistLeft,
     fistRight, At(0.3f, 0.72f, 0.3f, {-0.2f, 0.3f, 1}), At(-0.5f, 0.7f, -0.12f, {0, 0.1f, 1}),
     At(0.38f, 0.68f, 0.16f, {0, 0, 1}), At(-0.2f, 0.75f, 0.56f, {0.1f, 0, 1}),
     At(0.44f, 0.66f, -0.02f, {0, 0, 1}), At(-0.1f, 0.76f, 0.62f, {0.15f, 0, 1}), 34, 34, 14, 0},
    {"Sword", freeLeft, At(-0.47f, 0.57f, 0.16f, {-0.32f, 0.5f, 0.8f}, {0.1f, -0.8f, 0.5f}), freeLeft,
     At(-0.44f, 0.7f, 0.22f, {-0.25f, 0.35f, 0.9f}, {0.1f, -0.9f, 0.4f}), At(0.34f, 0.66f, 0.26f, {0, 0, 1}),
     At(-0.5f, 0.86f, -0.14f, {-0.75f, 0.5f, -0.5f}, {-0.3f, 0.2f, 0.9f}), At(0.46f, 0.62f, 0.04f, {0, 0, 1}),
     At(-0.2f, 0.72f, 0.42f, {-0.25f, 0.1f, 1}, {1, 0, 0.2f}), At(0.48f, 0.6f, -0.1f, {0, -0.3f, 1}),
     At(0.12f, 0.62f, 0.4f, {0.95f, -0.1f, 0.35f}, {0.3f, 0, -1}), 42, 50, 12, 0.3f},
    {"Mace", freeLeft, At(-0.48f, 0.6f, 0.12f, {-0.6f, 0.65f, 0.45f}, {0.4f, -0.4f, 0.8f}), freeLeft,
     At(-0.47f, 0.78f, 0.05f, {-0.65f, 0.75f, -0.1f}, {0.4f, 0, 0.9f}), At(0.36f, 0.72f, 0.26f, {0, 0, 1}),
     At(-0.44f, 0.98f, -0.14f, {-0.5f, 0.5f, -0.8f}, {0, 0.8f, 0.6f}), At(0.46f, 0.62f, 0, {0, 0, 1}),
     At(-0.3f, 0.84f, 0.4f, {-0.15f, 0.55f, 0.85f}, {0, -0.8f, 0.6f}), At(0.5f, 0.62f, -0.16f, {0, -0.3f, 1}),
     At(-0.14f, 0.56f, 0.42f, {0.1f, -0.35f, 0.95f}, {0, -1, -0.3f}), 30, 24, 26, 0.8f},
    {"Greatsword", freeLeft, At(-0.46f, 0.66f, 0.14f, {-0.62f, 0.62f, -0.5f}, {-0.3f, 0.3f, 0.8f}),
     At(0.1f, 0.66f, 0.36f, {0, 0, 1}), At(-0.34f, 0.7f, 0.26f, {-0.35f, 0.3f, 0.95f}, {0.1f, -0.9f, 0.3f}),
     At(-0.1f, 0.7f, 0.34f, {0, 0, 1}), At(-0.5f, 0.78f, -0.1f, {-0.85f, 0.3f, -0.55f}, {-0.4f, 0, 0.9f}),
     At(0.1f, 0.66f, 0.38f, {0, 0, 1}), At(-0.22f, 0.68f, 0.4f, {-0.3f, 0, 1}, {1, 0, 0.3f}),
     At(0.4f, 0.66f, 0.2f, {0, 0, 1}), At(0.14f, 0.66f, 0.38f, {1, 0.1f, 0.1f}, {0.1f, 0, -1}), 58, 72, 16,
     1},
    {"Dagger", Mirrored(At(-0.44f, 0.6f, 0.2f, {0.12f, 0.25f, 1})), At(-0.44f, 0.6f, 0.2f, {0.12f, 0.25f, 1}),
     Mirrored(At(-0.38f, 0.7f, 0.28f, {0.2f, 0.2f, 1})), At(-0.38f, 0.7f, 0.28f, {0.2f, 0.2f, 1}),
     Mirrored(At(-0.54f, 0.74f, -0.04f, {-0.9f, 0.2f, 0.3f}, {0, 0, 1})),
     At(-0.54f, 0.74f, -0.04f, {-0.9f, 0.2f, 0.3f}, {0, 0, 1}),
     Mirrored(At(-0.3f, 0.7f, 0.38f, {-0.3f, 0, 1}, {1, 0, 0.2f})),
     At(-0.3f, 0.7f, 0.38f, {-0.3f, 0, 1}, {1, 0, 0.2f}),
     Mirrored(At(-0.06f, 0.62f, 0.4f, {0.8f, 0, 0.6f}, {0.5f, 0, -1})),
     At(-0.06f, 0.7f, 0.42f, {0.8f, 0.1f, 0.6f}, {0.5f, 0, -1}), 12, 14, 18, 0},
    {"Spear", At(0.44f, 0.6f, 0.14f, {0, 0, 1}), At(-0.47f, 0.62f, 0.1f, {-0.2f, 0.55f, 0.85f}),
     At(0.2f, 0.66f, 0.36f, {0, 0, 1}), At(-0.44f, 0.66f, 0.06f, {0.05f, 0.1f, 1}),
     At(0.14f, 0.68f, 0.38f, {0, 0, 1}), At(-0.5f, 0.7f, -0.2f, {0.1f, 0.12f, 1}),
     At(0.36f, 0.64f, 0.16f, {0, 0, 1}), At(-0.26f, 0.7f, 0.36f, {0.05f, 0.34f, 1}),
     At(0.48f, 0.62f, -0.1f, {0, 0, 1}), At(-0.16f, 0.7f, 0.46f, {0.05f, 0.4f, 1}), 36, 38, 14, 0.3f},
    // Bows lie in the left hand, the arrow in the right one.
    {"Bow", At(0.45f, 0.6f, 0.16f, {0, 0.2f, 1}), At(-0.45f, 0.58f, 0.12f, {0.1f, -0.2f, 1}),
     At(0.26f, 0.74f, 0.4f, {0, 0, 1}), At(-0.26f, 0.76f, 0.22f, {0.3f, 0, 1}),
     At(0.24f, 0.75f, 0.42f, {0, 0, 1}), At(-0.42f, 0.78f, 0.04f, {0.4f, 0, 1}),
     At(0.24f, 0.76f, 0.44f, {0, 0.05f, 1}), At(-0.5f, 0.8f, -0.1f, {0.1f, 0, 1}),
     At(0.26f, 0.74f, 0.42f, {0, 0.1f, 1}), At(-0.52f, 0.74f, -0.08f, {0, 0, 1}), -26, -20, 4, 0.2f},
    {"Throw", freeLeft, At(-0.44f, 0.62f, 0.2f, {-0.1f, 1, 0.1f}, {0, 0, 1}),
     At(0.3f, 0.76f, 0.32f, {0, 0, 1}), At(-0.5f, 0.9f, 0.02f, {-0.2f, 1, -0.1f}, {0, 0, 1}),
     At(0.28f, 0.78f, 0.34f, {0, 0, 1}), At(-0.5f, 0.96f, -0.14f, {-0.2f, 1, -0.4f}, {0, 0, 1}),
     At(0.42f, 0.66f, 0.1f, {0, 0, 1}), At(-0.34f, 0.96f, 0.3f, {0, 1, 0.5f}, {0, 0, 1}),
     At(0.48f, 0.6f, -0.1f, {0, 0, 1}), At(-0.1f, 0.6f, 0.42f, {0.2f, 0.2f, 1}, {0, -1, 0}), 30, 34, 20,
     0.3f},
};

// The pose at rest with this weapon, on which the other poses of a style are built. AttackCharge
// starts in it, and AttackCooldownIdle and Parry end in it, so these join the idle pose without a
// jump.
Stance Holding(const Style& style) {
  Stance stance = Standing();
  stance.Left = style.Left;
  stance.Right = style.Right;
  // A little apart, ready to go.
  stance.LeftFoot = {0.02f, 0, 0.02f};
  stance.RightFoot = {-0.02f, 0, -0.02f};
  stance.LeftFootTurn.y = 8;
  stance.RightFootTurn.y = -8;
  return stance;
}

// Adds to the grip and leaves the rest of it. A positive dip lifts the direction of the blade, a
// negative one lowers it.
void Carry(Grip& grip, Vector3 move, float dip = 0) {
  grip.At += move;
  grip.Blade.y += dip;
}

// Lays one breath for each whole share over whatever pose it is given, by adding alone, so it
// serves Holding, Aiming and the menu poses alike. Head and hands follow the chest 0.12 of a turn
// late, which keeps the body from moving as one block.
Stance Breathe(Stance stance, float share) {
  const float breath = Wave(share), late = Wave(share - 0.12f);
  // Moves between -0.018 and 0.006, so the body sinks more than it rises and the legs aren't
  // overstretched.
  stance.Hips.y += 0.012f * breath - 0.006f;
  stance.ChestTurn.x += 1.5f * breath;
  stance.HeadTurn.x += -2.0f * late;
  stance.HeadTurn.z += 1.2f * Wave(share / 1 + 0.2f);
  Carry(stance.Left, {0.008f * late, 0.014f * late, 0}, 0.03f * late);
  Carry(stance.Right, {-0.008f * late, 0.014f * late, 0}, 0.03f * late);
  stance.TailTurn.y += 8 * Wave(share);
  return stance;
}

// A foot over one step: on the ground from the front to the back, then through the air to the front again.
void Tread(Vector3& foot, Vector3& turn, float share, float length, float lift) {
  // Brings any share into 0 to 1, negative ones too: 1.3 becomes 0.3 and -0.1 becomes 0.9. So the
  // other foot can be asked for half a step ahead.
  share -= std::floor(share);
  if (share < 0.5f) {
    const float t = share / 0.5f;
    // From half a length in front to half a length behind at even speed, like ground passing under
    // a body that moves steadily. Any easing here would make the foot slide.
    foot.z += length * (0.5f - t);
    // Comes down on the heel at -18 degrees, is flat from a quarter of the way to 0.7, then rolls
    // up to 34 on the toes.
    turn.x += t < 0.25f ? -18 * (1 - t / 0.25f) : t > 0.7f ? 34 * (t - 0.7f) / 0.3f : 0;
  } else {
    const float t = (share - 0.5f) / 0.5f;
    // Eased at both ends on its way forward, from -0.5 to 0.5 of the length, which is where the
    // half on the ground starts again.
    foot.z += length * (t * t * (3 - 2 * t) - 0.5f);
    foot.y += lift * std::sin(t * 3.14159265f);
    // Must meet the other half at both ends: it starts at 34, reaches 39 in the middle and falls
    // by 57 to -18, the angle at which the foot lands.
    turn.x += t < 0.5f ? 34 + 10 * t : 39 - 57 * (t - 0.5f) / 0.5f;
  }
}

// Both feet, the bounce, and the sway of the trunk against the legs.
Stance Go(Stance stance, float share, float length, float lift, float bounce, float sway) {
  // The right foot is half a cycle ahead, so one foot is on the ground while the other is in the
  // air. The hands are left alone, which lets AimWalk keep its aim.
  Tread(stance.LeftFoot, stance.LeftFootTurn, share, length, lift);
  Tread(stance.RightFoot, stance.RightFootTurn, share + 0.5f, length, lift);
  // Lowest just after a foot has come down.
  stance.Hips.y += bounce * (Wave(2 * share - 0.32f) - 0.4f);
  stance.HipsTurn.y += -sway * Wave(share + 0.25f);
  stance.HipsTurn.z += sway * 0.45f * Wave(share);
  // Chest against hips, with the head undoing the rest: the factors -1, 1.7 and -0.7 add up to 0,
  // so the gaze stays ahead while the trunk twists.
  stance.ChestTurn.y += 1.7f * sway * Wave(share + 0.25f);
  stance.HeadTurn.y += -0.7f * sway * Wave(share + 0.25f);
  stance.HeadTurn.z += -sway * 0.35f * Wave(share - 0.05f);
  stance.HeadTurn.x += 90 * bounce * Wave(2 * share - 0.1f);
  return stance;
}

Stance Walking(Stance stance, const Style& style, float share) {
  stance = Go(stance, share, 0.26f, 0.09f, 0.018f, 6);
  // swing is 1 at share 0, when the left foot is in front. The left hand is then furthest back and
  // the right one furthest forward, opposite to the legs. Weight holds back the hand with the
  // weapon: at 1 it keeps 0.4 of its swing, at 0 all of it.
  const float swing = Wave(share + 0.25f), free = 1 - 0.6f * style.Weight;
  Carry(stance.Left, {0, 0.01f * std::abs(swing), -0.11f * swing});
  Carry(stance.Right, {0, 0.012f * Wave(2 * share), 0.08f * swing * free}, 0.06f * Wave(2 * share));
  stance.HipsTurn.x += 3;
  return stance;
}

Stance Running(Stance stance, const Style& style, float share) {
  // Nearly twice the stride and lift of a walk, and more than twice the bounce.
  stance = Go(stance, share, 0.5f, 0.17f, 0.045f, 11);
  stance.HipsTurn.x += 13;
  stance.ChestTurn.x += 5;
  // Takes back most of the lean of 13 and 5 degrees above, so the animal looks where it runs and
  // not at the ground.
  stance.HeadTurn.x += -14;
  stance.Hips.y += 0.02f;
  // Beat instead of Wave, so the arms stay longer in front and behind and whip through between.
  const float swing = Beat(share + 0.25f), free = 1 - 0.6f * style.Weight;
  Carry(stance.Left, {0, 0.03f + 0.05f * std::abs(swing), -0.2f * swing});
  Carry(stance.Right, {0, 0.03f + 0.02f * Wave(2 * share), 0.17f * swing * free},
        0.1f * Wave(2 * share - 0.1f));
  stance.TailTurn.x += 14;
  return stance;
}

// The trunk at the start of a blow, and where it carries through.
Stance Drawn(const Style& style) {
  // Back is shared out, 0.35 to the hips and 0.65 to the chest, and the head turns 0.85 of it the
  // other way to keep its eyes on the target. For Sword with 42 that is -14.7, -27.3 and 35.7
  // degrees.
  Stance stance = Holding(style);
  stance.Left = style.BackLeft;
  stance.Right = style.BackRight;
  stance.HipsTurn = {-4, -style.Back * 0.35f, 0};
  stance.ChestTurn = {-5, -style.Back * 0.65f, -4};
  stance.HeadTurn = {3, style.Back * 0.85f, 3};
  // The heavier the weapon, the deeper the hips: 0.035 down at Weight 0 and 0.055 at 1.
  stance.Hips = {-0.02f, -0.035f - 0.02f * style.Weight, -0.05f};
  stance.RightFoot = {-0.05f, 0, -0.1f};
  stance.LeftFoot = {0.05f, 0, 0.08f};
  return stance;
}
Stance Middle(const Style& style) {
  // Starts from Drawn for what isn't set again here, above all the right foot, which stays planted
  // behind while the left one steps forward.
  Stance stance = Drawn(style);
  stance.Left = style.MidLeft;
  stance.Right = style.MidRight;
  // Hips and chest have done half of Through by now, 0.2 and 0.3 of it. The second half comes in
  // the function below, so the turn goes on after the hit.
  stance.HipsTurn = {style.Bow * 0.4f, style.Through * 0.2f, 0};
  stance.ChestTurn = {style.Bow * 0.5f, style.Through * 0.3f, 0};
  stance.HeadTurn = {-style.Bow * 0.6f, -style.Through * 0.4f, 0};
  stance.Hips = {0, -0.02f, 0.07f};
  // Still a little off the ground; it lands further ahead in the next pose.
  stance.LeftFoot = {0.05f, 0.03f, 0.17f};
  return stance;
}
// share scales just the twist, not the hands, the bow or the feet. At 1 hips and chest add up to
// the whole of Through; AddStyle passes 1.12 to swing past it. For Sword with 50 that is 50 and
// then 56 degrees.
Stance Through(const Style& style, float share = 1) {
  Stance stance = Middle(style);
  stance.Left = style.EndLeft;
  stance.Right = style.EndRight;
  stance.HipsTurn = {style.Bow * 0.5f, style.Through * 0.4f * share, 0};
  stance.ChestTurn = {style.Bow * 0.6f, style.Through * 0.6f * share, 3};
  stance.HeadTurn = {-style.Bow * 0.7f, -style.Through * 0.8f * share, -3};
  stance.Hips = {0.02f, -0.045f - 0.03f * style.Weight, 0.1f};
  stance.LeftFoot = {0.06f, 0, 0.19f};
  stance.RightFoot = {-0.05f, 0.01f, -0.13f};
  // Up on the toes of the foot behind, as the weight has gone forward.
  stance.RightFootTurn.x = 24;
  return stance;
}

Stance Aiming(const Style& style) {
  Stance stance = Holding(style);
  stance.Left = style.AimLeft;
  stance.Right = style.AimRight;
  stance.Hips.y = -0.025f;
  // Hips and chest turn back by 0.45 of Back and the head forward by 0.42, so the eyes stay almost
  // straight on the target. With 42 degrees the head is off by little more than one.
  stance.HipsTurn = {4, -style.Back * 0.2f, 0};
  stance.ChestTurn = {3, -style.Back * 0.25f, 0};
  stance.HeadTurn = {-5, style.Back * 0.42f, 0};
  stance.LeftFoot = {0.03f, 0, 0.07f};
  stance.RightFoot = {-0.04f, 0, -0.06f};
  return stance;
}

constexpr auto stepLeft = "SpawnFootprintLeft", stepRight = "SpawnFootprintRight";

// length is the clip's time in seconds, not the stride. Tread lands the left foot at the start of
// the cycle and the right one halfway, and the prints come 0.02 of a cycle later, for a walk of
// 0.6 at 0.012 and 0.312 seconds. This holds for cycles made with Go that start at share 0. Events
// already in the clip are replaced.
Clip Steps(Clip clip, float length) {
  clip.Events = {{0.02f * length, stepLeft}, {0.52f * length, stepRight}};
  return clip;
}

// Needs a style whose name is unlike the others, as it starts the names of all clips made here.
// They are appended in a fixed order, and nothing already in the list is touched.
void AddStyle(std::vector<Clip>& clips, const Style& style) {
  const std::string name = style.Name;
  const float heavy = style.Weight;
  clips.push_back(
      Play(name + "Idle", 1.8f, true, [&](float t) { return Breathe(Holding(style), t / 1.8f); }));
  // Seconds for a whole cycle, two steps. They are the same for light and heavy weapons; Weight
  // shows in the arms and in the timing of the blow.
  const float walk = 0.6f, run = 0.44f, creep = 0.7f;
  clips.push_back(Steps(
      Play(name + "Walk", walk, true, [&](float t) { return Walking(Holding(style), style, t / walk); }),
      walk));
  clips.push_back(Steps(
      Play(name + "Run", run, true, [&](float t) { return Running(Holding(style), style, t / run); }), run));
  clips.push_back(
      Play(name + "AimIdle", 1.8f, true, [&](float t) { return Breathe(Aiming(style), t / 1.8f); }));
  // A short, flat step with little sway, since the trunk should hold the aim.
  clips.push_back(Steps(Play(name + "AimWalk", creep, true,
                             [&](float t) { return Go(Aiming(style), t / creep, 0.22f, 0.08f, 0.014f, 3); }),
                        creep));

  // Back within a few frames, then held, trembling, until the blow comes.
  Stance drawn = Drawn(style), further = Drawn(style);
  // Just a little deeper than drawn: enough to show strain while the blow is held, yet close
  // enough for AttackStrike to start from drawn without a visible jump.
  further.Hips.y -= 0.012f;
  further.ChestTurn.y -= 4;
  Carry(further.Right, {-0.01f, 0.01f, -0.02f});
  // Weight delays the first two poses but not the end. At 0 they come at 0.1 and 0.24 seconds, at
  // 1 at 0.2 and 0.34. Up to 0.6 the pose is then held by naming it twice. Any larger delay must
  // keep the times rising.
  clips.push_back(Play(name + "AttackCharge", {{0, Holding(style)},
                                               {0.1f + 0.1f * heavy, drawn, 2},
                                               {0.24f + 0.1f * heavy, further},
                                               {0.6f, further}}));
  // The blow itself is over in a moment; its end swings on.
  Stance over = Through(style, 1.12f), end = Through(style);
  // Sinks a little as well as turning too far, so the end of the swing has weight.
  over.Hips.y -= 0.015f;
  // The middle and the end come at fixed times, so all weapons strike equally fast; just the swing
  // past the end takes longer, up to 0.27 seconds at Weight 1. It closes on over, where
  // AttackCooldownIdle starts.
  clips.push_back(
      Play(name + "AttackStrike",
           {{0, drawn}, {0.067f, Middle(style), 3}, {0.133f, end, 0}, {0.2f + 0.07f * heavy, over, 2}}));
  // What is thrown leaves the hand: the match shows it on its way.
  if (name == "Throw") clips.back().Events = {{0.067f, "HideGear"}};
  // Back to rest, first slowly, as the weight allows.
  Stance half = Between(end, Holding(style), 0.6f);
  // Between is already most of the way to rest; the lower hips keep it from looking like a plain
  // slide from one pose to the other.
  half.Hips.y -= 0.01f;
  // Light weapons are back at rest after 0.5 seconds, the heaviest after 0.8. The second key is
  // less than a third of the way from end to half, which makes the start slow.
  clips.push_back(Play(name + "AttackCooldownIdle", {{0, over},
                                                     {0.12f + 0.2f * heavy, Between(end, half, 0.3f)},
                                                     {0.3f + 0.25f * heavy, half},
                                                     {0.5f + 0.3f * heavy, Holding(style)}}));
  clips.push_back(Steps(Play(name + "AttackCooldownWalk", walk, true,
                             [&](float t) {
                               // The usual walk, with the changes added on top so that its swing
                               // stays. The same cycle time as Walk keeps the feet in step when
                               // one takes over from the other.
                               Stance stance = Walking(Holding(style), style, t / walk);
                               stance.Hips.y -= 0.02f;
                               stance.Right.At.y -= 0.04f;
                               // Lets the weapon hang, as if still heavy from the blow.
                               stance.Right.Blade.y -= 0.25f;
                               stance.ChestTurn.x += 6;
                               return stance;
                             }),
                        walk));
  // Thrown back by a blocked blow.
  Stance thrown = Holding(style);
  // Weapon hand flung up and back, trunk and hips tipped backwards, the left foot off the ground
  // and the right one catching the weight behind. The head bends forward against the trunk, so the
  // face stays turned to the opponent.
  thrown.Right = At(-0.52f, 0.92f, -0.1f, {-0.5f, 0.8f, -0.2f}, {0, 0, 1});
  thrown.Left = At(0.5f, 0.84f, 0.06f, {0.2f, 0.3f, 1});
  thrown.HipsTurn = {-16, -14, 0};
  thrown.ChestTurn = {-14, -12, 0};
  thrown.HeadTurn = {14, 16, 6};
  thrown.Hips = {0, -0.03f, -0.1f};
  thrown.LeftFoot = {0.02f, 0.05f, 0.1f};
  thrown.LeftFootTurn.x = -28;
  thrown.RightFoot = {-0.06f, 0, -0.18f};
  // Starts in the middle of a blow, because that is where it is stopped. Thrown back within 0.08
  // seconds, stays so until 0.2, and is at rest by 0.42.
  clips.push_back(Play(name + "Parry",
                       {{0, Middle(style)}, {0.08f, thrown, 2}, {0.2f, thrown}, {0.42f, Holding(style)}}));
}

// ---------------------------------------------------------------- what all have in common

Stance Lying() {
  Stance stance = Standing();
  // Tips the whole body onto its back, a bow being positive. The root is also raised and moved, as
  // the turn alone would not lay the body where it stood. Hands and feet keep values like those of
  // a standing body.
  stance.RootTurn = {-84, 0, 0};
  stance.Root = {0, 0.26f, 0.7f};
  stance.Left = At(0.52f, 0.8f, -0.02f, {0.5f, 0.3f, 1});
  stance.Right = At(-0.52f, 0.84f, 0, {-0.5f, 0.3f, 1});
  stance.LeftFoot = {0.08f, 0.02f, 0.03f};
  stance.RightFoot = {-0.06f, 0, 0};
  stance.LeftFootTurn = stance.RightFootTurn = {-14, 0, 0};
  stance.HeadTurn = {6, 0, 6};
  stance.TailTurn = {-60, 0, 0};
  return stance;
}

// All but the hands grows evenly with depth: 1 lowers the hips by 0.16 and bends them by 16
// degrees, while values such as 1.1 go a little deeper. The head bends back by 12 to look ahead.
Stance Crouched(float depth) {
  Stance stance = Standing();
  stance.Hips = {0, -0.16f * depth, 0};
  stance.HipsTurn.x = 16 * depth;
  stance.ChestTurn.x = 12 * depth;
  stance.HeadTurn.x = -12 * depth;
  // Wider as it gets lower, so the body seems squeezed and not shrunk.
  stance.Size = {1 + 0.1f * depth, 1 - 0.12f * depth, 1 + 0.1f * depth};
  stance.LeftFoot.x = 0.05f * depth;
  stance.RightFoot.x = -0.05f * depth;
  stance.Left = At(0.5f, 0.6f, -0.06f, {0, -0.3f, 1});
  stance.Right = Mirrored(stance.Left);
  return stance;
}

// The pose in the air, but still at ground height: whoever uses it for a jump sets Root.y, such as
// 0.24 for the hop in FistRevived and 0.5 for SpawnJump.
Stance Flying() {
  Stance stance = Standing();
  stance.Left = At(0.62f, 0.94f, 0.04f, {0.6f, 0.8f, 0.4f});
  stance.Right = Mirrored(stance.Left);
  stance.LeftFoot = {0.05f, 0.06f, 0.08f};
  stance.RightFoot = {-0.05f, 0.02f, -0.1f};
  stance.LeftFootTurn.x = 20;
  stance.RightFootTurn.x = 34;
  stance.HeadTurn.x = -10;
  // Taller and thinner, the opposite of Crouched. Between the two a jump gets its stretch and
  // squash.
  stance.Size = {0.95f, 1.08f, 0.95f};
  return stance;
}

void AddCommon(std::vector<Clip>& clips) {
  // The pose of bare fists, whatever is carried, since these clips are made once for all weapons.
  const Stance rest = Holding(styles[0]);
  // Hurt, but on its feet.
  Stance hit = rest;
  // Hips, chest and head all go backwards, and the hips slide back with them, with the feet left
  // where they are.
  hit.HipsTurn.x = -12;
  hit.ChestTurn = {-14, 8, 0};
  hit.HeadTurn = {-16, 6, 8};
  hit.Hips = {0, -0.04f, -0.07f};
  hit.Left = At(0.52f, 0.74f, 0.06f, {0.3f, 0.3f, 1});
  hit.Right = Mirrored(hit.Left);
  hit.Size = {1.05f, 0.94f, 1.05f};
  // On the way back the body swings forward past its rest before it stands still.
  Stance bent = rest;
  bent.HipsTurn.x = 8;
  bent.HeadTurn.x = 12;
  bent.Hips.y = -0.03f;
  clips.push_back(Play("FistDamaged", {{0, rest}, {0.06f, hit, 2}, {0.18f, bent}, {0.36f, rest}}));

  // Off its feet, a bump on the ground, and flat.
  Stance lifted = hit;
  // Built on hit, so a fall begins like a wound. The root is tipped 34 of the 84 degrees that
  // Lying ends with.
  lifted.Root = {0, 0.3f, 0.16f};
  lifted.RootTurn.x = -34;
  lifted.LeftFoot = {0.04f, 0.08f, 0.1f};
  lifted.RightFoot = {-0.04f, 0.04f, 0.06f};
  Stance bump = Lying();
  // Flattened in z and not in y, because a body on its back has its chest to the sky: z is then
  // its height.
  bump.Size = {1.1f, 1, 0.84f};
  Stance rebound = Lying();
  rebound.Root.y += 0.09f;
  rebound.HeadTurn.x = 20;
  // Ends in Lying, held for the last 0.12 seconds, which is the pose that FistFallen goes on from.
  clips.push_back(Play("FistFall", {{0, rest},
                                    {0.12f, lifted, 2},
                                    {0.3f, bump, 3},
                                    {0.42f, rebound, 2},
                                    {0.54f, Lying(), 3},
                                    {0.66f, Lying()}}));
  clips.push_back(Play("FistFallen", 2.0f, true, [](float t) {
    Stance stance = Lying();
    const float breath = Wave(t / 2);
    // The chest rises in z, again because the body lies on its back. One breath takes the whole
    // two seconds.
    stance.Size.z = 1 + 0.025f * breath;
    stance.HeadTurn.z += 5 * Wave(t / 2 + 0.2f);
    stance.Left.At.y += 0.02f * breath;
    return stance;
  }));
  Stance sitting = Crouched(1.1f);
  // Leans back instead of bowing, with the feet put out in front, so that a crouch becomes a seat
  // on the ground.
  sitting.HipsTurn.x = -6;
  sitting.LeftFoot = {0.05f, 0, 0.12f};
  sitting.RightFoot = {-0.05f, 0, 0.12f};
  Stance hop = Flying();
  hop.Root.y = 0.24f;
  // From the pose of FistFallen up to rest: sits up, gathers itself, hops and lands. The landing
  // at 0.7 is less deep than the crouch before the hop.
  clips.push_back(Play("FistRevived", {{0, Lying()},
                                       {0.3f, sitting},
                                       {0.5f, Crouched(1)},
                                       {0.66f, hop, 2},
                                       {0.82f, Crouched(0.7f), 3},
                                       {1.0f, rest}}));
  clips.push_back(Play("FistReviving", 0.7f, true, [](float t) {
    Stance stance = Crouched(0.9f);
    // From 0 to 1 and back once in each loop. The hands go down by 0.08 as the chest bows from 14
    // to 22 degrees, so the push seems to come from the whole trunk.
    const float push = 0.5f + 0.5f * Wave(t / 0.7f);
    stance.HipsTurn.x = 26;
    stance.ChestTurn.x = 14 + 8 * push;
    stance.HeadTurn.x = 4 * push;
    stance.Left = At(0.16f, 0.5f - 0.08f * push, 0.36f, {0, -0.6f, 0.8f});
    stance.Right = Mirrored(stance.Left);
    return stance;
  }));

  // Over whatever else it does, so only the upper part; and only by a third, so that it is bent low here.
  Clip bowed = Play("HurtOverlay", 0.8f, true, [&](float t) {
    Stance stance = rest;
    // Large on purpose: of 32 degrees about 11 are left at a third.
    stance.ChestTurn = {32, 0, 12 * Wave(t / 0.8f)};
    stance.HeadTurn = {18, 0, 40 * Wave(t / 0.8f + 0.1f)};
    stance.Right = At(-0.2f, 0.62f, 0.32f, {0.4f, 0, 1});
    return stance;
  });
  // A track that stayed would also work on its joint, so legs, hips and arms are taken out and go
  // on with the clip underneath.
  std::erase_if(bowed.Tracks,
                [](const Clip::Track& track) { return track.Joint != Chest && track.Joint != Head; });
  clips.push_back(std::move(bowed));
  // What the body adds to a strong blow, whatever the hands do: it throws itself behind it.
  const auto leaning = [](float ahead, float up, float bow, float high) {
    // What the body gains in height it loses in width and depth: 1.08 high gives 0.92, and 0.9
    // gives 1.1.
    Stance stance = Standing();
    stance.Root = {0, up, ahead};
    stance.RootTurn.x = bow;
    stance.Size = {2 - high, high, 2 - high};
    return stance;
  };
  // Draws back with a small hop, then is furthest ahead at 0.12 seconds, close to the end of
  // AttackStrike at 0.133. The first and last poses are neutral, so nothing is left over once it
  // is done.
  Clip thrust = Play("HeavyBlow", {{0, leaning(0, 0, 0, 1)},
                                   {0.05f, leaning(-0.05f, 0.15f, -9, 1.08f), 2},
                                   {0.12f, leaning(0.25f, 0, 6, 0.9f), 3},
                                   {0.2f, leaning(0.21f, 0, 4, 0.96f)},
                                   {0.4f, leaning(0, 0, 0, 1)}});
  // Keeps the root's track alone, so that the hands, legs and head stay with the blow it is laid
  // over.
  std::erase_if(thrust.Tracks, [](const Clip::Track& track) { return track.Joint != Root; });
  clips.push_back(std::move(thrust));
  clips.push_back(Play("Stunned", 1.2f, true, [&](float t) {
    // The two waves are a quarter of a turn apart, so sideways by one and forward by the other
    // makes the hips and the trunk go round in a circle instead of to and fro.
    const float a = Wave(t / 1.2f), b = Wave(t / 1.2f + 0.25f);
    Stance stance = rest;
    stance.HipsTurn = {5 * b, 0, 6 * a};
    stance.ChestTurn = {6 * b, 0, 6 * a};
    stance.HeadTurn = {10 + 12 * Wave(t / 1.2f + 0.15f), 0, 14 * Wave(t / 1.2f - 0.1f)};
    stance.Hips = {-0.03f * a, -0.03f, 0.02f * b};
    stance.Left = At(0.48f, 0.5f, 0.06f + 0.05f * a, {0, -0.8f, 0.4f});
    stance.Right = At(-0.48f, 0.5f, 0.06f - 0.05f * a, {0, -0.8f, 0.4f});
    return stance;
  }));

  // Dropping in: head over heels, then flat on the ground, then up again.
  clips.push_back(Play("SpawnFalling", 0.5f, true, [](float t) {
    // Arms and legs paddle twice for each sway of the hips, left against right.
    Stance stance = Flying();
    const float share = t / 0.5f;
    stance.HipsTurn = {10 * Wave(share), 0, 8 * Wave(share + 0.25f)};
    // Height and depth are a quarter of a turn apart, so the hands circle round the place Flying
    // gives them. The feet below are set, not added, and just go to and fro.
    stance.Left.At += Vector3(0, 0.07f * Wave(2 * share), 0.12f * Wave(2 * share + 0.25f));
    stance.Right.At += Vector3(0, -0.07f * Wave(2 * share), -0.12f * Wave(2 * share + 0.25f));
    stance.LeftFoot.z = 0.12f * Wave(2 * share);
    stance.RightFoot.z = -0.12f * Wave(2 * share);
    return stance;
  }));
  Stance flat = Lying();
  // The other way round from Lying: face down, so the root is moved to the other side in z, and
  // the head bends back by 30 degrees to look up.
  flat.RootTurn.x = 84;
  flat.Root = {0, 0.3f, -0.7f};
  flat.HeadTurn = {-30, 0, 0};
  flat.Left = At(0.54f, 0.9f, 0.1f, {0.4f, 0.6f, 0.6f});
  flat.Right = Mirrored(flat.Left);
  flat.TailTurn = {30, 0, 0};
  Stance crushed = flat;
  // Its z is upright here too, so that is where the impact flattens it, to 0.6, while it spreads
  // to the sides.
  crushed.Size = {1.2f, 1.05f, 0.6f};
  crushed.Root.y = 0.2f;
  Stance thrownUp = flat;
  // Bounces to more than twice the height of crushed before it drops to flat. Naming flat twice
  // gives it a moment of stillness.
  thrownUp.Root.y = 0.42f;
  thrownUp.Size = {0.96f, 1, 1.1f};
  clips.push_back(
      Play("SpawnImpact",
           {{0, Flying()}, {0.05f, crushed, 3}, {0.18f, thrownUp, 2}, {0.3f, flat, 3}, {0.5f, flat}}));
  // Starts from flat, in which SpawnImpact ends. Feet and head stir a little, so that it doesn't
  // look lifeless.
  clips.push_back(Play("SpawnFallen", 1.2f, true, [flat](float t) {
    Stance stance = flat;
    stance.HeadTurn.z = 8 * Wave(t / 1.2f);
    stance.LeftFoot.z = 0.03f * Wave(t / 1.2f);
    return stance;
  }));
  Stance shaken = rest;
  clips.push_back(Play("SpawnAwake", 1.4f, false, [=](float t) {
    if (t < 0.7f) {
      // The first 0.7 seconds, in two halves: from flat to a deep crouch, then up to rest. share *
      // share * 4 runs from 0 to 1 while share goes from 0 to 0.5, slow at first like someone
      // getting up; (share - 0.5) * 2 does the same evenly for the second half.
      const float share = t / 0.7f;
      return share < 0.5f ? Between(flat, Crouched(1.1f), share * share * 4)
                          : Between(Crouched(1.1f), shaken, (share - 0.5f) * 2);
    }
    // Shakes it off.
    const float share = (t - 0.7f) / 0.7f, strength = std::sin(share * 3.14159265f);
    // strength is 0 at both ends of this part, so the shaking grows out of the pose at rest and
    // dies down into it. Three shakes fit in, with the chest turning against the head and slightly
    // late.
    Stance stance = shaken;
    stance.HeadTurn = {6 * strength, 26 * strength * Wave(share * 3), 0};
    stance.ChestTurn.y = -12 * strength * Wave(share * 3 - 0.1f);
    return stance;
  }));
  Stance high = Flying();
  // Lifts the whole body; without it the jump would be a change of pose on the spot.
  high.Root.y = 0.5f;
  clips.push_back(
      Play("SpawnJump",
           {{0, rest}, {0.14f, Crouched(1)}, {0.34f, high, 2}, {0.54f, Crouched(0.9f), 3}, {0.74f, rest}}));
}

// ---------------------------------------------------------------- on menus

void AddMenus(std::vector<Clip>& clips) {
  // A pose of its own for menus, with empty hands hanging down. The clips below copy it and most
  // of them start from it.
  Stance rest = Holding(styles[0]);
  rest.Left = At(0.46f, 0.55f, 0.08f, {0, -0.4f, 1});
  rest.Right = Mirrored(rest.Left);
  // Breathes, shifts its weight, and looks around now and then.
  clips.push_back(Play("MenuIdle", 6, true, [=](float t) {
    // Three breaths in the six seconds of the loop, while the weight shifts just once.
    Stance stance = Breathe(rest, t / 2);
    const auto look = [&](float from, float to) {
      // Rises for 0.35 seconds after from and falls during the last 0.45 before to; the second
      // smoothstep has its edges swapped and so runs downwards. look(1.6, 3.0) is 0 until 1.6, 1
      // from 1.95 to 2.55 and 0 again at 3.0. The two looks don't overlap, and both are over
      // before the loop starts anew.
      return glm::smoothstep(from, from + 0.35f, t) * glm::smoothstep(to, to - 0.45f, t);
    };
    const float left = look(1.6f, 3.0f), right = look(3.6f, 5.0f);
    stance.HeadTurn.y += 24 * left - 20 * right;
    stance.HeadTurn.z += -7 * left + 7 * right;
    stance.ChestTurn.y += 7 * left - 6 * right;
    stance.Hips.x += 0.025f * Wave(t / 6);
    return stance;
  }));
  clips.push_back(Play("MenuWave", 1.8f, false, [=](float t) {
    // How far the arm is up: raised by 0.3 seconds, lowered from 1.4 to 1.75. At 0 and at the end
    // the pose is that of plain breathing.
    const float up = glm::smoothstep(0.05f, 0.3f, t) * glm::smoothstep(1.75f, 1.4f, t);
    Stance stance = Breathe(rest, t / 1.8f);
    Stance raised = stance;
    // About 2.6 waves in a second, starting when the arm has arrived.
    const float wave = Wave((t - 0.3f) * 2.6f);
    raised.Left =
        At(0.7f + 0.06f * wave, 1.08f - 0.05f * wave, 0.12f, {0.4f + 0.4f * wave, 1, 0.2f}, {0, 0, 1});
    raised.HeadTurn.z = -9;
    raised.ChestTurn.z = -5;
    raised.Hips.x = -0.03f;
    // The whole raised pose is blended in at once, so arm, head and trunk go up and come down
    // together.
    return Between(stance, raised, up);
  }));
  clips.push_back(Play("MenuCheer", 0.8f, true, [=](float t) {
    const float share = t / 0.8f;
    // The loop has three parts: crouch until 0.25 of it, in the air until 0.8, and landing in the
    // rest. up and low are both 0 where the parts meet, so no jump shows although each part has a
    // formula of its own.
    const float up = std::max(std::sin((share - 0.25f) / 0.55f * 3.14159265f), 0.0f) *
                     (share > 0.25f && share < 0.8f ? 1.0f : 0.0f);
    const float low = share < 0.25f  ? std::sin(share / 0.25f * 3.14159265f)
                      : share > 0.8f ? std::sin((share - 0.8f) / 0.2f * 3.14159265f) * 0.8f
                                     : 0.0f;
    Stance stance = Between(Standing(), Crouched(1), low * 0.8f);
    stance.Root.y = 0.34f * up;
    stance.Left = At(0.66f, 1.06f + 0.06f * up, 0.08f, {0.5f, 1, 0.2f}, {0, 0, 1});
    stance.Right = Mirrored(stance.Left);
    // Takes the place of the size that came with Crouched: wide and low near the ground, thin and
    // tall in the air.
    stance.Size = {1 + 0.07f * low - 0.05f * up, 1 - 0.09f * low + 0.06f * up, 1 + 0.07f * low - 0.05f * up};
    stance.LeftFootTurn.x = stance.RightFootTurn.x = 30 * up;
    stance.LeftFoot.x = 0.05f * up;
    stance.RightFoot.x = -0.05f * up;
    stance.HeadTurn.x = -8;
    return stance;
  }));
  // On the podium: two more ways to be glad, two to take it as it comes, and two to be sad.
  const auto closingEyes = [&](Clip clip) {
    // Sets the events anew, so it is for clips that have no others. It also adds the clip to the
    // list, which is why its callers don't.
    clip.Events = {{0.05f, "ClosedEyes"}};
    clips.push_back(std::move(clip));
  };
  closingEyes(Play("MenuDance", 1.1f, true, [=](float t) {
    const float sway = Wave(t / 1.1f);
    Stance stance = rest;
    // The hips go over to the foot that stands and are lowest in the middle, when both feet are
    // down.
    stance.Hips = {0.05f * sway, -0.035f * (1 - std::abs(sway)), 0};
    stance.HipsTurn = {0, 9 * sway, -7 * sway};
    stance.ChestTurn = {0, -12 * sway, 9 * sway};
    stance.HeadTurn = {-6, 0, -8 * sway};
    stance.Left = At(0.62f, 0.84f + 0.24f * sway, 0.16f, {0.4f, 1, 0.2f}, {0, 0, 1});
    stance.Right = At(-0.62f, 0.84f - 0.24f * sway, 0.16f, {-0.4f, 1, 0.2f}, {0, 0, 1});
    // max cuts off the half of the wave in which this foot stands. While the sway is to the left
    // the right foot lifts, and the other way round.
    stance.LeftFoot = {0.05f, 0.09f * std::max(-sway, 0.0f), 0};
    stance.RightFoot = {-0.05f, 0.09f * std::max(sway, 0.0f), 0};
    return stance;
  }));
  clips.push_back(Play("MenuPump", 0.9f, true, [=](float t) {
    // The wave is cut into its two halves: fist up in the first half of the loop, crouch in the
    // second. One of the two is 0 whenever the other isn't.
    const float up = std::max(Wave(t / 0.9f), 0.0f), low = std::max(-Wave(t / 0.9f), 0.0f);
    Stance stance = Between(rest, Crouched(1), 0.45f * low);
    stance.Root.y = 0.1f * up;
    stance.Left = At(0.44f, 0.6f, 0.12f, {0, 0.2f, 1});
    // Set after the blend with Crouched, which would otherwise bring its own hands along.
    stance.Right = At(-0.5f + 0.04f * up, 0.8f + 0.34f * up, 0.22f - 0.1f * up, {-0.1f, 1, 0.2f}, {0, 0, 1});
    stance.ChestTurn = {-4 * up, 10 * up, 6 * up};
    stance.HeadTurn = {-10 * up + 6 * low, -8 * up, 0};
    stance.LeftFootTurn.x = stance.RightFootTurn.x = 24 * up;
    return stance;
  }));
  clips.push_back(Play("MenuClap", 1.2f, true, [=](float t) {
    // Three claps in 1.2 seconds. Each hand goes between 0.07 and 0.24 from the middle, and the
    // mirrored one meets it there.
    const float apart = 0.5f + 0.5f * Wave(t / 0.4f);
    Stance stance = Breathe(rest, t / 1.2f);
    stance.Left = At(0.07f + 0.17f * apart, 0.74f, 0.42f, {-0.3f, 0.6f, 0.8f}, {-1, 0, 0});
    stance.Right = Mirrored(stance.Left);
    stance.HeadTurn = {4, 0, 7 * Wave(t / 1.2f)};
    return stance;
  }));
  clips.push_back(Play("MenuNod", 2.6f, true, [=](float t) {
    Stance stance = Breathe(rest, t / 2.6f);
    // Two nods in the first half, downwards only, then still for the second. The wave is 0 at 1.3
    // seconds, so the switch can't be seen.
    const float nod = t < 1.3f ? std::max(Wave(t / 0.65f), 0.0f) : 0;
    stance.Left = At(0.4f, 0.5f, 0.14f, {-0.8f, -0.2f, 0.5f}, {0, -1, 0});
    stance.Right = Mirrored(stance.Left);
    stance.HeadTurn = {12 * nod, 10 * Wave(t / 2.6f), 0};
    stance.Hips.x = 0.03f * Wave(t / 2.6f);
    return stance;
  }));
  closingEyes(Play("MenuCry", 1.2f, true, [=](float t) {
    // Four sobs, two strong and two faint at 0.3. The strength changes at 0.6 seconds, where the
    // wave is 0, so nothing jerks.
    const float sob = Wave(t / 0.3f) * (t < 0.6f ? 1.0f : 0.3f);
    Stance stance = rest;
    stance.Hips.y = -0.04f;
    stance.HipsTurn.x = 6;
    stance.ChestTurn.x = 14 + 3 * sob;
    stance.HeadTurn = {14 + 3 * sob, 5 * Wave(t / 1.2f), 0};
    stance.Left = At(0.2f, 0.98f + 0.02f * sob, 0.4f, {-0.5f, 1, 0.2f}, {0, 0, 1});
    stance.Right = Mirrored(stance.Left);
    stance.EarTurn.x = 18;
    stance.TailTurn.x = -30;
    return stance;
  }));
  closingEyes(Play("MenuStomp", 1.0f, true, [=](float t) {
    // The loop lasts one second, so t is its share as well. First the left foot comes up, then the
    // right one.
    const float left = std::max(Wave(t), 0.0f), right = std::max(-Wave(t), 0.0f);
    Stance stance = rest;
    stance.LeftFoot.y = 0.15f * left;
    stance.RightFoot.y = 0.15f * right;
    // Moves the hips over the foot that stands: with the left one up, to the right.
    stance.Hips = {0.03f * (right - left), -0.02f, 0};
    stance.ChestTurn = {10, 0, 5 * (right - left)};
    stance.HeadTurn = {10, 16 * Wave(2 * t), 0};
    stance.Left = At(0.46f, 0.52f + 0.08f * left, 0.02f, {0, -0.6f, 0.8f});
    stance.Right = At(-0.46f, 0.52f + 0.08f * right, 0.02f, {0, -0.6f, 0.8f});
    stance.EarTurn.x = 10;
    return stance;
  }));
  closingEyes(Play("MenuSad", 2.4f, true, [=](float t) {
    Stance stance = Breathe(rest, t / 2.4f);
    stance.HipsTurn.x = 4;
    // Added, so that the breath stays visible in the chest; the head below is set and gets a slow
    // sway of its own instead.
    stance.ChestTurn.x += 14;
    stance.HeadTurn = {20 + 3 * Wave(t / 2.4f), 8 * Wave(t / 2.4f), 0};
    stance.Left = At(0.43f, 0.52f, 0.12f, {0, -1, 0.2f}, {0, 0, 1});
    stance.Right = Mirrored(stance.Left);
    stance.Hips.y -= 0.03f;
    stance.EarTurn.x = 16;
    stance.TailTurn.x = -30;
    return stance;
  }));
  Stance high = Flying();
  // A little higher than in SpawnJump, and its clip takes longer to match.
  high.Root.y = 0.55f;
  clips.push_back(
      Play("MenuJump",
           {{0, rest}, {0.18f, Crouched(1.1f)}, {0.42f, high, 2}, {0.66f, Crouched(1), 3}, {0.92f, rest}}));
  // On its belly through the air, as seen from the front.
  clips.push_back(Play("MenuFalling", 0.8f, true, [](float t) {
    const float share = t / 0.8f;
    Stance stance = Flying();
    // The trunk bows forward while the head bends back further than that, so the face can be seen
    // from the front.
    stance.HipsTurn = {18 + 5 * Wave(share), 0, 7 * Wave(share + 0.25f)};
    stance.HeadTurn = {-26 + 4 * Wave(share + 0.1f), 0, 5 * Wave(share)};
    stance.Left = At(0.6f, 0.9f + 0.05f * Wave(2 * share), 0.08f, {0.8f, 0.5f, 0.3f});
    stance.Right = At(-0.6f, 0.9f - 0.05f * Wave(2 * share), 0.08f, {-0.8f, 0.5f, 0.3f});
    // Both feet trail behind and kick in turn, twice for each sway of the trunk.
    stance.LeftFoot = {0.09f, 0.08f, -0.14f + 0.05f * Wave(2 * share)};
    stance.RightFoot = {-0.09f, 0.08f, -0.14f - 0.05f * Wave(2 * share)};
    stance.EarTurn.x = -20;
    return stance;
  }));
}

}  // namespace

// Styles come first, in the order of the table, ten clips each, then the common ones and those for
// menus. Nothing here looks for names used twice, so a new clip needs one of its own.
std::vector<Clip> AnimalClips() {
  std::vector<Clip> clips;
  for (const Style& style : styles) AddStyle(clips, style);
  AddCommon(clips);
  AddMenus(clips);
  return clips;
}

}  // namespace nimbrel::art
