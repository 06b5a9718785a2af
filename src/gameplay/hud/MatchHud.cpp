/*
 * Keeps the match's labels, buttons and warnings in step with the local player. UpdateUi reads the
 * current state and passes it on to the updates of buttons, counters, link and waiting, while
 * OnMatchEvent reacts to single events such as a death or a hit. The two meet in _topUiReturnsAt:
 * a death slides the upper groups out and sets the frame, and UpdateUi brings them back once it is
 * reached. Elements with an exit clip need UpdateUi to go on running, since the end of the clip is
 * only noticed there.
 */
#include "gameplay/hud/MatchHud.h"

#include <limits>

#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "engine/vexmoorcore/entity/VornLoot.h"
#include "engine/vexmoorcore/entity/VornShrine.h"
#include "gameplay/hud/Compass.h"
#include "gameplay/hud/MatchAnnouncer.h"
#include "gameplay/hud/MatchControls.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/hud/MatchEnd.h"
#include "gameplay/hud/Minimap.h"
#include "gameplay/hud/QuickChat.h"
#include "gameplay/match/ShownMatch.h"
#include "gameplay/match/VisualState.h"
#include "gameplay/visuals/EventPresenter.h"
#include "gameplay/visuals/HealthBars.h"
#include "model/VexAnalytics.h"
#include "model/VexRemoteConfig.h"
#include "network/PartyModule.h"
#include "platform/motion/Tween.h"
#include "platform/objects/Time.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

namespace ItemSlot = vexmoorcore::ItemSlot;
using model::VexAnalytics;
using model::VexRemoteConfig;
using vexmoorcore::VornPlayer;
using vexmoorcore::VornPlayerState;

bool IsLocal(int playerId) {
  return playerId == ShownMatch::LocalPlayerId;
}
// The local player is on the own team too but doesn't count as a mate.
bool IsMate(const VornPlayer& player) {
  return player.Info.Team == ShownMatch::LocalPlayerTeam && !IsLocal(player.GetId());
}
// An id without a config is reported as its number.
std::string NameOfItem(int id) {
  const vexmoorcore::LootConfig* item = Match().GetGameConfig().GetLootConfig(id);
  return item ? item->Name : std::to_string(id);
}
void SetActive(const Handle<Node>& node, bool active) {
  if (node && node->IsActiveSelf() != active) node->SetActive(active);
}

}  // namespace

// Has to be called repeatedly, also with false: the first such call starts the exit clip, and a
// later one that finds it at its end switches the element off. Without an animator or an exit clip
// it goes at once.
void LeavingElement::Show(bool shown) {
  if (!Element || (!shown && !Element->IsActiveSelf())) return;
  Animator* animator = Exit.empty() ? nullptr : Element->Get<Animator>();
  const bool isLeaving = animator && animator->StateOf() == Exit;
  if (shown) {
    // Wanted again before it was gone.
    if (isLeaving) animator->Rebind();
    SetActive(Element, true);
  } else if (!animator || (isLeaving && animator->TimeOf() >= 1)) {
    Element->SetActive(false);
  } else {
    // Reached again on later calls while the clip still runs, so this relies on Play not
    // restarting it; otherwise its time would never reach 1.
    animator->Play(Exit);
  }
}

// Tells whether the value has changed, which callers use to act once per change. The new value is
// remembered even without a label.
bool Counter::Show(int value, bool isFull) {
  auto* animator = Text ? Text->Owner().GetInParents<Animator>() : nullptr;
  const int before = std::exchange(_value, value);
  if (value != before && Text) Text->Text = std::to_string(value);
  // Full wins over Up and Down and is asked for on every call, changed or not. Up and Down start
  // from the beginning, so quick changes each show.
  if (animator && isFull) {
    animator->Play(Full);
  } else if (animator && value != before) {
    animator->Play(value > before ? Up : Down, 0, 0);
  }
  return value != before;
}

void MatchHud::OnWake() {
  // Remembered before a slide moves them: LerpTopUIIn returns the groups to these places, however
  // far they were moved out.
  if (PartyAnchor) _partyPlace = PartyAnchor->AnchoredPosition();
  if (UpperRightGroupAnchor) _upperRightPlace = UpperRightGroupAnchor->AnchoredPosition();
  SetActive(KeyCountContainer, false);
  SetActive(spectateContainer, false);
  SetActive(respawnTimerContainer.Element, false);
  SetActive(unableToRespawnContainer.Element, false);
  if (ConnectivityWarningIcon) ConnectivityWarningIcon->SetEnabled(false);
  // Read once here, so a later change of the remote value doesn't reach this match display until
  // it wakes again.
  _showsLockedAbility = VexRemoteConfig::Instance().GetValueBool(VexRemoteConfig::AbShowLockedAbilityButton);
}

