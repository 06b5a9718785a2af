#pragma once
#include <optional>
#include <string>

#include "network/PartyModule.h"
#include "records/Outfit.h"
#include "scenes/common/PlayerInfoHandler.h"

namespace nimbrel::vexmoor::scenes {

// Somebody beside the player: a member of the party, or a team mate whom the next match has brought.
struct PartyMate {
  PlayerInfo Info;
  records::Outfit Outfit;
  bool IsLeader = false, IsReady = false;
  netplay::partyserver::PlayerState State = netplay::partyserver::PlayerState::ONLINE;
};

// Who stands where on the main menu.
struct PartyStage {
  // Rings tell the players apart. Somebody who is alone has none.
  bool HasRings = false;
  bool IsLeader = false, IsReady = false;  // the player
  std::optional<PartyMate> Right, Left;    // in this order
  // The player's, as the lobby has it. Whoever only looks on is somebody else there.
  std::optional<records::Outfit> OwnOutfit;

  // The party may be null. A lobby's team mates stand beside its members; while there is one, nobody is asked
  // to be ready.
  static PartyStage Of(const network::PartyModule::Party* party, const netplay::gameserver::LobbyState* lobby,
                       const std::string& ownId, int ownTeam);
};

}  // namespace nimbrel::vexmoor::scenes
