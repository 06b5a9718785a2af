/*
 * Dresses one skeleton in the meshes of an animal and its clothes, and decides which of them are
 * drawn and with what material. SetupPlayer does the whole build: Init maps the bones by name,
 * CopyMeshRenderer and Wear bind meshes to them, ApplyMaterials chooses by the textures set before
 * it, and ConstructCharacter may join six of the parts into one mesh. Between builds the face, the
 * lids, the held item and the material mode change on their own. CollectDrawn reads the outcome,
 * and _version rises whenever a mesh is bound or materials are assigned.
 */
#include "gameplay/avatar/PlayerMesh.h"

#include "config/Config.h"
#include "core/log/Logger.h"
#include "engine/vexmoorcore/entity/VornPlayerInfo.h"
#include "engine/vexmoorcore/state/VornPlayerState.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/SkinnedMeshCombiner.h"
#include "platform/objects/Time.h"
#include "platform/values/Random.h"
#include "records/Outfit.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using core::Loggers;

const Property armorTexture("_ArmorTex");
constexpr float closedSeconds = 0.2f;

// Switches both the object and the renderer, because IsShown asks for both.
void Show(const Handle<SkinnedMeshRenderer>& part, bool isShown) {
  if (!part) return;
  part->Owner().SetActive(isShown);
  part->SetEnabled(isShown);
}

bool IsShown(const Handle<SkinnedMeshRenderer>& part) {
  return part && part->IsEnabled() && part->Owner().IsActiveSelf() && part->Mesh;
}

// Before the configuration is read the answer is false, and SetupPlayer keeps it until the next
// build.
bool HidesHead(int hatId) {
  if (hatId == 0 || !config::Config::ConfigReadComplete) return false;
  const auto store = config::Config::Instance()->StoreConfiguration;
  const auto hat = store ? store->GetProduct(hatId) : nullptr;
  return hat && hat->HideHead();
}

}  // namespace

CharacterParts::CharacterParts(const records::Outfit& outfit)
    : Avatar(outfit.Avatar()),
      Chest(outfit.Chest()),
      Hat(outfit.Hat()),
      Glasses(outfit.Glasses()),
      Feet(outfit.Feet()) {}

CharacterParts::CharacterParts(const vexmoorcore::VornPlayerInfo& info)
    : Avatar(info.Avatar),
      Chest(info.AccessoryBody),
      Hat(info.AccessoryHead),
      Glasses(info.AccessoryGlasses),
      Feet(info.AccessoryShoes) {}

// ---------------------------------------------------------------- building

void PlayerMesh::Init() {
  // The bones are mapped once, so Skeleton has to be set before the first build, and bones added
  // later aren't found.
  if (std::exchange(_isInitialised, true)) return;
  _eyelidTimer = BlinkBaseTime + Random::Range(0.0f, BlinkRandomAddTime);
  SetEyesClosed(false);
  // Walks the tree from the top; the lambda gets itself as an argument in order to recurse. Of two
  // bones with one name the first that is met counts. The map holds pointers and string views, so
  // the nodes and their names have to outlast it.
  const auto add = [this](const auto& self, Node& bone) -> void {
    _skeleton.try_emplace(bone.Name, &bone);
    for (const auto& child : bone.Children()) self(self, *child);
  };
  add(add, *Skeleton);
}

Animator* PlayerMesh::GetAnimator() {
  if (!_animator) _animator = Owner().Get<Animator>();
  return _animator.Get();
}

bool PlayerMesh::CopyMeshRenderer(SkinnedMeshRenderer& target, const MeshTemplate& source) {
  if (!source) return false;
  // All bones are checked before the target is touched: when one is missing, the target keeps its
  // former mesh and bones together.
  for (const Handle<Node>& bone : source->Bones) {
    if (bone && _skeleton.contains(bone->Name)) continue;
    Loggers::Game.Error("Missing bone named: {0} for the mesh {1}", bone ? bone->Name : "",
                        source->Owner().Name);
    return false;
  }
  // The mesh is shared with the template, not copied, so nothing may write to it through the
  // target. Only the list of bones is the target's own.
  target.Mesh = source->Mesh;
  target.Bones.resize(source->Bones.size());
  for (std::size_t i = 0; i < target.Bones.size(); ++i) {
    target.Bones[i] = _skeleton.find(source->Bones[i]->Name)->second;
  }
  ++_version;
  return true;
}

// False for id 0, an unknown id, an entry without a mesh or a mesh with a missing bone.
// SetupPlayer passes the answer to Show, which hides the part.
bool PlayerMesh::Wear(SkinnedMeshRenderer& target, const AccessoryMap& map, int id) {
  const AccessoryMapper* worn = id != 0 ? map.GetMapper(id) : nullptr;
  if (!worn || !worn->ExtraMesh || !CopyMeshRenderer(target, worn->ExtraMesh)) return false;
  target.Values.SetTexture(Property::MainTexture, worn->Texture);
  return true;
}