void MatchHud::SetIsTeamMatch(bool isTeamMatch) {
  const VexRemoteConfig& values = VexRemoteConfig::Instance();
  // In a solo match leaving is open to everyone. In a team match it takes one of two remote
  // values, and the second counts only for a player in a party.
  SetActive(LeaveButton, !isTeamMatch || values.GetValueBool(VexRemoteConfig::AllowLeaveGame) ||
                             (network::PartyModule::Instance().InParty() &&
                              values.GetValueBool(VexRemoteConfig::AllowLeaveGameInParty)));
}

bool MatchHud::IsAnimalAbilityUnlocked() const {
  return Match().GetLocalMainPlayer()->Info.Level >=
         Match().GetGameConfig().AnimalConfig.RequiredLevelForAbility;
}

void MatchHud::UpdateUi() {
  if (!Match().IsSetUp()) return;
  const VornPlayer& player = *Match().GetLocalMainPlayer();
  const VornPlayerState& state = player.GetCurrentState();
  const bool isSpectating = player.IsSpectating(state, Match().GetCurrentFrame());
  // The pad needs only a living player in a running match; the buttons also need that the player
  // isn't spectating.
  SetActive(DPad, state.Health >= 1 && !Match().IsGameOver());
  UpdateButtons(player, state.Health >= 1 && !isSpectating && !Match().IsGameOver());
  UpdateCounters(player);
  UpdateLink();
  UpdateWaiting(player, isSpectating);
  const bool waitsOrIsBack = state.RespawnTimer != 0 || state.Health >= 1;
  // The frame alone isn't enough: the player must be waiting for the return or alive again. The
  // group must also be switched off, so a slide out that still runs is allowed to end first.
  if (Match().GetCurrentFrame() >= _topUiReturnsAt && waitsOrIsBack && !Match().IsGameOver() &&
      UpperRightGroupAnchor && !UpperRightGroupAnchor->IsActiveSelf()) {
    // Disarms the return, so it happens once for each death.
    _topUiReturnsAt = Never;
    SetActive(PartyAnchor, true);
    SetActive(UpperRightGroupAnchor, true);
    LerpTopUIIn();
  }
  SetActive(MapButtonNotification, _showMapButtonNotification);
  // Cleared after it was shown, so the sign goes out with the next update once the map is open.
  if (Displays().Controls->IsMapOpen) _showMapButtonNotification = false;
}

void MatchHud::UpdateButtons(const VornPlayer& player, bool canAct) {
  const VornPlayerState& state = player.GetCurrentState();
  // Something is offered when loot of the wanted kind lies near for that slot and the player may
  // really pick it up.
  const auto isOffered = [&](int slot, auto&& wanted) {
    const vexmoorcore::VornLoot* loot = player.GetPickUpNearby(state, 0, slot);
    return loot && wanted(loot->GetCurrentState().LootType) &&
           player.CanPickup(state, loot->GetCurrentState(), slot);
  };
  const auto any = [](int) { return true; };
  const bool weapon = isOffered(ItemSlot::Weapon, any), gear = isOffered(ItemSlot::Gear, any);
  const bool rune = isOffered(ItemSlot::None, vexmoorcore::VornConfig::IsRune);
  // Gear without ammunition counts as none.
  const bool hasGear = state.SecondaryWeapon >= 1 && state.SecondaryWeaponAmmo >= 1;
  const bool isUnlocked = IsAnimalAbilityUnlocked();
  // Below the required level the button appears only if the remote value asks for it, and is then
  // locked further down, so that MatchControls takes nothing from it.
  const bool hasAbility =
      player.PlayedAnimal && player.PlayedAnimal->Ability >= 1 && (isUnlocked || _showsLockedAbility);
  // The cancel area waits for a full target lock as well as a held attack button.
  const bool isLocked = state.TargetLockCounter >= Match().GetGameConfig().TargetLockFramesRequired;

  CancelArea.Show(canAct && isLocked && Displays().Controls->IsHoldingAttack());
  PrimaryAttack.Show(canAct);
  SetActive(PrimaryAttackButtonLightningRuneFx, canAct && HasLightningRune(player, state));
  SecondaryAttack.Show(canAct && (hasGear || gear));
  AnimalAbility.Show(canAct && hasAbility);
  SwapPrimary.Show(canAct && weapon);
  SwapSecondary.Show(canAct && gear);
  // A weapon goes before a rune. Both buttons listen to the same key in MatchControls, so they
  // shouldn't be wanted together.
  Pickup.Show(canAct && rune && !weapon);
  if (hasAbility && Displays().Controls->AnimalAbilityButton) {
    Displays().Controls->AnimalAbilityButton->SetLocked(!isUnlocked);
  }
}

