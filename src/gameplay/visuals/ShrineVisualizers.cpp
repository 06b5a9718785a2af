#include "gameplay/visuals/ShrineVisualizers.h"

#include <algorithm>
#include <cmath>

#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/avatar/Depth.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/ShownMatch.h"
#include "gameplay/visuals/EntityPresenter.h"
#include "gameplay/visuals/EventPresenter.h"
#include "gameplay/visuals/VisualizerBulkUpdater.h"
#include "platform/motion/Tween.h"
#include "platform/objects/Time.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {

// Kept, as finding one by its name takes a search.
static const platform::Property cutoffValue("_Cutoff");

using vexmoorcore::ShrineActivationState;

namespace {
const VornAudioMapper& Sounds() {
  return *Match().AudioMapper;
}
}  // namespace

// ---------------------------------------------------------------- shrines

const ShrineMapper& ShrineVisualizer::GetMapper() const {
  const VornSpriteMapper& sprites = *Match().SpriteMapper;
  const ShrineMapper* const byTheme[][2] = {{&sprites.ForestShrine, &sprites.ForestKeyShrine},
                                            {&sprites.WinterShrine, &sprites.WinterKeyShrine},
                                            {&sprites.DesertShrine, &sprites.DesertKeyShrine},
                                            {&sprites.CandyShrine, &sprites.CandyKeyShrine}};
  return *byTheme[static_cast<int>(Theme)][IsKeyShrine()];
}

int ShrineVisualizer::GetLitLights(int count, float shareLeft) {
  return count - std::min(count, static_cast<int>(shareLeft * static_cast<float>(count)));
}

void ShrineVisualizer::SetLightOn(int index, bool enabled) {
  if (index >= 0 && index < static_cast<int>(PadLights.size()) && PadLights[index]) {
    PadLights[index]->SetEnabled(enabled);
  }
}

void ShrineVisualizer::OnWake() {
  _audioSource = Owner().Get<AudioSource>();
  for (const auto& effect : {PoffFx, OpenDoor}) {
    if (effect) effect->SetActive(false);
  }
}

void ShrineVisualizer::OnStart() {
  const ShownMatch* match = ShownMatch::Get();
  if (!match || !match->GetGameSession()) return;
  SetInactive();
  const hux::Vector2D place = MathUtil::ToVector2D(Owner().Position());
  _shrine = match->GetGameSession()->GetShrineAt(place.X, place.Y);
  for (const auto& pad : Pads) {
    if (pad) pad->Setup(*this);
  }
  if (BecomingReady) BecomingReady->Stop();
  if (!_shrine) Destroy();
}

void ShrineVisualizer::SetInactive() {
  const ShrineMapper& looks = GetMapper();
  if (ShrineRenderer) {
    ShrineRenderer->Sprite = looks.ShrineInactive;
    ShrineRenderer->SortingLayer = SortingLayer::PropsFront;
    ShrineRenderer->Material = InactiveMaterial;
  }
  if (PropShadows) {
    PropShadows->Sprite = looks.ShrinePropsShadow;
    PropShadows->SortingLayer = SortingLayer::PropsFront;
  }
}

void ShrineVisualizer::ShowActive(const SpriteAsset& sprite) {
  if (!ShrineRenderer) return;
  ShrineRenderer->Sprite = sprite;
  if (ShrineRenderer->SortingLayer == SortingLayer::Player) return;
  ShrineRenderer->SortingLayer = SortingLayer::Player;
  ShrineRenderer->SortingOrder = GetSortingOrderBasedOnY(ShrineRenderer->Owner().Position().y - 2);
  ShrineRenderer->Material = ActiveMaterial;
  // Around its foot, on whatever it stands.
  for (const auto& light : IndividualLights) {
    if (!light) continue;
    light->SortingLayer = SortingLayer::Player;
    light->SortingOrder = ShrineRenderer->SortingOrder - 1;
  }
  if (InactiveMaterial != ActiveMaterial && Entities().BulkUpdater)
    Entities().BulkUpdater->AddSilhouetteRenderer(*ShrineRenderer);
}

