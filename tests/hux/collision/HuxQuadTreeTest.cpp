/*
 * Checks which things a quad tree hands back and in what order, since the order is part of the
 * result. The fixture fills a tree of one layer, that is four leaves, and asks it through a helper
 * that starts from an empty list. The last test fills five layers with pseudo-random things and
 * compares each answer with a slow recursion over a plain list. The tree is given pointers, so the
 * things have to stay where they are while it is asked.
 */
#include "engine/hux/collision/HuxQuadTree.h"

#include <gmock/gmock.h>

#include "engine/hux/collision/HuxLayer.h"

namespace nimbrel::hux {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr Fixed One = FixedMath::One;
constexpr Fixed Half = FixedMath::Half;

struct Thing {
  std::int32_t Kind;
  Vector2D Position;
  Vector2D Before;  // a frame ago

  std::int32_t GetEntityIndex() const { return Kind; }
  Vector2D GetSpatialPosition(int offset) const { return offset == 0 ? Position : Before; }
};

// The size counts from the centre outwards: the tree spans -8 to 8 on both axes, and its leaves
// have their centres 4 tiles from the middle either way.
struct HuxQuadTreeTest : testing::Test {
  HuxQuadTree<Thing> Tree{1, Vector2D::Tiles(8, 8), Vector2D()};

  Thing At(int x, int y, std::int32_t kind = HuxLayer::PlayerMask) {
    return {kind, Vector2D::Tiles(x, y), Vector2D::Tiles(x, y)};
  }
  void Add(Thing& thing) { Tree.AddEntity(&thing, thing.Position.X, thing.Position.Y, Half, Half); }
  std::vector<Thing*> Find(Fixed x, Fixed y, Fixed half, std::int32_t mask = HuxLayer::EverythingMask,
                           int offset = 0) {
    std::vector<Thing*> found;
    Tree.GetEntities(x, y, half, half, found, offset, mask);
    return found;
  }
};

TEST_F(HuxQuadTreeTest, GivesLeavesInOrderAndTheLastAddedFirst) {
  // middle lies on the corner shared by the four leaves and so belongs to each, but it is given
  // once, by the first leaf.
  Thing a = At(-1, 1), b = At(1, 1), c = At(-1, -1), d = At(1, -1), middle = At(0, 0);
  for (Thing* thing : {&a, &b, &c, &d, &middle}) Add(*thing);
  EXPECT_THAT(Find(0, 0, 8 * One), ElementsAre(&middle, &a, &b, &c, &d));
  // Other leaves than the two on the right are not asked.
  EXPECT_THAT(Find(4 * One, 0, 4 * One - 1), ElementsAre(&b, &d));
  Tree.Clear();
  EXPECT_THAT(Find(0, 0, 8 * One), IsEmpty());
}

TEST_F(HuxQuadTreeTest, JudgesByPositionKindAndFrame) {
  Thing player = At(3, 0), mob = At(5, 0, HuxLayer::MobsMask);
  player.Before = Vector2D::Tiles(5, 0);
  Add(player);
  Add(mob);
  EXPECT_THAT(Find(4 * One, 0, One), ElementsAre(&mob, &player));
  EXPECT_THAT(Find(4 * One, 0, One - 1), IsEmpty());  // the boxes still overlap
  EXPECT_THAT(Find(4 * One, 0, One, HuxLayer::PrimaryAttackHit & ~HuxLayer::PlayerMask), ElementsAre(&mob));
  EXPECT_THAT(Find(4 * One, 0, One, HuxLayer::None), IsEmpty());
  // The leaves are found by where a thing was added, here x 3; offset 1 then judges it by Before,
  // x 5, which a query of size zero hits exactly.
  EXPECT_THAT(Find(5 * One, 0, 0, HuxLayer::PlayerMask, 1), ElementsAre(&player));
}

TEST_F(HuxQuadTreeTest, AddsNothingTwiceToAList) {
  Thing thing = At(1, 1), other = At(2, 2);
  Add(thing);
  Add(other);
  // thing is in the list beforehand and keeps its place in front, although the tree alone would
  // give other first.
  std::vector<Thing*> found{&thing};
  Tree.GetEntities(0, 0, 8 * One, 8 * One, found, 0, HuxLayer::EverythingMask);
  EXPECT_THAT(found, ElementsAre(&thing, &other));
}

TEST_F(HuxQuadTreeTest, RemovesTheOldestEntryOfEachLeaf) {
  Thing twice = At(0, 0), other = At(1, 1);
  Add(twice);
  Add(other);
  Add(twice);
  Tree.RemoveEntity(&twice);
  EXPECT_THAT(Find(0, 0, 8 * One), ElementsAre(&twice, &other));
  Tree.RemoveEntity(&twice);
  // Two entries were made, so this third call finds none and must leave other alone.
  Tree.RemoveEntity(&twice);
  EXPECT_THAT(Find(0, 0, 8 * One), ElementsAre(&other));
}

// The order that the whole tree must give, from a plain recursion over boxes.
struct Node {
  Fixed X, Y, HalfWidth, HalfHeight;
  int Layers;

