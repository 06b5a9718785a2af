#pragma once
#include <deque>
#include <memory>
#include <vector>

#include "netplay/GameServerClients.h"
#include "servers/match/OnlineMatch.h"

namespace nimbrel::servers {

// A game server: takes in clients over one port and puts them into matches, a new one for those who come
// while the others play.
//
//   GameServer server(clock, data, {.Seed = 7}, [&](const Endpoint& to, ByteView datagram) {
//     socket.SendTo(to, datagram);
//   });
//   socket.Open(address, [&](const Endpoint& from, ByteView datagram) {
//     server.OnReceiveDatagram(from, datagram);
//   });
//   while (...) server.Update();   // more than 30 times a second
//
// Close the socket before this object goes.
class GameServer {
 public:
  struct Settings {
    std::int64_t Seed = 0;  // of the first match; those of later ones follow from it
    const vexmoorcore::LevelConfig* Level = nullptr;  // null: one that fits the mode
    std::size_t MaxClients = 1000;                    // as many as may sign in
    // One thread steps them all 30 times a second, and has a quarter of its time left with that many clients.
    std::size_t MaxMatches = 200;
    PlayerBook* Book = nullptr;  // null: everybody is a stranger
  };

  GameServer(const core::Clock& clock, GameData data, Settings settings,
             netplay::gameserver::GameServerClients::SendTo sendTo);

  // On the socket's thread.
  void OnReceiveDatagram(const core::Endpoint& from, core::ByteView datagram) {
    _clients.OnReceiveDatagram(from, datagram);
  }
  void Update();
  // Ends all matches, before the server does.
  void Close();

  const std::vector<std::unique_ptr<OnlineMatch>>& GetMatches() const { return _matches; }

 private:
  struct Newcomer {
    std::shared_ptr<netplay::gameserver::GameServerConnection> Connection;
    netplay::gameserver::ConnectionRequest Request;
    PlayerBook::Found Profile;  // invalid without a book
  };

  void Greet(std::shared_ptr<netplay::gameserver::GameServerConnection> connection);
  void FindPlace(Newcomer newcomer);
  // When there are as many matches as there may be, an address that has begun many loses one to somebody from
  // another: each newcomer's first match is its own, and one machine can make many newcomers.
  bool MakeRoom(const core::Endpoint& from);
  // Those that a match can have for this player; null for a stranger.
  std::vector<const vexmoorcore::LevelConfig*> GetLevels(
      const netplay::gameserver::ConnectionRequest& request, const PlayerProfile* profile) const;

  const core::Clock& _clock;
  const GameData _data;
  const Settings _settings;
  std::int64_t _nextSeed;
  std::int64_t _matchNumber;  // the maps take turns by it
  netplay::gameserver::GameServerClients _clients;
  core::OnceAMinute _tooManyMatches;
  std::deque<Newcomer> _newcomers;  // whom the book hasn't found yet
  std::vector<std::unique_ptr<OnlineMatch>> _matches;
};

}  // namespace nimbrel::servers