void PlayerMesh::SetupPlayer(const CharacterParts& parts) {
  Init();
  ++_version;
  // Keeps the ids as they were asked for: GetAvatarId gives an unknown animal's id even while the
  // default animal stands in for it.
  _parts = parts;
  _hidesHead = HidesHead(parts.Hat);
  // Others may have an animal that this version of the game doesn't know.
  _avatarGraphics = Mapper->GetAvatar(parts.Avatar);
  if (!_avatarGraphics) _avatarGraphics = Mapper->GetAvatar(records::Outfit::DefaultAvatar);
  Show(AvatarRenderer, _avatarGraphics != nullptr);
  Show(HeadRenderer, _avatarGraphics != nullptr);
  if (!_avatarGraphics) return;

  const AvatarGraphics& animal = *_avatarGraphics;
  CopyMeshRenderer(*AvatarRenderer, animal.Body);
  CopyMeshRenderer(*EarsRenderer, animal.Ears);
  CopyMeshRenderer(*EyeLidRenderer, animal.EyeLids);
  // The face is put back to Idle first, or SetFaceMesh would see no change and leave the former
  // animal's head. With Hurt, the idle head is bound and then the hurt one; with Idle, SetFaceMesh
  // returns at once, as the right head is already there.
  const FaceState face = std::exchange(_currentFace, FaceState::Idle);
  CopyMeshRenderer(*HeadRenderer, animal.HeadIdle);
  SetFaceMesh(face);
  // Clearing also drops the armor texture of the last build, which ApplyMaterials would otherwise
  // still find.
  for (SkinnedMeshRenderer* part : {&*AvatarRenderer, &*HeadRenderer, &*EarsRenderer, &*EyeLidRenderer}) {
    part->Values.Clear();
    part->Values.SetTexture(Property::MainTexture, animal.Texture);
  }
  // One chest id can give two things: a texture over the animal's own, set here after the
  // clearing, and a mesh of its own, put on by Wear below.
  const AccessoryMapper* armor = parts.Chest != 0 ? Mapper->Armors.Find(parts.Chest) : nullptr;
  if (armor && armor->AddToPlayerTexture)
    AvatarRenderer->Values.SetTexture(armorTexture, armor->AddToPlayerTexture);

  Show(BodyRenderer, Wear(*BodyRenderer, Mapper->Armors, parts.Chest));
  Show(HatRenderer, Wear(*HatRenderer, Mapper->Hats, parts.Hat));
  // Most come through a hat, or beside it.
  Show(EarsRenderer, !_hidesHead && !(parts.Hat != 0 && animal.HatHidesEars));
  Show(GlassesRenderer, Wear(*GlassesRenderer, Mapper->Glasses, parts.Glasses));
  Show(ShoesRenderer, Wear(*ShoesRenderer, Mapper->Shoes, parts.Feet));
  ApplyMaterials();

  if (!CombinedRenderer) return;
  SkinnedMeshRenderer* const combined[] = {&*AvatarRenderer,  &*HatRenderer,   &*EarsRenderer,
                                           &*GlassesRenderer, &*ShoesRenderer, &*BodyRenderer};
  ConstructCharacter(combined, *CombinedRenderer);
  // Has to follow the combining, which passes over inactive objects. From here on IsShown is false
  // for these parts, so CollectDrawn doesn't add them beside the combined mesh; the next build's
  // calls to Show wake them again.
  for (SkinnedMeshRenderer* part : combined) part->Owner().SetActive(false);
}

// Appends without clearing, so the caller empties the list. With a combined mesh, what can remain
// is that mesh, the head, the weapon and the lids.
void PlayerMesh::CollectDrawn(std::vector<SkinnedMeshRenderer*>& drawn) const {
  const auto add = [&](const Handle<SkinnedMeshRenderer>& part) {
    if (IsShown(part)) drawn.push_back(part.Get());
  };
  for (const auto& part : {CombinedRenderer, HatRenderer, BodyRenderer, EarsRenderer}) add(part);
  if (!_hidesHead) add(HeadRenderer);
  for (const auto& part : {ShoesRenderer, AvatarRenderer, WeaponRenderer, GlassesRenderer}) add(part);
  if (!_hidesHead) add(EyeLidRenderer);
}

// ---------------------------------------------------------------- materials

void PlayerMesh::RefreshMaterials(MaterialMode mode) {
  if (std::exchange(_materialMode, mode) != mode) ApplyMaterials();
}

