/*
 * Runs one match on the client from the loaded scene to the next screen. OnStart checks the
 * connection and the map, builds session and level, connects the displays and only then creates
 * the MatchLoop. From then on fixed steps advance the match and show its new state, while rendered
 * pictures time the opening, the fade and the check for the end. Server messages go to the match,
 * except EXIT, which ends it for this player. Every way out passes through GotoPostLobby or
 * GotoMainMenu, which share _isLeaving so that only the first takes effect.
 */
#include "gameplay/GameController.h"

#include <algorithm>
#include <cmath>

#include "config/Config.h"
#include "core/log/Logger.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "gameplay/MatchLoop.h"
#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/hud/MatchAnnouncer.h"
#include "gameplay/hud/MatchControls.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/hud/MatchEnd.h"
#include "gameplay/hud/MatchHud.h"
#include "gameplay/hud/Minimap.h"
#include "gameplay/hud/QuickChat.h"
#include "gameplay/level/LevelBuilder.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/MaskCameras.h"
#include "gameplay/visuals/EntityPresenter.h"
#include "gameplay/visuals/EventPresenter.h"
#include "gameplay/visuals/PlayerVisualizer.h"
#include "gameplay/visuals/StormVisualizer.h"
#include "model/GameStateData.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "navigation/ChangeScene.h"
#include "netplay/match/MatchPlayers.h"
#include "network/FindingBase.h"
#include "network/GameServerModule.h"
#include "network/PartyModule.h"
#include "network/Screens.h"
#include "platform/objects/Time.h"
#include "ui/ModalDialogue.h"
#include "utils/ConsoleRedirector.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {

using core::Loggers;
using model::Storage;
using model::VexAnalytics;
using navigation::ChangeScene;
using netplay::gameserver::GameServerMessage;
using netplay::gameserver::MessageType;
using network::GameServerModule;
using vexmoorcore::VornPlayer;

namespace {

// Both the length of the camera's pan and the least lead it needs: with less time than this it is
// left out.
constexpr int PanSeconds = 3;
// The pan ends so many frames before the match begins.
constexpr int FramesAfterPan = 72;
// Gap between the announcement and the arrow when there is no pan, and the earliest moment for the
// arrow in any case.
constexpr float SecondsUntilArrow = 0.5f;
// Taken off the black picture's alpha once per rendered picture, not per second: from 1 it takes
// 34 pictures, the last one cut off at 0.
constexpr float FadeInStep = 0.03f;

// The match opens with a look at what will be fought for. The map says so for its own starts only, not for
// where a team has voted to land, nor for a team's other members.
std::optional<hux::Vector2D> FindPanFrom(const vexmoorcore::LevelConfig& level, const hux::Vector2D& start) {
  // The map's own answer wins; the nearest key shrine is only the fallback.
  if (const auto from = level.GetCameraPanFrom(start)) return from;
  const auto& shrines = level.KeyShrineConfigs;
  // Squared distances sort just like real ones, so no root is needed. A level without key shrines
  // gives end(), which must be tested before it is dereferenced; the result is then empty and the
  // match opens without a pan.
  const auto nearest = std::ranges::min_element(
      shrines, {}, [&](const auto& shrine) { return start.SqrDistance(shrine.ShrineCenter); });
  return nearest == shrines.end() ? std::nullopt : std::optional(nearest->ShrineCenter);
}

}  // namespace

// Both are defined here, where MatchLoop is a complete type, because destroying the loop that
// _loop owns needs its full definition.
GameController::GameController() = default;
GameController::~GameController() = default;

// --- Set-up ---

void GameController::OnWake() {
  // Paired with End() in OnDestroy.
  Begin();
}

