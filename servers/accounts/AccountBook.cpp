#include "servers/accounts/AccountBook.h"

#include "core/log/Logger.h"

namespace nimbrel::servers {

PlayerBook::Found AccountBook::FindPlayer(const std::string& playerId, const std::string& token) {
  const auto found = std::make_shared<std::promise<std::optional<PlayerProfile>>>();
  Add([=, this] { found->set_value(Find(playerId, token)); });
  return found->get_future();
}

void AccountBook::OnMatchStarted(const std::string& playerId, int gameMode) {
  Add([=, this] { Start(playerId, gameMode); });
}

void AccountBook::OnMatchFinished(const std::string& playerId, const MatchResult& result) {
  Add([=, this] { Finish(playerId, result); });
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

void AccountBook::Start(const std::string& playerId, int gameMode) {
  try {
    _accounts.Change(playerId, [&](Account& account) { _economy.StartMatch(account, gameMode); });
  } catch (const std::exception& error) {
    core::Loggers::NetworkGame.Error("The match of {0} doesn't count: {1}", playerId, error.what());
  }
}

void AccountBook::Finish(const std::string& playerId, const MatchResult& result) {
  try {
    const auto news =
        _accounts.Change(playerId, [&](Account& account) { return _economy.FinishMatch(account, result); });
    core::Loggers::NetworkGame.Info("{0} ends at place {1} with {2} crowns", playerId, result.Placement + 1,
                                    result.Crowns);
    for (const auto& achievement : news) _onAchieved(playerId, achievement);
  } catch (const std::exception& error) {
    core::Loggers::NetworkGame.Error("The result of {0} is lost: {1}", playerId, error.what());
  }
}

}  // namespace nimbrel::servers
