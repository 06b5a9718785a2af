#pragma once
#include <functional>

#include "servers/accounts/AccountStore.h"
#include "servers/accounts/Economy.h"
#include "servers/match/PlayerBook.h"

namespace nimbrel::servers {

// The accounts as game servers need them.
class AccountBook final : public PlayerBook {
 public:
  // Called with what a result has achieved, once it is kept.
  using Achieved = std::function<void(const std::string& playerId,
                                      const vexmoor::records::GotAchievementCompletedResponse& achievement)>;

  AccountBook(AccountStore& accounts, Economy& economy, Achieved onAchieved)
      : _accounts(accounts), _economy(economy), _onAchieved(std::move(onAchieved)) {}

  std::optional<PlayerProfile> FindPlayer(const std::string& playerId, const std::string& token) override;
  void OnMatchStarted(const std::string& playerId, int gameMode) override;
  void OnMatchFinished(const std::string& playerId, const MatchResult& result) override;

 private:
  AccountStore& _accounts;
  Economy& _economy;
  const Achieved _onAchieved;
};

}  // namespace nimbrel::servers
