/*
 * Leads a beginner through the first match and keeps the account of each match for the analytics.
 * OnFrame drives it: Init runs once the match is set up, Observe then feeds OnboardingAnalytics,
 * and Advance moves through the hint states. When the last state is reached, Guide asks
 * OnboardingGuide for a target every few frames and PlaceArrow shows it. Without a guide, which is
 * the case once onboarding is completed, only the account and the answers to friendly fire remain.
 * Final summaries go through SubmitAnalytics, which lets one through per match.
 */
#include "gameplay/onboarding/OnboardingInGameController.h"

#include <cmath>

#include "engine/vexmoorcore/bot/VornBot.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/hud/Compass.h"
#include "gameplay/hud/MatchAnnouncer.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/hud/MatchHud.h"
#include "gameplay/hud/QuickChat.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/ShownMatch.h"
#include "gameplay/visuals/EntityPresenter.h"
#include "gameplay/visuals/EventPresenter.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "network/GameServerModule.h"
#include "platform/device/Screen.h"
#include "platform/loading/SceneFiles.h"
#include "platform/objects/Time.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {

using model::Storage;
using model::VexAnalytics;
using vexmoorcore::VornConfig;
using vexmoorcore::VornPlayer;
using State = OnboardingInGameController::FirstGameState;

namespace {

// The first hint comes so long before the match begins.
constexpr int HoldDeviceFrames = 5 * vexmoorcore::FramesPerSecond;
constexpr int GuideEveryFrames = 10;
// Counted in frames of the match, while GuideEveryFrames counts calls of OnFrame.
constexpr int FriendlyFireFrames = 5 * vexmoorcore::FramesPerSecond;  // between two answers
constexpr float ArrowFromEdge = 2.5f, ArrowSize = 2;                  // tiles

void SetActive(const std::vector<Handle<Node>>& nodes, bool active) {
  for (const auto& node : nodes) {
    if (node) node->SetActive(active);
  }
}
bool IsLocal(int playerId) {
  return playerId == ShownMatch::LocalPlayerId;
}

}  // namespace

void OnboardingInGameController::Init() {
  _session = Match().GetGameSession();
  _player = Match().GetLocalMainPlayer();
  _analytics = std::make_unique<OnboardingAnalytics>(_session->IsOnboardingGame());
  // The listeners are added before the returns below, because the account is kept in matches
  // without hints or arrow too.
  Events().OnPresented.Add(*this, [this](const auto& event) { ListenTo(event); });
  Match().OnLostServer.Add(*this, [this] {
    _analytics->OnLeftGame(IsOutOfAction());
    SubmitAnalytics(&OnboardingAnalytics::Submit_Disconnected);
  });
  if (auto* const server = network::GameServerModule::Get()) {
    server->OnAwayTooLong.Add(*this, [this] {
      // Uses what OnPause noted, not the present state, since the match may have moved on while
      // the player was away.
      _analytics->OnLeftGame(_wasOutOfActionWhenPaused);
      SubmitAnalytics(&OnboardingAnalytics::Submit_Disconnected);
    });
  }
  if (Storage::Instance().VexOnboardingState->IsOnboardingCompleted()) return;
  _guide = std::make_unique<OnboardingGuide>(*_session, *_player);
  if (OnboardingArrow) {
    // A copy is moved and turned, so the template stays as it is. It remains hidden until there is
    // a target.
    _arrow = &OnboardingArrow->Copy();
    _arrow->SetActive(false);
  }
  const auto& state = _player->GetCurrentState();
  // Starting values to compare with: HasMoved measures from this place, and CountProgress would
  // otherwise take the first weapon for a pickup.
  _startPos = state.Position;
  _lastWeapon = state.PrimaryWeapon;
  _lastGear = state.SecondaryWeapon;
  if (!_session->IsOnboardingGame()) return;
  // Comes back in ShowEverything, or in End if the match is over before the player got that far.
  if (InGameUI) InGameUI->SetActive(false);
  SetActive(MoveButton, false);
  SetActive(WeaponButton, false);
  Enter(State::ShowHoldDevice);
}

