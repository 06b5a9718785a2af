#pragma once
#include <memory>

#include "platform/draw/Renderer.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

class FollowPlayer;
class VornSpriteMapper;

// Both are on objects with a camera of their own, which goes where the match's camera goes and draws into a
// texture. The match sets them up when it starts.

// Lets players be seen behind trees and roofs, as silhouettes in the colours of their teams: it draws who
// stands where, with its CullingMask on their sprites alone, and scenery with the SilhouetteMaterial looks
// there. Sprites take part by their values "_SilhouetteColor" and "_YStrength" (how far down the screen they
// stand, 0..1), which MeshToTexture and SilhouetteObject set.
class SilhouetteCamera : public Component {
 public:
  // Materials/Match/SilhouetteBlocker and Materials/Match/SilhouetteMaterial.
  std::shared_ptr<Material> SilhouetteBlocker, SilhouetteMaterial;

  void SetupSilhouetteCamera(platform::Camera& toFollow, const VornSpriteMapper& mapper);
  void OnLateFrame() override;
  void OnDestroy() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("SilhouetteBlocker", &SilhouetteCamera::SilhouetteBlocker),
                          describe::Field("SilhouetteMaterial", &SilhouetteCamera::SilhouetteMaterial));
  }

 private:
  Handle<platform::Camera> _camToFollow;
};

// A sprite that shows through scenery: the middle of its colour in a row of the three of the own team, the
// enemies' and none, so 0.1, 0.3, 0.5, 0.7 or 0.9.
class SilhouetteObject : public Component {
 public:
  float SilhouetteColor = 0.9f;

  void OnLateFrame() override;
  static constexpr auto Fields() {
    return describe::List(describe::Field("SilhouetteColor", &SilhouetteObject::SilhouetteColor));
  }
};

// Covers everything around the house that the local player is in: its camera draws the floor of the houses,
// and a sheet in front of the match darkens what isn't there.
class TileMaskCamera : public Component {
 public:
  // The sheet, with the material Materials/Match/HouseMask. Only the match's camera may see it.
  Handle<SpriteRenderer> TileMaskRenderer;

  void SetupTileMaskCamera(FollowPlayer& toFollow, std::shared_ptr<const VornSpriteMapper> mapper);
  bool HasFade() const { return _fadeTimer > 0; }
  bool IsInHouse() const;
  void OnLateFrame() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("TileMaskRenderer", &TileMaskCamera::TileMaskRenderer));
  }

 private:
  void Fade(bool isIn);

  Handle<FollowPlayer> _followPlayerCam;
  Handle<platform::Camera> _cam;
  std::shared_ptr<const VornSpriteMapper> _mapper;
  float _fadeTimer = 0;
};

}  // namespace nimbrel::vexmoor::gameplay