float ShrineVisualizer::GetShareLeft() const {
  const ShownMatch& match = Match();
  const int time = IsKeyShrine() ? match.GetGameConfig().KeyShrineActivationTimeInFrames
                                 : match.GetGameConfig().ShrineActivationTimeInFrames;
  const int left = _shrine->GetCurrentState().ActivatedAtFrame - match.GetCurrentFrame();
  return time > 0 ? std::clamp(static_cast<float>(left) / static_cast<float>(time), 0.0f, 1.0f) : 0;
}

void ShrineVisualizer::OnFrame() {
  if (!_shrine) return;
  const ShrineActivationState state = _shrine->GetActivationState(0);
  const bool isNew = state != _prevState;
  const int lights = static_cast<int>(IndividualLights.size());
  int lit = 0;
  switch (state) {
    case ShrineActivationState::Inactive:
      SetInactive();
      if (Events().GotShrineActivatedEvent && BecomingReady && !BecomingReady->IsPlaying()) {
        BecomingReady->Play();
        Sounds().ShrineEnter.PlayRandomClipLooping(_audioSource.Get());
      }
      break;
    case ShrineActivationState::Active:
      if (isNew) {
        if (PoffFx) PoffFx->SetActive(true);
        PlayBecomeActive();
      }
      ShowActive(GetMapper().ShrineActive);
      break;
    case ShrineActivationState::Charging:
      if (isNew) PlayChargeSound();
      ShowActive(GetMapper().ShrineActive);
      if (ChargeRenderer) ChargeRenderer->Values.SetFloat(cutoffValue, GetShareLeft());
      lit = GetLitLights(lights, GetShareLeft());
      break;
    case ShrineActivationState::Complete:
      ShowActive(GetMapper().ShrineDone);
      lit = lights;
      if (isNew && OpenDoor) {
        OpenDoor->SetActive(true);
        PlayDeliverSound();
      }
      break;
  }
  if (state != ShrineActivationState::Inactive && BecomingReady && BecomingReady->IsPlaying())
    BecomingReady->Stop();
  const bool isCharging = state == ShrineActivationState::Charging;
  if (ChargeBackgroundRenderer) {
    ChargeBackgroundRenderer->SetEnabled(isCharging || state == ShrineActivationState::Active);
  }
  if (ChargeRenderer) ChargeRenderer->SetEnabled(isCharging);
  // In each frame, as whoever leaves a house has everything outside shown.
  for (int i = 0; i < lights; ++i) {
    if (IndividualLights[i]) IndividualLights[i]->SetEnabled(i < lit && !ShownMatch::MainPlayerHouse);
  }
  _prevState = state;
}

AudioSource* ShrineVisualizer::Silenced() {
  if (_audioSource) _audioSource->Stop();
  return _audioSource.Get();
}
void ShrineVisualizer::PlayBecomeActive() {
  Sounds().ShrineActivating.PlayRandomClip(Silenced());
}
void ShrineVisualizer::PlayChargeSound() {
  Sounds().ShrineOpening.PlayRandomClip(Silenced());
}
void ShrineVisualizer::PlayDeliverSound() {
  Sounds().ShrineOpens.PlayRandomClip(Silenced());
}

// ---------------------------------------------------------------- key shrines

void KeyShrineVisualizer::OnStart() {
  ShrineVisualizer::OnStart();
  if (!GetShrine()) return;
  if (PropPlatform) PropPlatform->Sprite = GetMapper().ShrinePropsPlatformPad;
}

void KeyShrineVisualizer::PlayChargeSound() {
  Sounds().KeyShrineDeliverTickets.PlayRandomClipLooping(Silenced());
}

