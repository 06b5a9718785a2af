#pragma once
#include <map>
#include <string>

#include "records/servers/AccountMessages.h"

namespace nimbrel::vexmoor::network {

// What the player has chosen and the server may not know yet: the last choice of each kind, as its request.
// It stays on the device until the server has answered, also when the game ends before that. What is done for
// a reward stays, too, as often as it was done.
class KeptChoices {
 public:
  void Keep(int requestType, const std::string& text);
  void KeepOneMore(int requestType, const std::string& text);
  // What has to be said again on a new connection.
  std::multimap<int, std::string> All() const;
  // Each request that has left, and each of its answers: of choices only the last one counts.
  void OnSent(int requestType) { ++_unanswered[requestType]; }
  void OnAnswered(int requestType);
  bool IsUnanswered(int requestType) const { return _unanswered.contains(requestType); }
  void OnDisconnected() { _unanswered.clear(); }

  // The server tells the account as it knows it: the player's choices take their place in it.
  void ApplyTo(records::AuthenticationResponse& account) const;

 private:
  std::map<int, int> _unanswered;  // on this connection
};

}  // namespace nimbrel::vexmoor::network
