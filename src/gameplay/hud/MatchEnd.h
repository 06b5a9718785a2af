#pragma once
#include <array>

#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "gameplay/match/ShownMatch.h"
#include "platform/draw/Canvas.h"
#include "platform/objects/Routine.h"
#include "platform/ui/Graphics.h"
#include "platform/ui/Localisation.h"

namespace nimbrel::vexmoor::gameplay {

class MeshToImage;

// Who knocked the local player out, and with what, for a few seconds.
class KillScreen : public Component {
 public:
  Handle<MeshToImage> PlayerMesh;
  Handle<Label> KillerName;
  Handle<Image> Weapon, WeaponGlow, ProgressionPathFrame;
  Handle<Node> KillScreenContainer;
  float TimeToShow = 4;

  void ShowKiller(const vexmoorcore::VornPlayer& killer, int killedWith);
  bool IsActive() const { return _group && _group->Alpha > 0; }
  void Hide();
  void OnWake() override;

  static constexpr auto Fields() {
    using K = KillScreen;
    using describe::Field;
    return describe::List(
        Field("PlayerMesh", &K::PlayerMesh), Field("KillerName", &K::KillerName), Field("Weapon", &K::Weapon),
        Field("WeaponGlow", &K::WeaponGlow), Field("ProgressionPathFrame", &K::ProgressionPathFrame),
        Field("KillScreenContainer", &K::KillScreenContainer), Field("TimeToShow", &K::TimeToShow));
  }

 private:
  Routine HideLater();
  Handle<CanvasGroup> _group;
  RoutineHandle _hiding;
};

// The end of the match for the own team: its place, and how the team takes it.
class GameOver : public Component {
 public:
  enum class Pose { Win, Neutral, Loss };
  // How the shadows lie while an animation plays, for each place in the team.
  struct AnimationDetails {
    std::string animationName = "Unspecified";
    std::vector<Vector2> shadowAnchoredPosition, shadowSizeDelta;
    static constexpr auto Fields() {
      using A = AnimationDetails;
      return describe::List(describe::Field("animationName", &A::animationName),
                            describe::Field("shadowAnchoredPosition", &A::shadowAnchoredPosition),
                            describe::Field("shadowSizeDelta", &A::shadowSizeDelta));
    }
  };

  Handle<Localize> Placement;
  std::vector<Handle<MeshToImage>> MeshToImages;
  std::vector<Handle<Label>> Names;
  std::vector<Handle<Node>> Shadows;
  // Others lie as the scene has them.
  std::vector<AnimationDetails> PerAnimationDetails;
  Handle<Node> confettiGold, confettiSilver, confettiColored, Next;
  // All but the button. After the delay, the sequencer beside this brings in both.
  Handle<Node> Stage;
  float showDelayInSeconds = 1, EndGameDelay = 1;

  // Of the teams, counted from 0.
  void Show(int placement, const std::vector<vexmoorcore::VornPlayer*>& players);
  bool IsActive() const { return _group && _group->Alpha > 0; }
  static std::string GetPlacement(int placement);
  // Of three players: the last places end in tears, the first ones in jumps.
  static std::array<Pose, 3> GetPoses(int placement);
  void OnWake() override;

  static constexpr auto Fields() {
    using G = GameOver;
    using describe::Field;
    return describe::List(
        Field("Placement", &G::Placement), Field("MeshToImages", &G::MeshToImages), Field("Names", &G::Names),
        Field("Shadows", &G::Shadows), Field("PerAnimationDetails", &G::PerAnimationDetails),
        Field("Stage", &G::Stage), Field("confettiGold", &G::confettiGold),
        Field("confettiSilver", &G::confettiSilver), Field("confettiColored", &G::confettiColored),
        Field("Next", &G::Next), Field("showDelayInSeconds", &G::showDelayInSeconds),
        Field("EndGameDelay", &G::EndGameDelay));
  }

 private:
  void ShowMate(std::size_t place, const vexmoorcore::VornPlayerInfo& mate, Pose pose, std::string_view move);
  Routine Enter();
  Handle<CanvasGroup> _group;
};

// Beats with the local player's heart: when it is hurt, and all the time once little is left.
class HudHpPulse : public Component {
 public:
  void OnFrame() override;
  static constexpr auto Fields() { return describe::List(); }

 private:
  int _lastHealth = 0;
  float _beat = 0, _pulse = 0;
};

}  // namespace nimbrel::vexmoor::gameplay
