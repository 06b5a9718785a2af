#pragma once
#include <memory>
#include <optional>
#include <string>

#include "model/AchievementState.h"
#include "model/DailyChallengeState.h"
#include "model/DirectMessagesState.h"
#include "model/FriendsState.h"
#include "model/OnboardingState.h"
#include "model/PlayerAccount.h"
#include "model/Settings.h"
#include "model/StoreState.h"

namespace nimbrel::vexmoor::model {

class GameStateData;

// All that the game knows of its player, in one place:
//
//   if (Storage::Instance().PlayerAccount->CanBuy(product.GetCurrency(), product.GetPrice())) ...
//
// The server's replies fill it on the main thread, and only there it is used. A soft restart puts new, empty
// models in place; what is kept on the device (preferences) is read again from there. Who holds an old model
// may go on reading it.
class Storage {
 public:
  static Storage& Instance();
  static void ClearStorage();
  // Forgets the player on this device for good, with all tokens, as a fresh installation. It can be left to
  // the next start; false when that was asked for already.
  static void WipeDevice();
  static bool WipeAtNextStart();
  static bool IsWipeDue();

  // Sent with registrations and logins.
  std::string DeviceUniqueIdentifier;
  std::shared_ptr<model::Settings> Settings = std::make_shared<model::Settings>();
  std::shared_ptr<model::PlayerAccount> PlayerAccount = std::make_shared<model::PlayerAccount>();
  std::shared_ptr<model::StoreState> StoreState = std::make_shared<model::StoreState>();
  std::shared_ptr<model::FriendsState> FriendsState = std::make_shared<model::FriendsState>();
  std::shared_ptr<model::GameStateData> GameStateData;
  std::shared_ptr<model::DailyChallengeState> DailyChallengeState =
      std::make_shared<model::DailyChallengeState>();
  std::shared_ptr<model::AchievementState> AchievementState = std::make_shared<model::AchievementState>();
  std::shared_ptr<records::SeasonList> ActiveSeasons = std::make_shared<records::SeasonList>();
  std::shared_ptr<model::DirectMessagesState> DirectMessagesState =
      std::make_shared<model::DirectMessagesState>();
  std::shared_ptr<OnboardingState> VexOnboardingState = std::make_shared<OnboardingState>();
  // An invite that the player has tapped on the phone, until the main menu can follow it.
  std::optional<records::PartyInvite> ClickedNotification;

 private:
  Storage();
};

}  // namespace nimbrel::vexmoor::model
