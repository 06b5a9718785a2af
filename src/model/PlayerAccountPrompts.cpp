#include "config/PlayerIcons.h"
#include "model/PlayerAccount.h"

namespace nimbrel::vexmoor::model {

using platform::Preferences;
using platform::ProtectedStore;
using services::Clock;
using std::chrono::days;

namespace {

constexpr std::string_view ConsentKey = "AppConsent";
constexpr std::string_view FriendInfoKey = "OnboardingFriendInfo";
constexpr std::string_view StarterPackKey = "starterpack";
constexpr std::string_view SupportCodeKey = "SupportCode";
constexpr std::string_view SupportCodeTimeKey = "SupportCodeTimeValid";
constexpr std::string_view SeenIconsKey = "seenPlayerIconCount";

}  // namespace

bool PlayerAccount::GetGDPRConsent() {
  return Preferences::GetInt(ConsentKey) == 1;
}

void PlayerAccount::SetGDPRConsent(bool given) {
  if (!given) return;
  Preferences::SetInt(ConsentKey, 1);
  Preferences::Save();
}

bool PlayerAccount::ShowRateApp() const {
  return PromptRateApp && GamesPlayed.Get() >= 5 && _nextRateTime.IsOver();
}

void PlayerAccount::RateAppDone(bool neverAgain) {
  _nextRateTime.Set(neverAgain ? core::LatestTime : Clock::Now() + days(2));
}

bool PlayerAccount::GetShowProtectAccountInfo() const {
  const bool isProtected = SetBackEndGoogleId || SetBackEndAppleId;
  return !isProtected && GamesPlayed.Get() >= 40 && _showProtectAccountInfo.IsOver();
}

void PlayerAccount::SetShowProtectAccountInfo() {
  _showProtectAccountInfo.Set(Clock::Now() + days(7));
}

bool PlayerAccount::GetShowExtraFriendInfo() const {
  const int games = GamesPlayed.Get();
  switch (Preferences::GetInt(FriendInfoKey)) {
    case 0:
      return games < 20;
    case 1:
      return games > 50 && games < 100;
    default:
      return false;
  }
}

void PlayerAccount::SetShowExtraFriendInfo() {
  Preferences::SetInt(FriendInfoKey, Preferences::GetInt(FriendInfoKey) + 1);
}

bool PlayerAccount::GetShowPostGameStarterPack() {
  if (_gameDelayBeforeShowingNewStarterpack > 0) {
    --_gameDelayBeforeShowingNewStarterpack;
    return false;
  }
  _gameDelayBeforeShowingNewStarterpack = 3;
  return Preferences::GetInt(StarterPackKey, 1) == 1;
}

void PlayerAccount::SetShowPostGameStarterPack() {
  Preferences::SetInt(StarterPackKey, 0);
}

const std::string& PlayerAccount::GetSupportCode() const {
  if (_supportCode.empty()) {
    const auto validUntil = core::ParseTime(ProtectedStore::Get(SupportCodeTimeKey));
    if (validUntil && Clock::Now() < *validUntil) _supportCode = ProtectedStore::Get(SupportCodeKey);
  }
  return _supportCode;
}

void PlayerAccount::SetSupportCode(const std::string& code) {
  _supportCode = code;
  ProtectedStore::Set(SupportCodeKey, code);
  ProtectedStore::Set(SupportCodeTimeKey, core::FormatTime(Clock::Now() + days(14)));
}

void PlayerAccount::SetSeenPlayerIconCount() {
  const auto icons = config::PlayerIcons::GetPlayerIconList(GetIconOwner(), false, true);
  Preferences::SetInt(SeenIconsKey, static_cast<int>(icons.size()));
}

int PlayerAccount::GetUnseenPlayerIconCount() {
  if (!Preferences::Has(SeenIconsKey)) SetSeenPlayerIconCount();
  const auto icons = config::PlayerIcons::GetPlayerIconList(GetIconOwner(), true, true);
  return std::max(static_cast<int>(icons.size()) - Preferences::GetInt(SeenIconsKey), 0);
}

}  // namespace nimbrel::vexmoor::model