void MatchHud::UpdateCounters(const VornPlayer& player) {
  const EventPresenter& events = Events();
  // Announced only when the number has changed, not on each update.
  if (Teams.Show(events.GetTeamsActive()) && Displays().Announcer) {
    Displays().Announcer->AnnounceTeamsRemaining(events.GetTeamsActive());
  }
  Kills.Show(events.GetKillCount());
  const int keys = player.GetTeamKeys(0);
  const int required = Match().GetGameSession()->GetGameModeConfig().KeysRequired;
  // Nothing here hides it again: once a key was held the counter stays, even at 0. With 3
  // required, 2 keys read 2/3, while 4 keys read just 4, without the slash part.
  if (keys >= 1) SetActive(KeyCountContainer, true);
  // Mates together may have more than a shrine takes.
  if (Keys.Show(keys, keys >= required) && KeysRequired)
    KeysRequired->Text = keys <= required ? "/" + std::to_string(required) : "";
}

const vexmoorcore::VornKeyShrine* MatchHud::FindNearestLootBooth() const {
  const vexmoorcore::VornSession& session = *Match().GetGameSession();
  const hux::Vector2D here = Match().GetLocalMainPlayer()->GetCurrentState().Position;
  const vexmoorcore::VornKeyShrine* nearest = nullptr;
  // Starts at the largest value, so the first shrine that fits is taken. With none that fits the
  // result is null.
  hux::Fixed best = std::numeric_limits<hux::Fixed>::max();
  for (const vexmoorcore::VornEntity* entity : session.GetAllEntities()) {
    if (entity->GetEntityType() != vexmoorcore::VornEntityType::EntityTypeShrine) continue;
    const auto* shrine = static_cast<const vexmoorcore::VornShrine*>(entity);
    // This check also guards the cast to VornKeyShrine below.
    if (!shrine->TakesKeys()) continue;
    const hux::Vector2D place = shrine->GetSpatialPosition(0);
    if (session.GetStorm() &&
        vexmoorcore::VornEyeOfTheStorm::InStorm(place, session.GetStorm()->GetCurrentState()))
      continue;
    // Squares are enough to compare distances. Of two shrines equally far away the later one wins,
    // as only a greater distance is passed over.
    const hux::Fixed distance = here.SqrDistance(place);
    if (distance > best) continue;
    best = distance;
    nearest = static_cast<const vexmoorcore::VornKeyShrine*>(shrine);
  }
  return nearest;
}

void MatchHud::UpdateWaiting(const VornPlayer& player, bool isSpectating) {
  const VornPlayerState& state = player.GetCurrentState();
  const int seconds = GetSecondsUntilReturn(player, Match().GetCurrentFrame());
  const bool wasWaiting = spectateContainer && spectateContainer->IsActiveSelf();
  // Spectating opens the display, and from then on it stays by itself until the seconds run out or
  // the match ends, even if the player no longer counts as spectating.
  const bool isWaiting = (isSpectating || wasWaiting) && seconds > 0 && !Match().IsGameOver();
  // Only on the step into waiting, so announcements that come later are left alone.
  if (isWaiting && !wasWaiting && Displays().Announcer) Displays().Announcer->DisableAllAnnouncements();
  SetActive(spectateContainer, isWaiting);
  // Once there was no safe place it is said until there is one: an enemy may stand just at the border.
  _isBlocked = isWaiting && (_isBlocked || (seconds <= 1 && !player.CanPlaceRespawnMarker(state, 0)));
  if (isWaiting) {
    // The label is written only when the second changes.
    if (respawnTime && seconds != _shownSeconds) respawnTime->Text = std::to_string(seconds);
    _shownSeconds = seconds;
  }
  // At most one of the two is wanted. Both are called also when nobody waits, so that their exit
  // clips can finish.
  respawnTimerContainer.Show(isWaiting && !_isBlocked);
  unableToRespawnContainer.Show(_isBlocked);
}

