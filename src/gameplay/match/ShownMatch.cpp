/*
 * Answers what visuals ask about the running match. Begin makes the object reachable,
 * SetLocalPlayer completes the setup and needs the session by then, UpdateCover renews the team's
 * houses and bushes for a shown frame, and End takes it all down. The visibility checks compare a
 * point's house and bush with what UpdateCover found last, so they are as old as that call.
 * Questions about the network go to the client and the server module, and give 0 where these are
 * absent.
 */
#include "gameplay/match/ShownMatch.h"

#include <algorithm>
#include <cmath>

#include "core/log/Logger.h"
#include "engine/hux/collision/HouseTileGroup.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "gameplay/match/LatencyText.h"
#include "model/GameStateData.h"
#include "model/Storage.h"
#include "netplay/match/ClientMatch.h"
#include "network/GameServerModule.h"
#include "platform/objects/Time.h"

namespace nimbrel::vexmoor::gameplay {

using hux::HuxTileGroup;
using hux::Vector2D;
using network::GameServerModule;
using vexmoorcore::VornPlayer;
using vexmoorcore::VornSession;

namespace {

template <class T>
bool Holds(const std::vector<T>& list, const T& one) {
  return std::ranges::find(list, one) != list.end();
}

}  // namespace

// ---------------------------------------------------------------- from its beginning to its end

void ShownMatch::Begin() {
  _instance = this;
  // These are static and outlast the object, so they are reset before anyone can ask.
  MainPlayerHouse = nullptr;
  MainPlayerBrush = nullptr;
}

void ShownMatch::SetLocalPlayer(VornPlayer& player) {
  LocalPlayerId = player.GetId();
  LocalPlayerTeam = player.GetCurrentState().Team;
  _localMainPlayer = &player;
  MainTeamInHouses.clear();
  MainTeamInBushes.clear();
  CachedLocalTeamPlayers = _gameSession->GetPlayersInTeam(LocalPlayerTeam);
  // TeamColorIndex is filled in this order, so a place in the one list is the same place in the
  // other.
  std::ranges::sort(CachedLocalTeamPlayers, {}, &VornPlayer::GetId);
  TeamColorIndex.clear();
  int mates = 0;
  // Each player gets the number of mates before it, the local player not counted. With ids 4, 7
  // and 9 and 7 as the local player that gives 0, 1, 1: 9 takes the colour after 4's, and the 1 at
  // the local player's place uses up no colour.
  for (const VornPlayer* one : CachedLocalTeamPlayers) {
    TeamColorIndex.push_back(mates);
    if (one->GetId() != LocalPlayerId) ++mates;
  }
}

void ShownMatch::End() {
  // The event is static, so handlers left in it would be called in the next match, for visuals of
  // this one.
  PostSimulationUpdate.Clear();
  CachedLocalTeamPlayers.clear();
  MainTeamInHouses.clear();
  MainTeamInBushes.clear();
  MainPlayerHouse = nullptr;
  MainPlayerBrush = nullptr;
  // Another object may have begun meanwhile, and its entry must stay.
  if (_instance == this) _instance = nullptr;
}

// ---------------------------------------------------------------- the simulation

const vexmoorcore::VornConfig& ShownMatch::GetGameConfig() const {
  return _gameSession->GetConfig();
}

const vexmoorcore::LevelConfig& ShownMatch::GetLevelConfig() const {
  return _gameSession->GetLevelConfig();
}

int ShownMatch::GetCurrentFrame() const {
  return _gameSession ? _gameSession->GetFrameCounter() : 0;
}

bool ShownMatch::IsGameOver() const {
  return _client && _client->GetGameOver().has_value();
}

VornPlayer* ShownMatch::GetLocalMainPlayer() const {
  // The error is only logged; the null still goes back to the caller, who has to deal with it.
  if (!IsSetUp())
    core::Loggers::Game.Error("Missing main player! session {0}, game setup: {1}", _gameSession != nullptr,
                              false);
  return _localMainPlayer;
}

int ShownMatch::GetTeamColorIndex(int teamMemberIndex) {
  // A place outside the team, or any place before the team is known, falls back to the first
  // colour.
  const bool isKnown = teamMemberIndex >= 0 && teamMemberIndex < static_cast<int>(TeamColorIndex.size());
  return isKnown ? TeamColorIndex[static_cast<std::size_t>(teamMemberIndex)] : 0;
}

// ---------------------------------------------------------------- the way to the server

int ShownMatch::GetAvgInputFramesAhead() const {
  // The cast drops the fraction, so 2.7 frames count as 2; the label takes the value without this
  // cast.
  return _client ? static_cast<int>(_client->Clock.GetAvgInputFramesAhead()) : 0;
}

int ShownMatch::GetInputFrameDelay() const {
  return _client ? _client->Clock.GetInputFrameDelay() : 0;
}

std::int64_t ShownMatch::GetBytesInLastSecond() const {
  GameServerModule* server = GameServerModule::Get();
  return server && server->HasUDPConnection() ? server->Link().In().GetBytesThroughLastSecond() : 0;
}

float ShownMatch::GetWaitForAnswer() const {
  GameServerModule* server = GameServerModule::Get();
  // As a float duration this is in seconds with their fraction: 1500 ms give 1.5.
  return server && server->HasLink() ? std::chrono::duration<float>(server->Talk().GetWaitForAnswer()).count()
                                     : 0;
}

std::string ShownMatch::LatencyLabelText() const {
  LatencyFigures figures;
  figures.FramesPerSecond = static_cast<int>(std::lround(1 / Time::RenderedFrame()));
  figures.StartOffset = model::Storage::Instance().GameStateData->GetStartMessageOffsetMs();
  figures.TimeScale = Time::Scale();
  if (_client) {
    figures.LastCorrection = _client->Clock.GetLastCorrection();
    figures.InputDelay = _client->Clock.GetInputFrameDelay();
    figures.InputLead = _client->Clock.GetAvgInputFramesAhead();
    // The newest frame received less the number of states consumed: frame 120 with 117 consumed
    // shows 3.
    figures.LostStates =
        _client->States.GetMaxServerFrameReceived() - _client->States.GetConsumedServerStates();
    figures.PacketsOutOfOrder = _client->States.GetPacketsOutOfOrder();
    figures.EntitiesConfirmed = _client->Inputs.GetEntitiesConfirmed();
    figures.MainPlayerDesyncs = _gameSession->GetMainPlayerDesyncs();
    figures.StateDesyncs = _gameSession->GetTotalStateDesyncs();
  }
  if (GameServerModule* server = GameServerModule::Get(); _client && server && server->HasLink()) {
    figures.HasServer = true;
    figures.HalfRTT = server->Talk().GetServerClock().GetHalfRTT();
    figures.TargetMsAhead = _client->Clock.GetTargetMsAhead(figures.HalfRTT);
    figures.ServerTime = server->Talk().GetMatchTime();
    // The label also shows server time less stopwatch, which is this shift with its sign turned: a
    // shift of 40 ms appears as -0.04 s.
    figures.StopWatch = figures.ServerTime + _client->Clock.GetTimeShift();
    figures.BitsIn = server->Link().In().GetBitsFormatted();
  }
  // The namespace is needed, as the method's own name hides the free function.
  return gameplay::LatencyLabelText(figures);
}

// ---------------------------------------------------------------- who sees what

void ShownMatch::UpdateCover() {
  const hux::HuxTileContainer& tiles = GetLevelConfig().LevelTiles;
  MainTeamInHouses.clear();
  MainTeamInBushes.clear();
  for (const VornPlayer* player : CachedLocalTeamPlayers) {
    const Vector2D place = player->GetCurrentState().Position;
    const hux::HouseTileGroup* house = tiles.GetHouseAtWorld(place.X, place.Y);
    const HuxTileGroup* bush = tiles.GetBushAtWorld(place.X, place.Y);
    // Two mates in one house enter it once. The type is spelled out because the list holds
    // pointers to the base, and deduction from both arguments would not agree.
    if (house && !Holds<const HuxTileGroup*>(MainTeamInHouses, house)) MainTeamInHouses.push_back(house);
    if (bush && !Holds(MainTeamInBushes, bush)) MainTeamInBushes.push_back(bush);
    // Mates only add to the lists; the local player's own house and bush are also kept apart.
    if (player != _localMainPlayer) continue;
    MainPlayerHouse = house;
    MainPlayerBrush = bush;
  }
}

bool ShownMatch::IsOpenToLocalPlayer(const Vector2D& point) const {
  const hux::HuxTileContainer& tiles = GetLevelConfig().LevelTiles;
  // Two nulls are equal as well, so open ground is open to a player outside. From inside a house
  // only that house is.
  if (tiles.GetHouseAtWorld(point.X, point.Y) == MainPlayerHouse) return true;
  // Doors of other houses open only to a player who is outside.
  return !MainPlayerHouse &&
         tiles.GetSpecialTileTypeData(hux::FixedMath::ToInt(point.X), hux::FixedMath::ToInt(point.Y)) ==
             hux::VornTileType::HouseDoor;
}

bool ShownMatch::HasLocalPlayerVisibilityAtPoint(const Vector2D& point) const {
  const HuxTileGroup* bush = GetLevelConfig().LevelTiles.GetBushAtWorld(point.X, point.Y);
  return IsOpenToLocalPlayer(point) && (!bush || bush == MainPlayerBrush);
}

bool ShownMatch::HasLocalTeamVisibilityAtPoint(const Vector2D& point) const {
  const hux::HuxTileContainer& tiles = GetLevelConfig().LevelTiles;
  const HuxTileGroup* house = tiles.GetHouseAtWorld(point.X, point.Y);
  const HuxTileGroup* bush = tiles.GetBushAtWorld(point.X, point.Y);
  // House and bush are checked apart, so different mates may account for each. Unlike for the
  // local player alone, open ground counts even when the whole team is indoors, and doors get no
  // exception.
  return (!house || Holds(MainTeamInHouses, house)) && (!bush || Holds(MainTeamInBushes, bush));
}

// Needs a match that is set up, as the local player is used without a check. A mate exactly at the
// edge still counts, a spectating one doesn't.
bool ShownMatch::IsLocalTeammateOnScreen() const {
  const VornPlayer* local = GetLocalMainPlayer();
  const Vector2D here = local->GetCurrentState().Position;
  return std::ranges::any_of(CachedLocalTeamPlayers, [&](const VornPlayer* player) {
    const auto& state = player->GetCurrentState();
    return player != local && !player->IsSpectating(state, GetCurrentFrame()) &&
           hux::FixedMath::Abs(state.Position.X - here.X) <= VornSession::HalfScreenWidth &&
           hux::FixedMath::Abs(state.Position.Y - here.Y) <= VornSession::HalfScreenHeight;
  });
}

}  // namespace nimbrel::vexmoor::gameplay
