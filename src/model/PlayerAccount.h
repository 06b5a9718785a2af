#pragma once
#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "core/time/Dates.h"
#include "model/Countdowns.h"
#include "model/PlayerProperties.h"
#include "model/Preference.h"
#include "records/DailyRewards.h"
#include "records/Outfit.h"
#include "records/PlayerIconConfiguration.h"
#include "records/Product.h"
#include "records/Quests.h"

namespace nimbrel::vexmoor::model {

// The player's account as this device knows it. The server owns every value: its replies fill this in, and
// nothing here makes something of its own, except for counting matches. Some values are kept on the device,
// so that they are known before the server has answered.
//
// Ask Storage::Instance().PlayerAccount for it; hear of changes by PlayerProperties.
class PlayerAccount {
 public:
  using ECurrency = records::Product::ECurrency;
  using Quest = records::Quest;

  // --- who it is; kept on the device

  // Empty without an account.
  const std::string& GetPlayerId() const;
  // Secret: it never gets into a log line.
  const std::string& GetAuthToken() const;
  // The account of this device from now on. Whenever the app is ended, the next start finds either both of
  // them or no account.
  void SetIdentity(const std::string& playerId, const std::string& authToken);

  const std::string& GetUsername() const;
  void SetUsername(const std::string& username);
  int GetUsernameCode() const;
  void SetUsernameCode(int code);
  // For push notices; secret too. Empty when there is none.
  static std::string GetPushToken();
  static void SetPushToken(const std::string& token);

  std::int64_t FacebookId = 0;
  bool SetBackEndGoogleId = false;  // linked to a player of the phone's game service
  bool SetBackEndAppleId = false;
  int Country = 0;
  bool IsNotMeOrFriend(const std::string& otherId) const;
  int Icon = 0;
  std::vector<int> IconsManuallyAdded;
  bool HaveFreeNameChange = false;
  int NumberOfUnreadNewsfeedItems = 0;

  // --- coins and gems

  int SoftCurrency = 0;  // coins; set without telling anybody
  int HardCurrency = 0;  // gems
  int Spins = 0;

  int GetCurrencyAmount(ECurrency currency) const;
  void SetCurrencyAmount(ECurrency currency, int value, ChangeSource source);
  bool CanBuy(ECurrency currency, int price) const { return GetCurrencyAmount(currency) >= price; }

  // --- level

  int GetLevel() const { return _level; }
  void SetLevel(int newLevel, bool allowShowLevelUpPopup);
  // The screen for a new level is due.
  static inline platform::Event<> OnLevelUp;
  bool IsMaxLevel() const;
  bool IsLevelOrAboveCheckPrestige(int level, int prestige) const {
    return Prestige > prestige || (Prestige == prestige && _level >= level);
  }
  int GetExperience() const { return _experience; }
  void SetExperience(int experience) { _experience = experience; }
  int Rating = 0;
  int League = 0;
  int Prestige = 0;

  // What the server has granted, whatever for.
  void GiveReward(const records::RewardContainer& reward, ChangeSource source);

  // --- things and animals

  std::set<int> ItemsOwned;  // product ids
  // How many of each product that is used up.
  describe::OrderedMap<int, int> Consumables;
  int GetItemsOwned() const { return static_cast<int>(ItemsOwned.size()); }
  bool IsItemBought(int productId) const { return ItemsOwned.contains(productId); }
  // Bought or won, or everybody's from the start.
  bool Owns(int productId) const;

  std::vector<records::Outfit> Outfits;
  int SelectedOutfitIndex = 0;
  // What the player wears: change it, and the account has changed.
  records::Outfit& GetSelectedOutfit();

  records::GachaMap Gacha;  // levels and stars of the animals
  records::GachaDailyOffers GachaOffers;
  int GetAvatarLevel(int avatarId) const;
  int GetAvatarLevel() { return GetAvatarLevel(GetSelectedOutfit().Avatar()); }
  // Reports all levels that animals have, and which of the given ones can have another one now.
  void SendAnalyticsForUpgradedAnimals() const;
  void SendAnalyticsForReadyUpgrades(const records::GachaMap& animals) const;

  // --- crowns, which each animal earns; all together they make the league of the crown path

  void SetProgressionRating(describe::OrderedMap<int, int> perAnimal) {
    _progressionPerAnimal = std::move(perAnimal);
  }
  void SetProgressionRating(int avatarId, int rating) { _progressionPerAnimal[avatarId] = rating; }
  int GetProgressionForAnimal(int avatarId) const;
  int GetAvatarProgression() { return GetProgressionForAnimal(GetSelectedOutfit().Avatar()); }
  int GetTotalProgressionRating() const;

  std::vector<int> ClaimedProgressionPathSteps;  // leagues
  bool HasClaimedProgressionStep(records::ProgressionPathLeague league) const;
  // The lowest league whose reward waits, or -1.
  int GetClaimableProgressionPathLeague() const;
  bool HasClaimableProgressionPathLeague() const { return GetClaimableProgressionPathLeague() != -1; }
  // The server is asked at most once a minute.
  bool ShouldRequestProgressionPathStatus() const;
  void RequestedProgressionPathStatus();

