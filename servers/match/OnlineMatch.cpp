#include "servers/match/OnlineMatch.h"

#include <algorithm>

#include "core/log/Logger.h"
#include "engine/vexmoorcore/entity/PlayerReceiver.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/quest/QuestTracker.h"
#include "netplay/match/MatchPlayers.h"

namespace nimbrel::servers {

using namespace vexmoorcore;
using namespace std::chrono_literals;
using core::Loggers;
using netplay::gameserver::ConnectionRequest;
using netplay::gameserver::GameServerConnection;
using netplay::gameserver::GameServerMessage;
using netplay::gameserver::GameStateUpdate;
using netplay::gameserver::MessageType;
using netplay::gameserver::PartyAssemblyMessage;
using netplay::gameserver::PartyRequest;
using netplay::gameserver::WaitForReturn;

namespace {

constexpr auto CountEvery = 500ms;
constexpr auto RelayVotesEvery = 200ms;
// A client that has nothing to do says hardly anything by itself: on a bad network it would seem to be gone.
constexpr auto PingEvery = 1s;
constexpr auto WaitForParty = 12s;
// A newcomer plays alone against bots: nobody has to be waited for.
constexpr int OnboardingPhase = 1500;  // ms
constexpr auto StayAfterMatch = 60s;
constexpr int ForgetStatesEveryFrames = 30;

}  // namespace

OnlineMatch::OnlineMatch(GameData data, const LevelConfig& level, int gameMode, std::int64_t seed,
                         const core::Clock& clock, PlayerBook* book)
    : _data(std::move(data)),
      _level(level),
      _gameMode(gameMode),
      _seed(seed),
      _clock(clock),
      _book(book),
      _phaseBegan(clock.Now()),
      _lastBeat(clock.Now()),
      _lastPing(clock.Now()),
      _lastCompany(clock.Now()),
      _bots(CreateLobby(*_data.Rules, level, gameMode, seed)),
      _players(_bots) {}

OnlineMatch::~OnlineMatch() {
  for (const Seat& seat : _seats) seat.Connection->Disconnect();
}

void OnlineMatch::Close() {
  for (Seat& seat : _seats) {
    if (seat.Player) KeepResult(seat, seat.Player->GetPlacement());
    seat.Connection->Send({.type = MessageType::SERVER_CLOSES_CONNECTION});
    // While the server goes on, the word is sent again until it has come through.
    seat.Connection->Dismiss();
  }
  _seats.clear();
}

// --- Who takes part ---

bool OnlineMatch::MayReturn(const Seat& seat) const {
  if (_phase == Phase::Over || seat.HasMovedOn) return false;
  return !seat.Player ||
         (!seat.Player->HasLeft() && _match->GetSession().GetTeamPlacement(InfoOf(seat).Team) < 0);
}

bool OnlineMatch::IsPlaying(const std::string& playerId) const {
  const auto seat = std::ranges::find(_seats, playerId, &Seat::PlayerId);
  return seat != _seats.end() && MayReturn(*seat);
}

bool OnlineMatch::Awaits(const std::string& partyId) const {
  const auto party = std::ranges::find(_parties, partyId, &Party::Id);
  return _phase == Phase::Gathering && party != _parties.end() &&
         static_cast<std::size_t>(std::ranges::count(_seats, partyId, &Seat::PartyId)) < party->Size;
}

bool OnlineMatch::GiveUpPlace(const ConnectionRequest& request, bool isKnown, bool isTakenAlong) {
  const auto seat = std::ranges::find(_seats, *request.playerId, &Seat::PlayerId);
  const std::string partyId = request.partyRequest ? request.partyRequest->partyId : std::string();
  const bool wantsThis = _level.Onboarding || (request.gameMode == _gameMode && partyId == seat->PartyId);
  if (!IsSame(*seat, request, isKnown) || (_phase == Phase::Gathering ? wantsThis : !isTakenAlong))
    return false;
  // Another device may still show the match.
  seat->Connection->Send({.type = MessageType::SERVER_CLOSES_CONNECTION});
  seat->Connection->Disconnect();
  if (_phase != Phase::Gathering) return seat->HasMovedOn = true;
  _seats.erase(seat);
  AssignPlaces();
  SendToAll(LobbyMessage());
  return true;
}

bool OnlineMatch::Join(std::shared_ptr<GameServerConnection> connection, const ConnectionRequest& request,
                       const std::optional<PlayerProfile>& profile) {
  auto seat = std::ranges::find(_seats, *request.playerId, &Seat::PlayerId);
  if (seat != _seats.end()) {
    if (!MayReturn(*seat) || !IsSame(*seat, request, profile.has_value())) return false;
    // Another device may still show the match.
    seat->Connection->Send({.type = MessageType::SERVER_CLOSES_CONNECTION});
    seat->Connection->Disconnect();
  } else {
    if (_phase != Phase::Gathering || request.gameMode != _gameMode) return false;
    if (_level.Onboarding && !_seats.empty()) return false;
    const std::string partyId = request.partyRequest ? request.partyRequest->partyId : std::string();
    const auto party = std::ranges::find(_parties, partyId, &Party::Id);
    const bool creates =
        !partyId.empty() && request.partyRequest->partyRequestType == PartyRequest::PartyRequestType::CREATE;
    if (creates != (party == _parties.end()) && !partyId.empty()) return false;
    // The others have waited long enough: with a party after the other this would never begin.
    if (creates && _clock.Now() - _phaseBegan >= std::chrono::milliseconds(_data.Rules->MatchmakingTime))
      return false;
    if (party != _parties.end() && MembersOf(partyId).size() >= party->Size) return false;
    if (creates) {
      const auto size = static_cast<std::size_t>(std::max(request.partyRequest->partySize, 1));
      _parties.push_back({partyId, size, _clock.Now()});
    }
    seat = _seats.emplace(_seats.end());
    seat->PlayerId = *request.playerId;
    seat->AuthToken = request.authToken;
    seat->PartyId = partyId;
    seat->Profile = profile;
    seat->Connection = connection;
    if (!AssignPlaces()) {
      _seats.pop_back();
      if (creates) _parties.pop_back();
      AssignPlaces();
      return false;
    }
  }
  seat->Connection = std::move(connection);
  seat->Connection->Send({.type = MessageType::CONNECT});
  _lastCompany = _clock.Now();

  if (_phase == Phase::Gathering) {
    SendToAll(LobbyMessage());
  } else {
    seat->Connection->Send(LobbyMessage());
    seat->Connection->Send(PhaseMessage());
    if (seat->Player) {
      seat->Player->Connect(seat->Connection, _clock.Now());
    } else {
      for (const Seat& voter : _seats) ShowVote(voter, *seat);
    }
  }
  return true;
}

std::vector<OnlineMatch::Seat*> OnlineMatch::MembersOf(const std::string& partyId) {
  std::vector<Seat*> members;
  for (Seat& seat : _seats) {
    if (seat.PartyId == partyId) members.push_back(&seat);
  }
  return members;
}

// Parties stay together; the others fill up the teams. Places for members who are still to come stay free.
bool OnlineMatch::AssignPlaces() {
  const int perTeam = _data.Rules->GetNumberOfPlayersPerTeam(_gameMode);
  std::vector<int> taken(_players.size() / static_cast<std::size_t>(perTeam));
  const auto place = [&](std::span<Seat* const> together, int size) {
    const auto team = std::ranges::find_if(taken, [&](int places) { return places + size <= perTeam; });
    if (team == taken.end()) return false;
    int identity = static_cast<int>(team - taken.begin()) * perTeam + *team;
    for (Seat* seat : together) seat->Identity = identity++;
    *team += size;
    return true;
  };

  bool fits = true;
  // The large ones first, so that no team is left with a gap that nobody fills.
  std::vector<const Party*> parties;
  for (const Party& party : _parties) parties.push_back(&party);
  std::ranges::stable_sort(parties, std::greater(), &Party::Size);
  for (const Party* party : parties) {
    const auto members = MembersOf(party->Id);
    fits = place(members, static_cast<int>(party->IsAssembled ? members.size() : party->Size)) && fits;
  }
  for (Seat* const alone : MembersOf({})) fits = place({&alone, 1}, 1) && fits;
  if (!fits) return false;

  _players = _bots;
  if (!_level.Onboarding) LevelBots();
  for (const Seat& seat : _seats) {
    VornPlayerInfo& player = _players[static_cast<std::size_t>(seat.Identity)];
    if (seat.Profile) {
      const VornPlayerInfo place = std::exchange(player, seat.Profile->Info);
      player.Team = place.Team;
      player.SpawnPosition = place.SpawnPosition;
    }
    player.PartyHash = !seat.PartyId.empty();
  }
  return true;
}

// They have been drawn from all levels that there are. A newcomer would be the weakest of nearly every match.
void OnlineMatch::LevelBots() {
  constexpr int HighestOfPlayers = 8;  // counted from 0
  int highest = 0;
  for (const Seat& seat : _seats) {
    highest = std::max(highest, seat.Profile ? seat.Profile->Info.Level + 1 : HighestOfPlayers);
  }
  highest = std::min(highest, HighestOfPlayers);
  for (VornPlayerInfo& bot : _players) {
    const auto& levels = _data.Rules->AnimalConfig.GetAnimal(bot.Avatar)->LevelModifiers;
    bot.Level = bot.Level * (highest + 1) / std::max(static_cast<int>(levels.size()), 1);
  }
}

// --- The phases ---

void OnlineMatch::Update() {
  const core::Time now = _clock.Now();
  if (_phase == Phase::Gathering) {
    const auto gone =
        std::erase_if(_seats, [](const Seat& seat) { return seat.Connection->IsDisconnected(); });
    if (gone > 0) {
      AssignPlaces();
      SendToAll(LobbyMessage());
    }
  }
  const bool hasCompany =
      std::ranges::any_of(_seats, [](const Seat& seat) { return !seat.Connection->IsDisconnected(); });
  if (hasCompany) _lastCompany = now;
  const bool isAwaited = _phase == Phase::Playing &&
                         std::ranges::any_of(_seats, [this](const Seat& seat) { return MayReturn(seat); });
  _isAbandoned = (!hasCompany && now - _lastCompany >= (isAwaited ? WaitForReturn : 0s)) ||
                 (_phase == Phase::Over && now - _phaseBegan >= StayAfterMatch);
  for (Seat& seat : _seats) {
    if (_isAbandoned && seat.SoFar) KeepResult(seat, *seat.SoFar);
  }

  KeepInTouch();

  const auto lasted = [&](int milliseconds) {
    return now - _phaseBegan >= std::chrono::milliseconds(_level.Onboarding
                                                              ? std::min(milliseconds, OnboardingPhase)
                                                              : milliseconds);
  };
  switch (_phase) {
    case Phase::Gathering:
      Gather();
      if (std::ranges::all_of(_parties, &Party::IsAssembled) &&
          (_seats.size() == _players.size() || (!_seats.empty() && lasted(_data.Rules->MatchmakingTime)))) {
        Enter(Phase::Voting);
      }
      break;
    case Phase::Voting:
      TakeVotes();
      if (lasted(_data.Rules->VotingTime)) {
        ChooseStarts();
        Enter(Phase::Resolving);
      }
      break;
    case Phase::Resolving:
      TakeVotes();
      if (lasted(_data.Rules->ResolveVotingTime)) StartMatch();
      break;
    case Phase::Playing:
      Play();
      break;
    case Phase::Over:
      for (Seat& seat : _seats) seat.Player->Receive(now);
      break;
  }
}

void OnlineMatch::Enter(Phase phase) {
  _phase = phase;
  _phaseBegan = _clock.Now();
  Loggers::NetworkGame.Info("Match {0} on {1}: {2} clients, phase {3}", _seed, _level.Name, _seats.size(),
                            static_cast<int>(phase));
  if (phase == Phase::Over) return;
  // Who starts where has to be known before the phase that shows it.
  SendToAll(LobbyMessage());
  SendToAll(PhaseMessage());
}

void OnlineMatch::AssembleParties() {
  const core::Time now = _clock.Now();
  const auto tell = [](Seat& seat, PartyAssemblyMessage::PartyAssemblyState state) {
    GameServerMessage message{.type = MessageType::PARTY_ASSEMBLY_STATE};
    message.partyAssemblyMessage = {.state = state};
    seat.Connection->Send(std::move(message));
  };
  std::vector<std::string> lost;
  for (Party& party : _parties) {
    const auto members = MembersOf(party.Id);
    if (party.IsAssembled) continue;
    if (members.size() == party.Size) {
      party.IsAssembled = true;
      for (Seat* seat : members) tell(*seat, PartyAssemblyMessage::PartyAssemblyState::COMPLETED);
    } else if (members.empty() || now - party.Began >= WaitForParty) {
      for (Seat* seat : members) {
        tell(*seat, PartyAssemblyMessage::PartyAssemblyState::TIMED_OUT);
        seat->Connection->Dismiss();
      }
      lost.push_back(party.Id);
    }
  }
  if (lost.empty()) return;
  const auto isLost = [&](const std::string& id) { return std::ranges::find(lost, id) != lost.end(); };
  std::erase_if(_seats, [&](const Seat& seat) { return isLost(seat.PartyId); });
  std::erase_if(_parties, [&](const Party& party) { return isLost(party.Id); });
  AssignPlaces();
  SendToAll(LobbyMessage());
}

void OnlineMatch::Gather() {
  AssembleParties();
  for (Seat& seat : _seats) {
    while (seat.Connection->RemoveNextMessageInQueue()) {
    }
  }
  if (!IsDue(CountEvery)) return;
  GameServerMessage message{.type = MessageType::UPDATE_PLAYER_COUNT};
  message.updatePlayerCount = {.playerCount = static_cast<std::int32_t>(_seats.size())};
  SendToAll(message);
}

void OnlineMatch::TakeVotes() {
  for (Seat& seat : _seats) {
    while (const auto received = seat.Connection->RemoveNextMessageInQueue()) {
      if (_phase != Phase::Voting || received->Message.type != MessageType::MAP_VOTING) continue;
      seat.Vote = *received->Message.mapVoteMessage;
      seat.Vote->senderIdentity = seat.Identity;
      seat.HasNewVote = true;
    }
  }
  // However often somebody votes, the team hears of the last one only.
  if (!IsDue(RelayVotesEvery)) return;
  for (Seat& voter : _seats) {
    if (!std::exchange(voter.HasNewVote, false)) continue;
    for (const Seat& mate : _seats) ShowVote(voter, mate);
  }
}

// Only mates see where somebody wants to land.
void OnlineMatch::ShowVote(const Seat& voter, const Seat& to) {
  if (&to == &voter || !voter.Vote || InfoOf(to).Team != InfoOf(voter).Team) return;
  GameServerMessage message{.type = MessageType::MAP_VOTING};
  message.mapVoteMessage = voter.Vote;
  to.Connection->Send(std::move(message));
}

// A team lands around the spot that most of it voted for, the earliest of several. Without a vote it starts
// where the map has a start for it.
void OnlineMatch::ChooseStarts() {
  // Never the match's own generator: clients don't draw here.
  HuxRandom random(_seed + 3);
  const int radius = FirstRadius();
  const HuxTileContainer& tiles = _level.LevelTiles;
  std::vector<std::optional<Vector2D>> landings(_players.size());  // by team
  for (const Seat& seat : _seats) {
    if (!seat.Vote || _level.Onboarding) continue;
    const auto agrees = [&](const Seat& other) {
      return other.Vote && InfoOf(other).Team == InfoOf(seat).Team && other.Vote->x == seat.Vote->x &&
             other.Vote->y == seat.Vote->y;
    };
    const auto supporters = std::ranges::count_if(_seats, agrees);
    auto& landing = landings[static_cast<std::size_t>(InfoOf(seat).Team)];
    if (landing && supporters < 2) continue;
    Vector2D spot = Vector2D::Tiles(seat.Vote->x, seat.Vote->y) + Vector2D(FixedMath::Half, FixedMath::Half);
    tiles.FixSpawnCoordinate(random, spot, Vector2D(), radius);
    if (tiles.CanSpawnHere(spot, Vector2D(), radius)) landing = spot;
  }
  for (VornPlayerInfo& player : _players) {
    const auto& landing = landings[static_cast<std::size_t>(player.Team)];
    if (landing)
      player.SpawnPosition = tiles.CreatePlayerSpawnPointFromBase(random, *landing, Vector2D(), radius);
  }
}

void OnlineMatch::StartMatch() {
  std::vector<PlayerQuests> quests(_players.size());
  for (const Seat& seat : _seats) {
    if (seat.Profile) quests[static_cast<std::size_t>(seat.Identity)] = seat.Profile->Quests;
  }
  _match = std::make_unique<MatchHost>(_data.Rules, _data.Quests, _level, _gameMode, _seed, _players, quests);
  _startTime = _clock.Now();
  Enter(Phase::Playing);
  for (Seat& seat : _seats) {
    VornPlayer& player = *_match->GetSession().GetPlayer(seat.Identity);
    player.RemoveBotController();
    seat.Player = std::make_unique<RemotePlayer>(_match->GetSession(), player, _startTime);
    seat.Player->Connect(seat.Connection, _startTime);
    if (_book) _book->OnMatchStarted(seat.PlayerId, _gameMode);
  }
}

void OnlineMatch::Play() {
  const core::Time now = _clock.Now();
  for (Seat& seat : _seats) {
    const VornPlayer& player = *_match->GetSession().GetPlayer(seat.Identity);
    const bool wasThere = !player.IsControlledByBot();
    seat.Player->Receive(now);
    // Who leaves has been told this place.
    if (wasThere && player.IsControlledByBot()) seat.SoFar = GetResult(seat, seat.Player->GetPlacement());
    if (seat.Player->HasLeft()) KeepResult(seat, *seat.SoFar);
  }
  const int due = static_cast<int>((now - _startTime) * FramesPerSecond / 1s);
  VornSession& session = _match->GetSession();
  while (session.GetFrameCounter() < due && !_match->IsOver()) {
    _match->Step();
    KeepResults();
    for (Seat& seat : _seats) seat.Player->Send();
    if (session.GetFrameCounter() % ForgetStatesEveryFrames == 0) {
      std::vector<const FramesById*> receivers;
      for (const Seat& seat : _seats) receivers.push_back(&seat.Player->GetConfirmedFrames());
      session.ForgetUnconfirmableStates(receivers);
    }
  }
  if (_match->IsOver()) Enter(Phase::Over);
}

void OnlineMatch::KeepResults() {
  for (const VornEvent& event : _match->GetSession().GetAllServerEvents()) {
    const auto* const over = std::get_if<GameOverEvent>(&event);
    if (!over) continue;
    for (Seat& seat : _seats) {
      if (InfoOf(seat).Team == over->ForTeam) KeepResult(seat, over->TeamPlacement);
    }
  }
}

void OnlineMatch::KeepResult(Seat& seat, int placement) {
  const bool isThere = !_match->GetSession().GetPlayer(seat.Identity)->IsControlledByBot();
  if (isThere) seat.SoFar = GetResult(seat, placement);
  if (seat.SoFar) KeepResult(seat, *seat.SoFar);
}

void OnlineMatch::KeepResult(Seat& seat, const MatchResult& result) {
  if (_book && !std::exchange(seat.HasResult, true)) _book->OnMatchFinished(seat.PlayerId, result);
}

MatchResult OnlineMatch::GetResult(const Seat& seat, int placement) const {
  const VornPlayer& player = *_match->GetSession().GetPlayer(seat.Identity);
  const EventReceiver::Result gained = PlayerReceiver(player).GetResult(placement);
  MatchResult result{.Placement = placement,
                     .Avatar = player.Info.Avatar,
                     .Crowns = gained.RatingForCompletion + gained.RatingForKills + gained.RatingForPlacement,
                     .Quests = {}};
  // Nobody has judged the match yet for who is gone before the team has its place, but these crowns are
  // theirs.
  const bool isJudged = _match->GetSession().GetTeamPlacement(player.Info.Team) >= 0;
  const int early = isJudged ? 0 : gained.RatingForCompletion + gained.RatingForPlacement;
  const auto finish = [=](Quest quest) {
    if (early > 0) QuestTracker::CountCrowns(quest, early);
    QuestTracker::PostGameHandling(quest);
    return quest.progression;
  };
  for (const Quest& quest : player.Quests) result.Quests.Quests.push_back(finish(quest));
  if (player.DailyGachaQuest) result.Quests.CrownBoxQuest = finish(*player.DailyGachaQuest);
  return result;
}

void OnlineMatch::KeepInTouch() {
  const core::Time now = _clock.Now();
  if (now - _lastPing < PingEvery) return;
  _lastPing = now;
  GameServerMessage message{.type = MessageType::PING_CLIENT};
  message.ping = {.timestamp = core::Milliseconds(now)};
  SendToAll(message);
}

// --- Messages ---

void OnlineMatch::SendToAll(const GameServerMessage& message) const {
  for (const Seat& seat : _seats) seat.Connection->Send(message);
}

GameServerMessage OnlineMatch::LobbyMessage() const {
  GameServerMessage message{.type = MessageType::LOBBY_STATE};
  auto& lobby = message.lobbyState.emplace();
  lobby.firstEyeRadius = FirstRadius();
  lobby.isOnboardingGame = _level.Onboarding;
  for (std::size_t i = 0; i < _players.size(); ++i) {
    const int identity = static_cast<int>(i);
    const auto seat = std::ranges::find(_seats, identity, &Seat::Identity);
    // While players gather, the places that bots will take are free.
    if (seat == _seats.end() && _phase == Phase::Gathering) continue;
    lobby.players.push_back(
        netplay::ToLobbyState(_players[i], identity, seat == _seats.end() ? std::string() : seat->PlayerId));
    if (seat == _seats.end() || !seat->Profile) continue;
    lobby.players.back().level = seat->Profile->Level;
    lobby.players.back().avatarProgression = seat->Profile->AvatarCrowns;
  }
  return message;
}

GameServerMessage OnlineMatch::PhaseMessage() const {
  GameServerMessage message{.type = MessageType::GAME_STATE_CHANGE};
  auto& update = message.gameStateUpdate.emplace();
  update.mapId = _level.Id;
  update.gameMode = _gameMode;
  switch (_phase) {
    case Phase::Gathering:
      update.state = GameStateUpdate::GameState::MATCHMAKING;
      break;
    case Phase::Voting:
      update.state = GameStateUpdate::GameState::VOTING;
      break;
    case Phase::Resolving:
      update.state = GameStateUpdate::GameState::RESOLVE_VOTING;
      break;
    default:
      update.state = GameStateUpdate::GameState::START;
      update.time = core::Milliseconds(_startTime);
      update.sessionSeed = _seed;
      break;
  }
  return message;
}

bool OnlineMatch::IsDue(core::Ticks interval) {
  const core::Time now = _clock.Now();
  if (now - _lastBeat < interval) return false;
  _lastBeat = now;
  return true;
}

int OnlineMatch::FirstRadius() const {
  const auto& steps = _data.Rules->EyeOfTheStormSteps;
  return steps.empty() ? 0 : steps[0].TargetRadius;
}

}  // namespace nimbrel::servers
