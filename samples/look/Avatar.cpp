#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/Depth.h"
#include "gameplay/avatar/MeshToImage.h"
#include "gameplay/avatar/MeshToTexture.h"
#include "gameplay/effects/Visualizer.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/MaskCameras.h"
#include "gameplay/match/ShownMatch.h"
#include "platform/device/Resources.h"
#include "samples/look/Example.h"

namespace nimbrel::vexmoor::look {
namespace {

using namespace gameplay;

// All animals, each with other clothes.
template <class Place>
void MakeCrowd(Node& first, Place place) {
  for (int i = 0; i < 10; ++i) {
    Node& one = i == 0 ? first : first.Copy(first.Parent());
    one.SetLocalPosition(place(i % 5 - 2, i / 5));
    CharacterParts parts(1000 + i);
    if (i % 3) parts.Hat = 2001 + i * 5 % 6;
    if (i % 4 == 2 || i == 0) parts.Glasses = 3001 + i % 5;
    parts.Chest = 4001 + i % 6;
    parts.Feet = 5001 + i % 5;
    if (auto* const portrait = one.Get<MeshToImage>()) {
      portrait->SetupRenderImage(parts);
      portrait->PlayAnimation("MenuIdle");
    } else {
      auto& character = *one.GetBelow<PlayerMesh>();
      character.SetupPlayer(parts);
      character.Owner().Rotation = FromEuler(Vector3(0, i < 5 ? 135 : 180, 0));
      character.PlayAnimation(i < 5 ? "FistRun" : "FistIdle");
      auto& figure = *one.Get<MeshToTexture>();
      figure.SetCharacter(character);
      if (i == 6) figure.SetInShallowWater();
      if (i == 7) figure.SetInDeepWater();
      if (i == 8) figure.SetIntensity(Color(0.6f));
    }
  }
}

const Example portraits("Avatar/Portrait", nullptr, [] {
  MakeCrowd(Node::FindComponent<MeshToImage>()->Owner(),
            [](int column, int row) { return Vector3(column * 370, 260 - row * 520, 0); });
});

const Example figures("Avatar/Figure", nullptr, [] {
  Camera::Main()->OrthographicSize = 5;
  Camera::Main()->Owner().SetPosition(Vector3(0, 0, -50));
  MakeCrowd(Node::FindComponent<MeshToTexture>()->Owner(),
            [](int column, int row) { return Vector3(column * 3, 1 - row * 4, 0); });
});

// Two stand behind a tree and one in front of it.
const Example hidden("Avatar/Figure/hidden", nullptr, [] {
  Camera& camera = *Camera::Main();
  camera.OrthographicSize = 5;
  camera.Owner().SetPosition(Vector3(0, 0, -50));
  const auto mapper = Resources::Load<VornSpriteMapper>("Mappers/Sprites");
  auto shown = std::make_shared<VornSpriteMapper>(*mapper);
  shown->TeamMateColors = {Color(0.3f, 0.8f, 1, 1), Color(1, 0.8f, 0.2f, 1), Color(0.4f, 1, 0.4f, 1)};
  shown->EnemyColor = Color(1, 0.25f, 0.25f, 1);
  Node& eye = Node::Make("Silhouettes");
  eye.Add<Camera>().CullingMask = LayerMask::Of(LayerNumber("Player"));
  auto& silhouettes = eye.Add<SilhouetteCamera>();
  silhouettes.SilhouetteBlocker = Resources::Load<Material>("Materials/Match/SilhouetteBlocker");
  silhouettes.SilhouetteMaterial = Resources::Load<Material>("Materials/Match/SilhouetteMaterial");
  silhouettes.SetupSilhouetteCamera(camera, *shown);

  Node& first = Node::FindComponent<MeshToTexture>()->Owner();
  first.Find("Sprite")->Layer = LayerNumber("Player");
  MakeCrowd(first, [](int column, int row) { return Vector3(column * 1.6f, 0.8f - row * 2.4f, 0); });
  for (auto* figure : Node::FindComponents<MeshToTexture>())
    figure->SilhouetteColor = figure->Owner().Position().x < 0 ? 0.3f : 0.7f;

  Node& tree = Node::Make("Tree");
  tree.SetPosition(Vector3(0, -0.5f, 0));
  auto& leaves = tree.Add<SpriteRenderer>();
  leaves.Sprite = Resources::Load<Sprite>("Images/ui/button-green");
  leaves.Size = Vector2(5, 4);
  leaves.Material = silhouettes.SilhouetteMaterial;
  leaves.SortingLayer = SortingLayer::Player;
  leaves.SortingOrder = GetSortingOrderBasedOnY(-0.5f);
  leaves.Values.SetFloat("_YStrength", StrengthOnScreen(camera, tree.Position()));
});

// Some are in a house, and so is the local player.
const Example house("Avatar/Figure/house", nullptr, [] {
  Camera& camera = *Camera::Main();
  camera.OrthographicSize = 5;
  camera.Owner().SetPosition(Vector3(0, 0, -50));
  const auto paint = [](const char* name, const char* layer, Vector2 size) -> SpriteRenderer& {
    Node& node = Node::Make(name);
    node.Layer = LayerNumber(layer);
    auto& sprite = node.Add<SpriteRenderer>();
    sprite.Sprite = Resources::Load<Sprite>("Images/ui/sky");
    sprite.Size = size;
    return sprite;
  };
  paint("Ground", "Default", Vector2(30));
  paint("Floor", "Floor", Vector2(6, 5)).Tint = Color(0.8f, 0.6f, 0.4f, 1);

  auto& follow = camera.Owner().Add<FollowPlayer>();
  Node& eye = Node::Make("Mask");
  eye.Add<Camera>().CullingMask = LayerMask::Of(LayerNumber("Floor"));
  auto& mask = eye.Add<TileMaskCamera>();
  mask.TileMaskRenderer = &paint("Sheet", "Mask", Vector2(1));
  mask.TileMaskRenderer->Material = Resources::Load<Material>("Materials/Match/HouseMask");
  mask.SetupTileMaskCamera(follow, Resources::Load<VornSpriteMapper>("Mappers/Sprites"));
  static const char inside = 0;
  ShownMatch::MainPlayerHouse = reinterpret_cast<const hux::HouseTileGroup*>(&inside);
  MakeCrowd(Node::FindComponent<MeshToTexture>()->Owner(),
            [](int column, int row) { return Vector3(column * 2.2f, 0.8f - row * 2.4f, 0); });
});

}  // namespace
}  // namespace nimbrel::vexmoor::look
