/*
 * Describes the messages that lead a player to a match server or a party server, pass on party
 * invites and announce maintenance. Requests set their message type and arguments on construction,
 * responses begin with defaults, and Fields() maps the members to keys. An invite sent as
 * InviteFriendToPartyRequest has its counterpart in ReceivePartyInviteResponse, which uses other
 * keys.
 */
#pragma once
#include <cstdint>
#include <string>
#include <utility>

#include "core/json/JsonMessages.h"
#include "engine/vexmoorcore/Common.h"
#include "records/Friends.h"
#include "records/servers/RequestTypes.h"

// The way into matches and parties, and the connection itself. How to use these records: AccountMessages.h.
namespace nimbrel::vexmoor::records {

struct GetGameServerRequest : core::Request {
  int GameMode = 0;      // 0: solo, 1: team
  int PartyMembers = 0;  // of a leader only
  // Taken from the constant this client was built with, so callers need not pass it.
  int EngineVersion = vexmoorcore::EngineVersion;

  // Takes the mode only, and {} makes that 0, solo. A party leader's PartyMembers has to be
  // assigned afterwards, before the request is sent.
  explicit GetGameServerRequest(int gameMode = {})
      : Request(VexRequestTypes::Normal::RequestGame), GameMode(gameMode) {}

  static constexpr auto Fields() {
    using S = GetGameServerRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::GameMode), Field("d", &S::PartyMembers),
                                           Field("e", &S::EngineVersion));
  }
};

struct GetGameServerResponse : core::Response {
  std::string Address;
  // Wider than the std::uint16_t of Ports: 70000 fits here, but would become 4464 there.
  int Port = 0;
  int GameMode = 0;
  int PartyMembers = 0;

  static constexpr auto Fields() {
    using S = GetGameServerResponse;
    using describe::Field;
    // The party's size is "e" here but "d" in the request, whose "e" is the engine version.
    return describe::Extend<core::Response>(Field("a", &S::Address), Field("b", &S::Port),
                                            Field("c", &S::GameMode), Field("e", &S::PartyMembers));
  }
};

struct GetPartyServerResponse : core::Response {
  std::string serverAddress;

  static constexpr auto Fields() {
    using S = GetPartyServerResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::serverAddress));
  }
};

struct InviteFriendToPartyRequest : core::Request {
  std::string friendId;
  std::string partyServerAddress;
  std::string partyId;

  // Three strings in a row: the compiler will not notice if they are swapped, so keep to friend,
  // server address, party.
  explicit InviteFriendToPartyRequest(std::string itsFriendId = {}, std::string itsPartyServerAddress = {},
                                      std::string itsPartyId = {})
      : Request(VexRequestTypes::Normal::InviteFriendToParty),
        friendId(std::move(itsFriendId)),
        partyServerAddress(std::move(itsPartyServerAddress)),
        partyId(std::move(itsPartyId)) {}

  static constexpr auto Fields() {
    using S = InviteFriendToPartyRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::friendId), Field("b", &S::partyServerAddress),
                                           Field("c", &S::partyId));
  }
};

// Said by the server: a friend asks the player into a party.
struct ReceivePartyInviteResponse : core::Response, PartyInvite {
  static constexpr auto Fields() {
    using S = ReceivePartyInviteResponse;
    using describe::Field;
    // The four members are inherited, and Extend names core::Response alone. PartyInvite's fields
    // are therefore listed by hand, and one added there stays out of the message until it is
    // listed here.
    return describe::Extend<core::Response>(Field("p", &S::playerId), Field("n", &S::inviterUsername),
                                            Field("a", &S::serverAddress), Field("i", &S::partyId));
  }
};

// Said by the server: it will be gone for a while.
struct MaintenanceResponse : core::Response {
  std::string message;
  std::int64_t secondsRemaining = 0;

  static constexpr auto Fields() {
    using S = MaintenanceResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::message), Field("b", &S::secondsRemaining));
  }
};

}  // namespace nimbrel::vexmoor::records
