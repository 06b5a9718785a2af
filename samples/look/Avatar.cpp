#include "gameplay/avatar/MeshToImage.h"
#include "gameplay/avatar/MeshToTexture.h"
#include "platform/scene/Camera.h"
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

}  // namespace
}  // namespace nimbrel::vexmoor::look