void OnboardingInGameController::OnFrame() {
  const ShownMatch* const match = ShownMatch::Get();
  if (!match || !match->IsSetUp()) return;
  // Everything below relies on what Init sets, so it has to come first.
  if (!_session) Init();
  const float seconds = Time::RenderedFrame();
  _frameRate.Update(seconds);
  Observe(seconds);
  // Reached on each frame after the end of the match; End itself sees to it that its work is done
  // once.
  if (match->IsGameOver()) return End();
  if (_session->IsOnboardingGame()) AnswerFriendlyFire();
  if (!_guide) return;
  Advance(seconds);
  // The counter goes down only in the last state. Set to 10, it lets nine calls just move the
  // arrow, and the tenth looks for a target again. The arrow is placed on each of them because the
  // camera moves in between.
  if (_state != State::ShowEverything || --_framesUntilGuide > 0) return PlaceArrow();
  _framesUntilGuide = GuideEveryFrames;
  // Has to run before Guide: it asks for the crate of the previous look, and FindTarget forgets
  // that one.
  CountProgress();
  Guide();
}

void OnboardingInGameController::End() {
  if (std::exchange(_hasEnded, true)) return;
  SubmitAnalytics(&OnboardingAnalytics::Submit_GameOver);
  if (_hint) _hint->Destroy();
  if (InGameUI) InGameUI->SetActive(true);
  if (_arrow) _arrow->SetActive(false);
  _target.reset();
}

// --- The first match ---

void OnboardingInGameController::Enter(State state) {
  _state = state;
  _timeInState = 0;
  // Takes the old hint away at each change of state, so two hints are never up together.
  if (_hint) _hint->Destroy();
  switch (state) {
    case State::ShowingHoldDevice:
      ShowHint("HoldDeviceLikeThis");
      return VexAnalytics::LogFirstGameOnboardingProgression(1);
    case State::ShowingMovePlayer:
      ShowHint("LearnToMove");
      return VexAnalytics::LogFirstGameOnboardingProgression(2);
    case State::ShowAttackMovement:
      // This state is entered only once HasMoved is true, so movement is reported here and not in
      // Observe.
      _analytics->OnMoved();
      return SetActive(MoveButton, true);
    case State::ShowingAttackMovement:
      ShowHint("LearnToAttack");
      return VexAnalytics::LogFirstGameOnboardingProgression(3);
    case State::ShowEverything:
      // Only the weapon button appears now; the rest of the display follows from Advance two
      // seconds later.
      return SetActive(WeaponButton, true);
    // The remaining states show nothing. They are the waiting times before a hint.
    default:
      return;
  }
}

void OnboardingInGameController::ShowHint(const char* name) {
  const Node* const hint = SceneFiles::Template(std::string("Prefab/UI/Onboarding/") + name);
  // If the template or the parent is absent no hint appears, but the states go on, as Advance does
  // not depend on it.
  if (hint && HintParent) _hint = &hint->Copy(HintParent.Get());
}

// Each hint stays until the player has done what it says.
void OnboardingInGameController::Advance(float seconds) {
  _timeInState += seconds;
  // Enter sets the time back to zero, so each wait is counted from the start of its own state:
  // more than 3 seconds for the first hint, then more than 1 before the next.
  const auto enterAfter = [this](float time, State next) {
    if (_timeInState > time) Enter(next);
  };
  switch (_state) {
    case State::ShowHoldDevice:
      // Asks for "at least", so a player who joins later than this frame gets the hint at once.
      if (_session->GetFrameCounter() >= _session->GetConfig().CountDownFrames - HoldDeviceFrames)
        Enter(State::ShowingHoldDevice);
      break;
    case State::ShowingHoldDevice:
      enterAfter(3, State::ShowMovePlayer);
      break;
    case State::ShowMovePlayer:
      enterAfter(1, State::ShowingMovePlayer);
      break;
    case State::ShowingMovePlayer:
      if (HasMoved()) Enter(State::ShowAttackMovement);
      break;
    case State::ShowAttackMovement:
      enterAfter(1, State::ShowingAttackMovement);
      break;
    case State::ShowingAttackMovement: {
      const auto& input = _player->GetLastInput();
      // Any of the three attack buttons will do; whether the blow hits does not matter.
      if (input.PrimaryAttackButton || input.SecondaryAttackButton || input.AbilityButton)
        Enter(State::ShowEverything);
      break;
    }
    case State::ShowEverything:
      // The hidden display doubles as the mark that this is still to be done. ShowEverything makes
      // it active, so the condition holds once, and not at all where Init left the display alone.
      if (_timeInState > 2 && InGameUI && !InGameUI->IsActiveSelf()) ShowEverything();
      break;
  }
}

