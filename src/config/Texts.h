#pragma once
#include <memory>
#include <optional>
#include <string>

#include "platform/picture/Sprite.h"
#include "records/AwardConfiguration.h"
#include "records/Product.h"

// The catalogue in the player's language, and its pictures.
namespace nimbrel::vexmoor::config {

// Terms for localised labels; nothing when the catalogue's own text must do.
std::optional<std::string> GetNameTerm(const records::Product& product);
std::optional<std::string> GetDescriptionTerm(const records::Product& product);

// The text itself, or the given one when it has no translation.
std::string GetLocalizedTitle(int itemId, const std::string& defaultName);
std::string GetLocalizedText(int itemId, const std::string& defaultName);
std::string GetLocalizedChallengeName(int id, const std::string& defaultName);
std::string GetLocalizedChallengeDescription(int id, const std::string& defaultName);

// A copy whose challenges are in the player's language.
std::shared_ptr<const records::AwardConfiguration> LocalizeChallenges(
    const records::AwardConfiguration& awards);

// The product's icon, or that of another id. Null when there is none.
std::shared_ptr<platform::Sprite> GetIcon(const records::ShopProduct& product, int id = -1);

}  // namespace nimbrel::vexmoor::config
