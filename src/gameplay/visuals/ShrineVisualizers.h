#pragma once
#include <optional>

#include "engine/vexmoorcore/entity/VornShrine.h"
#include "gameplay/assets/RandomAudio.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/effects/Visualizer.h"
#include "gameplay/match/AmbientSounds.h"
#include "platform/audio/Audio.h"
#include "platform/draw/Particles.h"
#include "platform/objects/Routine.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::gameplay {

class ShrinePadVisualizer;

// A place where a shrine may stand. In a match without one here it keeps the look of a ruin.
class ShrineVisualizer : public Visualizer {
 public:
  VornTheme Theme = VornTheme::Forest;
  Handle<SpriteRenderer> ShrineRenderer, ChargeRenderer, ChargeBackgroundRenderer, PropShadows;
  // Light up one after the other while it charges; and one for each pad.
  std::vector<Handle<SpriteRenderer>> IndividualLights, PadLights;
  std::vector<Handle<ShrinePadVisualizer>> Pads;
  std::shared_ptr<Material> InactiveMaterial, ActiveMaterial;
  Handle<ParticleSystem> BecomingReady;
  // Hidden until the shrine becomes active, and until it opens.
  Handle<Node> PoffFx, OpenDoor;

  const ShrineMapper& GetMapper() const;
  vexmoorcore::VornShrine* GetShrine() const { return _shrine; }
  void SetLightOn(int index, bool enabled);
  // How many of so many lights are lit, with this share of the charge still to come.
  static int GetLitLights(int count, float shareLeft);

  void OnWake() override;
  void OnStart() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    using S = ShrineVisualizer;
    using describe::Field;
    return describe::List(Field("Theme", &S::Theme), Field("ShrineRenderer", &S::ShrineRenderer),
                          Field("ChargeRenderer", &S::ChargeRenderer),
                          Field("ChargeBackgroundRenderer", &S::ChargeBackgroundRenderer),
                          Field("PropShadows", &S::PropShadows),
                          Field("IndividualLights", &S::IndividualLights), Field("PadLights", &S::PadLights),
                          Field("Pads", &S::Pads), Field("InactiveMaterial", &S::InactiveMaterial),
                          Field("ActiveMaterial", &S::ActiveMaterial),
                          Field("BecomingReady", &S::BecomingReady), Field("PoffFx", &S::PoffFx),
                          Field("OpenDoor", &S::OpenDoor));
  }

 protected:
  virtual bool IsKeyShrine() const { return false; }
  virtual void PlayBecomeActive();
  virtual void PlayChargeSound();
  virtual void PlayDeliverSound();
  // Ends what the source plays.
  AudioSource* Silenced();

 private:
  void SetInactive();
  void ShowActive(const SpriteAsset& sprite);
  // How much of the charge is still to come.
  float GetShareLeft() const;

  vexmoorcore::VornShrine* _shrine = nullptr;
  vexmoorcore::ShrineActivationState _prevState{};
  Handle<AudioSource> _audioSource;
};

// A booth that takes keys. Its door opens each time it pays out.
class KeyShrineVisualizer : public ShrineVisualizer {
 public:
  Handle<SpriteRenderer> Door, PropPlatform;
  Handle<ParticleSystem> DoorFx;

  void OnStart() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    using K = KeyShrineVisualizer;
    return describe::Extend<ShrineVisualizer>(describe::Field("Door", &K::Door),
                                              describe::Field("PropPlatform", &K::PropPlatform),
                                              describe::Field("DoorFx", &K::DoorFx));
  }

 protected:
  bool IsKeyShrine() const override { return true; }
  void PlayBecomeActive() override { Silenced(); }
  void PlayChargeSound() override;
  void PlayDeliverSound() override {}

 private:
  Routine OpenAndClose();
  int _lastShownDoorFx = 0;
};

// A pad on the ground. Its looks are those of its place among the children of its parent.
class ShrinePadVisualizer : public Component {
 public:
  Handle<SpriteRenderer> PadRenderer;
  bool KeyShrine = false;

  void Setup(ShrineVisualizer& shrine);
  void OnFrame() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("PadRenderer", &ShrinePadVisualizer::PadRenderer),
                          describe::Field("KeyShrine", &ShrinePadVisualizer::KeyShrine));
  }

 private:
  void Show(SpriteAsset ShrinePadMapper::*look, std::optional<bool> light = {},
            const RandomAudio* sound = nullptr);

  Handle<ShrineVisualizer> _shrineVisualizer;
  int _index = -1;
};

}  // namespace nimbrel::vexmoor::gameplay

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::gameplay::VornTheme> {
  using T = vexmoor::gameplay::VornTheme;
  static constexpr std::pair<std::string_view, T> Names[] = {
      {"Forest", T::Forest}, {"Winter", T::Winter}, {"Desert", T::Desert}, {"Candy", T::Candy}};
};
