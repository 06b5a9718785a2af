#pragma once
#include <string>
#include <vector>

#include "core/time/Clock.h"
#include "netplay/party/PartyServerMessage.h"
#include "network/GameServerModule.h"
#include "network/PartyModule.h"
#include "records/servers/PlayMessages.h"

namespace nimbrel::vexmoor::network {

// The search for a match, from the play button until its players are together: alone, as the leader of a
// party, or as a member who is told where to go.
//
//   FindingBase::Instance().StartConnectToGameServer(records::GetGameServerRequest(gameMode));
//
// It opens the screen "findinggame" by itself. That one shows what stands here, leads on once the players are
// together, and calls Cancel for its button. A search that fails says why in a dialogue, and leads back to
// the main menu.
class FindingBase : public navigation::GameNetworkListener<GameServerMessage> {
 public:
  using FindingGameState = network::FindingGameState;

  // On the object "Globals"; made there if need be.
  static FindingBase& Instance();

  // Two quick taps on a play button mean one: false for the second.
  static bool TakeStartTap(core::Ticks apart = std::chrono::seconds(1));
  void StartConnectToGameServer(const records::GetGameServerRequest& request);
  // The player has had enough. A party hears of it.
  void Cancel();

  // A match goes on without the player. Mates of the same party may still be fighting there.
  void OnMatchLost();
  bool CanReturnToMatch() const;
  void ReturnToMatch();

  FindingGameState GetState() const { return _known.Search.State; }

  // --- its side of Together: what it sees, and the steps that it takes

  void Look();
  // For a party whose members are all ready.
  void BeginPartySearch();
  void AskForMatch();
  // A leader tells the others where to go.
  void CallMates();
  void FollowLeader();
  void LeaveSearch();
  void FailSearch();

  // What the screen shows; after each change OnChanged.
  int PlayersFound = 0, PlayersWanted = 0;  // 0: not known
  platform::Event<> OnChanged;

  void OnWake() override;
  void OnPause(bool paused) override;
  void GameServerCallback(const GameServerMessage& message) override;

 private:
  // From the party, whose leader's search this follows.
  void HandlePartyServerMessage(const PartyServerMessage& message);
  bool SaysNo(const PartyServerMessage& message) const;
  // A match's server speaks all the time.
  bool WasSilent() const;
  void SetState(FindingGameState state);
  void BeginSearch();
  void OnReply(const core::Response& reply);
  void ConnectToGameServer(model::GameServerTarget target);
  // Says why, and ends the search.
  void Fail(const std::string& headerTerm, const std::string& bodyTerm);
  void EndSearch();
  void LeaveServer();

  static inline Handle<FindingBase> _instance;
  Wanted& _wanted = Together::Instance().Wants;
  Known& _known = Together::Instance().Knows;
  records::GetGameServerRequest _request;  // of the last search
  std::vector<std::string> _awaited;       // by a leader at the match, until all are there
  core::Time _pausedAt{};
};

}  // namespace nimbrel::vexmoor::network
