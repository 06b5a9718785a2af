#include "practice/PracticeMatch.h"

#include <algorithm>
#include <functional>
#include <stdexcept>

#include "config/Config.h"
#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "gameplay/hud/MatchControls.h"
#include "gameplay/match/ShownMatch.h"
#include "model/GameStateData.h"
#include "model/Storage.h"
#include "netplay/GameData.h"
#include "platform/device/Resources.h"
#include "services/Clock.h"

namespace nimbrel::vexmoor::practice {

using namespace platform;

using gameplay::MatchControls;
using model::Storage;
using services::Clock;

namespace {

// With the paths that bots need.
std::shared_ptr<const vexmoorcore::VornConfig> LoadRules() {
  static std::weak_ptr<const vexmoorcore::VornConfig> loaded;
  if (auto rules = loaded.lock()) return rules;
  const auto text = Resources::ReadText("config/vornGameConfig.json");
  if (!text) throw std::runtime_error("There are no match rules.");
  auto rules = netplay::LoadVornConfig(*text, true);
  loaded = rules;
  return rules;
}

}  // namespace

PracticeMatch& PracticeMatch::Begin(const Settings& settings) {
  if (PracticeMatch* before = Node::FindComponent<PracticeMatch>()) before->Owner().Destroy();
  if (network::GameServerModule* before = network::GameServerModule::Get()) before->Owner().Destroy();

  const auto rules = LoadRules();
  const vexmoorcore::LevelConfig* level = nullptr;
  for (const vexmoorcore::LevelConfig& one : rules->Levels) {
    if (one.Name == settings.Level) level = &one;
  }
  if (!level && !settings.Level.empty())
    throw std::runtime_error("There is no level " + settings.Level + ".");

  Node& node = Node::Make("Practice");
  node.KeepAlive();
  auto& match = node.Add<PracticeMatch>();
  match._settings = settings;
  match._lag.emplace(settings.Lag);
  match._clock.Set(Clock::Steady().Now());
  match._server.emplace(match._clock, servers::GameData{rules, config::Config::Instance()->QuestConfig},
                        servers::GameServer::Settings{.Seed = settings.Seed, .Level = level},
                        [&match](const core::Endpoint&, core::ByteView datagram) {
                          match.Post(match._toClient, match._clock.Now(), datagram);
                        });

  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  const std::string id = account.GetPlayerId();
  auto link = std::make_unique<network::LocalGameServerLink>(
      Clock::Steady(), id, [self = Handle(&match)](core::ByteView datagram) {
        if (self) self->Post(self->_toServer, Clock::Steady().Now(), datagram);
      });
  match._link = link.get();

  Node& networking = Node::Make("GameServerNetworking");
  networking.KeepAlive();
  match._module = &networking.Add<network::GameServerModule>();
  const model::GameServerTarget target{
      .address = "practice", .port = 0, .GameMode = settings.GameMode, .PartyRequest = {}};
  Storage::Instance().GameStateData->GameServerTarget = target;
  match._module->Connect(target, {.Id = id, .AuthToken = id}, std::move(link));
  if (settings.IsWatched) {
    MatchControls::Autopilot = [self = Handle(&match)](auto&, vexmoorcore::VornInput& input) {
      if (self) self->Decide(input);
    };
  }
  return match;
}

bool PracticeMatch::IsReady() const {
  return _module && _module->HasGottenStartMessage();
}

vexmoorcore::VornSession* PracticeMatch::GetHostSession() const {
  if (!_server || _server->GetMatches().empty()) return nullptr;
  servers::MatchHost* host = _server->GetMatches()[0]->GetMatch();
  return host ? &host->GetSession() : nullptr;
}

void PracticeMatch::Post(std::vector<Letter>& letters, core::Time now, core::ByteView datagram) {
  // Whoever is switched off doesn't hear either.
  if (!IsEnabled()) return;
  const auto post = [&](std::chrono::microseconds delay) {
    Letter letter{now + delay, {}};
    if (!_spare.empty()) {
      letter.Datagram = std::move(_spare.back());
      _spare.pop_back();
    }
    letter.Datagram.assign(datagram.begin(), datagram.end());
    letters.push_back(std::move(letter));
  };
  _lag->Next(std::ref(post));
}

void PracticeMatch::OnFrame() {
  const auto begin = core::GetThreadTime();
  const auto deliver = [this](std::vector<Letter>& letters, auto&& receive) {
    for (std::size_t i = 0; i < letters.size();) {
      if (letters[i].Arrives > _clock.Now()) {
        ++i;
        continue;
      }
      core::Bytes datagram = std::move(letters[i].Datagram);
      letters.erase(letters.begin() + static_cast<std::ptrdiff_t>(i));
      receive(datagram);
      _spare.push_back(std::move(datagram));
    }
  };
  static const core::Endpoint home = core::Endpoint::FromText("127.0.0.1", 1);
  for (const core::Time now = Clock::Steady().Now(); _clock.Now() < now;) {
    _clock.Set(std::min(now, _clock.Now() + std::chrono::milliseconds(10)));
    deliver(_toServer, [&](const core::Bytes& datagram) { _server->OnReceiveDatagram(home, datagram); });
    _server->Update();
  }
  deliver(_toClient, [&](const core::Bytes& datagram) {
    if (_module && _module->HasLink()) _link->OnReceiveDatagram(datagram);
  });
  _hostTime += core::GetThreadTime() - begin;
}

void PracticeMatch::OnDestroy() {
  if (_settings.IsWatched) MatchControls::Autopilot = nullptr;
}

// As the player's own bot would on the host: what it sees is a little older than what the screen shows.
void PracticeMatch::Decide(vexmoorcore::VornInput& input) {
  vexmoorcore::VornSession* session = GetHostSession();
  if (!session) return;
  if (!_bot) {
    vexmoorcore::VornPlayer* player = session->GetPlayer(gameplay::ShownMatch::LocalPlayerId);
    if (!player) return;
    _bot.emplace(*player, *session);
  }
  if (const auto decision = _bot->Decide()) decision->CopyTo(input, false);
}

}  // namespace nimbrel::vexmoor::practice
