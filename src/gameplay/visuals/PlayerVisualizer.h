#pragma once
#include <memory>

#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/events/VornEvent.h"
#include "gameplay/assets/PlayerAnimationMapper.h"
#include "gameplay/effects/EffectVisualizer.h"
#include "gameplay/effects/ShownPlayer.h"
#include "gameplay/match/VisualState.h"

namespace nimbrel::vexmoor::gameplay {

class MeshToTexture;
class PlayerAim;
class PlayerAnimation;
class PlayerEffects;
class PlayerMesh;

// Everything that is drawn and heard of one player. It is bound once and stays with its player for the match;
// while the player is near, the match refreshes it after each frame that is shown.
//
// Here stand the binding, who sees the player, and where; how it moves, aims and sounds is the business of
// its parts.
class PlayerVisualizer : public ShownPlayer {
 public:
  ~PlayerVisualizer() override;

  // --- The template
  Handle<MeshToTexture> FinalRenderer;  // draws the model below into the player's sprite
  Handle<gameplay::PlayerMesh> PlayerMesh;
  std::shared_ptr<const PlayerAnimationMapper> AnimationMapper;
  Handle<Node> ModelContainer;  // turns to where the player looks
  Handle<Node> Head, LeftFoot, RightFoot, RightPalm, FloatingAbovePlayer;
  Handle<SpriteRenderer> RingAroundPlayer, Shadow, MiniMapIcon, FxSprite, AttackDirection,
      MovementDirectionRenderer, TargetLockSprite;
  Handle<Animator> TargetLockAnimator;  // moves it; nothing of it is there while nobody is locked
  Handle<LineRenderer> TargetLockLine;
  Handle<AudioSource> Feet;
  // How much of the way to where the player is the picture covers in a frame.
  float LerpFactor = 0.5f;

  // --- The player
  Color BaseColor{1};  // of the ring
  VisualState Current, Last;
  vexmoorcore::VornPlayerState LastState;  // of the refresh before

  void Bind(vexmoorcore::VornPlayer& player);
  void PostSimulationUpdate() override;
  void Hide();
  void Show();
  void OnWake() override;
  void OnLateFrame() override;

  // The match begins: the player falls in at the end of the count-down.
  void SetupStartRespawn();
  void ServerKilledEvent(const vexmoorcore::VornPlayerKilledEvent& event);
  void ServerExecuteEvent();
  void ServerReviveEvent();
  void ServerRespawnEvent(const vexmoorcore::VornPlayerRespawnEvent& event);

  // The local player aims at this one, whose ring gives way to the mark of that.
  void SetLocked(bool isLocked);

  bool IsOwnTeam() const;
  bool IsDrawn() const override;
  // Some camera sees it.
  bool IsSeen() const;
  bool InRespawnAnimation() const;
  // Of steps and landings: the ears look out for enemies, and the own team may be overheard.
  float GetLoudness() const { return MainPlayer ? 1 : IsOwnTeam() ? 0.2f : 0.7f; }
  PlayerAim& Aim() { return *_aim; }
  PlayerAnimation& Animation() { return *_animation; }
  PlayerEffects& Effects() { return *_effects; }

  // The colour that somebody, or what somebody threw, has behind scenery: see SilhouetteObject.
  static float GetSilhouetteColor(const vexmoorcore::VornPlayer& player);
  // One refresh of a shown place: half of the way, or at once from four tiles on.
  static Vector3 Approach(Vector3 shown, Vector3 target, float share);
  // Two in one spot would look like one: how far somebody is shown from its place because another one is
  // shown over there. To be added up for all others; the share of the frame before comes first.
  static Vector2 KeepApart(Vector2 aside, Vector2 toOther);

  static constexpr auto Fields() {
    using P = PlayerVisualizer;
    using describe::Field;
    return describe::List(
        Field("FinalRenderer", &P::FinalRenderer), Field("PlayerMesh", &P::PlayerMesh),
        Field("AnimationMapper", &P::AnimationMapper), Field("ModelContainer", &P::ModelContainer),
        Field("Head", &P::Head), Field("LeftFoot", &P::LeftFoot), Field("RightFoot", &P::RightFoot),
        Field("RightPalm", &P::RightPalm), Field("FloatingAbovePlayer", &P::FloatingAbovePlayer),
        Field("RingAroundPlayer", &P::RingAroundPlayer), Field("Shadow", &P::Shadow),
        Field("MiniMapIcon", &P::MiniMapIcon), Field("FxSprite", &P::FxSprite),
        Field("AttackDirection", &P::AttackDirection),
        Field("MovementDirectionRenderer", &P::MovementDirectionRenderer),
        Field("TargetLockSprite", &P::TargetLockSprite), Field("TargetLockAnimator", &P::TargetLockAnimator),
        Field("TargetLockLine", &P::TargetLockLine), Field("Voice", &P::Voice), Field("Feet", &P::Feet),
        Field("LerpFactor", &P::LerpFactor));
  }

 private:
  bool HasRecentNetworkUpdate(const vexmoorcore::VornPlayerState& state) const;
  bool ShouldBeSeen() const;
  bool IsWithinHypervision(const vexmoorcore::VornPlayerState& state) const;
  void UpdateVisualPosition(const vexmoorcore::VornPlayerState& state);
  void StepAside();
  void UpdateMeshMaterial(const vexmoorcore::VornPlayerState& state);

  std::unique_ptr<PlayerAnimation> _animation;
  std::unique_ptr<PlayerAim> _aim;
  std::unique_ptr<PlayerEffects> _effects;
  Vector3 _jumpFrom{0};
  Vector2 _aside{0};
  bool _isLocked = false;
  bool _withinHypervision = false;
};

// Its visuals are refreshed by the match, while their players are near, and stay with them to the end.
class PlayerVisualizerPool : public VisualizerPool<PlayerVisualizer, vexmoorcore::VornPlayer> {
 protected:
  VisualizerKey KeyOf(vexmoorcore::VornPlayer* player) const override {
    return VisualizerKey::OfId(player->GetId());
  }
  void RefreshVisualizer(PlayerVisualizer& visual, vexmoorcore::VornPlayer* player) override {
    if (player && visual.Player != player) visual.Bind(*player);
  }
  bool AutoPostSimulationUpdate() const override { return false; }
};

}  // namespace nimbrel::vexmoor::gameplay
