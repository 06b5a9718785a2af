/*
 * Turns stances, which say where hands and feet should be, into clips of joint tracks. Play
 * samples a stance for each frame, PoseOf works out the joints from it, and the Swings then change
 * ears and tail, carrying their speed from one frame to the next. So frames must be run in order,
 * and a loop is run several times before its keys are kept. The Play that takes moments only
 * builds a function that blends between neighbours and passes it to the other one. Thin finally
 * removes keys that a straight line can replace.
 */
#include "tools/art/Stance.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/matrix_transform.hpp>
#include <glm/gtx/quaternion.hpp>

namespace nimbrel::art {
namespace {

// Arrays are indexed by joint number, and the values are relative to the parent joint.
struct Pose {
  std::array<Rotation, JointCount> Turn;
  std::array<Vector3, JointCount> Move;  // from the parent
  std::array<Vector3, JointCount> Size;
};

Vector3 Rest(int joint) {
  // `At` is measured in the whole figure's space, so the parent's place is taken off; a joint
  // without a parent keeps its own.
  return joints[joint].Parent < 0 ? joints[joint].At : joints[joint].At - joints[joints[joint].Parent].At;
}

Rotation Turned(Vector3 degrees) {
  return Rotation(glm::radians(degrees));
}

platform::Matrix MatrixOf(const Pose& pose, int joint) {
  const platform::Matrix own = glm::translate(platform::Matrix(1), pose.Move[joint]) *
                               glm::toMat4(pose.Turn[joint]) *
                               glm::scale(platform::Matrix(1), pose.Size[joint]);
  const int parent = joints[joint].Parent;
  // Climbs to the root by recursion, so a parent's turn and size also act on its children. After a
  // change to a pose the result must be asked for again.
  return parent < 0 ? own : MatrixOf(pose, parent) * own;
}

// The shortest turn from one direction to another.
Rotation Arc(Vector3 from, Vector3 to) {
  // Neither direction may be zero, as both are brought to length 1.
  return glm::rotation(glm::normalize(from), glm::normalize(to));
}

// The orientation of a palm whose -z axis runs along the blade and whose -y axis along the edge.
Rotation PalmOf(const Grip& grip) {
  const Vector3 z = -glm::normalize(grip.Blade);
  // Blade leads and Edge gives way: if they aren't at right angles, the palm's -y axis takes the
  // part of Edge that is. If they are parallel no side is left, and the x axis stands in.
  const Vector3 side = glm::cross(-grip.Edge, z);
  const Vector3 x = glm::length(side) > 1e-3f ? glm::normalize(side) : Vector3(1, 0, 0);
  return glm::quat_cast(glm::mat3(x, glm::cross(z, x), z));
}

// Shoulder and elbow turn so that the hand gets there, as far as the arm reaches.
void Reach(Pose& pose, int arm, const Grip& grip, const Rotation& palm) {
  // Relies on the joints of an arm being numbered one after the other.
  const int forearm = arm + 1, hand = arm + 2, grasp = arm + 3;
  // Measured from the shoulder at rest, so turns of the joints above the arm carry the hand along.
  const Vector3 shoulder = joints[arm].At, wanted = grip.At - shoulder;
  const float upper = glm::length(Rest(forearm)), lower = glm::length(Rest(hand));
  const Vector3 whole = joints[hand].At - shoulder;
  // Short arms may stretch a little.
  const float far = glm::clamp(glm::length(wanted), 0.12f, (upper + lower) * 1.75f);
  // The bend is solved for a length just short of a straight arm, and the rest is made up by
  // stretching. With two bones of 0.2 and a hand 0.5 away, reach is 0.399 and stretch 1.253.
  const float reach = std::min(far, upper + lower - 1e-3f), stretch = far / reach;
  const Vector3 direction = glm::normalize(wanted);
  // Elbows point outwards and down.
  const float outwards = joints[arm].At.x > 0 ? 1.0f : -1.0f;
  Vector3 pole = Vector3(outwards * 0.7f, -0.7f, -0.45f);
  // Keeps just the part at right angles to the arm's direction, so that the elbow moves aside
  // without changing the reach.
  pole -= direction * glm::dot(pole, direction);
  pole = glm::length(pole) > 1e-3f ? glm::normalize(pole) : Vector3(outwards, 0, 0);
  // The law of cosines gives how far along the line to the hand the elbow lies. Bones of 3 and 4
  // with a reach of 5 give 1.8 along and 2.4 aside. The limit at zero below covers lengths that
  // form no triangle.
  const float along = (upper * upper - lower * lower + reach * reach) / (2 * reach);
  const float aside = std::sqrt(std::max(upper * upper - along * along, 0.0f));
  const Vector3 elbow = direction * along + pole * aside, end = direction * reach;
  // First the arm as a whole, so that its skin isn't wrung, then its bend.
  const Rotation first = Arc(whole, direction);
  // Turns the arm as it lies after the first turn, so the second one is only what the elbow still
  // lacks.
  const Rotation turn = Arc(first * Rest(forearm), elbow) * first;
  const Rotation bend = Arc(turn * Rest(hand), end - elbow) * turn;
  pose.Turn[arm] = turn;
  // `turn` and `bend` are both measured in the space the arm hangs in; taking off the upper arm's
  // turn makes the second relative to its parent.
  pose.Turn[forearm] = glm::inverse(turn) * bend;
  // Bones grow by moving the next joint away, not by scaling, so the hand keeps its size.
  pose.Move[forearm] = Rest(forearm) * stretch;
  pose.Move[hand] = Rest(hand) * stretch;
  // Undoes the turns of the arm, so the palm points as the grip asks however the elbow bends. The
  // hand joint between them keeps no turn of its own.
  pose.Turn[grasp] = glm::inverse(bend) * palm;
}

Pose PoseOf(const Stance& stance, const Rotation& leftPalm, const Rotation& rightPalm) {
  Pose pose;
  // Begins with the rest pose, which is why the moves below are added while turns and sizes are
  // replaced.
  for (int i = 0; i < JointCount; ++i) {
    pose.Turn[i] = Rotation(1, 0, 0, 0);
    pose.Move[i] = Rest(i);
    pose.Size[i] = Vector3(1);
  }
  pose.Move[Root] += stance.Root;
  pose.Turn[Root] = Turned(stance.RootTurn);
  pose.Size[Root] = stance.Size;
  pose.Move[Hips] += stance.Hips;
  pose.Turn[Hips] = Turned(stance.HipsTurn);
  pose.Turn[Chest] = Turned(stance.ChestTurn);
  pose.Turn[Head] = Turned(stance.HeadTurn);
  pose.Move[Head] += stance.HeadMove;
  pose.Turn[LeftEar] = pose.Turn[RightEar] = Turned(stance.EarTurn);
  pose.Turn[Tail] = Turned(stance.TailTurn);
  pose.Turn[TailTip] = Turned(stance.TailTurn * 0.6f);
  Reach(pose, LeftArm, stance.Left, leftPalm);
  Reach(pose, RightArm, stance.Right, rightPalm);
  // Feet stay where they are whatever the hips do: legs turn towards them and stretch.
  const platform::Matrix hips =
      glm::translate(platform::Matrix(1), pose.Move[Hips]) * glm::toMat4(pose.Turn[Hips]);
  // Brings places into the space of the hips. Root is left out, so the feet do follow its moves
  // and turns.
  const platform::Matrix back = glm::inverse(hips);
  const auto step = [&](int leg, Vector3 move, Vector3 degrees) {
    // The foot must be the joint numbered right after its leg.
    const Vector3 wanted(back * Color(joints[leg + 1].At + move, 1));
    const Vector3 reach = wanted - pose.Move[leg], rest = Rest(leg + 1);
    const Rotation turn = Arc(rest, reach);
    pose.Turn[leg] = turn;
    // The leg changes length between 0.45 and 1.5 times its rest; past these limits the foot
    // leaves its place.
    pose.Move[leg + 1] = rest * glm::clamp(glm::length(reach) / glm::length(rest), 0.45f, 1.5f);
    // Takes off the turns of hips and leg, so the foot's own degrees count from the root and it
    // stays level on the ground.
    pose.Turn[leg + 1] = glm::inverse(pose.Turn[Hips] * turn) * Turned(degrees);
  };
  step(LeftLeg, stance.LeftFoot, stance.LeftFootTurn);
  step(RightLeg, stance.RightFoot, stance.RightFootTurn);
  return pose;
}

// Something soft at the end of a joint that is drawn back to where it belongs, and overshoots.
class Swing {
 public:
  // `end` is given in the figure's space at rest and kept relative to the joint; `most` is in
  // degrees.
  Swing(int joint, Vector3 end, float pull, float calm, float most)
      : _joint(joint), _end(end - joints[joint].At), _pull(pull), _calm(calm), _most(most) {}