MatchHud::Link MatchHud::JudgeLink(std::int64_t bytesInLastSecond, float secondsOfSilence) {
  // More than 32 bytes are good whatever the silence. With 20 bytes the link is thin at first and
  // lost from 15 seconds on; with 0 it is silent until then.
  if (bytesInLastSecond > 32) return Link::Good;
  if (secondsOfSilence >= 15) return Link::Lost;
  return bytesInLastSecond > 0 ? Link::Thin : Link::Silent;
}

void MatchHud::UpdateLink() {
  // The link is judged only from 30 frames after the countdown until the match is over; outside
  // that it is good and the silence goes back to 0.
  const bool counts =
      Match().GetCurrentFrame() > Match().GetGameConfig().CountDownFrames + 30 && !Match().IsGameOver();
  const std::int64_t bytes = Match().GetBytesInLastSecond();
  // Signs of life alone are no match.
  _silence = counts && JudgeLink(bytes, 0) != Link::Good ? _silence + Time::FixedStep() : 0;
  // Each call adds one fixed step to the silence, so this must run once per fixed step for the 15
  // seconds to be true.
  Link link = counts ? JudgeLink(bytes, _silence) : Link::Good;
  // A ping or two get lost. Whom the server doesn't hear it lets go by itself.
  constexpr float MostSecondsUnheard = 3;
  // A late answer makes a good or thin link silent but never lost, because it doesn't add to
  // _silence.
  if (counts && link != Link::Lost && Match().GetWaitForAnswer() > MostSecondsUnheard) link = Link::Silent;
  if (ConnectivityWarningIcon) {
    ConnectivityWarningIcon->SetEnabled(link != Link::Good);
    ConnectivityWarningIcon->Tint = link == Link::Thin ? Color(1, 0.92f, 0.02f, 1) : Color(1, 0, 0, 1);
  }
  // Called again on each update for as long as the link stays lost.
  if (link == Link::Lost) OnSilence();
}

void MatchHud::OnMatchEvent(const vexmoorcore::VornEvent& event) {
  if (const auto* killed = std::get_if<vexmoorcore::VornPlayerKilledEvent>(&event)) {
    if (IsLocal(killed->VictimId)) ShowDeath(*killed);
  } else if (const auto* hit = std::get_if<vexmoorcore::WeaponHitEvent>(&event)) {
    ShowHit(*hit);
  } else if (const auto* revived = std::get_if<vexmoorcore::VornPlayerReviveEvent>(&event)) {
    if (IsLocal(revived->VictimId)) VexAnalytics::LogSimpleEvent("game_revived");
  } else if (const auto* shrines = std::get_if<vexmoorcore::ShrineActivatedEvent>(&event)) {
    ShowMapButtonNotification();
    if (Displays().Map) Displays().Map->AddShrineActivatedIcons(*shrines);
  }
}

void MatchHud::ShowDeath(const vexmoorcore::VornPlayerKilledEvent& event) {
  if (Displays().Announcer) {
    SetActive(Displays().Announcer->MainPlayerArrowSelf, false);
    // Who has fallen runs from no storm.
    Displays().Announcer->DisableAllAnnouncements();
  }
  // Who it was is said in the same place.
  if (Displays().Map) Displays().Map->Hide();
  const VornPlayer* killer = Match().GetGameSession()->GetPlayer(event.KillerId);
  // A killer from the own team, the player included, gets no kill screen, and neither does a death
  // without a known player behind it.
  if (killer && killer->Info.Team != ShownMatch::LocalPlayerTeam && Displays().KillScreen)
    Displays().KillScreen->ShowKiller(*killer, event.KilledBy);
  if (event.KilledBy > 0) VexAnalytics::LogKilledByObject(NameOfItem(event.KilledBy));
  // Drops the drag and the aim held at the moment of death, so they don't carry over into later
  // inputs.
  Displays().Controls->Release();
  // They come back with the wait for the return, also when nobody was looking just then.
  _topUiReturnsAt = Match().GetCurrentFrame() + Match().GetGameConfig().RespawnFramesBeforeSpectating;
  LerpTopUIOut();
}