  void Find(const std::vector<Thing>& things, Fixed x, Fixed y, Fixed half,
            std::vector<const Thing*>& found) const {
    auto touches = [&](Fixed atX, Fixed atY, Fixed by) {
      return FixedMath::Abs(atX - X) <= HalfWidth + by && FixedMath::Abs(atY - Y) <= HalfHeight + by;
    };
    if (!touches(x, y, half)) return;
    if (Layers > 0) {
      // Odd halves are cut: 2424837 becomes 1212418, and the children end one raw unit short of
      // their parent's edge. The tree has to cut them alike.
      const Fixed w = HalfWidth / 2, h = HalfHeight / 2;
      Node{X - w, Y + h, w, h, Layers - 1}.Find(things, x, y, half, found);
      Node{X + w, Y + h, w, h, Layers - 1}.Find(things, x, y, half, found);
      Node{X - w, Y - h, w, h, Layers - 1}.Find(things, x, y, half, found);
      Node{X + w, Y - h, w, h, Layers - 1}.Find(things, x, y, half, found);
      return;
    }
    for (auto thing = things.rbegin(); thing != things.rend(); ++thing) {
      const Vector2D at = thing->Position;
      if (!touches(at.X, at.Y, Half)) continue;
      if (FixedMath::Abs(at.X - x) > half || FixedMath::Abs(at.Y - y) > half) continue;
      // A thing on a border turns up in several leaves; the first one decides its place.
      if (std::find(found.begin(), found.end(), &*thing) == found.end()) found.push_back(&*thing);
    }
  }
};

TEST(HuxQuadTree, OrdersADeepTreeLikeARecursionOverBoxes) {
  // Odd sizes, so that the halves of the deeper boxes are rounded.
  const Vector2D size{37 * One + 5, 29 * One + 3};
  HuxQuadTree<Thing> tree(5, size, Vector2D());
  std::uint32_t seed = 1;
  auto draw = [&seed] {
    seed = seed * 1664525 + 1013904223;
    // Ranges from -42 to just under 42 tiles, past the tree's 37 by 29, so that things and queries
    // also fall outside.
    return static_cast<Fixed>(seed >> 8) % (84 * One) - 42 * One;
  };
  std::vector<Thing> things(300);
  for (Thing& thing : things) {
    thing.Kind = 1;
    thing.Position.X = draw();
    thing.Position.Y = draw();
    tree.AddEntity(&thing, thing.Position.X, thing.Position.Y, Half, Half);
  }
  for (int i = 0; i < 200; i++) {
    const Fixed x = draw(), y = draw(), half = FixedMath::Abs(draw()) / 2;
    std::vector<Thing*> found;
    tree.GetEntities(x, y, half, half, found, 0, 1);
    std::vector<const Thing*> expected;
    Node{0, 0, size.X, size.Y, 5}.Find(things, x, y, half, expected);
    ASSERT_THAT(found, testing::ElementsAreArray(expected)) << "query " << i;
    found.clear();
    tree.GetSettledEntities(x, y, half, half, found, 1);
    ASSERT_THAT(found, testing::ElementsAreArray(expected)) << "query " << i;
  }
}

}  // namespace
}  // namespace nimbrel::hux
