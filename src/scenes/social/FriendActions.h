#pragma once
#include <string>
#include <string_view>

#include "platform/objects/Event.h"
#include "records/Friends.h"

namespace nimbrel::vexmoor::scenes {

// What the player does about others, the same from every screen: the lists of the account change at once, and
// the server hears of it. Should it refuse, all is as before and can be tried again. Without a connection
// nothing happens but a word about that.
struct FriendActions {
  // Friends, what they are doing, requests, invites, or who was asked: by the player, or on the server's
  // word.
  static inline platform::Event<> OnChanged;

  // Asks somebody to become a friend, once; the source is for the analytics: "socialSearch", "party".
  static bool SendRequest(const std::string& playerId, std::string_view source);
  static bool HasSentRequest(const std::string& playerId);
  static void AcceptRequest(const std::string& playerId);
  static void DeclineRequest(const std::string& playerId);
  static void DeclineAllRequests();
  static void Delete(const std::string& playerId);

  // Is in the party, or has an invite that is still good.
  static bool IsInvited(const std::string& playerId);
  // False for these, for friends who are offline, and once the party is full.
  static bool CanInvite(const std::string& playerId);
  // Into the party, which is made if there is none.
  static void Invite(const std::string& playerId);
  // Leaves the party that the player is in.
  static void AcceptInvite(const records::PartyInvite& invite);
  static void DeclineInvite(const records::PartyInvite& invite);
  static void DeclineAllInvites();

  // Once, when the client starts: hears the server.
  static void Listen();
};

}  // namespace nimbrel::vexmoor::scenes
