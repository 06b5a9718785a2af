/*
 * Follows the light outside a house, frame by frame, while the player goes in and comes out again.
 * The house is set in the state shared through ShownMatch; the mask camera fades its background,
 * and the followed camera switches its culling mask. Each tick yields one Look to compare.
 */
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/MaskCameras.h"
#include "gameplay/match/ShownMatch.h"
#include "support/ClientTest.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::vexmoor::gameplay;

using MaskCamerasTest = nimbrel::tests::ClientTest;

TEST_F(MaskCamerasTest, EnteringAHouseDarkensTheRest) {
  Node& eye = Node::Make("Eye");
  eye.Add<Camera>();
  auto& follow = eye.Add<FollowPlayer>();
  follow.IngameOutsideCullingMask = LayerMask{1};
  follow.IngameInHouseCullingMask = LayerMask{2};
  const auto mapper = std::make_shared<VornSpriteMapper>();
  mapper->FadeTime = 0.375f;
  Node& node = Node::Make("Mask");
  auto& camera = node.Add<Camera>();
  auto& mask = node.Add<TileMaskCamera>();
  mask.TileMaskRenderer = &Node::Make("Sheet", &eye).Add<SpriteRenderer>();
  mask.SetupTileMaskCamera(follow, mapper);

  struct Look {
    bool IsMasked;
    float Light;  // what is left of it outside
    bool IsInHouse;
    bool operator==(const Look&) const = default;
  };
  const auto next = [&] {
    // A tick is a third of the fade time of 0.375, so the light goes 1, 0.67, 0.33, 0. Rounding to
    // two places makes the thirds comparable.
    Engine::Tick(0.125);
    EXPECT_EQ(camera.IsEnabled(), follow.GetCam()->CullingMask.Bits == 2);
    return Look{camera.IsEnabled(), std::round(camera.Background.r * 100) / 100, mask.IsInHouse()};
  };
  EXPECT_EQ(next(), (Look{false, 1, false}));
  int house = 0;
  // The address of an int stands in for a house, so nothing that runs here may read through the
  // pointer.
  ShownMatch::MainPlayerHouse = reinterpret_cast<const nimbrel::hux::HouseTileGroup*>(&house);
  EXPECT_EQ(next(), (Look{false, 0.67f, false})) << "the camera follows a frame later";
  EXPECT_EQ(next(), (Look{true, 0.33f, false}));
  EXPECT_EQ(next(), (Look{true, 0, true}));
  ShownMatch::MainPlayerHouse = nullptr;
  // Being in the house ends with the first light, but the mask stays until a frame after the light
  // is full again.
  EXPECT_EQ(next(), (Look{true, 0.33f, false}));
  EXPECT_EQ(next(), (Look{true, 0.67f, false}));
  EXPECT_EQ(next(), (Look{true, 1, false}));
  EXPECT_EQ(next(), (Look{false, 1, false}));
}

}  // namespace