// Its caller has checked InGameUI; the other displays are optional and tested here.
void OnboardingInGameController::ShowEverything() {
  InGameUI->SetActive(true);
  if (Displays().Hud) Displays().Hud->LerpTopUIIn();
  if (MatchAnnouncer* const announcer = Displays().Announcer.Get()) {
    const bool isSolo = _session->GetGameMode() == VornConfig::GameModeVornSolo;
    announcer->ActivateAnnouncement(isSolo ? announcer->AnnounceStartSolo : announcer->AnnounceStart, 8,
                                    Match().AudioMapper->AnnounceStart);
  }
  VexAnalytics::LogFirstGameOnboardingProgression(4);
}

bool OnboardingInGameController::HasMoved() const {
  // Takes the distance from the starting place, not the length of the way, so small steps to and
  // fro are not enough.
  return _startPos.SqrDistance(_player->GetCurrentState().Position) > vexmoorcore::VornBot::StuckDistance;
}

// Blows don't hurt mates. Whoever strikes one, with no enemy near, hears it from the mate.
void OnboardingInGameController::AnswerFriendlyFire() {
  const int frame = _session->GetFrameCounter();
  const auto& state = _player->GetCurrentState();
  // Answers only while the player lives, is in the middle of a primary attack and the pause since
  // the last answer is over.
  if (frame < _nextAnswerFrame || state.Health < 1 ||
      !_player->IsMidAttack(state, vexmoorcore::AttackSlot::Primary, frame))
    return;
  // The shape of the blow depends on the weapon and the step of the combo. It is turned the way
  // the player faces before it is tested against the circle of a mate.
  const auto* const blow = _session->GetConfig().GetWeaponPolygon(state.PrimaryWeapon, state.ComboIndex);
  const auto rotation = VornPlayer::CurrentRotationToMatrix(state.Rotation, false);
  const VornPlayer* struck = nullptr;
  for (vexmoorcore::VornEntity* const entity : _player->GetCloseEntities()) {
    const VornPlayer* const other = vexmoorcore::AsPlayer(entity);
    if (!other) continue;
    // Leaves the whole method, even if a struck mate was already found: with an opponent close,
    // the blow was probably meant for them.
    if (other->Info.Team != ShownMatch::LocalPlayerTeam) return;
    if (blow && hux::HuxCirclePolygonCollider::FastCollisionCheck(
                    other->GetCurrentState().Position, VornPlayer::Radius, state.Position, *blow, rotation))
      struck = other;
  }
  if (!struck || !Displays().ChatOptions) return;
  // Set only when an answer is really given, so a blow that strikes nobody does not use up the
  // pause.
  _nextAnswerFrame = frame + FriendlyFireFrames;
  Displays().ChatOptions->PromptChat(struck->GetId(), vexmoorcore::VornChatType::FRIENDLY_FIRE, 0);
}

// --- The arrow ---

void OnboardingInGameController::CountProgress() {
  model::OnboardingState& progress = *Storage::Instance().VexOnboardingState;
  const auto count = [](model::Preference<int>& counter) { counter.Set(counter.Get() + 1); };
  const auto& state = _player->GetCurrentState();
  // Stores the new weapon and compares the old one in a single step. A change from 3 to 5 counts
  // once; on the next call 5 meets 5 and nothing happens.
  if (std::exchange(_lastWeapon, state.PrimaryWeapon) != state.PrimaryWeapon)
    count(progress.NumberOfWeaponsPickedUp);
  if (std::exchange(_lastGear, state.SecondaryWeapon) != state.SecondaryWeapon)
    count(progress.NumberOfGearPickedUp);
  const auto* const crate = _guide->GetClosestCrate();
  // A broken crate counts only while an attack of the player is running, as the sign that it was
  // the player's doing.
  if (crate && state.AttackCounter > 0 && crate->IsBroken(0)) count(progress.NumberOfBoxesBroken);
}

