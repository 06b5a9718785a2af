#pragma once
#include <deque>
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
  using PartyRequest = netplay::gameserver::PartyRequest;

  // Called with what a result has achieved, once it is kept.
  using Achieved = std::function<void(const std::string& playerId,
                                      const vexmoor::records::GotAchievementCompletedResponse& achievement)>;

  // Called for a player whose match is over, once its result is kept.
  using Finished = std::function<void(const std::string& playerId)>;

  // Whether the player may come into a match with that party.
  using MayPlay = std::function<bool(const std::string& playerId, const PartyRequest& party)>;

  AccountBook(AccountStore& accounts, Economy& economy, MayPlay mayPlay, Achieved onAchieved,
              Finished onFinished)
      : _accounts(accounts),
        _economy(economy),
        _mayPlay(std::move(mayPlay)),
        _onAchieved(std::move(onAchieved)),
        _onFinished(std::move(onFinished)) {}

  Found FindPlayer(const std::string& playerId, const std::string& token,
                   const std::optional<PartyRequest>& party) override;
  void OnMatchStarted(const std::string& playerId, int gameMode) override;
  void OnMatchFinished(const std::string& playerId, const MatchResult& result) override;

  void Update();
  // Before the servers end. A result that waits for the disk is nowhere else: it doesn't wait any longer.
  void Close() {
    _tryAgainAt = 0;
    Update();
  }

 private:
  using Achievements = std::vector<vexmoor::records::GotAchievementCompletedResponse>;
  // What a match has changed. Its players have seen it, so that it waits for a disk that is full.
  struct Change {
    std::string PlayerId;
    std::function<Achievements(Account& account)> Apply;
    bool IsResult = false;
  };

  std::optional<PlayerProfile> Find(const std::string& playerId, const std::string& token);
  void Add(std::function<void()> task);
  void KeepChanges();

  AccountStore& _accounts;
  Economy& _economy;
  const MayPlay _mayPlay;
  const Achieved _onAchieved;
  const Finished _onFinished;
  std::mutex _lock;
  std::vector<std::function<void()>> _tasks;
  // Of Update only.
  std::deque<Change> _changes;
  std::int64_t _tryAgainAt = 0;
};

}  // namespace nimbrel::servers
