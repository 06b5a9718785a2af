/*
 * Counts the animals that can be upgraded and keeps the marks of those not yet looked at. A mark
 * is the mere presence of a preference, so an animal that was never marked counts as seen. Methods
 * that take one id refuse other products with an error line, while those that go over everything
 * owned skip them silently.
 */
#include "model/Animals.h"

#include <algorithm>

#include "config/Config.h"
#include "model/Storage.h"
#include "platform/device/Log.h"

namespace nimbrel::vexmoor::model {

using config::Config;
using platform::Log;
using platform::Preferences;
using records::StoreConfiguration;

namespace {

// The mark is a preference that is called like the animal's id.
std::string KeyOf(int avatarId) {
  return std::to_string(avatarId);
}

bool CheckAvatar(int id, std::string_view triedTo) {
  const bool isAvatar = StoreConfiguration::IsAvatar(id);
  if (!isAvatar) Log::Error("Tried to {0}, id: {1}", triedTo, id);
  return isAvatar;
}

const std::set<int>& Owned() {
  return Storage::Instance().PlayerAccount->ItemsOwned;
}

}  // namespace

bool Animals::CanAffordUpgrade(const PlayerAccount& account, int avatarId) {
  // An animal without a gacha entry or without a store product can't be upgraded. The rarity is
  // handed on less one, so 1 becomes 0.
  const records::GachaStatus* const status = account.Gacha.Find(avatarId);
  const auto store = Config::Instance()->StoreConfiguration;
  const auto product = store->GetProduct(avatarId);
  return status && product &&
         store->gachaConfig.CanAffordUpgrade(product->GetRare() - 1, *status, account.SoftCurrency);
}

int Animals::GetAvailableAnimalUpgradeCount() {
  const PlayerAccount& account = *Storage::Instance().PlayerAccount;
  // Goes through the gacha entries, not the owned items, because CanAffordUpgrade needs an entry
  // anyway; Owns then drops animals that have only stars so far.
  return static_cast<int>(std::count_if(account.Gacha.begin(), account.Gacha.end(), [&](const auto& animal) {
    return StoreConfiguration::IsAvatar(animal.first) && account.Owns(animal.first) &&
           CanAffordUpgrade(account, animal.first);
  }));
}

int Animals::GetUnseenAnimalCount() {
  return static_cast<int>(std::count_if(Owned().begin(), Owned().end(), [](int id) {
    // IsAvatar has to come first: IsAnimalUnseen would log an error for each other item that the
    // player owns.
    return StoreConfiguration::IsAvatar(id) && IsAnimalUnseen(id);
  }));
}

bool Animals::IsAnimalUnseen(int avatarId) {
  return CheckAvatar(avatarId, "get a non-animal product's seen state") && Preferences::Has(KeyOf(avatarId));
}

void Animals::SetAnimalSeen(int avatarId) {
  if (!CheckAvatar(avatarId, "set a non-animal product as seen")) return;
  Preferences::Delete(KeyOf(avatarId));
  Preferences::Save();
}

void Animals::SetAnimalUnseen(int avatarId) {
  if (!CheckAvatar(avatarId, "set a non-animal product as unseen")) return;
  // IsAnimalUnseen asks only whether the key exists, so writing 0 here would still mean unseen.
  Preferences::SetInt(KeyOf(avatarId), 1);
  Preferences::Save();
}

void Animals::SetAllAnimalsSeen() {
  for (const int id : Owned()) {
    if (StoreConfiguration::IsAvatar(id)) Preferences::Delete(KeyOf(id));
  }
  // Saved once after the loop, not for each animal.
  Preferences::Save();
}

void Animals::SetAllAnimalsUnseen() {
  for (const int id : Owned()) {
    if (StoreConfiguration::IsAvatar(id)) Preferences::SetInt(KeyOf(id), 1);
  }
  Preferences::Save();
}

}  // namespace nimbrel::vexmoor::model
