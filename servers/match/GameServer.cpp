#include "servers/match/GameServer.h"

#include <algorithm>
#include <limits>

#include "core/log/Logger.h"
#include "core/net/Crowd.h"

namespace nimbrel::servers {

using namespace vexmoorcore;
using netplay::gameserver::ConnectionRequest;
using netplay::gameserver::GameServerConnection;
using netplay::gameserver::PartyRequest;
using vexmoor::records::ProgressionPathLeague;

namespace {

constexpr std::size_t LongestId = 64;

// From neighbouring seeds a match's generators begin with nearly the same draws.
std::int64_t ScrambleSeed(std::int64_t number) {
  constexpr std::int64_t DifferentSeeds = 32749;
  // From this one every draw is the same. A match has several generators, from the next seeds.
  constexpr std::int64_t StandsStill = 27467, Generators = 4;
  const std::uint64_t scrambled = static_cast<std::uint64_t>(number) * 0x9E3779B97F4A7C15 >> 32;
  const auto seed = static_cast<std::int64_t>(scrambled % DifferentSeeds);
  return seed <= StandsStill && seed > StandsStill - Generators ? seed + Generators : seed;
}

}  // namespace

GameServer::GameServer(const core::Clock& clock, GameData data, Settings settings,
                       netplay::gameserver::GameServerClients::SendTo sendTo)
    : _clock(clock),
      _data(std::move(data)),
      _settings(settings),
      _nextSeed(settings.Seed),
      _matchNumber(settings.Seed),
      _clients(clock, core::Loggers::NetworkUdp, settings.MaxClients, std::move(sendTo)) {}

void GameServer::Update() {
  _clients.Update();
  while (auto connection = _clients.Accept()) Greet(std::move(connection));
  // One after the other, since whoever makes a party comes before those who join it.
  const auto isFound = [](const Newcomer& newcomer) {
    return !newcomer.Profile.valid() ||
           newcomer.Profile.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
  };
  while (!_newcomers.empty() && isFound(_newcomers.front())) {
    Newcomer newcomer = std::move(_newcomers.front());
    _newcomers.pop_front();
    FindPlace(std::move(newcomer));
  }
  for (const auto& match : _matches) match->Update();
  std::erase_if(_matches, [](const auto& match) { return match->IsAbandoned(); });
}

void GameServer::Close() {
  for (const auto& match : _matches) match->Close();
  _matches.clear();
}

void GameServer::Greet(std::shared_ptr<GameServerConnection> connection) {
  // The first message is always the CONNECT.
  const auto received = connection->RemoveNextMessageInQueue();
  if (!received || !received->Message.connectionRequest) return connection->Dismiss();
  const ConnectionRequest& request = *received->Message.connectionRequest;
  if (!request.playerId || request.playerId->empty() || request.playerId->size() > LongestId) {
    return connection->Dismiss();
  }
  _newcomers.push_back(
      {std::move(connection), request,
       _settings.Book ? _settings.Book->FindPlayer(*request.playerId, request.authToken, request.partyRequest)
                      : PlayerBook::Found()});
}

void GameServer::FindPlace(Newcomer newcomer) {
  const auto& connection = newcomer.Connection;
  ConnectionRequest& request = newcomer.Request;
  std::optional<PlayerProfile> profile;
  if (_settings.Book) {
    profile = newcomer.Profile.get();
    if (!profile) return connection->Dismiss();
  }
  // Everybody has one place. A party that begins anew takes its members along from where they were: who
  // returned there would be alone, and the others wait in vain.
  const auto& party = request.partyRequest;
  const bool isTakenAlong =
      party && !(profile && profile->IsOfAnotherParty) &&
      (party->partyRequestType == PartyRequest::PartyRequestType::CREATE ||
       std::ranges::any_of(_matches, [&](const auto& match) { return match->Awaits(party->partyId); }));
  for (const auto& match : _matches) {
    if (!match->IsPlaying(*request.playerId)) continue;
    if (match->GiveUpPlace(request, profile.has_value(), isTakenAlong)) break;
    if (!match->Join(connection, request, profile)) connection->Dismiss();
    return;
  }
  // Whoever was kicked from a party still knows its name.
  if (profile && profile->IsOfAnotherParty) return connection->Dismiss();
  const auto levels = GetLevels(request, profile ? &*profile : nullptr);
  if (levels.empty()) return connection->Dismiss();
  const LevelConfig* const level = levels[static_cast<std::uint64_t>(_matchNumber) % levels.size()];
  // Newcomers learn by themselves, whatever mode they ask for.
  if (level->Onboarding) request.gameMode = level->GameMode;
  const bool joins =
      request.partyRequest && request.partyRequest->partyRequestType == PartyRequest::PartyRequestType::JOIN;
  for (const auto& match : _matches) {
    // Members of a party go where its leader may.
    const bool mayJoin = joins || std::ranges::find(levels, &match->GetLevel()) != levels.end();
    if (!level->Onboarding && mayJoin && match->Join(connection, request, profile)) return;
  }
  // A party that isn't there any more can't be joined.
  if (joins) return connection->Dismiss();
  if (!MakeRoom(connection->GetAddress())) {
    if (_tooManyMatches.IsDue())
      core::Loggers::NetworkGame.Warn("{0} can't play: there are {1} matches", *request.playerId,
                                      _matches.size());
    return connection->Dismiss();
  }
  // Everybody's first match is the one that teaches well. Who names a level names the match as well.
  const bool isFirst = level->Onboarding && !_settings.Level;
  const std::int64_t seed = isFirst ? level->CustomSeed : _nextSeed;
  _matches.push_back(
      std::make_unique<OnlineMatch>(_data, *level, request.gameMode, seed, _clock, _settings.Book));
  _nextSeed = ScrambleSeed(++_matchNumber);
  if (!_matches.back()->Join(connection, request, profile)) connection->Dismiss();
}

bool GameServer::MakeRoom(const core::Endpoint& from) {
  if (_matches.size() < _settings.MaxMatches) return true;
  const core::Crowd crowd =
      core::FindLargestCrowd(_matches, from, [](const auto& match) { return match->GetFirstAddress(); });
  // A whole town may share an address, behind its provider.
  if (!crowd.MayGiveWay(_settings.MaxMatches / 5)) return false;
  // Somebody else may have come into one of them.
  const auto smallest = std::ranges::min_element(_matches, {}, [&](const auto& match) {
    const core::Endpoint* const first = match->GetFirstAddress();
    return first && crowd.Holds(*first) ? match->CountSeats() : std::numeric_limits<std::size_t>::max();
  });
  (*smallest)->Close();
  _matches.erase(smallest);
  return true;
}

std::vector<const LevelConfig*> GameServer::GetLevels(const ConnectionRequest& request,
                                                      const PlayerProfile* profile) const {
  if (request.gameMode < 0 || request.gameMode >= static_cast<int>(_data.Rules->GameModeConfigs.size()))
    return {};
  if (profile && profile->IsFirstMatch && !request.partyRequest) {
    const auto level = std::ranges::find_if(_data.Rules->Levels, &LevelConfig::Onboarding);
    if (level != _data.Rules->Levels.end()) return {&*level};
  }
  if (_settings.Level) return {_settings.Level};
  const auto isOpen = [&](const LevelConfig& level) {
    return !profile || !level.UnlockedInProgressionPath ||
           describe::EnumFromName<ProgressionPathLeague>(level.UnlockedLeague) <= profile->League;
  };
  std::vector<const LevelConfig*> levels;
  for (const LevelConfig& level : _data.Rules->Levels) {
    if (level.GameMode == request.gameMode && !level.Onboarding && isOpen(level)) levels.push_back(&level);
  }
  return levels;
}

}  // namespace nimbrel::servers