// Each early return leaves _loop null, and with it OnFixedStep and GameServerCallback do nothing.
// The checks run from cheap to costly, so no level is built for a match that can't be played.
void GameController::OnStart() {
  GameNetworkListener::OnStart();
  utils::ConsoleRedirector::Redirect();
  model::GameStateData& state = *Storage::Instance().GameStateData;
  FollowPlayerCamera = FollowPlayer::Instance;
  if (FollowPlayerCamera) FollowPlayerCamera->Reset();
  if (state.DisconnectedWhileInMapVoting) return GotoMainMenu();

  GameServerModule* server = GameServerModule::Get();
  // Lost while the match was being read.
  if (!server || !server->IsGoingOn()) return LeaveLostMatch();
  // The dialogue's button may be pressed when this controller is gone, so the callback looks up
  // the current one instead of capturing this.
  const auto tell = [](std::string_view header, std::string_view body) {
    ui::ModalDialogue::CreateForceYes(header, body, [] {
      if (GameController* match = Get()) match->GotoMainMenu();
    });
  };
  if (!config::Config::Instance()->VornGameConfig->GetLevelConfig(state.Settings.CurrentLevel)) {
    // An older game doesn't know this map. With the place kept, the next search would end here again.
    ClickedExitButton();
    // Has to follow the EXIT, which needs the connection that is dropped here.
    LeaveServer();
    return tell("UPDATE/TITLE", "UPDATE/BODY");
  }
  // ConnectParts reads the mode from the session that is made here, so the order is fixed.
  if (!SetUpSession()) return tell("MISC/FAILED_TO_CONNECT_HEADER", "SETTINGS/CANNOT_REACH_SERVERS_BODY");
  ConnectParts();
  // The loading of the scene was no silence.
  server->Link().Refresh();
  // Until this is set, GameServerCallback drops whatever arrives, so the incoming queue is dealt
  // with only at the end.
  _loop = std::make_unique<MatchLoop>(*this, *server);
  _client = &_loop->Match;

  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  account.CountGame(_gameSession->GetGameMode(), state.SessionSeed);
  const auto* const party = network::PartyModule::Instance().GetParty();
  VexAnalytics::StartedGame(party ? party->Count() : 0);
  if (MatchHud* hud = Displays().Hud.Get()) {
    if (!_gameSession->IsOnboardingGame()) hud->LerpTopUIIn();
    hud->LerpBottomUIIn();
  }
  server->FlushIncomingUdpMessageQueue();
}

// Creates the players, picks the camera's first place and builds the world. False means that no
// match can start: the session or lobby is missing, or no local player came out of it.
bool GameController::SetUpSession() {
  model::GameStateData& state = *Storage::Instance().GameStateData;
  _gameSession = state.GameSession.get();
  if (!_gameSession || !state.LobbyState) {
    Loggers::System.Error("No players to create...");
    return false;
  }
  VornPlayer* player = netplay::CreatePlayers(*_gameSession, *state.LobbyState,
                                              Storage::Instance().PlayerAccount->GetPlayerId(),
                                              state.GameServerTarget && state.GameServerTarget->PartyRequest);
  if (!player) return false;
  SetLocalPlayer(*player);

  const hux::Vector2D position = player->GetCurrentState().Position;
  // Kept for StartPresentation, which pans from here to the player. Without a value the camera
  // starts on the player.
  _panFrom = FindPanFrom(GetLevelConfig(), position);
  if (FollowPlayerCamera) {
    FollowPlayerCamera->PlaceAt(utils::MathUtil::ToVector2(_panFrom.value_or(position)));
    if (Camera* camera = FollowPlayerCamera->GetCam()) camera->OrthographicSize = 10.15625f;
  }
  _gameSession->SetupWorld();
  BuildLevel(*_gameSession);
  // One fixed step lasts one frame of the match. StartPresentation counts on this when it turns
  // frames into seconds by multiplying with the fixed step.
  Time::SetFixedStep(static_cast<float>(hux::FixedMath::ToDouble(GetGameConfig().FrameLengthInSeconds)));
  Loggers::Game.Debug("Fixed delta time {0}s", Time::FixedStep());
  return true;
}

void GameController::ConnectParts() {
  const auto& mode = _gameSession->GetGameModeConfig();
  Events().SetTeamsActive(mode.NumberOfTeams);
  if (MatchHud* hud = Displays().Hud.Get()) {
    hud->SetIsTeamMatch(_gameSession->GetGameMode() == vexmoorcore::VornConfig::GameModeVornTeam);
    // A second way to notice a lost server, besides the check in OnFixedStep. Both may fire;
    // _isLeaving lets the later one pass without effect.
    hud->OnSilence.Add(*this, [this] { OnServerLost(); });
    Events().OnPresented.Add(*hud, [hud](const auto& event) { hud->OnMatchEvent(event); });
    if (StormVisualizer* storm = Entities().StormVisualizer.Get())
      storm->OnShrinking.Add(*hud, [hud] { hud->ShowMapButtonNotification(); });
  }
  if (MatchAnnouncer* announcer = Displays().Announcer.Get())
    Events().OnMultiKill.Add(*announcer, [announcer](int count) { announcer->AnnounceMultiKill(count); });
  // More players than teams means that somebody has a mate to chat with: 10 players in 5 teams get
  // the button, 10 in 10 teams don't.
  if (const MatchControls* controls = Displays().Controls.Get(); controls && controls->ChatButton)
    controls->ChatButton->Owner().SetActive(mode.NumberOfPlayers > mode.NumberOfTeams);
  // All that follows takes its settings to the camera or is derived from it.
  if (!FollowPlayerCamera) return;
  FollowPlayerCamera->AmbientVolume = AudioMapper->AmbientVolume;
  FollowPlayerCamera->AmbientFadeInTime = AudioMapper->AmbientFadeInTime;
  FollowPlayerCamera->AmbientFadeOutTime = AudioMapper->AmbientFadeOutTime;
  if (TileCamera) TileCamera->SetupTileMaskCamera(*FollowPlayerCamera, SpriteMapper);
  if (Camera* camera = FollowPlayerCamera->GetCam(); camera && SilhouetteCamera) {
    SilhouetteCamera->SetupSilhouetteCamera(*camera, *SpriteMapper);
  }
}

