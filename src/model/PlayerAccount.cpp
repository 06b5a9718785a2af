/*
 * Fills the account from what the server sends, answers questions about it and tells listeners of
 * changes through PlayerProperties. Id, token and name are read from the device on first use and
 * then cached, so their setters write both the store and the cache. GiveReward adds a grant to
 * balances, level, items and animals, and reports upgrades only after that. Products, leagues and
 * achievements are looked up in the tables of Config, friends in Storage.
 */
#include "model/PlayerAccount.h"

#include <algorithm>
#include <numeric>

#include "config/Achievements.h"
#include "config/Config.h"
#include "core/log/Logger.h"
#include "describe/Json.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "model/Animals.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "model/VexRemoteConfig.h"
#include "services/GameService.h"

namespace nimbrel::vexmoor::model {

using config::Config;
using core::Loggers;
using platform::Preferences;
using platform::ProtectedStore;
using records::StoreConfiguration;

// ---------------------------------------------------------------- who it is

namespace {

constexpr std::string_view PlayerIdKey = "playerId";
constexpr std::string_view AuthTokenKey = "token";
constexpr std::string_view PushTokenKey = "pushToken";

}  // namespace

const std::string& PlayerAccount::GetPlayerId() const {
  // The optional tells "not read yet" from "read, but empty", so a device without an account isn't
  // asked again on each call.
  if (!_playerId) _playerId = Preferences::GetString(PlayerIdKey);
  return *_playerId;
}

const std::string& PlayerAccount::GetAuthToken() const {
  if (!_authToken) _authToken = ProtectedStore::Get(AuthTokenKey);
  return *_authToken;
}

void PlayerAccount::SetIdentity(const std::string& playerId, const std::string& authToken) {
  // Two files: in between there is no account, rather than one with another's token.
  if (GetPlayerId() != playerId && !GetPlayerId().empty()) {
    // The old id has to be off the device before the new token is written. If the app ends after
    // this Save, the next start finds an empty id and so no account. For the same player the id
    // stays, and only the token is renewed.
    Preferences::Delete(PlayerIdKey);
    Preferences::Save();
  }
  // Written before the id, so that no id is stored ahead of its token.
  ProtectedStore::Set(AuthTokenKey, authToken);
  _authToken = authToken;
  Preferences::SetString(PlayerIdKey, playerId);
  Preferences::Save();
  _playerId = playerId;
}

const std::string& PlayerAccount::GetUsername() const {
  if (!_username) _username = Preferences::GetString("username");
  return *_username;
}

void PlayerAccount::SetUsername(const std::string& username) {
  Preferences::SetString("username", username);
  _username = username;
  PlayerProperties::OnPropertyChanged(PlayerProperty::Username, ChangeSource::System, std::nullopt);
}

int PlayerAccount::GetUsernameCode() const {
  // Here 0 stands for "not read yet", so a stored code of 0 is looked up again on each call.
  if (_usernameCode == 0) _usernameCode = Preferences::GetInt("usernameCode");
  return _usernameCode;
}

void PlayerAccount::SetUsernameCode(int code) {
  Preferences::SetInt("usernameCode", code);
  _usernameCode = code;
}

std::string PlayerAccount::GetPushToken() {
  return ProtectedStore::Get(PushTokenKey);
}

void PlayerAccount::SetPushToken(const std::string& token) {
  ProtectedStore::Set(PushTokenKey, token);
}

bool PlayerAccount::IsNotMeOrFriend(const std::string& otherId) const {
  return otherId != GetPlayerId() && !Storage::Instance().FriendsState->GetFriendForId(otherId);
}

// ---------------------------------------------------------------- coins, gems, levels

int* PlayerAccount::AmountOf(ECurrency currency) {
  if (currency == ECurrency::COINS) return &SoftCurrency;
  if (currency == ECurrency::GEMS) return &HardCurrency;
  // For any other currency GetCurrencyAmount then gives 0, and SetCurrencyAmount changes nothing
  // and tells nobody.
  Loggers::System.Error("Missing currency check {0}", static_cast<int>(currency));
  return nullptr;
}

int PlayerAccount::GetCurrencyAmount(ECurrency currency) const {
  // The cast only lets a const method share AmountOf. Nothing is written through the pointer, and
  // it has to stay that way.
  const int* const amount = const_cast<PlayerAccount*>(this)->AmountOf(currency);
  return amount ? *amount : 0;
}

void PlayerAccount::SetCurrencyAmount(ECurrency currency, int value, ChangeSource source) {
  int* const amount = AmountOf(currency);
  if (!amount) return;
  // The exchange stores the new value and gives back the old one: from 100 to 70 the delta is -30.
  // Listeners are called afterwards, so they already find the new balance.
  const int delta = value - std::exchange(*amount, value);
  const auto property = currency == ECurrency::COINS ? PlayerProperty::Coins : PlayerProperty::Gems;
  PlayerProperties::OnPropertyChanged(property, source, delta);
}

void PlayerAccount::SetLevel(int newLevel, bool allowShowLevelUpPopup) {
  // The level starts at 0, so the first one from the server counts as a rise too;
  // allowShowLevelUpPopup lets the caller keep that quiet. Listeners of PlayerProperties hear
  // nothing from here, GiveReward tells them itself.
  const bool hasRisen = newLevel > std::exchange(_level, newLevel);
  if (hasRisen && allowShowLevelUpPopup && VexRemoteConfig::Instance().GetValueBool("show_levelup_popup")) {
    OnLevelUp();
  }
}

bool PlayerAccount::IsMaxLevel() const {
  return _level == Config::Instance()->AwardConfig->MaxLevel;
}

// ---------------------------------------------------------------- rewards

void PlayerAccount::GiveReward(const records::RewardContainer& reward, ChangeSource source) {
  // Shared by coins and gems. An amount of -50 lowers the balance by 50, listeners get -50, and
  // the analytics get 50 as spent. An amount of 0 is passed over without a word.
  const auto earn = [&](int amount, int& balance, PlayerProperty property, std::string_view name) {
    if (amount == 0) return;
    balance += amount;
    PlayerProperties::OnPropertyChanged(property, source, amount);
    // What an offer of the day costs comes as a negative reward.
    amount > 0 ? VexAnalytics::EarnCurrency(name, amount) : VexAnalytics::SpendCurrency(name, -amount);
  };
  earn(reward.SoftCurrencyReward, SoftCurrency, PlayerProperty::Coins, VexAnalytics::Coins);
  earn(reward.HardCurrencyReward, HardCurrency, PlayerProperty::Gems, VexAnalytics::Gems);
  Spins += reward.SpinReward;

  if (reward.ExperienceReward > 0) {
    // The server sends both the gain and the new total. The total is stored, so earlier
    // differences can't add up; the gain is only for the listeners. The level below works the same
    // way.
    _experience = reward.TotalExperience;
    PlayerProperties::OnPropertyChanged(PlayerProperty::Experience, source, reward.ExperienceReward);
    if (reward.LevelReward > 0) {
      SetLevel(reward.TotalLevel, true);
      PlayerProperties::OnPropertyChanged(PlayerProperty::Level, source, reward.LevelReward);
    }
  }

  const auto store = Config::Instance()->StoreConfiguration;
  for (const int id : reward.Items) {
    const auto product = store->GetProduct(id);
    // An id that the store doesn't know, or a fake product, is skipped, and the rest of the reward
    // is still given.
    if (!product || product->IsFake()) continue;
    if (!product->IsConsumable()) {
      if (StoreConfiguration::IsAvatar(id)) Animals::SetAnimalUnseen(id);
      // Being a set, it holds an item once even if it is granted again.
      ItemsOwned.insert(id);
    } else if (int* const count = Consumables.Find(id)) {
      // Counts one for each time the id is listed, so an id that comes twice adds two.
      ++*count;
    }
  }

  for (const auto& [animal, rewarded] : reward.gachaRewarded) {
    // An animal that the player didn't have yet gets its entry here. Unlike experience, these
    // numbers are increases and are added to what is there.
    records::GachaStatus& status = Gacha[animal];
    status.count += rewarded.count;
    status.level += rewarded.level;
  }
  // Has to follow the changes above, because CanAffordUpgrade looks at this account and should
  // find the new coins and stars.
  SendAnalyticsForReadyUpgrades(reward.gachaRewarded);
  SendAnalyticsForUpgradedAnimals();
}

bool PlayerAccount::Owns(int productId) const {
  const auto product = Config::Instance()->StoreConfiguration->GetProduct(productId);
  return IsItemBought(productId) || (product && product->IsPreOwned());
}

void PlayerAccount::SendAnalyticsForReadyUpgrades(const records::GachaMap& animals) const {
  for (const auto& [animal, ignored] : animals) {
    if (Animals::CanAffordUpgrade(*this, animal)) BaseAnalyticCall::LogEvent("animalupgrade_upgrade_ready");
  }
}

void PlayerAccount::SendAnalyticsForUpgradedAnimals() const {
  for (const auto& [animal, status] : Gacha) {
    // The stored level counts from 0, the reported one from 1. A stored 3 reports 4, 3 and 2; a
    // stored 0 reports nothing.
    for (int level = status.level + 1; level > 1; --level) {
      BaseAnalyticCall::LogEvent(fmt::format("animalupgrade_upgraded_{}", level));
    }
  }
}

// ---------------------------------------------------------------- animals and crowns

records::Outfit& PlayerAccount::GetSelectedOutfit() {
  // A negative index becomes a huge number in this cast, so the one comparison below catches it as
  // well.
  const auto index = static_cast<std::size_t>(SelectedOutfitIndex);
  if (index < Outfits.size()) return Outfits[index];
  // Before the server has answered, or after it sent no such outfit.
  SelectedOutfitIndex = static_cast<int>(Outfits.size());
  // The index was set to the old size, which is where the new outfit lands: with 2 outfits and
  // index 5 it becomes 2. The reference points into Outfits, so it must not be held while that
  // list changes.
  return Outfits.emplace_back(records::Outfit::GetDefaultOutfit());
}

int PlayerAccount::GetAvatarLevel(int avatarId) const {
  // Find is used so that asking about an animal without an entry doesn't add one.
  const records::GachaStatus* const status = Gacha.Find(avatarId);
  return status ? status->level : 0;
}

int PlayerAccount::GetProgressionForAnimal(int avatarId) const {
  const int* const crowns = _progressionPerAnimal.Find(avatarId);
  return crowns ? *crowns : 0;
}

int PlayerAccount::GetTotalProgressionRating() const {
  return std::accumulate(_progressionPerAnimal.begin(), _progressionPerAnimal.end(), 0,
                         [](int sum, const auto& animal) { return sum + animal.second; });
}

bool PlayerAccount::HasClaimedProgressionStep(records::ProgressionPathLeague league) const {
  const auto& claimed = ClaimedProgressionPathSteps;
  return std::find(claimed.begin(), claimed.end(), static_cast<int>(league)) != claimed.end();
}

int PlayerAccount::GetClaimableProgressionPathLeague() const {
  return Config::Instance()->AwardConfig->ProgressionPath.GetClaimableLeague(GetTotalProgressionRating(),
                                                                             ClaimedProgressionPathSteps);
}

bool PlayerAccount::ShouldRequestProgressionPathStatus() const {
  // Exactly 60 seconds is still too early. Asking doesn't start the minute anew: whoever sends the
  // request must call RequestedProgressionPathStatus.
  return services::Clock::Steady().Now() - _lastRequestedProgressionPathStatus > std::chrono::seconds(60);
}

void PlayerAccount::RequestedProgressionPathStatus() {
  _lastRequestedProgressionPathStatus = services::Clock::Steady().Now();
}

// ---------------------------------------------------------------- quests and rewards of the day

void PlayerAccount::SetQuests(std::vector<Quest> quests) {
  // The new list replaces the old one whole, nothing is merged. Only one earlier list is kept, so
  // a second call loses the one before.
  PreviousQuests = std::exchange(_quests, std::move(quests));
}

bool PlayerAccount::QuestIsCompleted() const {
  return CrownBoxQuest && CrownBoxQuest->progression.state == Quest::State::Completed;
}

int PlayerAccount::NumberOfQuestOnCooldown() const {
  // Done is the state after Completed: a completed quest still waits to be claimed and isn't on
  // cooldown yet.
  return CrownBoxQuest && CrownBoxQuest->progression.state == Quest::State::Done ? 1 : 0;
}

void PlayerAccount::SetGifts(std::optional<std::vector<records::GiftModel>> gifts) {
  // Without a list the known gifts stay, while an empty list clears them.
  if (gifts) GiftsReceived.GiftsReceived = *std::move(gifts);
  // Asked first because the JSON would otherwise be built on each call, even when no debug lines
  // are written.
  if (Loggers::Player.Writes(core::LogLevel::Debug)) {
    Loggers::Player.Debug("Got Gifts state {0}", describe::WriteJson(GiftsReceived).dump());
  }
}

void PlayerAccount::SetConsecutiveLoginState(std::optional<records::ConsecutiveLogin> active,
                                             std::optional<int> count, std::int64_t minutesBeforeNew,
                                             int topCount) {
  MinutesBeforeNewConsecutiveLogin = minutesBeforeNew;
  CurrentConsecutiveLogin = active;
  ConsecutiveLoginCount = count.value_or(0);
  // A number from the server: beyond all dates stands for the last one.
  const core::Time now = services::Clock::Now();
  const auto untilLatest = std::chrono::duration_cast<std::chrono::minutes>(core::LatestTime - now);
  // Clamped before the addition, which could overflow otherwise. -5 minutes means now, and 90
  // means in an hour and a half. MinutesBeforeNewConsecutiveLogin keeps the number as it came.
  NextConsecutiveLoginUnlockAt =
      now + std::clamp(std::chrono::minutes(minutesBeforeNew), std::chrono::minutes(0), untilLatest);
  TopConsecutiveLoginCount = topCount;
}

void PlayerAccount::CountGame(int gameMode, std::int64_t match) {
  // The preference holds an int, so the seed is cut to that size, both when it is stored and when
  // it is compared.
  const int id = static_cast<int>(match);
  // Only the last match is remembered, which is enough for a player who comes back into it. After
  // another match in between, the first would count again.
  if (LastGameCounted.Get() == id) return;
  LastGameCounted.Set(id);
  Preference<int>* const ofMode = gameMode == 0   ? &SoloGamesPlayed
                                  : gameMode == 1 ? &TeamGamesPlayed
                                                  : nullptr;
  // Modes other than 0 and 1 have no counter of their own and only raise the totals below.
  if (ofMode) ofMode->Set(ofMode->Get() + 1);
  GamesPlayed.Set(GamesPlayed.Get() + 1);
  ++GamesPlayedThisSession;
}

// ---------------------------------------------------------------- icons

bool PlayerAccount::HasManuallyAddedIcon(int iconId) const {
  return std::find(IconsManuallyAdded.begin(), IconsManuallyAdded.end(), iconId) != IconsManuallyAdded.end();
}

void PlayerAccount::AddManuallyAddedIconForAchievement(int achievementId, int stepIndex) {
  const auto awards = Config::Instance()->AwardConfig;
  const records::AchievementConfig* const achievement = awards->GetAchievement(achievementId);
  const records::AchievementStep* const step = achievement ? achievement->GetStep(stepIndex) : nullptr;
  // An unknown achievement or a step that it doesn't have ends here, with neither icon nor
  // unlocking.
  if (!step) return;
  // An icon may get into the list twice; HasManuallyAddedIcon only looks for the first.
  if (step->PlayerIcon > 0) IconsManuallyAdded.push_back(step->PlayerIcon);
  services::GameService& phone = services::GameService::Instance();
  // Comes after the icon, which the player also gets where there is no game service.
  if (!phone.IsValid() || !platform::Device::IsMobile()) return;
  const std::string id = config::GetPlatformAchievementId(*step, platform::Device::Kind);
  if (!id.empty()) phone.UnlockAchievement(id);
}

records::IconOwner PlayerAccount::GetIconOwner() const {
  // Both functions hold a pointer to this account and ask it when they are called, so the result
  // must not outlive it.
  return {_level, Prestige, [this](int icon) { return HasManuallyAddedIcon(icon); },
          [this](int product) { return IsItemBought(product); }};
}

}  // namespace nimbrel::vexmoor::model
