#include "Online.h"

#include <fmt/format.h>
#include <sys/resource.h>

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstdio>
#include <optional>
#include <stdexcept>
#include <thread>

#include "Feed.h"
#include "core/log/Logger.h"
#include "core/net/UdpRelay.h"
#include "core/time/Dates.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "servers/match/UdpPeers.h"

namespace nimbrel::app {

using namespace std::chrono_literals;
using namespace vexmoorcore;
using core::Endpoint;
using servers::HeadlessClient;
using servers::OnlineMatch;

namespace {

// Several looks at the clock for each frame of 33 ms, so that none begins late.
constexpr std::chrono::microseconds BetweenUpdates = 4ms;
// After the end, for what is still under way.
constexpr auto ListenOn = 3s;

struct Client {
  std::unique_ptr<servers::UdpHeadlessClient> Peer;
  HeadlessClient::Figures AtStart{};  // of the match
  bool HasStarted = false;
};

// False when one of them doesn't end with the server's result.
bool PrintClients(const std::vector<Client>& clients, const VornSession& match) {
  bool agreed = true;
  std::vector<int> placements;
  for (int team = 0; team < match.GetGameModeConfig().NumberOfTeams; ++team) {
    placements.push_back(match.GetTeamPlacement(team));
  }
  const double seconds = match.GetFrameCounter() / 30.0;
  fmt::print("\n{0:<10}  {1:>10}  {2:>11}  {3:>9}  {4:>9}  {5:>13}  {6:>7}  {7}\n", "Client", "Round trip",
             "Input lead", "KB/s down", "KB/s up", "Mispredicted", "Rewinds", "Result");
  for (const Client& client : clients) {
    HeadlessClient& peer = **client.Peer;
    if (!peer.GetMatch()) {
      fmt::print("never got into the match\n");
      agreed = false;
      continue;
    }
    const bool agrees = peer.GetPlacements() == placements;
    agreed = agreed && agrees;
    const HeadlessClient::Figures figures = peer.GetFigures();
    const auto perSecond = [&](std::int64_t bytes) { return static_cast<double>(bytes) / 1000 / seconds; };
    fmt::print(
        "{0:<10}  {1:>7} ms  {2:>4.1f} frames  {3:>9.1f}  {4:>9.1f}  {5:>4} + {6:>2} hit  {7:>7}  {8}\n",
        peer.GetSession()->GetClientMainPlayer()->Info.Name, 2 * peer.GetServerClock().GetHalfRTT(),
        peer.GetMatch()->Clock.GetAvgInputFramesAhead(), perSecond(figures.BytesIn - client.AtStart.BytesIn),
        perSecond(figures.BytesOut - client.AtStart.BytesOut), figures.Mispredictions,
        figures.SuddenMispredictions, peer.GetMatch()->States.GetRewinds(),
        agrees ? "the server's" : "ANOTHER ONE");
  }
  fmt::print("\"hit\": in the second after the server hurt, healed or pushed the player.\n");
  return agreed;
}

}  // namespace

void PlayOnline(const servers::GameData& data, const LevelConfig& level, const Options& options,
                std::int64_t seed) {
  core::Loggers::NetworkGame.Level = core::LogLevel::Warn;
  const core::SystemClock clock;
  core::IoThread io;
  servers::UdpGameServer server(io, clock, data, {.Seed = seed, .Level = &level},
                                Endpoint::FromText("127.0.0.1", 0));
  core::UdpRelay relay(io, core::Loggers::NetworkUdp, server.GetAddress(), options.Lag);
  std::vector<Client> clients(static_cast<std::size_t>(options.OnlineClients));
  for (std::size_t i = 0; i < clients.size(); ++i) {
    HeadlessClient::Settings settings;
    settings.PlayerId = fmt::format("client-{0}", i + 1);
    settings.GameMode = options.Solo ? VornConfig::GameModeVornSolo : VornConfig::GameModeVornTeam;
    clients[i].Peer = std::make_unique<servers::UdpHeadlessClient>(io, clock, data, std::move(settings),
                                                                   relay.GetAddress());
  }
  fmt::print("{0}, {1}, seed {2}, {3} clients, {4} ms each way\n", level.Name,
             options.Solo ? "solo" : "teams", seed, clients.size(), options.Lag.OneWayLatency.count());

  std::optional<core::Time> over;
  int shown = -1;
  while (!over || clock.Now() - *over < ListenOn) {
    server.Update();
    for (Client& client : clients) {
      HeadlessClient& peer = **client.Peer;
      peer.Update();
      if (peer.GetState() == HeadlessClient::State::Disconnected) {
        throw std::runtime_error("A client has lost the server.");
      }
      if (peer.GetMatch() && !std::exchange(client.HasStarted, true)) client.AtStart = peer.GetFigures();
    }
    std::this_thread::sleep_for(BetweenUpdates);
    if (server.GetMatches().empty()) continue;

    const OnlineMatch& match = *server.GetMatches()[0];
    if (match.GetPhase() == OnlineMatch::Phase::Over && !over) over = clock.Now();
    const int second = match.GetMatch() ? match.GetMatch()->GetSession().GetFrameCounter() / 30 : 0;
    if (std::exchange(shown, second) == second) continue;
    if (!match.GetMatch()) {
      ShowProgress("Players gather and vote.");
      continue;
    }
    const VornSession& session = match.GetMatch()->GetSession();
    SayProgress(30 * second, fmt::format("{0} players, {1} teams left", session.GetPlayersAlive(),
                                         session.GetTeamsActiveCount()));
  }
  const servers::MatchHost& match = *server.GetMatches()[0]->GetMatch();
  Feed(match).PrintResult();
  if (!PrintClients(clients, match.GetSession())) {
    throw std::runtime_error("Not every client ends with the server's result.");
  }
}

void TellOfServers(const std::string& address, const std::string& certificateFile) {
  fmt::print("Serving at {0}. Other machines need the file {1}.\n", address, certificateFile);
}

namespace {

// Lines with their time. What strangers can cause is endless, so that each kind has its share of a minute.
void WriteServersLine(core::LogSeverity severity, std::string_view line) {
  constexpr int MostLines = 1000;
  struct Kind {
    const char* Mark;
    core::Time Since{};
    int Lines = 0;
  };
  static Kind kinds[] = {{""}, {"warning: "}, {"error: "}};
  const core::Time now = core::SystemClock().Now();
  const auto write = [&](const char* mark, std::string_view text) {
    std::fputs(fmt::format("{0} {1}{2}\n", core::FormatTime(now), mark, text).c_str(), stderr);
  };
  Kind& kind = kinds[static_cast<int>(severity)];
  if (now - kind.Since >= 1min) {
    if (kind.Lines > MostLines)
      write(kind.Mark, fmt::format("{0} more lines since the last one", kind.Lines - MostLines));
    kind.Since = now;
    kind.Lines = 0;
  }
  if (++kind.Lines <= MostLines) write(kind.Mark, line);
}

}  // namespace

void Serve(const servers::GameData& data, const LevelConfig* level, const Options& options,
           std::int64_t seed) {
  // When whoever reads along ends, players play on.
  std::signal(SIGPIPE, SIG_IGN);
  // Each connection is an open file. Many systems allow 1024, and more to whoever asks.
  rlimit files{};
  if (getrlimit(RLIMIT_NOFILE, &files) == 0) {
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);
  }
  core::SetLogOutput(WriteServersLine);
  servers::Servers::Settings settings = options.Servers;
  settings.Seed = seed;
  settings.Level = level;
  std::optional<servers::Servers> servers;
  try {
    servers.emplace(data, settings);
  } catch (const std::system_error& error) {
    throw std::runtime_error(
        fmt::format("The ports at {0} can't be opened: {1}.", settings.Address, error.what()));
  }
  TellOfServers(settings.Address, servers->GetCertificateFile());
  // So that the last changes of the accounts are in their file, and nothing beside it.
  static std::atomic<bool> isStopped = false;
  const auto stop = [](int) { isStopped = true; };
  for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, stop);
  // The terminal was closed. Whoever wants the servers to outlive it starts them with nohup, which has this
  // one ignored.
  if (std::signal(SIGHUP, stop) == SIG_IGN) std::signal(SIGHUP, SIG_IGN);
  servers->Run([] { return isStopped.load(); });
}

}  // namespace nimbrel::app