void PlayerMesh::ApplyMaterials() {
  const bool isClipped = _materialMode == MaterialMode::InWater;
  // Read from the renderer's values, so a later change of mode needs no look at the outfit. Only
  // the animal's body can take the painted material.
  const bool hasArmor = AvatarRenderer->Values.Has(armorTexture);
  MaterialAsset single = isClipped ? Mapper->SingleTextureClipped : Mapper->SingleTexture;
  MaterialAsset late = isClipped ? Mapper->SingleTextureLateClipped : Mapper->SingleTextureLate;
  MaterialAsset painted = isClipped ? Mapper->DoubleTextureClipped : Mapper->DoubleTexture;
  MaterialAsset combined = Mapper->TextureArray;
  // Replaces all four choices, whatever was picked for water or armor.
  if (_materialMode == MaterialMode::FakeSilhouette)
    single = late = painted = combined = Mapper->FakeSilhouette;
  for (const auto& part : {HeadRenderer, EarsRenderer, HatRenderer, GlassesRenderer, ShoesRenderer,
                           BodyRenderer, WeaponRenderer}) {
    if (part) part->Material = single;
  }
  if (EyeLidRenderer) EyeLidRenderer->Material = late;
  AvatarRenderer->Material = hasArmor ? painted : single;
  if (CombinedRenderer) CombinedRenderer->Material = combined;
  ++_version;
}

// ---------------------------------------------------------------- in the hand

int PlayerMesh::CheckWeaponMesh(int weaponIndexToShow, const vexmoorcore::VornPlayerState& state,
                                int abilityId) {
  // Index 0 is looked up among Weapons, 1 and 2 among Gear. With index 2 and an ability 7 that
  // Gear doesn't list, the renderer is hidden and 7 is returned; an unlisted primary weapon is
  // hidden too, but gives 0.
  const bool isGear = weaponIndexToShow == 1 || weaponIndexToShow == 2;
  const int id = weaponIndexToShow == 0   ? state.PrimaryWeapon
                 : weaponIndexToShow == 1 ? state.SecondaryWeapon
                 : weaponIndexToShow == 2 ? abilityId
                                          : 0;
  const AccessoryMapper* held = id == 0 ? nullptr : (isGear ? Mapper->Gear : Mapper->Weapons).Find(id);
  // Compared first because CopyMeshRenderer raises _version, which would otherwise rise on each
  // call with the same item in hand.
  if (held && held->ExtraMesh && held->ExtraMesh->Mesh != WeaponRenderer->Mesh)
    CopyMeshRenderer(*WeaponRenderer, held->ExtraMesh);
  if (held && held->Texture != WeaponRenderer->Values.GetTexture(Property::MainTexture))
    WeaponRenderer->Values.SetTexture(Property::MainTexture, held->Texture);
  Show(WeaponRenderer, held != nullptr);
  return isGear && !held ? id : 0;
}

// ---------------------------------------------------------------- the face

void PlayerMesh::SetFaceMesh(FaceState face) {
  // The face is stored even when there is no animal yet, and SetupPlayer puts it on later.
  if (std::exchange(_currentFace, face) == face || !_avatarGraphics) return;
  CopyMeshRenderer(*HeadRenderer, face == FaceState::Hurt    ? _avatarGraphics->HeadHurt
                                  : face == FaceState::Focus ? _avatarGraphics->HeadFocused
                                                             : _avatarGraphics->HeadIdle);
}

void PlayerMesh::SetEyesClosed(bool isClosed) {
  if (EyeLidRenderer) Show(EyeLidRenderer, isClosed);
}

// The lids stay as given here, because OnFrame leaves them alone until EnableBlinking. The timer
// then goes on from where it stopped.
void PlayerMesh::DisableBlinking(bool eyesClosed) {
  _allowBlinking = false;
  SetEyesClosed(eyesClosed);
}

void PlayerMesh::OnFrame() {
  if (!_allowBlinking) return;
  // Above zero the eyes are open, below it they are closed. A draw of 1.5 gives 0.2 + 1.5 = 1.7
  // seconds open; once the timer is under -0.2 a new time is drawn, and the next frame opens the
  // lids.
  _eyelidTimer -= Time::Frame();
  const bool isClosed = _eyelidTimer < 0;
  if (EyeLidRenderer && EyeLidRenderer->IsEnabled() != isClosed) SetEyesClosed(isClosed);
  if (_eyelidTimer < -closedSeconds) _eyelidTimer = BlinkBaseTime + Random::Range(0.0f, BlinkRandomAddTime);
}

void PlayerMesh::PlayAnimation(std::string_view state) {
  if (Animator* const animator = GetAnimator()) animator->Play(state);
}

void PlayerAnimationTriggers::ClosedEyes() {
  // Chance decides anew for each event, so two in a row may both pass. One that passes also stops
  // the blinking, and the eyes stay shut until something else opens them.
  if (disableEyeUpdate || Random::Range(0.0f, 1.0f) >= 0.5f) return;
  if (auto* const mesh = Owner().Get<PlayerMesh>()) mesh->DisableBlinking(true);
}

}  // namespace nimbrel::vexmoor::gameplay
