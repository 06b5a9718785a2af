/*
 * Keeps two helper cameras in step with the match's camera, each drawing into a texture as large
 * as the screen. Each has to be set up first; until then its late frame returns early. The
 * silhouettes reach the scenery through a shared material, which holds the camera's texture and a
 * row of colours that sprites point into. The house mask goes onto a sheet instead, and a timer
 * blends its background between two colours.
 */
#include "gameplay/match/MaskCameras.h"

#include <algorithm>

#include "engine/vexmoorcore/session/rules/MobConfig.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/Depth.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/ShownMatch.h"
#include "platform/device/Screen.h"
#include "platform/objects/Time.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

const Property silhouettes("_SilhouetteTex"), silhouetteColors("_SilhouetteColorTex"),
    silhouetteColor("_SilhouetteColor"), strength("_YStrength");

// Goes on its own where the other one is, and draws into a texture as large as the screen.
platform::Camera* Follow(Node& node, const platform::Camera& other) {
  auto* const camera = node.Get<platform::Camera>();
  if (!camera) return nullptr;
  camera->OrthographicSize = other.OrthographicSize;
  // A new texture is made only when there is none or the screen has changed its size, so callers
  // must take Target anew after each call.
  if (!camera->Target || camera->Target->Size() != Screen::Size) {
    camera->Target =
        std::make_shared<RenderTexture>(static_cast<int>(Screen::Size.x), static_cast<int>(Screen::Size.y));
    camera->Target->Filter = Filter::Point;
  }
  node.SetPosition(other.Owner().Position());
  return camera;
}

}  // namespace

// ---------------------------------------------------------------- silhouettes

void SilhouetteCamera::SetupSilhouetteCamera(platform::Camera& toFollow, const VornSpriteMapper& mapper) {
  _camToFollow = &toFollow;
  const auto count = static_cast<int>(mapper.TeamMateColors.size());
  // None has no colour, and stays as it was made.
  const auto colors = std::make_shared<Texture>(count + 2, 1);
  // Without blending between neighbours, a sprite's value picks exactly one colour of the row.
  colors->Filter = Filter::Point;
  for (int i = 0; i < count; ++i) colors->Set(i, 0, mapper.TeamMateColors[i]);
  // The last of the team is the local player: PlayerVisualizer::GetSilhouetteColor.
  if (count > 0) colors->Set(count - 1, 0, mapper.LocalPlayerColor);
  // With three team colours the row has five places and the enemies' is number 3, whose middle is
  // (3 + 0.5) / 5 = 0.7.
  colors->Set(count, 0, mapper.EnemyColor);
  SilhouetteMaterial->SetTexture(silhouetteColors, colors);
  // Run once now, so that the material has its texture before the first late frame.
  OnLateFrame();
}

void SilhouetteCamera::OnLateFrame() {
  if (!_camToFollow) return;
  platform::Camera* const camera = Follow(Owner(), *_camToFollow);
  if (!camera) return;
  camera->Background = Color(0);
  camera->Replacement = SilhouetteBlocker;
  // Set each time, as Follow may just have replaced the texture.
  SilhouetteMaterial->SetTexture(silhouettes, camera->Target);
}

void SilhouetteCamera::OnDestroy() {
  // The material may outlive the match.
  if (SilhouetteMaterial) SilhouetteMaterial->SetTexture(silhouettes, nullptr);
}

void SilhouetteObject::OnLateFrame() {
  auto* const renderer = Owner().Get<Renderer>();
  const auto* camera = platform::Camera::Main();
  if (!renderer || !renderer->IsVisible() || !camera) return;
  renderer->Values.SetFloat(silhouetteColor, SilhouetteColor);
  renderer->Values.SetFloat(strength, StrengthOnScreen(*camera, Owner().Position()));
}

// ---------------------------------------------------------------- inside houses

void TileMaskCamera::SetupTileMaskCamera(FollowPlayer& toFollow,
                                         std::shared_ptr<const VornSpriteMapper> mapper) {
  _followPlayerCam = &toFollow;
  _mapper = std::move(mapper);
  _cam = Owner().Get<platform::Camera>();
  TileMaskRenderer->SortingLayer = SortingLayer::FrontOfPlayer;
  Fade(false);
}

bool TileMaskCamera::IsInHouse() const {
  return _mapper && _fadeTimer >= _mapper->FadeTime;
}

void TileMaskCamera::OnLateFrame() {
  if (!_followPlayerCam || !_followPlayerCam->GetCam() || !_cam) return;
  const platform::Camera& followed = *_followPlayerCam->GetCam();
  Follow(Owner(), followed);
  // OrthographicSize is half the height of the view: with 5 and an aspect of 2 the sheet becomes
  // 20 by 10.
  const float height = 2 * followed.OrthographicSize;
  TileMaskRenderer->Size = Vector2(height * followed.Aspect(), height);
  TileMaskRenderer->Values.SetTexture(Property::MainTexture, _cam->Target);
  // The timer still stands as the last frame left it, since Fade comes at the end. While fading
  // out it stays above 0, so camera and sheet remain until the fade is done.
  _cam->SetEnabled(HasFade());
  TileMaskRenderer->SetEnabled(HasFade());
  HasFade() ? _followPlayerCam->SetTileMasked() : _followPlayerCam->SetDefault();
  Fade(ShownMatch::MainPlayerHouse != nullptr);
}

void TileMaskCamera::Fade(bool isIn) {
  const float whole = _mapper->FadeTime;
  // One timer serves both directions, so a player who turns round in the doorway goes on from the
  // share reached.
  _fadeTimer = std::clamp(_fadeTimer + (isIn ? Time::Frame() : -Time::Frame()), 0.0f, whole);
  const float share = whole > 0 ? _fadeTimer / whole : 0;
  const Color &inside = _mapper->ActiveClearColor, &outside = _mapper->InactiveClearColor;
  // On the way out the share falls from 1 to 0, so FadeOutCurve is read from its end to its
  // beginning, and its value is the weight of the outside colour.
  _cam->Background = isIn ? glm::mix(outside, inside, _mapper->FadeInCurve.At(share))
                          : glm::mix(inside, outside, _mapper->FadeOutCurve.At(share));
}

}  // namespace nimbrel::vexmoor::gameplay
