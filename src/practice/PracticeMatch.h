#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/net/UdpRelay.h"
#include "engine/vexmoorcore/bot/VornBot.h"
#include "network/GameServerModule.h"
#include "servers/match/GameServer.h"

namespace nimbrel::vexmoor::practice {

// A match against bots with its host in the same program, in whatever time the game has. The game doesn't
// notice: it talks to this host as to any other.
//
//   PracticeMatch& match = PracticeMatch::Begin({.Level = "Farm_solo"});
//   each frame: if (match.IsReady()) load "ingame"
class PracticeMatch final : public platform::Component {
 public:
  struct Settings {
    // Empty: one that fits the mode.
    std::string Level;
    int GameMode = vexmoorcore::VornConfig::GameModeVornSolo;
    std::int64_t Seed = 1;
    // A bot plays for the player.
    bool IsWatched = false;
    // Of the network between game and host.
    core::LagAmount Lag;
  };
  // Ends the one before. The account has a player by then. Throws for a level that doesn't exist.
  static PracticeMatch& Begin(const Settings& settings);

  // The host has started the match, and waits for nobody.
  bool IsReady() const;
  // Null before.
  vexmoorcore::VornSession* GetHostSession() const;

  // What the host has taken of the game's thread, to tell it from the game's own.
  std::chrono::nanoseconds GetHostTime() const { return _hostTime; }

  void OnFrame() override;
  void OnDestroy() override;

 private:
  struct Letter {
    core::Time Arrives;
    core::Bytes Datagram;
  };
  void Decide(vexmoorcore::VornInput& input);
  void Post(std::vector<Letter>& letters, core::Time now, core::ByteView datagram);

  Settings _settings;
  // The host's, which goes on evenly however long a picture takes.
  core::ManualClock _clock;
  std::optional<servers::GameServer> _server;
  network::LocalGameServerLink* _link = nullptr;  // the module's
  platform::Handle<network::GameServerModule> _module;
  std::optional<core::LagPlan> _lag;
  std::vector<Letter> _toServer, _toClient;
  // Of letters that have been read; the next ones are written there.
  std::vector<core::Bytes> _spare;
  std::optional<vexmoorcore::VornBot> _bot;
  std::chrono::nanoseconds _hostTime{0};
};

}  // namespace nimbrel::vexmoor::practice