// --- Running ---

void GameController::OnFixedStep() {
  if (!_loop || _isLeaving) return;
  if (!_loop->IsConnected()) {
    // The result is shown without a server.
    if (!IsGameOver()) OnServerLost();
    return;
  }
  // A step that makes up for a long picture says nothing about the clock.
  const bool afterLongFrame = Time::RenderedFrame() > 2 * Time::FixedStep();
  // With a fixed step of 0.05 s, a picture of more than 0.1 s counts as long. When Step returns
  // false, neither the connection is measured nor the display brought up to date.
  if (!_loop->Match.Step(afterLongFrame)) return;
  _loop->MeasureConnection();
  ShowFrame();
}

// Runs after a successful step, not for each picture. The caches come before the entities, and the
// camera comes last so that it follows where the figures stand after this step.
void GameController::ShowFrame() {
  UpdateCover();
  Entities().UpdateVisualizerCaches();
  Entities().ManuallyUpdateOnlyOnScreenEntities();
  Entities().UpdateHealthBars();
  if (Displays().Hud) Displays().Hud->UpdateUi();
  if (Displays().ChatOptions) Displays().ChatOptions->ShowTeamSignals();
  PostSimulationUpdate();
  UpdateAnalytics();
  if (FollowPlayerCamera) FollowPlayerCamera->SetPosition();
}

// Remembers the last weapons held while alive, which CheckGameOver reports, and samples how
// closely the team stays together.
void GameController::UpdateAnalytics() {
  const auto& player = _localMainPlayer->GetCurrentState();
  if (player.Health > 0) {
    _lastWeapon = player.PrimaryWeapon;
    _lastGear = player.SecondaryWeapon;
  }
  // One sample in 30 frames is enough for the teamwork figures; the weapons above are noted on
  // every call.
  if (GetCurrentFrame() % 30 != 0) return;
  constexpr hux::Fixed Near = hux::FixedMath::Create(10);
  const hux::Vector2D here = player.Position;
  bool hasMate = false, isNear = false;
  for (const VornPlayer* mate : CachedLocalTeamPlayers) {
    if (mate == _localMainPlayer || mate->GetCurrentState().Health <= 0) continue;
    hasMate = true;
    // One near mate suffices: with mates at distances 4 and 25 the sample counts as near. A
    // distance of exactly 10 does not.
    isNear |= hux::FixedMath::Sqrt(here.SqrDistance(mate->GetCurrentState().Position)) < Near;
  }
  // Without a living mate no sample is taken, so playing alone isn't counted as keeping apart.
  if (hasMate) VexAnalytics::IncrementTeamworkData(isNear);
}

void GameController::OnFrame() {
  ++_updateCounter;
  if (IsSetUp()) {
    // The test for equality lets the opening run once at most: if the match isn't set up by the
    // second picture, it is skipped.
    if (_updateCounter == 2) StartPresentation();
    CheckGameOver();
  }
  // The fade begins with the tenth picture. It doesn't ask whether the match is set up, so the
  // black also lifts when OnStart gave up.
  if (_updateCounter < 10 || _fadeInTimeLeft <= 0) return;
  _fadeInTimeLeft = std::max(0.0f, _fadeInTimeLeft - FadeInStep);
  if (Image* black = Displays().Hud ? Displays().Hud->BlackFadeIn.Get() : nullptr)
    black->Tint.a = _fadeInTimeLeft;
}