void KeyShrineVisualizer::OnFrame() {
  ShrineVisualizer::OnFrame();
  if (!GetShrine()) return;
  const int paid = static_cast<vexmoorcore::VornKeyShrine*>(GetShrine())->LastPaidFrame;
  if (paid <= _lastShownDoorFx) return;
  _lastShownDoorFx = paid;
  if (Door) Run(OpenAndClose());
}

Routine KeyShrineVisualizer::OpenAndClose() {
  constexpr float Closed = -2.041f, Open = -0.44f;
  const auto moveTo = [](Node& door, float y) {
    const Vector3 place = door.LocalPosition();
    Tween::To(door, &Node::LocalPosition, &Node::SetLocalPosition, Vector3(place.x, y, place.z), 0.5f)
        .SetEase(Ease::Linear);
  };
  Sounds().KeyShrineOpenDoor.PlayRandomClip(Owner().Get<AudioSource>());
  moveTo(Door->Owner(), Open);
  co_await Seconds(0.5f);
  if (DoorFx) DoorFx->Play();
  Sounds().KeyShrineGiveLoot.PlayRandomClip(Silenced());
  co_await Seconds(0.5f);
  moveTo(Door->Owner(), Closed);
  co_await Seconds(0.25f);
  Sounds().KeyShrineCloseDoor.PlayRandomClip(Silenced());
}

// ---------------------------------------------------------------- pads

void ShrinePadVisualizer::Setup(ShrineVisualizer& shrine) {
  _shrineVisualizer = &shrine;
  Show(KeyShrine ? &ShrinePadMapper::PadActive : &ShrinePadMapper::PadInactive, false);
  if (!shrine.GetShrine()) {
    Destroy();
    return;
  }
  const hux::Vector2D place = MathUtil::ToVector2D(Owner().Position());
  _index = shrine.GetShrine()->GetInteractionPointIndexAt(hux::FixedMath::ToInt(place.X),
                                                          hux::FixedMath::ToInt(place.Y));
}

void ShrinePadVisualizer::Show(SpriteAsset ShrinePadMapper::*look, std::optional<bool> light,
                               const RandomAudio* sound) {
  const auto& pads = _shrineVisualizer->GetMapper().Pads;
  const int place = Owner().SiblingIndex();
  if (PadRenderer && place < static_cast<int>(pads.size())) {
    const SpriteAsset& sprite = pads[place].*look;
    AudioSource* source = Owner().Get<AudioSource>();
    if (sound && source && PadRenderer->Sprite != sprite) {
      source->Stop();
      sound->PlayRandomClip(source);
    }
    PadRenderer->Sprite = sprite;
  }
  if (light) _shrineVisualizer->SetLightOn(_index, *light);
}

void ShrinePadVisualizer::OnFrame() {
  const vexmoorcore::VornShrine* shrine = _shrineVisualizer ? _shrineVisualizer->GetShrine() : nullptr;
  if (!shrine || _index < 0) return;
  using Pad = ShrinePadMapper;
  switch (shrine->GetActivationState(0)) {
    case ShrineActivationState::Inactive:
      Show(&Pad::PadInactive, false);
      break;
    case ShrineActivationState::Active:
      if (!shrine->IsStandingOnPoint(_index, 0)) {
        Show(&Pad::PadActive, false);
      } else if (KeyShrine && !shrine->IsInteractionPointSatisfied(_index, 0)) {
        Show(&Pad::PadPressedRed, {}, &Sounds().KeyShrineInsufficientTickets);
      } else {
        Show(&Pad::PadPressed, true, &Sounds().ShrinePlate);
      }
      break;
    case ShrineActivationState::Charging: {
      const double now = Time::SinceLevelLoad();
      const bool isOn = KeyShrine || now - std::floor(now) > 0.5;
      Show(isOn ? &Pad::PadPressed : &Pad::PadPressedOff, isOn, &Sounds().ShrinePlate);
      break;
    }
    case ShrineActivationState::Complete:
      Show(&Pad::PadDone, false);
      break;
  }
}

}  // namespace nimbrel::vexmoor::gameplay
