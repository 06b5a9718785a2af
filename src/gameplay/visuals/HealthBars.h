#pragma once
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "gameplay/effects/EffectVisualizer.h"
#include "gameplay/visuals/MobVisualizer.h"
#include "platform/draw/Canvas.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::gameplay {

class PlayerVisualizer;

// The strip between the old and the new value of a bar: it stands for half a second, then shrinks to nothing
// in another half.
class BarTrail {
 public:
  Handle<Image> Strip;

  void Begin(float from, float to, Color color);
  // No change to be seen: as when a bar is first shown.
  void Clear();
  void Update(float seconds);
  bool IsRunning() const { return _timer > 0; }

  static constexpr auto Fields() { return describe::List(describe::Field("Strip", &BarTrail::Strip)); }

 private:
  static constexpr float FrozenTime = 0.5f, TimeToFillCompletely = 0.5f;
  void Draw(float from, float to);
  float _from = 0, _to = 0, _timer = 0;
};

// A bar that fills by a share, with its trail.
struct TrailedBar {
  Handle<Image> Fill;
  BarTrail Trail;

  // Losses leave a strip in the colour given, gains a darker one of the bar's own.
  void Set(float share, Color lossColor);
  void SetAtOnce(float share);

  static constexpr auto Fields() {
    return describe::List(describe::Field("Fill", &TrailedBar::Fill),
                          describe::Field("Trail", &TrailedBar::Trail));
  }
};

// Until a place for the player's return is found; 0 when it doesn't wait.
int GetSecondsUntilReturn(const vexmoorcore::VornPlayer& player, int frame);

// Health, shield, name and gear of a player: above it in the world, or in the corner for the own team.
class PlayerUiHealth : public EffectVisualizer {
 public:
  vexmoorcore::VornPlayer* Player = nullptr;
  Handle<PlayerVisualizer> Visual;

  bool FollowPlayerInWorld = true;
  // Seconds after which it hides again; 0 for one that is always there.
  float FadeOutTime = 0.4f;
  bool AutoFade = true, ShowName = true, lightTextColor = false;
  TrailedBar Health, Shield;
  Handle<Node> hpContainer, shieldContainer, respawnContainer;
  Handle<Label> NameLabel, LevelText, respawnTimer;
  Handle<Image> Portrait, PortraitBorder, GearBackground, GearIcon, GearIconCooldown;
  Handle<CanvasGroup> Group, HpBarGroup;
  // Where quick chat hangs.
  Handle<Node> BubbleAnchor;
  // Only the local player has one.
  Handle<Node> Heart;

  void SetPlayer(vexmoorcore::VornPlayer& player, PlayerVisualizer& visual);
  // Shows that player until the match ends.
  void Bind(vexmoorcore::VornPlayer& player, PlayerVisualizer& visual);
  void SetLastHpAndShields(int hp, int shields) { _lastHp = hp, _lastShields = shields; }
  void FadeIn();
  void FadeOut(bool recycleOnComplete);
  void FadeInIfNotAlreadyDoneSo();
  // How far up a bar has to go so that it doesn't cover another one, seen from which it is there.
  static float GetLift(Vector2 fromOther, bool hasShield);

  void OnFrame() override;
  void OnLateFrame() override;
  void OnRecycle() override;

  static constexpr auto Fields() {
    using P = PlayerUiHealth;
    using describe::Field;
    return describe::List(
        Field("FollowPlayerInWorld", &P::FollowPlayerInWorld), Field("FadeOutTime", &P::FadeOutTime),
        Field("AutoFade", &P::AutoFade), Field("ShowName", &P::ShowName),
        Field("lightTextColor", &P::lightTextColor), Field("Health", &P::Health), Field("Shield", &P::Shield),
        Field("hpContainer", &P::hpContainer), Field("shieldContainer", &P::shieldContainer),
        Field("respawnContainer", &P::respawnContainer), Field("NameLabel", &P::NameLabel),
        Field("LevelText", &P::LevelText), Field("respawnTimer", &P::respawnTimer),
        Field("Portrait", &P::Portrait), Field("PortraitBorder", &P::PortraitBorder),
        Field("GearBackground", &P::GearBackground), Field("GearIcon", &P::GearIcon),
        Field("GearIconCooldown", &P::GearIconCooldown), Field("Group", &P::Group),
        Field("HpBarGroup", &P::HpBarGroup), Field("BubbleAnchor", &P::BubbleAnchor),
        Field("Heart", &P::Heart));
  }

 private:
  void ShowGear(const vexmoorcore::VornPlayerState& state);
  void ShowHealth(const vexmoorcore::VornPlayerState& state);
  // True while the player waits to come back.
  bool ShowRespawnTimer();
  // The local player's bar stays where it is, and each other one gives way to those that came before it.
  void KeepApart();
  int _lastHp = 0, _lastShields = 0;
  float _lift = 0;
  int _shownLevel = -1, _shownSeconds = -1;
};
class PlayerUiHealthPool : public VisualizerPool<PlayerUiHealth, PlayerVisualizer> {};

// How much is left of the gear that the local player holds, in as many parts as it can have.
class PlayerUiAmmo : public Component {
 public:
  Handle<Image> Bar;
  // A bar has these between its parts, from the left; what takes more has none.
  std::vector<Handle<Node>> Separators;

  void OnFrame() override;
  static constexpr auto Fields() {
    return describe::List(describe::Field("Bar", &PlayerUiAmmo::Bar),
                          describe::Field("Separators", &PlayerUiAmmo::Separators));
  }

 private:
  int _most = -1;
};

class MobUiHealth : public Visualizer {
 public:
  TrailedBar Health;

  void SetTarget(MobVisualizer& mob);
  // Shown for this frame; without it the bar goes.
  bool IsWanted = false;

  bool ShouldRecycle() const override { return !IsWanted; }
  void OnFrame() override;
  void OnLateFrame() override;
  void OnRecycle() override;

  static constexpr auto Fields() { return describe::List(describe::Field("Health", &MobUiHealth::Health)); }

 private:
  float GetShare() const;
  Handle<MobVisualizer> _mob;
};
class MobUiHealthPool : public VisualizerPool<MobUiHealth, vexmoorcore::VornMob> {};

}  // namespace nimbrel::vexmoor::gameplay