void OnboardingInGameController::Guide() {
  const model::OnboardingState& progress = *Storage::Instance().VexOnboardingState;
  const auto& state = _player->GetCurrentState();
  // Cleared first, so the arrow vanishes while the player is out of the match or waits to return.
  _target.reset();
  if (!state.Eliminated && state.RespawnTimer == 0) {
    // The first match has it to its end: left alone after half a minute, a beginner stands about while the
    // others arm themselves.
    const bool isFirst = _session->IsOnboardingGame();
    _target = _guide->FindTarget(
        {.Loot = isFirst || progress.NumberOfWeaponsPickedUp.Get() < LootToPickUp ||
                 progress.NumberOfGearPickedUp.Get() < LootToPickUp,
         .Crates = isFirst || progress.NumberOfBoxesBroken.Get() < LootBoxesNeededToSmash});
  }
  PlaceArrow();
}

// Above the target, or at the edge of the picture and turned to what lies beyond.
void OnboardingInGameController::PlaceArrow() {
  if (!_arrow) return;
  _arrow->SetActive(_target.has_value());
  if (!_target) return;
  const Vector2 target = utils::MathUtil::ToVector2(*_target), above = target + Vector2(0, 2);
  Vector2 place = above;
  if (const Camera* const camera =
          Match().FollowPlayerCamera ? Match().FollowPlayerCamera->GetCam() : nullptr) {
    const Vector2 view(camera->Owner().Position());
    // The orthographic size is half the height of the picture. With size 10 and aspect 2 the box
    // reaches 17.5 tiles sideways and 7.5 up and down, after the margin of 2.5.
    const Vector2 half = Vector2(camera->Aspect(), 1) * camera->OrthographicSize - ArrowFromEdge;
    place = glm::clamp(above, view - half, view + half);
    // Beside the buttons and counters, not below them.
    if (const Compass* const compass = Displays().Compass.Get()) {
      const Vector2 seen(camera->ToScreen(Vector3(place, 0)));
      // Turns tiles into screen units: at a height of 1080 and size 10, the arrow takes 2 * 1080 /
      // 20 = 108.
      const Vector2 size(ArrowSize * Screen::Size.y / (2 * camera->OrthographicSize));
      const Vector2 free = compass->FindRoom(seen, size, Buttons.Get());
      // Converted back only if the compass moved it. Rounding on the way there and back could
      // otherwise make place differ from above, and the arrow would turn without need.
      if (free != seen) place = Vector2(camera->ToWorld(Vector3(free, 0)));
    }
  }
  const Vector2 way = target - place;
  // Unturned, the arrow points down, hence the 90 degrees. From (17.5, 2) to a target at (30, 0)
  // the way is (12.5, -2), about -9 degrees, which gives a turn of 81.
  _arrow->Rotation = FromEuler({0, 0, place == above ? 0 : glm::degrees(std::atan2(way.y, way.x)) + 90});
  _arrow->SetPosition(Vector3(place, 0));
}

// --- The account of the match ---

void OnboardingInGameController::ListenTo(const vexmoorcore::VornEvent& event) {
  // Solo here means that no mate is on the screen, whatever the game mode.
  const bool isSolo = !Match().IsLocalTeammateOnScreen();
  if (const auto* const killed = std::get_if<vexmoorcore::VornPlayerKilledEvent>(&event)) {
    const VornPlayer* const killer = _session->GetPlayer(killed->KillerId);
    const VornPlayer* const victim = _session->GetPlayer(killed->VictimId);
    const bool isEnemy = victim && victim->Info.Team != ShownMatch::LocalPlayerTeam;
    // One event can raise several figures: an enemy struck down by the player counts as a kill of
    // the team and as a killing blow.
    if (killer && killer->Info.Team == ShownMatch::LocalPlayerTeam) _analytics->OnKill();
    if (IsLocal(killed->KillerId) && isEnemy) _analytics->OnKillingBlow(isSolo);
    if (IsLocal(killed->VictimId)) _analytics->OnDeath(isSolo);
  } else if (const auto* const pickup = std::get_if<vexmoorcore::PickupEvent>(&event)) {
    if (!IsLocal(pickup->PlayerId)) return;
    if (VornConfig::IsWeapon(pickup->PickupType)) _analytics->OnPickupWeapon();
    if (VornConfig::IsGear(pickup->PickupType)) _analytics->OnPickupPowerUp();
  } else if (const auto* const hit = std::get_if<vexmoorcore::WeaponHitEvent>(&event)) {
    // Hits by others and hits on oneself are left out.
    if (!IsLocal(hit->UserId) || IsLocal(hit->TargetId)) return;
    vexmoorcore::VornEntity* const target = _session->GetEntityWithId(hit->TargetId);
    if (vexmoorcore::AsPlayer(target)) _analytics->OnAttackedEnemy();
    if (dynamic_cast<vexmoorcore::VornLootContainer*>(target)) _analytics->OnSmashedLootContainer();
  }
}

