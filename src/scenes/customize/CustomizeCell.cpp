/*
 * Fills one cell of the wardrobe list and passes a tap on to its owner. Setup must come first,
 * because it stores the entry that the other methods read. SetEquippedLabel then chooses between
 * the mark of a worn thing and the bar of an animal's next level, and is called again whenever the
 * choice or a level changes.
 */
#include "scenes/customize/CustomizeCell.h"

#include "config/Config.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "model/Animals.h"
#include "model/Storage.h"
#include "model/VexRemoteConfig.h"
#include "platform/device/Resources.h"
#include "platform/ui/Localisation.h"
#include "scenes/common/Products.h"
#include "scenes/common/Upgrades.h"

namespace nimbrel::vexmoor::scenes {

using records::StoreConfiguration;

void CustomizeCell::Setup(const WardrobeEntry& entry, records::AccessoriesIndecies slot) {
  _entry = entry;
  const int id = entry.ProductId;
  // Id 0 is the cell that takes things off, so it has a text and a picture of its own.
  _label->Text = id ? Products::GetName(id)
                    : Localisation::ShapeRightToLeft(Localisation::Translate("CUSTOMIZE/NOTHING"));
  Icon->Sprite = id == 0 ? Products::GetEmptyIcon(slot)
                         : Products::GetIcon(
                               id, entry.IsOwned ? Products::IconSize::Small : Products::IconSize::NotOwned);
  const auto graphics = Resources::Load<gameplay::VornShopGraphicsMapper>("Mappers/Shop");
  // Rarities from 1 to 5 become indices from 0 to 4. The cell without a product looks like the
  // lowest rarity.
  const int rarity = id ? Products::GetRarity(id) - 1 : 0;
  backgroundImage->Sprite = graphics->GetBackgroundImageByRarityIndex(rarity);
  overlayImage->Sprite = graphics->GetOverlayImageByRarityIndex(rarity);
  _locked->SetActive(!entry.IsOwned);
  _notification->SetActive(entry.IsOwned && StoreConfiguration::IsAvatar(id) &&
                           model::Animals::IsAnimalUnseen(id));
}

void CustomizeCell::Select() {
  // This only hides the mark on the cell. That the animal has been seen is stored by the scene, in
  // the callback below.
  _notification->SetActive(false);
  if (OnActivateCell) OnActivateCell(_entry.ProductId);
}

void CustomizeCell::SetEquippedLabel(bool active) {
  equipped->SetActive(active);
  // The bar is for owned animals that aren't chosen, and only while upgrades are switched on
  // remotely. Clothes have no levels here.
  const bool hasBar = !active && _entry.IsOwned && StoreConfiguration::IsAvatar(_entry.ProductId) &&
                      model::VexRemoteConfig::Instance().GetValueBool(model::VexRemoteConfig::GachaEnabled);
  GachaUpgradeContainer->SetActive(hasBar);
  if (!hasBar) return;
  const model::PlayerAccount& account = *model::Storage::Instance().PlayerAccount;
  const auto progress = GetUpgradeProgress(*config::Config::Instance()->StoreConfiguration, _entry.ProductId,
                                           account.Gacha.Find(_entry.ProductId), account.SoftCurrency);
  GachaBar->Set(progress.Fill());
  // Levels are stored from 0 and shown from 1.
  GachaBarLevel->Text = std::to_string(progress.Level + 1);
  GachaBarOwnedRequiredLabel->Text =
      progress.Fill() < 1 ? progress.StarsText()
                          : Localisation::ShapeRightToLeft(Localisation::Translate(
                                progress.IsMax() ? "VORN_CUSTOMIZE/MAX_LEVEL" : "VORN_CUSTOMIZE/UPGRADE"));
}

}  // namespace nimbrel::vexmoor::scenes