// Fits the opening into what is left of the countdown. With 200 frames left at 0.05 s each, the
// pan must end after (200 - 72) * 0.05 = 6.4 s: it starts at 3.4 s together with the announcement,
// and the arrow comes at 9.4 s, shortly before the match begins at 10 s.
void GameController::StartPresentation() {
  if (!_loop->IsConnected()) return;
  const int framesLeft = GetGameConfig().CountDownFrames -
                         _loop->Match.Clock.GetTargetFrame(_loop->GetStopWatchTime(), _loop->GetHalfRTT());
  const float panDelay = static_cast<float>(framesLeft - FramesAfterPan) * Time::FixedStep();
  const float secondsLeft = static_cast<float>(framesLeft) * Time::FixedStep();
  const hux::Vector2D position = _localMainPlayer->GetCurrentState().Position;
  const Vector3 player(utils::MathUtil::ToVector2(position), 0);
  float announced = secondsLeft, pointedOut = secondsLeft + SecondsUntilArrow;
  if (FollowPlayerCamera) {
    // A target that has already been set is kept.
    if (PlayerVisualizer* visual = Entities().GetPlayerVisualizer(*_localMainPlayer);
        visual && !FollowPlayerCamera->ToFollow)
      FollowPlayerCamera->ToFollow = &visual->Owner();
    if (_panFrom && panDelay > PanSeconds) {
      FollowPlayerCamera->StartGameSequence(Vector3(utils::MathUtil::ToVector2(*_panFrom), 0), player,
                                            panDelay - PanSeconds, PanSeconds);
      announced = panDelay - PanSeconds;
      pointedOut = panDelay + PanSeconds;
    } else {
      // Too late for a pan, or nothing to pan from: with 100 frames left at 0.05 s, only 1.4 s
      // remain before it would have to end. The camera goes straight to the player.
      FollowPlayerCamera->PlaceAt(Vector2(player));
      FollowPlayerCamera->StopPan();
    }
  }
  // Whoever joins after the countdown has negative times here; they become 0 for the announcement
  // and 0.5 for the arrow.
  if (Displays().Announcer) Run(Announce(std::max(announced, 0.0f), std::max(pointedOut, SecondsUntilArrow)));
}

// Both times count from the call, hence the subtraction. The arrow must not be earlier than the
// start, which StartPresentation ensures by keeping at least SecondsUntilArrow between them.
Routine GameController::Announce(float start, float arrow) {
  co_await Seconds(start);
  Displays().Announcer->ActivateUIAnnounceStart();
  co_await Seconds(arrow - start);
  Displays().Announcer->ActivateMainPlayerArrow();
}

void GameController::GameServerCallback(const GameServerMessage& message) {
  if (!_loop) return;
  if (message.type != MessageType::EXIT) return _loop->Match.OnMessage(message);
  // Asked for just before the end: that has told the team's place.
  if (IsGameOver()) return;
  // EXIT is the answer to a player who leaves early, and carries the result so far. It is stored
  // before the scene changes, and the podium is passed over.
  vexmoorcore::GameOverEvent event = netplay::ClientMatch::ReadExitResult(message);
  // The mates fight on: nobody knows their place yet.
  event.TeamPlacement = event.WinningTeam = -1;
  Storage::Instance().GameStateData->Result = {event, _gameSession->GetPlayersInTeam(LocalPlayerTeam)};
  GotoPostLobby();
}

// Only logs. A pause of 2 s at 50 ms per frame is noted as 40 frames to catch up; the catching up
// isn't done here.
void GameController::OnPause(bool paused) {
  if (paused) {
    _pausedAt = Time::RealSinceStart();
    Loggers::Game.Info("Pausing game at {0}, since level start {1}s", _pausedAt, Time::SinceLevelLoad());
  } else {
    Loggers::Game.Info("Resuming game at {0} frames to fast forward {1}", Time::RealSinceStart(),
                       (Time::RealSinceStart() - _pausedAt) * 1000 / netplay::MatchClock::MsPerFrame);
  }
}

// --- The end ---

