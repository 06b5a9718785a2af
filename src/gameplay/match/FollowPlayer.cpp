/*
 * Moves the match camera and fades the landscape's sound. StartGameSequence starts a pan, and
 * SetPosition leaves the camera alone until that is done or the count-down is over; then it
 * follows ToFollow a step per call. Loading the menu scene resets this for the next match. The
 * sound runs apart from it: callers set the wanted clip, and FadeAmbientSound brings the source
 * there frame by frame.
 */
#include "gameplay/match/FollowPlayer.h"

#include <algorithm>

#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "gameplay/match/ShownMatch.h"
#include "platform/draw/Canvas.h"
#include "platform/loading/Scenes.h"
#include "platform/objects/Time.h"
#include "platform/values/Ease.h"
#include "platform/values/Random.h"

namespace nimbrel::vexmoor::gameplay {
namespace {
constexpr int MenuScene = 2, MatchScene = 3;  // build indexes
}

void FollowPlayer::OnWake() {
  Instance = this;
  _cam = Owner().Get<Camera>();
  _sceneListener = Scenes::OnLoaded().Add([this](const Scene& scene) {
    if (scene.BuildIndex == MatchScene) SetDefault();
    if (scene.BuildIndex == MenuScene) {
      SetOutOfGameCullingMask();
      Reset();
    }
  });
}

void FollowPlayer::OnDestroy() {
  // The listener holds a plain pointer to this component, so it must not outlive it.
  Scenes::OnLoaded().Remove(_sceneListener);
  if (Instance == this) Instance = nullptr;
}

void FollowPlayer::SetMask(LayerMask mask) {
  if (_cam) _cam->CullingMask = mask;
}

void FollowPlayer::SetPosition() {
  if (_panRoutine.IsRunning() || !_doneWithInitialPan) {
    const ShownMatch* match = ShownMatch::Get();
    // The count-down ends the pan wherever the camera is; following starts with the next call and
    // glides on from there.
    if (match && match->IsSetUp() && match->GetCurrentFrame() > match->GetGameConfig().CountDownFrames)
      StopPan();
    return;
  }
  if (!ToFollow) return;
  const Vector2 next =
      Follow(Vector2(Owner().Position()), Vector2(ToFollow->Position()), _velocity, DampTime, Time::Frame());
  Owner().SetPosition(Vector3(next, Offset.z) + TakeShake());
}

void FollowPlayer::StartGameSequence(Vector3 from, Vector3 target, float delay, float seconds) {
  // Two pans at once would both set the position.
  _panRoutine.Stop();
  _panRoutine = Run(Pan(from, target, delay, seconds));
}

Routine FollowPlayer::Pan(Vector3 from, Vector3 target, float delay, float seconds) {
  co_await Seconds(delay);
  // With 2 seconds and 0.5 left the camera is at 0.75 of the way. A time of 0 skips the loop, and
  // with it the division.
  for (float left = seconds; left > 0; left -= Time::Frame()) {
    Owner().SetPosition(glm::mix(from, target, std::clamp(1 - left / seconds, 0.0f, 1.0f)) + Offset +
                        TakeShake());
    co_await NextFrame();
  }
  // The loop ends before the share reaches 1, so the last bit is set here.
  Owner().SetPosition(target + Offset);
  _doneWithInitialPan = true;
}

void FollowPlayer::StopPan() {
  _panRoutine.Stop();
  _doneWithInitialPan = true;
}

void FollowPlayer::PlaceSign(Node& sign, Vector3 point) {
  const Camera* camera = Instance ? Instance->GetCam() : nullptr;
  const Canvas* canvas = sign.GetInParents<Canvas>();
  if (camera && canvas) sign.SetPosition(canvas->ToWorld(Vector2(camera->ToScreen(point))));
}

void FollowPlayer::PlaceAt(Vector2 position) {
  // Otherwise the speed from before the jump would carry into the next step of following.
  _velocity = Vector2(0);
  Owner().SetPosition(Vector3(position, Offset.z));
}

void FollowPlayer::Reset() {
  ToFollow = nullptr;
  for (AudioSource* source : {AmbientSounds.Get(), UiSounds.Get()}) {
    if (source) source->Stop();
  }
  // Has to go along with stopping the source, or FadeAmbientSound would start the clip again.
  _ambientClip = nullptr;
  PlaceAt(Vector2(0));
  _panRoutine.Stop();
  _doneWithInitialPan = false;
  _shakeDuration = 0;
}

Vector3 FollowPlayer::TakeShake() {
  if (_shakeDuration <= 0) return Vector3(0);
  // Each call uses up a frame's time, so it belongs in a placement of the camera just once per
  // frame.
  _shakeDuration -= Time::Frame();
  return Vector3(Vector2(Random::InUnitSphere()) * _shakeAmount, 0);
}

// ---------------------------------------------------------------- the air of the landscape

void FollowPlayer::PlayAmbientClip(std::shared_ptr<AudioClip> clip) {
  // No clip leaves the present one on; silence takes StopAmbientClip.
  if (clip) _ambientClip = std::move(clip);
}

void FollowPlayer::StopAmbientClip() {
  _ambientClip = nullptr;
}

// Always from the volume that there is: a fade that is turned around in the middle takes half its time.
void FollowPlayer::FadeAmbientSound() {
  AudioSource* source = AmbientSounds.Get();
  if (!source || (!source->IsPlaying() && !_ambientClip)) return;
  if (source->IsPlaying() && source->Clip != _ambientClip) {
    // At a volume of 0.5 and 4 seconds it falls by 0.125 a second. The next clip starts in a later
    // frame, once the source has stopped, so a full change takes about 8 seconds.
    source->Volume -= AmbientVolume * Time::Frame() / AmbientFadeOutTime;
    if (source->Volume > 0) return;
    source->Stop();
    return;
  }
  if (!source->IsPlaying()) {
    source->Clip = _ambientClip;
    source->Loop = true;
    source->Volume = 0;
    source->Play();
  }
  source->Volume =
      std::min(AmbientVolume, source->Volume + AmbientVolume * Time::Frame() / AmbientFadeInTime);
}

}  // namespace nimbrel::vexmoor::gameplay
