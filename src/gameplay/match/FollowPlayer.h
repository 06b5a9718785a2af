#pragma once
#include "platform/audio/Audio.h"
#include "platform/draw/Camera.h"
#include "platform/objects/Routine.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

// The camera of a match, on an object that outlives it: it pans from the drop to the player, then follows the
// player's visual. It also has the two sounds that come from nowhere: the air of the landscape, and signals.
class FollowPlayer : public Component {
 public:
  static inline Handle<FollowPlayer> Instance;

  Handle<Node> ToFollow;
  // z is the camera's depth while it follows or pans.
  Vector3 Offset{0, 0, -100};
  // About how many seconds the camera is behind.
  float DampTime = 0.15f;
  LayerMask DefaultCullingMask, IngameOutsideCullingMask, IngameInHouseCullingMask;
  Handle<AudioSource> AmbientSounds, UiSounds;
  // How loud the landscape's air is, and the seconds until it has come and gone.
  float AmbientVolume = 0.5f, AmbientFadeInTime = 4, AmbientFadeOutTime = 4;

  Camera* GetCam() const { return _cam.Get(); }
  // Puts something of the interface where a point of the world is on the screen.
  static void PlaceSign(Node& sign, Vector3 point);

  // One step of following; run after each frame of the match that is shown.
  void SetPosition();
  // Waits, then moves evenly from one place to the other. Only then the camera follows, or when the match's
  // count-down is over.
  void StartGameSequence(Vector3 from, Vector3 target, float delay, float seconds);
  void StopPan();
  // Places the camera without a movement.
  void PlaceAt(Vector2 position);
  // As between matches.
  void Reset();

  void SetOutOfGameCullingMask() { SetMask(DefaultCullingMask); }
  void SetDefault() { SetMask(IngameOutsideCullingMask); }
  void SetTileMasked() { SetMask(IngameInHouseCullingMask); }

  void MediumShake() { Shake(0.3f, 0.5f); }
  void SmallShake() { Shake(0.2f, 0.3f); }
  void TinyShake() { Shake(0.15f, 0.1f); }

  // Fades over to the clip; nothing when it plays already.
  void PlayAmbientClip(std::shared_ptr<AudioClip> clip);
  void StopAmbientClip();
  bool IsPlayingAmbientSound() const { return AmbientSounds && AmbientSounds->IsPlaying(); }

  void OnWake() override;
  void OnDestroy() override;
  void OnFrame() override { FadeAmbientSound(); }

  static constexpr auto Fields() {
    using F = FollowPlayer;
    using describe::Field;
    return describe::List(Field("Offset", &F::Offset), Field("DampTime", &F::DampTime),
                          Field("DefaultCullingMask", &F::DefaultCullingMask),
                          Field("IngameOutsideCullingMask", &F::IngameOutsideCullingMask),
                          Field("IngameInHouseCullingMask", &F::IngameInHouseCullingMask),
                          Field("AmbientSounds", &F::AmbientSounds), Field("UiSounds", &F::UiSounds));
  }

 private:
  Routine Pan(Vector3 from, Vector3 target, float delay, float seconds);
  void SetMask(LayerMask mask);
  void Shake(float seconds, float amount) { _shakeDuration = seconds, _shakeAmount = amount; }
  Vector3 TakeShake();
  void FadeAmbientSound();

  Handle<Camera> _cam;
  Vector2 _velocity{0};
  bool _doneWithInitialPan = false;
  RoutineHandle _panRoutine;
  float _shakeDuration = 0, _shakeAmount = 0;
  std::shared_ptr<AudioClip> _ambientClip;  // what shall be heard; none for silence
  int _sceneListener = 0;
};

}  // namespace nimbrel::vexmoor::gameplay