void OnboardingInGameController::Observe(float seconds) {
  const int frame = Match().GetCurrentFrame();
  const auto& state = _player->GetCurrentState();
  if (Entities().IsEnemyOnScreen()) _analytics->OnEnemyOnScreen(seconds);
  // Watching on after the end of the match is not added to the time.
  if (_player->IsSpectating(state, frame) && !Match().IsGameOver()) {
    _analytics->OnSpectating(seconds);
    // The display decides whether the return is blocked; its notice being visible is the sign.
    if (Displays().Hud && Displays().Hud->unableToRespawnContainer.Element &&
        Displays().Hud->unableToRespawnContainer.Element->IsActiveSelf())
      _analytics->OnRespawnBlocked(seconds);
  }
  if (const auto* const storm = _session->GetStorm())
    _analytics->OnStormStep(storm->GetCurrentState().CurrentStep);

  const VisualState seen = VisualState::From(*_player, state, frame, nullptr, false);
  // Hands over the previous view while storing the new one, so it must run once per frame. A timer
  // going from 3 to 2 is the same attack; from 2 to 9 is a new one, even with the same id.
  if (seen.BeginsAttackAfter(std::exchange(_lastSeen, seen))) {
    if (seen.AttackId == vexmoorcore::AttackSlot::Primary) {
      // Auto-aim tells the two apart: with it the attack counts as primary, without it as heavy.
      state.AttackAutoAim ? _analytics->OnPrimaryAttack() : _analytics->OnHeavyAttack();
    } else {
      // AttackId picks the slot, and the slot's combo index above 0 marks an aimed use.
      const bool isAimed = state.*VornPlayer::Slots[seen.AttackId].ComboIndex > 0;
      isAimed ? _analytics->OnAimPowerUp() : _analytics->OnUsePowerUp();
    }
  }
}

bool OnboardingInGameController::IsOutOfAction() const {
  const auto& state = _player->GetCurrentState();
  return state.Health < 1 || _player->IsSpectating(state, Match().GetCurrentFrame());
}

void OnboardingInGameController::OnPause(bool paused) {
  if (!paused || !_analytics || !ShownMatch::Get()) return;
  // Noted before the return below, because OnAwayTooLong reads it later.
  _wasOutOfActionWhenPaused = IsOutOfAction();
  if (_hasSubmittedAnalytics) return;
  RefreshFigures();
  // Goes past SubmitAnalytics on purpose of order: the flag stays unset, so each pause sends a
  // summary and the final one can still follow.
  _analytics->Submit_OnPaused();
}

void OnboardingInGameController::SubmitAnalytics(void (OnboardingAnalytics::*submit)()) {
  // The first ending wins: after a lost connection, a game over sends nothing more.
  if (std::exchange(_hasSubmittedAnalytics, true)) return;
  RefreshFigures();
  (*_analytics.*submit)();
}

void OnboardingInGameController::RefreshFigures() {
  // Fetched just before sending, since frame rate and duration are not passed on during the match.
  _analytics->UpdateFps(_frameRate.Average, _frameRate.Min, _frameRate.Max);
  _analytics->SetGameDuration(VexAnalytics::GetGameDurationInSeconds());
}

}  // namespace nimbrel::vexmoor::gameplay
