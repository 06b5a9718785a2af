#include "scenes/menu/PartyStage.h"

#include <utility>

namespace nimbrel::vexmoor::scenes {

PartyStage PartyStage::Of(const network::PartyModule::Party* party,
                          const netplay::gameserver::LobbyState* lobby, const std::string& ownId,
                          int ownTeam) {
  PartyStage stage;
  stage.HasRings = lobby || (party && party->Count() > 1);
  // A team of more than three has the last one in the left place.
  const auto add = [&](PartyMate mate) { (stage.Right ? stage.Left : stage.Right) = std::move(mate); };
  if (party) {
    for (const network::PlayerLobbyState& member : party->players) {
      const bool isLeader = &member == &party->players.front();
      const bool isReady = member.readyToPlay && !lobby;
      if (member.playerId == ownId) {
        stage.IsLeader = isLeader;
        stage.IsReady = isReady;
      } else {
        const PlayerInfo info{
            member.playerId,    member.username,         {}, member.level, member.progressionRating,
            member.avatarLevel, member.avatarProgression};
        add({info, records::Outfit(member.outfit), isLeader, isReady, member.state});
      }
    }
  }
  if (lobby) {
    for (const netplay::gameserver::PlayerLobbyState& player : lobby->players) {
      const records::Outfit outfit({player.avatar, player.accessoryHead, player.accessoryGlasses,
                                    player.accessoryShoes, player.accessoryBody});
      if (player.playerId == ownId) stage.OwnOutfit = outfit;
      if (player.team != ownTeam || player.playerId == ownId) continue;
      if (party && party->GetPlayerIndexInTeam(player.playerId) >= 0) continue;
      add({PlayerInfo::Of(player), outfit});
    }
  }
  return stage;
}

}  // namespace nimbrel::vexmoor::scenes
