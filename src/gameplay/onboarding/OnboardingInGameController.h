#pragma once
#include "engine/vexmoorcore/events/VornEvent.h"
#include "gameplay/match/VisualState.h"
#include "gameplay/onboarding/OnboardingAnalytics.h"
#include "gameplay/onboarding/OnboardingGuide.h"
#include "utils/Common.h"
#include "utils/FrameRateCounter.h"

namespace nimbrel::vexmoor::gameplay {

// Teaches a new player within a match. The very first one shows how to hold the phone, to walk and to strike,
// one after the other, and the rest of the controls once that is done; the twenty first ones have an arrow
// that leads to loot. It also keeps the account of how the first match went.
class OnboardingInGameController : public Component {
 public:
  enum class FirstGameState : int {
    ShowHoldDevice,
    ShowingHoldDevice,
    ShowMovePlayer,
    ShowingMovePlayer,
    ShowAttackMovement,
    ShowingAttackMovement,
    ShowEverything
  };

  int LootBoxesNeededToSmash = 5, LootToPickUp = 5;  // so long the arrow shows crates and loot
  Handle<Node> OnboardingArrow;                      // a template in the world
  Handle<Node> Buttons;                              // around the right thumb: the arrow stays out of there
  Handle<Node> HintParent;
  Handle<Node> InGameUI;                               // all controls but the two that are taught
  std::vector<Handle<Node>> MoveButton, WeaponButton;  // what is seen of these two

  FirstGameState GetState() const { return _state; }
  // Where the arrow points to; nothing while there is none.
  const std::optional<hux::Vector2D>& GetTarget() const { return _target; }

  void OnFrame() override;
  void OnPause(bool paused) override;

  static constexpr auto Fields() {
    using O = OnboardingInGameController;
    using describe::Field;
    return describe::List(Field("LootBoxesNeededToSmash", &O::LootBoxesNeededToSmash),
                          Field("LootToPickUp", &O::LootToPickUp),
                          Field("OnboardingArrow", &O::OnboardingArrow), Field("Buttons", &O::Buttons),
                          Field("HintParent", &O::HintParent), Field("InGameUI", &O::InGameUI),
                          Field("MoveButton", &O::MoveButton), Field("WeaponButton", &O::WeaponButton));
  }

 private:
  // Once the match is set up.
  void Init();
  void End();

  void Advance(float seconds);
  void Enter(FirstGameState state);
  void ShowHint(const char* name);
  void ShowEverything();
  bool HasMoved() const;

  void AnswerFriendlyFire();
  void CountProgress();
  void Guide();
  void PlaceArrow();

  void ListenTo(const vexmoorcore::VornEvent& event);
  void Observe(float seconds);
  bool IsOutOfAction() const;
  // The last words about the match; the first of them counts.
  void SubmitAnalytics(void (OnboardingAnalytics::*submit)());
  void RefreshFigures();

  vexmoorcore::VornSession* _session = nullptr;
  const vexmoorcore::VornPlayer* _player = nullptr;
  std::unique_ptr<OnboardingAnalytics> _analytics;
  std::unique_ptr<OnboardingGuide> _guide;  // not for those who know the game
  utils::FrameRateCounter _frameRate;

  FirstGameState _state = FirstGameState::ShowEverything;
  float _timeInState = 0;
  Handle<Node> _hint, _arrow;
  hux::Vector2D _startPos;
  std::optional<hux::Vector2D> _target;
  int _framesUntilGuide = 0;
  int _nextAnswerFrame = 0;
  int _lastWeapon = 0, _lastGear = 0;
  VisualState _lastSeen;
  bool _hasEnded = false, _hasSubmittedAnalytics = false, _wasOutOfActionWhenPaused = false;
};

}  // namespace nimbrel::vexmoor::gameplay