  // Must run once per frame, in order, after the pose is complete: it reads the joint's turn and
  // then replaces it.
  void Step(Pose& pose, float seconds, bool isFirst) {
    // Leaves out the joint's own turn, so that what comes back from it below can be put in front
    // of that turn.
    const platform::Matrix frame =
        MatrixOf(pose, joints[_joint].Parent) * glm::translate(platform::Matrix(1), pose.Move[_joint]);
    const Vector3 target = frame * Color(pose.Turn[_joint] * _end, 1);
    // Starts at rest on its target; otherwise the end would fly in from the origin.
    if (isFirst && !_isKnown) {
      _at = target;
      _isKnown = true;
    }
    // Small steps of 1/240 second at 30 frames keep the strong pull from building up. Speed is
    // updated before place, which also helps it stay steady.
    constexpr int steps = 8;
    const float dt = seconds / steps;
    for (int i = 0; i < steps; ++i) {
      // The target glides from its last place to the new one. In the first step there is no last
      // place, so the new one is used at once.
      const Vector3 goal = glm::mix(_before, target, isFirst ? 1.0f : float(i + 1) / steps);
      _speed += ((goal - _at) * _pull - _speed * _calm) * dt;
      _at += _speed * dt;
    }
    _before = target;
    const Vector3 now = glm::inverse(frame) * Color(_at, 1);
    const Vector3 rest = pose.Turn[_joint] * _end;
    Rotation turn = Arc(rest, now);
    const float angle = glm::angle(turn);
    // Limits the turn that is shown, not the swinging point itself, which goes on freely. The
    // angle is above the limit here, so the division can't meet a zero.
    if (angle > glm::radians(_most))
      turn = glm::slerp(Rotation(1, 0, 0, 0), turn, glm::radians(_most) / angle);
    pose.Turn[_joint] = turn * pose.Turn[_joint];
  }

