/*
 * Puts a friend's state into translated words and a colour. The short Of asks the party module how
 * the friend stands to the player and passes that on to the long one, which picks the term. States
 * without a case of their own count as offline and get their words from LastOnline.
 */
#include "scenes/social/Presence.h"

#include "network/PartyModule.h"
#include "platform/ui/Localisation.h"
#include "services/Clock.h"

namespace nimbrel::vexmoor::scenes {

using platform::Color;
using platform::Localisation;
using records::PlayerState;

namespace {

// InPartyColor replaces the colour of an activity when the friend is in the player's own party.
const Color OnlineColor(0.13f, 0.55f, 0.2f, 1), IngameColor(0.84f, 0.42f, 0.03f, 1),
    InPartyColor(0.12f, 0.42f, 0.83f, 1), ArenaColor(0.78f, 0.18f, 0.3f, 1), ShopColor(0.6f, 0.36f, 0.05f, 1),
    WatchingAdColor(0.5f, 0.22f, 0.75f, 1), OfflineColor(0.47f, 0.42f, 0.58f, 1);

Presence Say(std::string_view term, const Color& color) {
  return {Localisation::Translate("FRIENDS/" + std::string(term)), color};
}

}  // namespace

Presence Presence::Of(const records::Friend& one) {
  const auto* const party = network::PartyModule::Instance().GetParty();
  // Without a party both answers are false, and the null pointer isn't followed.
  return Of(one, party != nullptr, party && party->GetPlayerIndexInTeam(one.PlayerId) >= 0);
}

Presence Presence::Of(const records::Friend& one, bool isInAParty, bool isInMyParty) {
  switch (one.State) {
    case PlayerState::Online:
      return Say("FRIEND_ONLINE_LABEL", OnlineColor);
    case PlayerState::Playing:
      return isInMyParty ? Say("FRIEND_IN_PARTY_IN_RACE_LABEL", InPartyColor)
                         : Say("FRIEND_IN_RACE_LABEL", IngameColor);
    case PlayerState::InFriendParty:
      // The own party is asked about first, because isInAParty is true then as well. It tells of
      // the player's party, not of the friend's.
      return Say(isInMyParty  ? "FRIEND_IN_YOUR_PARTY_LABEL"
                 : isInAParty ? "FRIEND_IN_OTHER_PARTY_LABEL"
                              : "FRIEND_IN_PARTY_LABEL",
                 InPartyColor);
    case PlayerState::Arena:
      return isInMyParty ? Say("FRIEND_IN_YOUR_PARTY_IN_ARENA_LABEL", InPartyColor)
                         : Say("FRIEND_IN_ARENA_LABEL", ArenaColor);
    case PlayerState::Shop:
      return isInMyParty ? Say("FRIEND_IN_YOUR_PARTY_IN_SHOP_LABEL", InPartyColor)
                         : Say("FRIEND_IN_SHOP_LABEL", ShopColor);
    case PlayerState::WatchingAd:
      return isInMyParty ? Say("FRIEND_IN_YOUR_PARTY_WATCHING_AD_LABEL", InPartyColor)
                         : Say("FRIEND_WATCHING_AD", WatchingAdColor);
    default: {
      // LastOnline holds the minutes as they were when the record arrived, so the time since then
      // is added: 5 minutes on arrival read as 15 ten minutes later. The steady clock keeps
      // changes of the device's time out of it.
      const auto since = services::Clock::Steady().Now() - one.ReceivedAtTimestamp;
      return {LastOnline(one.LastOnline + std::chrono::duration_cast<std::chrono::minutes>(since).count()),
              OfflineColor};
    }
  }
}

std::string Presence::LastOnline(std::int64_t minutes) {
  constexpr std::int64_t Hour = 60, Day = 24 * Hour;
  std::string count, unit;
  const auto say = [&](std::int64_t number, const char* term) {
    count += std::to_string(number);
    unit = term;
  };
  // From here on it is only a rough bound: 61 to 90 days give "> 2" months, and 91 or more give ">
  // 3", however long it was.
  if (minutes >= 61 * Day) {
    count = "> ";
    say(minutes >= 91 * Day ? 3 : 2, "TIME/MONTHS_LABEL");
  } else if (minutes >= 2 * Day) {
    // Each unit starts at two, so the plural fits, and the division drops the rest: 47 hours are
    // still told in hours, 71 hours are 2 days.
    say(minutes / Day, "TIME/DAYS_LABEL");
  } else if (minutes >= 2 * Hour) {
    say(minutes / Hour, "TIME/HOURS_LABEL");
  } else if (minutes <= 1) {
    // Zero and negative values also read as one minute.
    say(1, "TIME/MINUTE_LABEL");
  } else {
    say(minutes, "TIME/MINUTES_LABEL");
  }
  return Localisation::Translate("FRIENDS/FRIEND_OFFLINE_FOR_LABEL") + count + " " +
         Localisation::Translate(unit);
}

}  // namespace nimbrel::vexmoor::scenes
