#pragma once
#include <optional>

#include "platform/objects/Event.h"

namespace nimbrel::vexmoor::model {

// What has changed an account.
enum class ChangeSource : int {
  System = 0,
  Quest = 1,
  Game = 2,
  EarnCurrency = 3,
  BuyCurrency = 4,
  BuyItem = 5,
  DirectMessage = 6,
  ClaimProgressionPath = 7,
  BuyGachaDailyOffer = 8,
  ConvertGemsToCoins = 9,
  ClaimGachaQuest = 10,
};

enum class PlayerProperty : int { Coins, Gems, Username, Experience, Level };

// Tells of changes to the account, right when they happen:
//
//   PlayerProperties::On(PlayerProperty::Coins).Add(*this, [this](auto, ChangeSource, auto) { ShowCoins();
//   });
//
// A listener with an owner is dropped with it.
struct PlayerProperties {
  // The difference to the value before; a name has none.
  using Delta = std::optional<int>;
  using Event = platform::Event<PlayerProperty, ChangeSource, Delta>;

  static Event& On(PlayerProperty property);
  static void OnPropertyChanged(PlayerProperty property, ChangeSource source, Delta delta);
};

}  // namespace nimbrel::vexmoor::model
