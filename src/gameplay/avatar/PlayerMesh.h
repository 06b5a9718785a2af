#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/Renderer.h"
#include "platform/motion/Animator.h"
#include "utils/Common.h"

namespace nimbrel::vexmoorcore {
struct VornPlayerInfo;
struct VornPlayerState;
}  // namespace nimbrel::vexmoorcore

namespace nimbrel::vexmoor::records {
struct Outfit;
}

namespace nimbrel::vexmoor::gameplay {

class VornSpriteMapper;
struct AccessoryMap;
struct AvatarGraphics;

// What a character is made of, by the ids of the catalogue; 0 for nothing. An outfit or a match player's
// profile will do in its place.
struct CharacterParts {
  int Avatar = 0, Chest = 0, Hat = 0, Glasses = 0, Feet = 0;

  // An animal without clothes.
  explicit CharacterParts(int avatar) : Avatar(avatar) {}
  CharacterParts(const records::Outfit& outfit);
  CharacterParts(const vexmoorcore::VornPlayerInfo& info);
};

enum class MaterialMode { Normal, InWater, FakeSilhouette };
enum class FaceState { Idle, Focus, Hurt };

// The model of one character, in the menus and in the match: the template "Avatar/Character". Its parts are
// copied from those that the mapper names, and bound to the one skeleton by the names of its bones.
//
// The renderers lie below an object that isn't active, so that no camera draws them: MeshToImage and
// MeshToTexture do.
class PlayerMesh : public Component {
 public:
  std::shared_ptr<const VornSpriteMapper> Mapper;
  Handle<Node> Skeleton;  // its topmost bone
  Handle<SkinnedMeshRenderer> AvatarRenderer, HeadRenderer, EyeLidRenderer, EarsRenderer, HatRenderer,
      GlassesRenderer, ShoesRenderer, BodyRenderer, WeaponRenderer;
  // Has everything but the face and what is held as one mesh. Without it the parts are drawn one by one.
  Handle<SkinnedMeshRenderer> CombinedRenderer;
  // The eyes close after this time and a part of the other, drawn anew each time; for a fifth of a second.
  float BlinkBaseTime = 0.2f, BlinkRandomAddTime = 4;

  // Builds the character, as often as it changes. An animal without graphics gives way to the first one, and
  // clothes without any are left out.
  void SetupPlayer(const CharacterParts& parts);

  // What is held in the right hand: 0 the primary weapon, 1 the secondary, 2 the ability, anything else
  // nothing. Returns the id of gear that has no model, for an effect to be shown in its place; 0 otherwise.
  int CheckWeaponMesh(int weaponIndexToShow, const vexmoorcore::VornPlayerState& state, int abilityId);

  void RefreshMaterials(MaterialMode mode);
  void SetFaceMesh(FaceState face);
  void SetEyesClosed(bool isClosed);
  void DisableBlinking(bool eyesClosed);
  void EnableBlinking() { _allowBlinking = true; }
  void PlayAnimation(std::string_view state);

  Animator* GetAnimator();
  // Of the animal that is shown; null when there is none.
  const AvatarGraphics* GetGraphics() const { return _avatarGraphics; }
  int GetAvatarId() const { return _parts.Avatar; }
  int GetHatId() const { return _parts.Hat; }
  // All that is to be drawn, in this order. A hat may cover the whole head.
  void CollectDrawn(std::vector<SkinnedMeshRenderer*>& drawn) const;
  // Another number after each change of the parts.
  std::uint32_t Version() const { return _version; }

  void OnFrame() override;

  static constexpr auto Fields() {
    using P = PlayerMesh;
    using describe::Field;
    return describe::List(
        Field("Mapper", &P::Mapper), Field("Skeleton", &P::Skeleton),
        Field("AvatarRenderer", &P::AvatarRenderer), Field("HeadRenderer", &P::HeadRenderer),
        Field("EyeLidRenderer", &P::EyeLidRenderer), Field("EarsRenderer", &P::EarsRenderer),
        Field("HatRenderer", &P::HatRenderer), Field("GlassesRenderer", &P::GlassesRenderer),
        Field("ShoesRenderer", &P::ShoesRenderer), Field("BodyRenderer", &P::BodyRenderer),
        Field("WeaponRenderer", &P::WeaponRenderer), Field("CombinedRenderer", &P::CombinedRenderer),
        Field("BlinkBaseTime", &P::BlinkBaseTime), Field("BlinkRandomAddTime", &P::BlinkRandomAddTime));
  }

 private:
  void Init();
  bool CopyMeshRenderer(SkinnedMeshRenderer& target, const Handle<SkinnedMeshRenderer>& source);
  // False when there is nothing to show for it.
  bool Wear(SkinnedMeshRenderer& target, const AccessoryMap& map, int id);
  void ApplyMaterials();

  bool _isInitialised = false;
  std::map<std::string_view, Node*> _skeleton;
  Handle<Animator> _animator;
  CharacterParts _parts{0};
  const AvatarGraphics* _avatarGraphics = nullptr;  // the mapper's
  bool _hidesHead = false;
  std::uint32_t _version = 0;
  MaterialMode _materialMode = MaterialMode::Normal;
  FaceState _currentFace = FaceState::Idle;
  float _eyelidTimer = 0;
  bool _allowBlinking = true;
};

// Hears the events of the character's clips, on the animator's object, and passes on what its owner shows.
class PlayerAnimationTriggers : public Component {
 public:
  // Somebody else decides about the eyes.
  bool disableEyeUpdate = false;
  Event<> OnFootprintLeft, OnFootprintRight, OnHideGear;

  void SpawnFootprintLeft() { OnFootprintLeft(); }
  void SpawnFootprintRight() { OnFootprintRight(); }
  void HideGear() { OnHideGear(); }
  void SetExpression() {}
  // Every other time.
  void ClosedEyes();

  static constexpr auto Fields() {
    return describe::List(describe::Field("disableEyeUpdate", &PlayerAnimationTriggers::disableEyeUpdate));
  }
  static constexpr auto Operations() {
    using T = PlayerAnimationTriggers;
    return std::tuple(Operation("SpawnFootprintLeft", &T::SpawnFootprintLeft),
                      Operation("SpawnFootprintRight", &T::SpawnFootprintRight),
                      Operation("HideGear", &T::HideGear), Operation("SetExpression", &T::SetExpression),
                      Operation("ClosedEyes", &T::ClosedEyes));
  }
};

}  // namespace nimbrel::vexmoor::gameplay