void MatchHud::ShowHit(const vexmoorcore::WeaponHitEvent& event) {
  const VornPlayer* target = Match().GetGameSession()->GetPlayer(event.TargetId);
  if (!target) return;
  const VornPlayer* attacker = Match().GetGameSession()->GetPlayer(event.UserId);
  if (IsLocal(event.UserId)) {
    // The player's own hits are only logged; the compass is for fights of the mates.
    VexAnalytics::LogDealDamage(NameOfItem(event.WeaponId), event.HpDamage + event.ArmorDamage);
  } else if (Displays().Compass) {
    // The compass points to the mate in either case, whether hit or hitting an enemy, and not to
    // the opponent.
    if (IsMate(*target)) {
      Displays().Compass->ShowCombat(*target);
    } else if (attacker && IsMate(*attacker) && target->Info.Team != ShownMatch::LocalPlayerTeam) {
      Displays().Compass->ShowCombat(*attacker);
    }
  }
  // Stands apart from the branches above, since a storm hit on the player must be announced
  // whichever of them was taken.
  if (event.WeaponId == vexmoorcore::VornLootType::Storm && IsLocal(event.TargetId) && Displays().Announcer) {
    Displays().Announcer->AnnounceStorm();
  }
}

void MatchHud::HideAll() {
  if (Displays().Announcer) Displays().Announcer->DisableAllAnnouncements();
  if (Displays().Map) Displays().Map->Hide();
  if (Displays().ChatOptions) SetActive(Displays().ChatOptions->Panel, false);
  for (const auto& button : {Displays().Controls->MapButton, Displays().Controls->ChatButton}) {
    if (button) button->Owner().SetActive(false);
  }
  for (const auto& node :
       {WorldSigns, PartyAnchor, UpperRightGroupAnchor, DPad, CancelArea.Element, PrimaryAttack.Element,
        SecondaryAttack.Element, AnimalAbility.Element, SwapPrimary.Element, SwapSecondary.Element,
        Pickup.Element, spectateContainer, respawnTimerContainer.Element, unableToRespawnContainer.Element}) {
    // Switched off directly instead of through LeavingElement::Show, so no exit clip is waited
    // for. Once the match is over, UpdateUi turns none of them on again.
    SetActive(node, false);
  }
}

void MatchHud::LerpTopUIIn() {
  const auto slideIn = [](const Handle<Node>& node, Vector3 place, float from, float seconds) {
    if (!node) return;
    // A slide out still under way would pull at the same position and switch the node off at its
    // end.
    Tween::KillAllOf(*node);
    // Measured from the remembered place and not the current one, so repeated slides don't add up.
    // The node waits there, above its place, until the delay of 1.5 seconds is over.
    node->SetAnchoredPosition(place + Vector3(0, from, 0));
    Tween::To(*node, &Node::AnchoredPosition, &Node::SetAnchoredPosition, place, seconds)
        .SetEase(Ease::InOutExpo)
        .SetSnapping()
        .SetDelay(1.5f);
  };
  slideIn(PartyAnchor, _partyPlace, 400, 0.95f);
  slideIn(UpperRightGroupAnchor, _upperRightPlace, 200, 0.75f);
}

void MatchHud::LerpTopUIOut() {
  for (const auto& node : {PartyAnchor, UpperRightGroupAnchor}) {
    // What is already switched off needs no slide, and would only move further away.
    if (!node || !node->IsActiveSelf()) continue;
    Tween::KillAllOf(*node);
    // Goes up by 400 from wherever it is now and is switched off at the end, which is what
    // UpdateUi waits for before it brings the groups back. The callback keeps its own copy of the
    // handle, as the loop is long over by then.
    Tween::To(*node, &Node::AnchoredPosition, &Node::SetAnchoredPosition,
              node->AnchoredPosition() + Vector3(0, 400, 0), 0.25f)
        .SetEase(Ease::InQuad)
        .OnComplete([node] { node->SetActive(false); });
  }
}

void MatchHud::LerpBottomUIIn() {
  for (const auto& node : {PrimaryAttack.Element, AnimalAbility.Element, DPad}) {
    // Elements that are not set or have no animator are passed over and simply stay as they are.
    if (Animator* animator = node ? node->Get<Animator>() : nullptr) animator->Play("MatchBegins");
  }
}

}  // namespace nimbrel::vexmoor::gameplay