void GameController::CheckGameOver() {
  const bool isKillScreenShowing = Displays().KillScreen && Displays().KillScreen->IsActive();
  // The state at the previous call tells whether the kill screen has closed just now.
  const bool wasShowing = std::exchange(_wasKillScreenShowing, isKillScreenShowing);
  // Called for every picture, but goes on only once, and not while the kill screen covers the
  // view.
  if (!_loop || _shownGameOverScreen || !IsGameOver() || isKillScreenShowing) return;
  _shownGameOverScreen = true;
  auto& result = Storage::Instance().GameStateData->Result;
  result = {*_loop->Match.GetGameOver(), _gameSession->GetPlayersInTeam(LocalPlayerTeam)};
  if (Displays().Announcer) Displays().Announcer->DisableAllAnnouncements();
  if (Displays().Hud) Displays().Hud->HideAll();
  Loggers::Game.Info("Latency status: {0}", LatencyLabelText());
  VexAnalytics::GameOver(&*result, &GetGameConfig(), VexAnalytics::LastUsed{_lastWeapon, _lastGear},
                         _gameSession->IsOnboardingGame());
  LogQuality(false);
  // Whoever has just closed the kill screen has waited long enough and sees the result without
  // further delay.
  Run(ShowResult(wasShowing || !Displays().GameOverScreen ? 0 : Displays().GameOverScreen->EndGameDelay));
}

// The podium leads on; without one the way is taken at once.
Routine GameController::ShowResult(float delay) {
  co_await RealSeconds(delay);
  const auto& result = Storage::Instance().GameStateData->Result;
  if (!Displays().GameOverScreen || !result) {
    GotoPostLobby();
  } else {
    Displays().GameOverScreen->Show(result->Event.TeamPlacement, result->MyTeam);
  }
}

// Only asks. The match is left when the server's EXIT comes back to GameServerCallback, unless the
// caller disconnects at once, as OnStart and GotoPostLobby do.
void GameController::ClickedExitButton() {
  if (GameServerModule* server = GameServerModule::Get()) server->Send({.type = MessageType::EXIT});
}

// The figures are logged first, because LeaveLostMatch goes on to drop the connection. It also
// sets _isLeaving by way of GotoMainMenu, which keeps a second report from being counted.
void GameController::OnServerLost() {
  if (_isLeaving) return;
  OnLostServer();
  Loggers::Game.Info("Latency info: {0}", LatencyLabelText());
  if (_gameSession->IsOnboardingGame()) {
    VexAnalytics::LogSimpleEvent("onboarding_disconnected");
  } else {
    VexAnalytics::LogDisconnectedFromGame();
  }
  LogQuality(true);
  LeaveLostMatch();
}

// Doesn't touch the loop or the session, so OnStart can use it before either exists.
void GameController::LeaveLostMatch() {
  network::FindingBase::Instance().OnMatchLost();
  if (network::Screens::ShowFloatingText) network::Screens::ShowFloatingText("MISC/LOST_MATCH", 5);
  GotoMainMenu();
}

// Needs the session and the loop. Once disconnected, the delay is given as 0.
void GameController::LogQuality(bool isDisconnected) const {
  VexAnalytics::LogGameplayQuality(_gameSession->GetMainPlayerDesyncs(),
                                   _loop->IsConnected() ? _loop->GetHalfRTT() : 0,
                                   _gameSession->GetMainPlayerHardDesyncs(), isDisconnected);
}

// Does nothing without a module, so it may be called again on the way out.
void GameController::LeaveServer() {
  if (GameServerModule* server = GameServerModule::Get()) {
    server->Disconnect();
    server->Owner().Destroy();
  }
}

void GameController::GotoPostLobby() {
  // Whichever exit comes first wins, here or in GotoMainMenu. The flag also stops OnFixedStep from
  // advancing the match until the next scene has loaded.
  if (std::exchange(_isLeaving, true)) return;
  // The server need not keep the place.
  ClickedExitButton();
  LeaveServer();
  Storage::Instance().GameStateData->WasConnectionBad = _loop && _loop->WasConnectionBad();
  ChangeScene::LoadPostGame();
}

// Sends no EXIT, unlike GotoPostLobby. A caller that wants to give up the place has to send it
// first, as OnStart does for an unknown map.
void GameController::GotoMainMenu() {
  if (std::exchange(_isLeaving, true)) return;
  LeaveServer();
  ChangeScene::LoadMainMenu();
}

void GameController::OnDestroy() {
  GameNetworkListener::OnDestroy();
  // Not before: what lies behind the podium stays there until the next screen has come.
  if (FollowPlayerCamera) {
    // The camera isn't owned by this controller but shared through FollowPlayer::Instance, so it
    // is handed back without the match's target and view.
    FollowPlayerCamera->SetOutOfGameCullingMask();
    FollowPlayerCamera->Reset();
  }
  End();
}

}  // namespace nimbrel::vexmoor::gameplay