  // --- quests

  const std::vector<Quest>& GetQuests() const { return _quests; }
  std::vector<Quest>& GetQuests() { return _quests; }
  // Keeps the ones before as PreviousQuests.
  void SetQuests(std::vector<Quest> quests);
  std::vector<Quest> PreviousQuests;

  std::optional<Quest> CrownBoxQuest;  // brings the day's box
  Countdown NextCrownBox;
  int VideosRemaining = 3;  // that help with the box
  bool QuestIsCompleted() const;
  int NumberOfQuestOnCooldown() const;  // 0 or 1

  // --- rewards of the day, gifts, boosts

  std::optional<records::DailyRewards> RemainingDailyRewards;
  std::vector<int> FreeGemsComplete;  // offers that are done

  records::GiftContainer GiftsReceived;
  void SetGifts(std::optional<std::vector<records::GiftModel>> gifts);
  records::GiftModel* GetGiftById(const std::string& id) { return GiftsReceived.GetGiftWithId(id); }
  void AddGiftRecieved(records::GiftModel gift) { GiftsReceived.GiftsReceived.push_back(std::move(gift)); }

  std::optional<records::ConsecutiveLogin> CurrentConsecutiveLogin;
  int ConsecutiveLoginCount = 0;
  int TopConsecutiveLoginCount = 0;
  std::int64_t MinutesBeforeNewConsecutiveLogin = 0;
  core::Time NextConsecutiveLoginUnlockAt = core::LatestTime;
  void SetConsecutiveLoginState(std::optional<records::ConsecutiveLogin> active, std::optional<int> count,
                                std::int64_t minutesBeforeNew, int topCount);

  Countdown BonusXpTimeLeft, XpPotionBoostTimeLeft, ClanSelfXpBoostTimeLeft, ClanOtherXpBoostTimeLeft;

  // --- matches played; kept on the device

  Preference<int> GamesPlayed{"gamesPlayed"};
  Preference<int> SoloGamesPlayed{"soloGamesPlayed"};
  Preference<int> TeamGamesPlayed{"teamGamesPlayed"};
  Preference<int> LastGameCounted{"lastGameCounted", -1};
  int GamesPlayedThisSession = 0;  // since the app started
  // A match begins: counts it, unless the player comes back into it. "match" is its seed.
  void CountGame(int gameMode, std::int64_t match);
  core::Time LastStartGameClickTime{};

  // --- icons

  bool HasManuallyAddedIcon(int iconId) const;
  // For a tier that the player has reached; the phone's own list hears of it too.
  void AddManuallyAddedIconForAchievement(int achievementId, int stepIndex);
  records::IconOwner GetIconOwner() const;
  int GetUnseenPlayerIconCount();
  void SetSeenPlayerIconCount();

  // --- what to ask or show the player, and when; kept on the device

  // To the use of data. It can't be taken back here.
  static bool GetGDPRConsent();
  static void SetGDPRConsent(bool given);

  bool PromptRateApp = false;  // the server allows it
  bool ShowRateApp() const;
  void RateAppDone(bool neverAgain);  // else again in two days

  bool GetShowProtectAccountInfo() const;
  void SetShowProtectAccountInfo();  // was shown: not again for a week
  bool GetShowExtraFriendInfo() const;
  void SetShowExtraFriendInfo();  // was shown
  // After a match: each fourth time that this is asked, until the player has had enough of it.
  bool GetShowPostGameStarterPack();
  void SetShowPostGameStarterPack();  // never again

  Preference<bool> ShowPrestigeOffer{"showPrestigeOffer"};
  Preference<bool> HasShownCoolMoments{"OnboardingCoolMoments"};
  Preference<bool> HasHiddenLinkFacebookInfo{"HideLinkFacebookInfo"};

  // For the support staff: secret, and good for 14 days. Empty when there is none.
  const std::string& GetSupportCode() const;
  void SetSupportCode(const std::string& code);

  // --- why the app may be in the background without the player having left

  bool CurrentlyWatchingVideo = false;
  bool CurrentlyWatchingAchievements = false;
  bool CurrentlySharingSocialMedia = false;
  bool CurrentlyRecording = false;
  // Connections are kept meanwhile.
  bool UserTemporaryPaused() const {
    return CurrentlyWatchingVideo || CurrentlyWatchingAchievements || CurrentlySharingSocialMedia ||
           CurrentlyRecording;
  }

  bool GotRemoteConfigFilesForOnboardingABTest = false;

 private:
  int* AmountOf(ECurrency currency);

  mutable std::optional<std::string> _playerId, _username, _authToken;
  mutable int _usernameCode = 0;
  mutable std::string _supportCode;
  int _level = 0;
  int _experience = 0;
  describe::OrderedMap<int, int> _progressionPerAnimal;
  core::Time _lastRequestedProgressionPathStatus{};
  std::vector<Quest> _quests;
  int _gameDelayBeforeShowingNewStarterpack = 0;
  NextTime _nextRateTime{"rateApp"};
  NextTime _showProtectAccountInfo{"ShowProtectAccountInfo"};
};

}  // namespace nimbrel::vexmoor::model
