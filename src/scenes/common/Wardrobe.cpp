/*
 * Settles which outfit the player really wears and passes it on. KeepOwned takes from a try what
 * may be kept. Wear compares the result with the account, stores it there, sends it to the server
 * and then updates the party. WearItem is the short way for a single product.
 */
#include "scenes/common/Wardrobe.h"

#include "config/Config.h"
#include "model/Storage.h"
#include "network/PartyModule.h"
#include "network/SocialServer.h"
#include "records/servers/AccountMessages.h"

namespace nimbrel::vexmoor::scenes {

using config::Config;
using model::Storage;
using records::Outfit;

Outfit Wardrobe::KeepOwned(const Outfit& tried, const Outfit& worn, const std::function<bool(int)>& owns) {
  Outfit kept = worn;
  for (int i = 0; i < records::NumberOfWearables; ++i) {
    const Slot slot = static_cast<Slot>(i);
    const int id = tried.GetAccessory(slot);
    // Id 0 means an empty slot, for which owns isn't asked.
    if (id == 0 ? slot != Slot::Avatar : owns(id)) kept.SetAccessory(slot, id);
  }
  return kept;
}

void Wardrobe::Wear(const Outfit& outfit, bool hasNewLevel) {
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  Outfit& worn = account.GetSelectedOutfit();
  const int animal = outfit.Avatar();
  // This must be read before worn is overwritten below. Another animal counts as a new level,
  // since the party is told the level of the animal that is played.
  hasNewLevel |= animal != worn.Avatar();
  bool isSame = true;
  for (int i = 0; i < records::NumberOfWearables; ++i)
    isSame &= outfit.GetAccessory(static_cast<Slot>(i)) == worn.GetAccessory(static_cast<Slot>(i));
  if (isSame && !hasNewLevel) return;
  if (!isSame) {
    worn = outfit;
    network::SocialServer::Instance().SendChoice(records::ChangeOutfitRequest(0, outfit));
  }
  network::PartyModule& party = network::PartyModule::Instance();
  // Outside a party there is no member to update, and the work ends here.
  const auto* const member = party.InParty() ? party.GetLocalPlayer() : nullptr;
  if (!member) return;
  // The other fields of the member go back to the party as they were.
  auto changed = *member;
  if (!isSame) {
    changed.outfit = {animal, outfit.Hat(), outfit.Glasses(), outfit.Feet(), outfit.Chest()};
  }
  changed.avatarLevel = account.GetAvatarLevel(animal);
  changed.avatarProgression = account.GetProgressionForAnimal(animal);
  party.SendUpdatePlayerLobbyState(changed);
}

void Wardrobe::WearItem(int productId) {
  // The change is made on a copy: Wear would find no difference if the worn outfit itself were
  // changed.
  Outfit outfit = Storage::Instance().PlayerAccount->GetSelectedOutfit();
  outfit.SetAccessory(records::StoreConfiguration::GetCategoryIndex(productId), productId);
  Wear(outfit, false);
}

}  // namespace nimbrel::vexmoor::scenes