 private:
  int _joint;
  Vector3 _end;
  float _pull, _calm, _most;
  Vector3 _at{0}, _speed{0}, _before{0};
  bool _isKnown = false;
};

float Eased(float share, int ease) {
  // Shares outside 0..1 hold the first or last pose. Halfway, case 1 gives 0.5, case 2 gives 0.875
  // as it starts fast, and case 3 gives 0.125 as it starts slowly.
  share = glm::clamp(share, 0.0f, 1.0f);
  switch (ease) {
    case 1:
      return share * share * (3 - 2 * share);
    case 2:
      return 1 - (1 - share) * (1 - share) * (1 - share);
    case 3:
      return share * share * share;
    default:
      return share;
  }
}

// Around the shoulder rather than through the body.
Vector3 Around(Vector3 shoulder, Vector3 a, Vector3 b, float share) {
  const Vector3 from = a - shoulder, to = b - shoulder;
  // Direction and distance are blended apart. Between (1, 0, 0) and (0, 1, 0) from the shoulder,
  // the middle stays 1 away, where a straight line would pass at 0.71. Neither place may be the
  // shoulder itself.
  const Rotation turn = glm::slerp(Rotation(1, 0, 0, 0), Arc(from, to), share);
  return shoulder + glm::normalize(turn * from) * glm::mix(glm::length(from), glm::length(to), share);
}

Grip Between(const Grip& a, const Grip& b, float share, Vector3 shoulder) {
  Grip grip;
  grip.At = Around(shoulder, a.At, b.At, share);
  // Blends whole orientations and reads both directions back from the result, so they come out at
  // right angles and with length 1.
  const Rotation palm = glm::slerp(PalmOf(a), PalmOf(b), share);
  grip.Blade = palm * Vector3(0, 0, -1);
  grip.Edge = palm * Vector3(0, -1, 0);
  return grip;
}

}  // namespace

Stance Standing() {
  Stance stance;
  // Hands stay at their rest places, with the blades forward and slightly down; the right side
  // mirrors the left in x.
  stance.Left = {joints[LeftHand].At, {0.1f, -0.5f, 1}, {0, -1, -0.5f}};
  stance.Right = {joints[RightHand].At, {-0.1f, -0.5f, 1}, {0, -1, -0.5f}};
  return stance;
}

Stance Between(const Stance& a, const Stance& b, float share) {
  Stance mixed;
  // Works on pointers to members, so the list below decides what is blended. A field of Stance
  // that is left out of it would keep its default in blended stances.
  const auto mix = [&](Vector3 Stance::*part) { mixed.*part = glm::mix(a.*part, b.*part, share); };
  for (const auto part :
       {&Stance::Hips, &Stance::HipsTurn, &Stance::ChestTurn, &Stance::HeadTurn, &Stance::HeadMove,
        &Stance::Root, &Stance::RootTurn, &Stance::Size, &Stance::LeftFoot, &Stance::RightFoot,
        &Stance::LeftFootTurn, &Stance::RightFootTurn, &Stance::EarTurn, &Stance::TailTurn})
    mix(part);
  mixed.Left = Between(a.Left, b.Left, share, joints[LeftArm].At);
  mixed.Right = Between(a.Right, b.Right, share, joints[RightArm].At);
  return mixed;
}

Clip Play(const std::string& name, float length, bool loops, const std::function<Stance(float)>& at) {
  constexpr float rate = 30;
  // At least one frame, so even a clip of no length gets two keys.
  const int frames = std::max(static_cast<int>(std::lround(length * rate)), 1);
  Clip clip{name, loops, {}, {}};
  std::vector<Clip::Track> turns(JointCount), moves(JointCount), sizes(JointCount);
  // Tail must come before TailTip, as the tip's step reads the pose that the tail has just
  // changed. The pull of 420 would need a calm of about 41 to stop without overshooting, so 16
  // lets the ears swing.
  std::vector<Swing> swings = {{LeftEar, {0.42f, neckY + 1.15f, 0}, 420, 16, 30},
                               {RightEar, {-0.42f, neckY + 1.15f, 0}, 420, 16, 30},
                               {Tail, {0, 0.4f, -0.7f}, 260, 13, 38},
                               {TailTip, {0, 0.7f, -0.85f}, 180, 11, 38}};
  // A loop has swung for some rounds already when it is noted down.
  for (int round = loops ? -3 : 0; round <= 0; ++round) {
    for (int frame = 0; frame <= frames; ++frame) {
      const float time = float(frame) / rate;
      // A loop's last frame asks for time 0, so its stance matches the first even if `at` doesn't
      // close by itself.
      const Stance stance = at(loops && frame == frames ? 0 : time);
      Pose pose = PoseOf(stance, PalmOf(stance.Left), PalmOf(stance.Right));
      // The last pose of a loop is the first one of the next round.
      const bool isFirst = frame == 0 && round == (loops ? -3 : 0);
      // Frame 0 of a later round is the same moment as the last frame before it, so swinging again
      // would count that time twice.
      if (!(loops && frame == 0 && !isFirst)) {
        for (Swing& swing : swings) swing.Step(pose, 1 / rate, isFirst);
      } else if (round == 0) {
        // Taken from the end of the round before.
        for (int joint = 0; joint < JointCount; ++joint) {
          // Rotation takes w first, while the tracks keep it last.
          pose.Turn[joint] = Rotation(turns[joint].Values.back().w, turns[joint].Values.back().x,
                                      turns[joint].Values.back().y, turns[joint].Values.back().z);
        }
      }
      // Drops the keys of the warm-up rounds. This has to come after the turns were read from the
      // end of the tracks above.
      if (round == 0 && frame == 0) {
        for (auto* tracks : {&turns, &moves, &sizes}) {
          for (Clip::Track& track : *tracks) {
            track.Times.clear();
            track.Values.clear();
          }
        }
      }
      for (int joint = 0; joint < JointCount; ++joint) {
        const Rotation& turn = pose.Turn[joint];
        Color value(turn.x, turn.y, turn.z, turn.w);
        // A rotation and its negative are the same turn. Keeping neighbours on the same side makes
        // a blend between keys take the short way.
        if (!turns[joint].Values.empty() && glm::dot(turns[joint].Values.back(), value) < 0) value = -value;
        turns[joint].Times.push_back(time);
        turns[joint].Values.push_back(value);
        moves[joint].Times.push_back(time);
        moves[joint].Values.emplace_back(pose.Move[joint], 0);
        sizes[joint].Times.push_back(time);
        sizes[joint].Values.emplace_back(pose.Size[joint], 0);
      }
    }
  }
  for (int joint = 0; joint < JointCount; ++joint) {
    // Track numbers are set at the end, since until now the position in the vector stood for the
    // joint.
    turns[joint].Joint = moves[joint].Joint = sizes[joint].Joint = joint;
    turns[joint].What = Clip::Turn;
    moves[joint].What = Clip::Move;
    sizes[joint].What = Clip::Size;
    for (auto* track : {&turns[joint], &moves[joint], &sizes[joint]})
      clip.Tracks.push_back(std::move(*track));
  }
  Thin(clip, {joints, joints + JointCount});
  return clip;
}

Clip Play(const std::string& name, std::vector<Moment> moments, bool loops) {
  // Needs at least two moments, with times that rise from one to the next, as their difference is
  // a divisor.
  const float length = moments.back().Time;
  // Has to happen before the function below copies the moments. The last one then gives just its
  // time and ease.
  if (loops) moments.back().How = moments.front().How;
  return Play(name, length, loops, [=](float time) {
    std::size_t next = 1;
    while (next + 1 < moments.size() && time > moments[next].Time) ++next;
    // A time that falls exactly on a moment still belongs to the stretch that ends there. With
    // moments at 0, 0.2 and 0.5, time 0.3 lies a third of the way from the second to the third,
    // shaped by the third's ease.
    const Moment &from = moments[next - 1], &to = moments[next];
    return Between(from.How, to.How, Eased((time - from.Time) / (to.Time - from.Time), to.Ease));
  });
}

void Thin(Clip& clip, const std::vector<JointInfo>& skeleton) {
  std::vector<Clip::Track> kept;
  for (Clip::Track& track : clip.Tracks) {
    const JointInfo& joint = skeleton[track.Joint];
    // The same resting place as in a pose, but taken from the skeleton passed in, so that other
    // figures can be thinned too.
    const Vector3 place = joint.Parent < 0 ? joint.At : joint.At - skeleton[joint.Parent].At;
    const Color rest = track.What == Clip::Turn   ? Color(0, 0, 0, 1)
                       : track.What == Clip::Move ? Color(place, 0)
                                                  : Color(1, 1, 1, 0);
    // For turns this is a distance between quaternions, and 0.004 comes to roughly half a degree.
    const float tolerance = track.What == Clip::Turn ? 0.004f : track.What == Clip::Move ? 0.002f : 0.004f;
    const auto differs = [&](const Color& a, const Color& b) {
      // Flips one of two turns that lie on opposite sides, or equal turns could seem far apart.
      return glm::distance(a, track.What == Clip::Turn && glm::dot(a, b) < 0 ? -b : b) > tolerance;
    };
    // A track that stays at rest is left out altogether. One without values goes the same way, so
    // the first key read below exists.
    if (std::none_of(track.Values.begin(), track.Values.end(),
                     [&](const Color& one) { return differs(one, rest); }))
      continue;
    Clip::Track thin{track.Joint, track.What, {track.Times[0]}, {track.Values[0]}};
    // Goes as far from a kept key as the ones between stay close to a straight line, then starts
    // again there. Values 0, 1, 2, 3, 0 at even times keep the first, fourth and fifth key. The
    // last key stays in, so the length is kept.
    for (std::size_t from = 0; from + 1 < track.Times.size();) {
      // As far as a straight line does.
      std::size_t to = from + 1;
      for (std::size_t next = from + 2; next < track.Times.size(); ++next) {
        bool isStraight = true;
        for (std::size_t i = from + 1; i < next && isStraight; ++i) {
          const float share = (track.Times[i] - track.Times[from]) / (track.Times[next] - track.Times[from]);
          Color line = glm::mix(track.Values[from], track.Values[next], share);
          // A straight blend of two turns is shorter than 1 and must be brought back to length
          // before it is compared.
          if (track.What == Clip::Turn) line = glm::normalize(line);
          isStraight = !differs(line, track.Values[i]);
        }
        if (!isStraight) break;
        to = next;
      }
      thin.Times.push_back(track.Times[to]);
      thin.Values.push_back(track.Values[to]);
      from = to;
    }
    // A track that holds one value needs a single key. Root is excepted and keeps both, so its
    // track still spans the clip.
    if (thin.Times.size() == 2 && !differs(thin.Values[0], thin.Values[1]) && thin.Joint != Root) {
      thin.Times.pop_back();
      thin.Values.pop_back();
    }
    kept.push_back(std::move(thin));
  }
  clip.Tracks = std::move(kept);
}

}  // namespace nimbrel::art
