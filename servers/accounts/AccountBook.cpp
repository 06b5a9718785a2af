#include "servers/accounts/AccountBook.h"

#include "core/log/Logger.h"

namespace nimbrel::servers {

namespace {

constexpr std::int64_t TryAgainAfter = 5000;  // ms
constexpr std::size_t MostChanges = 10'000;

}  // namespace

PlayerBook::Found AccountBook::FindPlayer(const std::string& playerId, const std::string& token,
                                          const std::optional<PartyRequest>& party) {
  const auto found = std::make_shared<std::promise<std::optional<PlayerProfile>>>();
  Add([=, this] {
    KeepChanges();
    auto profile = Find(playerId, token);
    if (profile) profile->IsOfAnotherParty = party && !_mayPlay(playerId, *party);
    found->set_value(std::move(profile));
  });
  return found->get_future();
}

void AccountBook::OnMatchStarted(const std::string& playerId, int gameMode) {
  Add([=, this] {
    _changes.push_back({playerId, [=, this](Account& account) {
                          _economy.StartMatch(account, gameMode);
                          return Achievements();
                        }});
  });
}

void AccountBook::OnMatchFinished(const std::string& playerId, const MatchResult& result) {
  core::Loggers::NetworkGame.Info("{0} ends at place {1} with {2} crowns", playerId, result.Placement + 1,
                                  result.Crowns);
  Add([=, this] {
    _changes.push_back(
        {playerId, [=, this](Account& account) { return _economy.FinishMatch(account, result); }, true});
  });
}

void AccountBook::Add(std::function<void()> task) {
  const std::lock_guard lock(_lock);
  _tasks.push_back(std::move(task));
}

void AccountBook::Update() {
  std::vector<std::function<void()>> tasks;
  {
    const std::lock_guard lock(_lock);
    tasks.swap(_tasks);
  }
  for (const auto& task : tasks) task();
  KeepChanges();
}

void AccountBook::KeepChanges() {
  if (_changes.empty() || _economy.Now() < _tryAgainAt) return;
  std::deque<Change> failed;
  std::vector<std::pair<std::string, Achievements>> news;
  std::vector<std::string> finished;
  _accounts.Gather();
  for (const Change& change : _changes) {
    try {
      news.emplace_back(change.PlayerId, _accounts.Change(change.PlayerId, change.Apply));
      if (change.IsResult) finished.push_back(change.PlayerId);
    } catch (const Refusal&) {
      core::Loggers::NetworkGame.Info("{0} is gone, and a match doesn't count", change.PlayerId);
    } catch (const std::exception& error) {
      core::Loggers::NetworkGame.Error("A match of {0} waits: {1}", change.PlayerId, error.what());
      failed.push_back(change);
    }
  }
  if (_accounts.Keep()) {
    _changes = std::move(failed);
    for (const auto& [playerId, achievements] : news) {
      for (const auto& achievement : achievements) _onAchieved(playerId, achievement);
    }
    for (const std::string& playerId : finished) _onFinished(playerId);
  }
  if (_changes.empty()) return;
  _tryAgainAt = _economy.Now() + TryAgainAfter;
  while (_changes.size() > MostChanges) _changes.pop_front();
}

std::optional<PlayerProfile> AccountBook::Find(const std::string& playerId, const std::string& token) {
  Account account;
  try {
    if (!_accounts.IsToken(playerId, token)) return std::nullopt;
    account = _accounts.Get(playerId);
  } catch (const std::exception& error) {
    core::Loggers::NetworkGame.Error("{0} can't play: {1}", playerId, error.what());
    return std::nullopt;
  }
  const auto& shown = account.Shown;
  const auto& outfit = account.GetOutfit();
  const auto* const status = shown.GachaStatus.Find(outfit.Avatar());
  const int* const crowns = shown.progressionPerAnimal.Find(outfit.Avatar());
  PlayerProfile profile;
  profile.Info.Name = shown.Username;
  profile.Info.Avatar = outfit.Avatar();
  profile.Info.AccessoryHead = outfit.Hat();
  profile.Info.AccessoryBody = outfit.Chest();
  profile.Info.AccessoryGlasses = outfit.Glasses();
  profile.Info.AccessoryShoes = outfit.Feet();
  profile.Info.IsHuman = true;
  profile.Info.ProgressionPathRatingAtStart = account.GetCrowns();
  profile.Info.Level = status ? status->level : 0;
  profile.Level = shown.Level;
  profile.AvatarCrowns = crowns ? *crowns : 0;
  profile.Quests.Quests =
      shown.QuestProgressions.value_or(std::vector<vexmoor::records::Quest::Progression>());
  // A box has to be unlocked before it can be earned.
  profile.Quests.CrownBoxQuest = shown.DailyGachaQuest;
  profile.IsFirstMatch = shown.gamesPlayed == 0;
  profile.League = _economy.GetLeague(account);
  return profile;
}

}  // namespace nimbrel::servers
