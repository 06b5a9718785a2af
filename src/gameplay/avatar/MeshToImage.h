#pragma once
#include <memory>
#include <string_view>
#include <vector>

#include "gameplay/avatar/PlayerMesh.h"
#include "gameplay/avatar/PoseWatch.h"
#include "platform/draw/CommandBuffer.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::gameplay {

// Shows a character in a picture of the interface: the template "Avatar/Portrait" has all that it needs.
//
//   portrait->SetupRenderImage(Storage::Instance().PlayerAccount->GetSelectedOutfit());
//   portrait->PlayAnimation("MenuWave");
//
// The character is 2.8 high when it fills the picture, whatever the picture's size and the screen's. One that
// stands still isn't drawn anew.
class MeshToImage : public Component {
 public:
  Handle<RawImage> target;
  Handle<PlayerMesh> playerMesh;  // below this object
  // Draws it also while nothing of the model moves.
  bool forceUpdate = false;
  // The full height of what is seen, in units of the model.
  float fixedOrthoSize = 2.8f;

  // As often as the character changes. Until then the picture shows nothing of it.
  void SetupRenderImage(const CharacterParts& parts);
  Animator* GetAnimator() const { return playerMesh->GetAnimator(); }
  PlayerMesh* GetMesh() const { return playerMesh.Get(); }
  void SetMesh(PlayerMesh* mesh) { playerMesh = mesh; }
  void PlayAnimation(std::string_view state) { playerMesh->PlayAnimation(state); }

  Matrix GetViewMatrix() const;
  Matrix GetProjectionMatrix() const;

  void OnLateFrame() override;
  // What the graphics processor held may be gone.
  void OnPause(bool) override { _lastContent = 0; }

  static constexpr auto Fields() {
    return describe::List(describe::Field("target", &MeshToImage::target),
                          describe::Field("playerMesh", &MeshToImage::playerMesh),
                          describe::Field("forceUpdate", &MeshToImage::forceUpdate),
                          describe::Field("fixedOrthoSize", &MeshToImage::fixedOrthoSize));
  }

 protected:
  // Where the camera stands, beside the object and in the units of the model.
  virtual Matrix EyePlace() const;

 private:
  bool FitTexture();
  bool IsSeen() const;

  bool _isSetUp = false;
  std::shared_ptr<RenderTexture> _texture;
  std::shared_ptr<Material> _material;
  CommandBuffer _commandBuffer;
  std::vector<SkinnedMeshRenderer*> _drawn;
  PoseWatch _pose;
  std::uint64_t _lastContent = 0;  // of the texture, before it was last drawn
};

// A bone that stands at an angle of its own, in degrees, whatever the animation does.
struct CustomBoneRotation {
  Handle<Node> Bone;
  Vector3 Rotation{0};
  static constexpr auto Fields() {
    return describe::List(describe::Field("Bone", &CustomBoneRotation::Bone),
                          describe::Field("Rotation", &CustomBoneRotation::Rotation));
  }
};

// The same with a camera that can be placed: the template "Avatar/FreePortrait".
class MeshToImageFreeCam : public MeshToImage {
 public:
  // Both beside the object, in the units of the model.
  Vector3 lookAt{0, 1.3f, 0}, offset{0, 1.3f, 5};
  std::vector<CustomBoneRotation> boneRotations;

  // Takes the camera there, after the delay and within 0.75 s.
  void AnimateViewport(float delay, Vector3 targetOffset);
  std::vector<CustomBoneRotation>& GetCustomBoneRotations() { return boneRotations; }

  void OnLateFrame() override;

  static constexpr auto Fields() {
    using M = MeshToImageFreeCam;
    return describe::Extend<MeshToImage>(describe::Field("lookAt", &M::lookAt),
                                         describe::Field("offset", &M::offset),
                                         describe::Field("boneRotations", &M::boneRotations));
  }

 protected:
  Matrix EyePlace() const override;
};

// Turns bones of the free portrait beside it, and back.
class OverrideBoneRotation : public Component {
 public:
  std::vector<CustomBoneRotation> boneRotations;
  bool smooth = true;
  float time = 1;

  void Activate() { TurnTo(boneRotations); }
  void Deactivate() { TurnTo(_defaults); }
  void OnWake() override;

  static constexpr auto Fields() {
    using O = OverrideBoneRotation;
    return describe::List(describe::Field("boneRotations", &O::boneRotations),
                          describe::Field("smooth", &O::smooth), describe::Field("time", &O::time));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("Activate", &OverrideBoneRotation::Activate),
                      Operation("Deactivate", &OverrideBoneRotation::Deactivate));
  }

 private:
  void TurnTo(const std::vector<CustomBoneRotation>& rotations);
  std::vector<CustomBoneRotation> _defaults;
};

}  // namespace nimbrel::vexmoor::gameplay
