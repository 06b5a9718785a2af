/*
 * Registers asset types and component types with the platform, in two functions that share no
 * state. Assets are registered by type alone; components also get a name in text, the same as the
 * type's, so a type that is renamed needs a look at its text as well.
 */
#include "gameplay/Components.h"

#include "gameplay/assets/PlayerAnimationMapper.h"
#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/MeshToImage.h"
#include "gameplay/avatar/MeshToTexture.h"
#include "gameplay/match/MaskCameras.h"
#include "platform/describe/RegisterComponent.h"
#include "platform/draw/Texture.h"

namespace nimbrel::vexmoor::gameplay {

void RegisterMappers() {
  RegisterAsset<JellySplatterMotion>();
  RegisterAsset<VornSpriteMapper>();
  RegisterAsset<VornShopGraphicsMapper>();
  RegisterAsset<VornAudioMapper>();
  RegisterAsset<PlayerAnimationMapper>();
}

void RegisterAvatar() {
  RegisterComponent<PlayerMesh>("PlayerMesh");
  RegisterComponent<PlayerAnimationTriggers>("PlayerAnimationTriggers");
  RegisterComponent<MeshToImage>("MeshToImage");
  RegisterComponent<MeshToImageFreeCam>("MeshToImageFreeCam");
  RegisterComponent<OverrideBoneRotation>("OverrideBoneRotation");
  RegisterComponent<MeshToTexture>("MeshToTexture");
  RegisterComponent<SilhouetteCamera>("SilhouetteCamera");
  RegisterComponent<SilhouetteObject>("SilhouetteObject");
  RegisterComponent<TileMaskCamera>("TileMaskCamera");
}

}  // namespace nimbrel::vexmoor::gameplay
