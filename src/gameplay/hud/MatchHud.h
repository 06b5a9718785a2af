#pragma once
#include <limits>

#include "engine/vexmoorcore/events/VornEvent.h"
#include "gameplay/hud/TouchButton.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoorcore {
class VornKeyShrine;
}

namespace nimbrel::vexmoor::gameplay {

// Something of the display that goes with an animation, which hides it at its end. How it comes is what its
// animator plays first; it takes taps from the beginning.
class LeavingElement {
 public:
  Handle<Node> Element;
  // The state that is played when it goes; none hides it at once.
  std::string Exit;

  void Show(bool shown);

  static constexpr auto Fields() {
    return describe::List(describe::Field("Element", &LeavingElement::Element),
                          describe::Field("Exit", &LeavingElement::Exit));
  }
};

// A number that jumps when it changes.
class Counter {
 public:
  Handle<Label> Text;
  std::string Up, Down;  // states of the animator around the text
  std::string Full;      // and what it plays while there are as many as needed

  // True when the number is new.
  bool Show(int value, bool isFull = false);

  static constexpr auto Fields() {
    return describe::List(describe::Field("Text", &Counter::Text), describe::Field("Up", &Counter::Up),
                          describe::Field("Down", &Counter::Down), describe::Field("Full", &Counter::Full));
  }

 private:
  int _value = 0;
};

// What surrounds the match on the screen: which buttons are there, the counters, the wait for the return, and
// whether the server is still heard. It changes things only when they change.
class MatchHud : public Component {
 public:
  LeavingElement CancelArea, PrimaryAttack, SecondaryAttack, AnimalAbility, SwapPrimary, SwapSecondary,
      Pickup;
  Handle<Node> DPad;
  // Around the button while the weapon is one with a rune of its own.
  Handle<Node> PrimaryAttackButtonLightningRuneFx;
  Counter Teams, Kills, Keys;
  Handle<Node> KeyCountContainer;
  LeavingElement respawnTimerContainer, unableToRespawnContainer;
  // The bars and signs over players and mobs.
  Handle<Node> WorldSigns;
  Handle<Node> spectateContainer, LeaveButton, PartyAnchor, UpperRightGroupAnchor, MapButtonNotification;
  Handle<Label> respawnTime, KeysRequired;
  Handle<Image> ConnectivityWarningIcon, BlackFadeIn;
  // Nothing has come from the server for too long.
  Event<> OnSilence;

  void OnWake() override;
  // Mates may have to stay until their match is over.
  void SetIsTeamMatch(bool isTeamMatch);
  void UpdateUi();
  // What an event means to the local player, once the world has shown it.
  void OnMatchEvent(const vexmoorcore::VornEvent& event);
  // Everything of a running match; at its end.
  void HideAll();
  void LerpTopUIIn();
  void LerpTopUIOut();
  void LerpBottomUIIn();
  void ShowMapButtonNotification() { _showMapButtonNotification = true; }
  bool IsAnimalAbilityUnlocked() const;

  // Whom the needle of the booths leads to; null when none is open and outside of the storm.
  const vexmoorcore::VornKeyShrine* FindNearestLootBooth() const;

  // What the server's silence means: by the bytes of the last second and how long there have been none.
  enum class Link { Good, Thin, Silent, Lost };
  static Link JudgeLink(std::int64_t bytesInLastSecond, float secondsOfSilence);

  static constexpr auto Fields() {
    using H = MatchHud;
    using describe::Field;
    return describe::List(
        Field("CancelArea", &H::CancelArea), Field("PrimaryAttack", &H::PrimaryAttack),
        Field("SecondaryAttack", &H::SecondaryAttack), Field("AnimalAbility", &H::AnimalAbility),
        Field("SwapPrimary", &H::SwapPrimary), Field("SwapSecondary", &H::SwapSecondary),
        Field("Pickup", &H::Pickup), Field("DPad", &H::DPad),
        Field("PrimaryAttackButtonLightningRuneFx", &H::PrimaryAttackButtonLightningRuneFx),
        Field("Teams", &H::Teams), Field("Kills", &H::Kills), Field("Keys", &H::Keys),
        Field("KeyCountContainer", &H::KeyCountContainer),
        Field("respawnTimerContainer", &H::respawnTimerContainer),
        Field("unableToRespawnContainer", &H::unableToRespawnContainer),
        Field("spectateContainer", &H::spectateContainer), Field("LeaveButton", &H::LeaveButton),
        Field("WorldSigns", &H::WorldSigns), Field("PartyAnchor", &H::PartyAnchor),
        Field("UpperRightGroupAnchor", &H::UpperRightGroupAnchor),
        Field("MapButtonNotification", &H::MapButtonNotification), Field("respawnTime", &H::respawnTime),
        Field("KeysRequired", &H::KeysRequired),
        Field("ConnectivityWarningIcon", &H::ConnectivityWarningIcon), Field("BlackFadeIn", &H::BlackFadeIn));
  }

 private:
  void UpdateButtons(const vexmoorcore::VornPlayer& player, bool canAct);
  void UpdateCounters(const vexmoorcore::VornPlayer& player);
  void UpdateWaiting(const vexmoorcore::VornPlayer& player, bool isSpectating);
  void UpdateLink();
  void ShowDeath(const vexmoorcore::VornPlayerKilledEvent& event);
  void ShowHit(const vexmoorcore::WeaponHitEvent& event);

  // Where the groups at the top belong, while they are on their way.
  Vector3 _partyPlace{0}, _upperRightPlace{0};

  static constexpr int Never = std::numeric_limits<int>::max();

  bool _showMapButtonNotification = false, _isBlocked = false, _showsLockedAbility = true;
  int _shownSeconds = -1;
  int _topUiReturnsAt = Never;  // the frame, after the own player has fallen
  float _silence = 0;
};

}  // namespace nimbrel::vexmoor::gameplay
