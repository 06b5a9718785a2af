/*
 * Decides from a message's type and its sender whether the body its receivers read is present,
 * looking at presence only except for the result inside an exit answer.
 */
#include "netplay/messages/GameServerMessage.h"

namespace nimbrel::netplay::gameserver {

bool HasBody(const GameServerMessage& message, Sender sender) {
  const bool fromServer = sender == Sender::Server;
  switch (message.type) {
    case MessageType::INVALID:
      // A client's frame passes with either byte string alone and fails with neither; from the
      // server this type needs no body.
      return fromServer || message.controlData || message.confirmedStates;
    case MessageType::CONNECT:
      return fromServer || message.connectionRequest;
    case MessageType::GAME_STATE_CHANGE:
      return message.gameStateUpdate.has_value();
    case MessageType::DISCONNECTED:
      return !fromServer || message.disconnectedMessage;
    case MessageType::PARTY_ASSEMBLY_STATE:
      return message.partyAssemblyMessage.has_value();
    case MessageType::PING_SERVER:
      return message.ping.has_value();
    case MessageType::ACK:
      return message.ackMessage.has_value();
    case MessageType::SERVER_STATE:
      return message.stateData.has_value();
    case MessageType::MAP_VOTING:
      return message.mapVoteMessage.has_value();
    case MessageType::SET_SPAWN_POSITIONS:
      return message.setSpawnPositionsMessage.has_value();
    case MessageType::RELIABLE_SERVER_STATE:
      return message.eventData.has_value();
    case MessageType::UPDATE_PLAYER_COUNT:
      return message.updatePlayerCount.has_value();
    case MessageType::EXIT:
      // The order matters: && stops at an empty exitResponse, which must not be dereferenced. A
      // result that tests false fails like a missing body.
      return !fromServer || (message.exitResponse && message.exitResponse->result);
    // Types without a case end here, HEARTBEAT and PING_CLIENT among them, so a newly added type
    // passes unchecked until it gets a case.
    default:
      // LOBBY_STATE too: without a lobby it still says that the server is there.
      return true;
  }
}

}  // namespace nimbrel::netplay::gameserver
