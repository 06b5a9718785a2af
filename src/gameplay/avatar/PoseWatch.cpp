/*
 * Folds the places, turns and scales of all nodes below an object into one hash and compares it
 * with that of the last call.
 */
#include "gameplay/avatar/PoseWatch.h"

#include <bit>
#include <utility>

namespace nimbrel::vexmoor::gameplay {
namespace {

std::uint64_t Mix(std::uint64_t hash, std::uint64_t value) {
  // The multiplier is odd, so from one hash two different values can't give the same result in a
  // single step.
  hash = (hash ^ value) * 0x9E3779B97F4A7C15ull;
  return hash ^ (hash >> 29);
}

std::uint64_t MixAll(std::uint64_t hash, std::span<const float> numbers) {
  for (const float number : numbers) hash = Mix(hash, std::bit_cast<std::uint32_t>(number));
  return hash;
}

std::uint64_t MixNode(std::uint64_t hash, const Node& node) {
  const Vector3 place = node.AnchoredPosition();
  const Rotation& turn = node.Rotation;
  hash = MixAll(hash, {{place.x, place.y, place.z, turn.x, turn.y, turn.z, turn.w, node.Scale.x, node.Scale.y,
                        node.Scale.z}});
  for (const auto& child : node.Children()) hash = MixNode(hash, *child);
  return hash;
}

}  // namespace

// The first call reports a move, since _last starts at 0. Each call uses up the change, so every
// observer needs a watch of its own.
bool PoseWatch::HasMoved(const Node& top, std::span<const float> also) {
  std::uint64_t hash = MixAll(1, also);
  for (const auto& child : top.Children()) hash = MixNode(hash, *child);
  return std::exchange(_last, hash) != hash;
}

}  // namespace nimbrel::vexmoor::gameplay
