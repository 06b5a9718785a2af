/*
 * Tells which landscape a point lies in, by asking the polygon areas on four nodes, one node for
 * each theme. GetSoundTheme goes through the nodes in a fixed order and returns at the first area
 * that contains the point. OnWake makes the component reachable through Instance, and Fields lists
 * the nodes by name.
 */
#pragma once
#include <array>
#include <optional>

#include "describe/Enums.h"
#include "platform/objects/PolygonArea.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

// The numbers don't give the order in which overlapping areas win; the list in GetSoundTheme does.
enum class VornTheme { Forest = 0, Winter = 1, Desert = 2, Candy = 3 };

// Which landscape a place of the level belongs to, by the areas on one object for each landscape.
class AmbientSounds : public Component {
 public:
  static inline Handle<AmbientSounds> Instance;

  Handle<Node> forestSoundAreas, desertSoundAreas, winterSoundAreas, candySoundAreas;

  // Where areas overlap, candy comes before winter, desert and forest.
  std::optional<VornTheme> GetSoundTheme(Vector2 point) const {
    const std::pair<const Handle<Node>&, VornTheme> themes[] = {{candySoundAreas, VornTheme::Candy},
                                                                {winterSoundAreas, VornTheme::Winter},
                                                                {desertSoundAreas, VornTheme::Desert},
                                                                {forestSoundAreas, VornTheme::Forest}};
    for (const auto& [node, theme] : themes) {
      // A landscape without a node is passed over.
      if (!node) continue;
      for (const auto& component : node->Components()) {
        // Other components on the node give null here and are skipped.
        const auto* area = dynamic_cast<const PolygonArea*>(component.get());
        if (area && area->Contains(point)) return theme;
      }
    }
    return std::nullopt;
  }

  void OnWake() override { Instance = this; }

  static constexpr auto Fields() {
    using A = AmbientSounds;
    using describe::Field;
    return describe::List(
        Field("forestSoundAreas", &A::forestSoundAreas), Field("desertSoundAreas", &A::desertSoundAreas),
        Field("winterSoundAreas", &A::winterSoundAreas), Field("candySoundAreas", &A::candySoundAreas));
  }
};

}  // namespace nimbrel::vexmoor::gameplay
