#pragma once
#include <functional>
#include <mutex>
#include <vector>

#include "servers/accounts/AccountStore.h"
#include "servers/accounts/Economy.h"
#include "servers/match/PlayerBook.h"

namespace nimbrel::servers {

// The accounts as game servers need them. Matches have a thread of their own: what they ask and tell waits
// for Update, on the thread of the accounts.
class AccountBook final : public PlayerBook {
 public:
  // Called with what a result has achieved, once it is kept.
  using Achieved = std::function<void(const std::string& playerId,
                                      const vexmoor::records::GotAchievementCompletedResponse& achievement)>;

  AccountBook(AccountStore& accounts, Economy& economy, Achieved onAchieved)
      : _accounts(accounts), _economy(economy), _onAchieved(std::move(onAchieved)) {}

  Found FindPlayer(const std::string& playerId, const std::string& token) override;
  void OnMatchStarted(const std::string& playerId, int gameMode) override;
  void OnMatchFinished(const std::string& playerId, const MatchResult& result) override;

  void Update();

 private:
  std::optional<PlayerProfile> Find(const std::string& playerId, const std::string& token);
  void Start(const std::string& playerId, int gameMode);
  void Finish(const std::string& playerId, const MatchResult& result);
  void Add(std::function<void()> task);

  AccountStore& _accounts;
  Economy& _economy;
  const Achieved _onAchieved;
  std::mutex _lock;
  std::vector<std::function<void()>> _tasks;
};

}  // namespace nimbrel::servers
