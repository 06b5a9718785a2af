/*
 * Turns catalogue numbers into localisation terms, translated texts and icons. A term is a group,
 * a slash and the id, with DESC behind it for descriptions. Where a translation is missing, the
 * text functions give back the caller's own text and the term functions give nothing.
 * LocalizeChallenges applies the challenge lookups to a copy of the awards.
 */
#include "config/Texts.h"

#include <fmt/format.h>

#include "platform/device/Log.h"
#include "platform/device/Resources.h"
#include "platform/ui/Localisation.h"
#include "records/StoreConfiguration.h"

namespace nimbrel::vexmoor::config {

using platform::Localisation;

namespace {

// PRODUCTS wins when both groups have the term. For 1003 and DESC it tries PRODUCTS/1003DESC, then
// POWERUPS/1003DESC.
std::optional<std::string> FindTerm(int id, std::string_view ending) {
  for (const std::string_view group : {"PRODUCTS", "POWERUPS"}) {
    std::string term = fmt::format("{}/{}{}", group, id, ending);
    if (Localisation::HasTerm(term)) return term;
  }
  return std::nullopt;
}

std::string LocalizeChallenge(int id, std::string_view ending, std::string_view what,
                              const std::string& otherwise) {
  if (const auto text = Localisation::Find(fmt::format("CHALLENGES/{}{}", id, ending))) {
    // Only a translation is shaped here; the fallback goes back as it came.
    return Localisation::ShapeRightToLeft(*text);
  }
  platform::Log::Warning("Localizaed challenge {0} not found {1}  defaulting to {2}", what, id, otherwise);
  return otherwise;
}

}  // namespace

std::optional<std::string> GetNameTerm(const records::Product& product) {
  return FindTerm(product.itemId, "");
}

std::optional<std::string> GetDescriptionTerm(const records::Product& product) {
  return FindTerm(product.itemId, "DESC");
}

// Looks only under PRODUCTS, while GetNameTerm tries POWERUPS as well.
std::string GetLocalizedTitle(int itemId, const std::string& defaultName) {
  return Localisation::Find(fmt::format("PRODUCTS/{}", itemId)).value_or(defaultName);
}

std::string GetLocalizedText(int itemId, const std::string& defaultName) {
  return Localisation::Find(fmt::format("PRODUCTS/{}DESC", itemId)).value_or(defaultName);
}

std::string GetLocalizedChallengeName(int id, const std::string& defaultName) {
  return LocalizeChallenge(id, "", "name", defaultName);
}

std::string GetLocalizedChallengeDescription(int id, const std::string& defaultName) {
  return LocalizeChallenge(id, "DESC", "description", defaultName);
}

// The titles and texts passed in serve as fallbacks. Pass the records as they were loaded: in a
// copy that is already translated, a challenge without a term would keep the former language.
std::shared_ptr<const records::AwardConfiguration> LocalizeChallenges(
    const records::AwardConfiguration& awards) {
  const auto copy = std::make_shared<records::AwardConfiguration>(awards);
  for (auto& [id, challenge] : copy->dailyChallenges.challenges) {
    challenge.title = GetLocalizedChallengeName(id, challenge.title);
    challenge.text = GetLocalizedChallengeDescription(id, challenge.text);
  }
  return copy;
}

std::shared_ptr<platform::Sprite> GetIcon(const records::ShopProduct& product, int id) {
  using Store = records::StoreConfiguration;
  if (id < 0) id = product.itemId;
  // Both ends belong to the range: 11201 and 11299 give null without a lookup, 11300 goes on.
  if (id >= 11201 && id <= 11299) return nullptr;
  // Powerups have an atlas of their own, so their category is never asked for.
  if (Store::IsCategoryPowerup(id)) {
    return platform::Resources::Load<platform::Sprite>(
        fmt::format("Images/ui/store/powerupiconsAtlas/{}", id));
  }
  const records::AccessoriesIndecies category = Store::GetCategoryIndex(id);
  // Ids without a category are looked up in storeIconOtherAtlas. For the others the category's
  // name is part of the path, so a changed name leads to another atlas.
  const bool isOther = category == records::AccessoriesIndecies::Invalid;
  return platform::Resources::Load<platform::Sprite>(fmt::format(
      "Images/ui/store/storeIcon{}Atlas/{}", isOther ? "Other" : describe::EnumName(category), id));
}

}  // namespace nimbrel::vexmoor::config
