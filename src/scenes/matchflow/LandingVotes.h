#pragma once
#include <optional>
#include <vector>

#include "engine/hux/math/Vector2D.h"
#include "netplay/messages/LobbyMessages.h"

namespace nimbrel::vexmoor::scenes {

// Where the players of a team would like to land: one wish each, in the order in which they first had one.
class LandingVotes {
 public:
  struct Vote {
    int Identity = 0;
    hux::Vector2D Spot;
  };

  // True for a player's first one.
  bool Set(int identity, hux::Vector2D spot);
  const std::vector<Vote>& All() const { return _votes; }
  // The spot of somebody else that is less than so many tiles away; of equally near ones the later.
  std::optional<hux::Vector2D> FindNear(int identity, hux::Vector2D point, float tiles) const;
  // Who came nearest to where the team lands, of several the first; nobody without votes.
  std::optional<int> FindWinner(hux::Vector2D landing) const;

 private:
  std::vector<Vote> _votes;
};

// Where everybody lands, as the lobby says it once the votes are counted.
struct Landings {
  std::optional<hux::Vector2D> Own;    // the middle of the team
  std::vector<hux::Vector2D> Enemies;  // one for each other team

  static Landings Of(const netplay::gameserver::LobbyState& lobby, int ownTeam);
};

// Which of the own team's mates that is, by identity from 0 on. Nothing for oneself and for strangers.
std::optional<int> GetMateIndex(const netplay::gameserver::LobbyState& lobby, int ownTeam, int ownIdentity,
                                int identity);

}  // namespace nimbrel::vexmoor::scenes
