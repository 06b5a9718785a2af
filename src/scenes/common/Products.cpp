/*
 * Turns an item id into the name, rarity and picture that screens show for it. The id of an
 * animal's stars is the animal's id plus a fixed offset, so names and rarity go back to the animal
 * first, while the picture of stars is looked up by the star id itself. Names and rarity come from
 * the catalogue in Config, and pictures from resource paths built out of slot, id and ending.
 * Nothing is kept between calls.
 */
#include "scenes/common/Products.h"

#include <fmt/format.h>

#include "config/Config.h"
#include "config/Texts.h"
#include "core/log/Logger.h"
#include "platform/device/Resources.h"
#include "platform/ui/Localisation.h"

namespace nimbrel::vexmoor::scenes {

using config::Config;
using records::AccessoriesIndecies;
using records::StoreConfiguration;

int Products::WithoutStars(int id) {
  return StoreConfiguration::IsAvatarStars(id) ? id - StoreConfiguration::StarsOffset : id;
}

std::string Products::GetName(int id) {
  const auto product = Config::Instance()->StoreConfiguration->GetProduct(WithoutStars(id));
  // The message has the id as it was asked for, so unknown stars can be told from an unknown
  // animal.
  if (!product) return fmt::format("Unknown ShopProduct for item id: {}", id);
  const auto term = config::GetNameTerm(*product);
  return term ? Localisation::ShapeRightToLeft(Localisation::Translate(*term)) : product->GetEnglishName();
}

std::string Products::GetFullName(int id) {
  const std::string name = GetName(id);
  if (!StoreConfiguration::IsAvatarStars(id)) return name;
  std::string text = Localisation::Translate("REWARDS/STARS");
  constexpr std::string_view place = "{[ANIMAL]}";
  // Only the first placeholder is replaced, and a translation without one is shown unchanged.
  if (const auto at = text.find(place); at != std::string::npos) text.replace(at, place.size(), name);
  return Localisation::ShapeRightToLeft(text);
}

int Products::GetRarity(int id) {
  const auto product = Config::Instance()->StoreConfiguration->GetProduct(WithoutStars(id));
  return product ? product->GetRare() : 1;
}

std::shared_ptr<Sprite> Products::GetIcon(int id, IconSize size) {
  // Stars have one picture, so the size has no effect on them.
  if (StoreConfiguration::IsAvatarStars(id))
    return Resources::Load<Sprite>(fmt::format("Images/ui/store/powerupiconsAtlas/{}", id));
  // The value of IconSize is the index here, so both must keep the same order.
  constexpr std::string_view endings[] = {"small", "big", "_notowned"};
  return GetIcon(id, endings[static_cast<int>(size)]);
}

std::shared_ptr<Sprite> Products::GetIcon(int id, std::string_view ending) {
  const AccessoriesIndecies slot = StoreConfiguration::GetCategoryIndex(id);
  // Ids that belong to no slot share one folder: with the ending "small", id 12 becomes
  // storeIconOtherAtlas/12small.
  const std::string_view folder =
      slot == AccessoriesIndecies::Invalid ? std::string_view("Other") : describe::EnumName(slot);
  auto icon =
      Resources::Load<Sprite>(fmt::format("Images/ui/store/storeIcon{}Atlas/{}{}", folder, id, ending));
  if (!icon) core::Loggers::Game.Info("Could not find sprite for {0}{1} in atlas {2}", id, ending, folder);
  return icon;
}

std::shared_ptr<Sprite> Products::GetEmptyIcon(AccessoriesIndecies slot) {
  return slot == AccessoriesIndecies::Invalid
             ? nullptr
             : Resources::Load<Sprite>(
                   fmt::format("Images/ui/store/storeIcon{}Atlas/empty", describe::EnumName(slot)));
}

}  // namespace nimbrel::vexmoor::scenes
