#pragma once
#include <memory>
#include <vector>

#include "gameplay/avatar/PlayerMesh.h"
#include "platform/draw/CommandBuffer.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

// Lets a model take part in the match, which is drawn as sprites: while its sprite is seen, the model is
// drawn into the sprite's texture in each frame. The sprite gets an outline, lies among the others by its
// height on the screen, and shows nothing of what is under water.
//
// The model is seen along the z axis. A node above it that is turned by (-30, 0, 0) shows it from above.
class MeshToTexture : public Component {
 public:
  // What is drawn: a character, and then these, in their order. Whatever is switched off is left out.
  Handle<PlayerMesh> Character;
  std::vector<Handle<Renderer>> ToOutline;
  // The sprite that shows it; its material is Materials/Avatar/Figure or reads the same values.
  Handle<platform::SpriteRenderer> SpriteRenderer;
  // The side of the square that is captured, in tiles, and where its middle lies from the object. Twice as
  // fine means 64 texels for a tile.
  float SnapshotWorldSize = 3.5f, TextureResolutionScale = 2;
  Vector3 Offset{0, 1, -10};
  int SortingOrderOffset = 0;
  // Where the water reaches on the model.
  float SwimWater = 1.2f, WadeWater = 0.5f;
  // The colour that the figure has behind scenery: see SilhouetteCamera.
  float SilhouetteColor = 0;
  // So many tiles further up the screen than it stands, for what covers it: a roof is higher than who is
  // below it, and who steps out of a door is before it.
  float SetBack = 0;
  // Receives the next picture as well, outline and all; for after-images. As large as TextureSide says.
  std::shared_ptr<RenderTexture> OverrideTarget;

  // With the outline of its animal.
  void SetCharacter(PlayerMesh& character);
  void SetOutlineColor(const Color& color);
  void SetTintColor(const Color& color);
  // Light that is added, for flashes; black is none.
  void SetIntensity(const Color& intensity);
  void SetInDeepWater() { Stand(Vector3(0, -0.2f, 0), SwimWater); }
  void SetInShallowWater() { Stand(Vector3(0, 0.5f, 0), WadeWater); }
  void SetOnGround() { Stand(_placeOnLand, dry); }
  int TextureSide() const { return static_cast<int>(SnapshotWorldSize * 32 * TextureResolutionScale); }

  void OnWake() override;
  void OnLateFrame() override;

  static constexpr auto Fields() {
    using M = MeshToTexture;
    using describe::Field;
    return describe::List(Field("Character", &M::Character), Field("ToOutline", &M::ToOutline),
                          Field("SpriteRenderer", &M::SpriteRenderer),
                          Field("SnapshotWorldSize", &M::SnapshotWorldSize),
                          Field("TextureResolutionScale", &M::TextureResolutionScale),
                          Field("Offset", &M::Offset), Field("SortingOrderOffset", &M::SortingOrderOffset),
                          Field("SwimWater", &M::SwimWater), Field("WadeWater", &M::WadeWater));
  }

 private:
  // Deeper than any foot.
  static constexpr float dry = -10;

  void Stand(Vector3 spritePlace, float waterLine);
  void Capture();
  void Draw(Renderer& renderer);

  std::shared_ptr<RenderTexture> _texture;
  std::shared_ptr<Material> _outline;  // for copies into OverrideTarget
  CommandBuffer _commandBuffer;
  std::vector<SkinnedMeshRenderer*> _drawn;
  Vector3 _placeOnLand{0};
  float _waterLine = dry;
};

}  // namespace nimbrel::vexmoor::gameplay
