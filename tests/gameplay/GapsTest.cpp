// Names every id of the catalogue and of the match rules that has no picture or model, and every field of the
// mappers that is empty.
#include <fmt/core.h>

#include <set>

#include "config/Config.h"
#include "config/Texts.h"
#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "gameplay/Components.h"
#include "gameplay/assets/PlayerAnimationMapper.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "platform/ui/Localisation.h"
#include "support/ClientTest.h"
#include "ui/SpriteMapper.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::vexmoor::gameplay;
namespace describe = nimbrel::describe;
using nimbrel::vexmoorcore::VornLootType;

// Not everything has these (some leagues have no number), and nobody reads the last ones.
const std::set<std::string_view> optional = {
    "RomanNumerals",        "ExtraMesh",          "AddToPlayerTexture",
    "CooldownButtonIcon",   "LootIconMultiple",   "AimCone",
    "ButtonIcon",           "LootIcon",           "FinalDeathIcon",
    "ReviveIcon",           "DeathBarDyingIcon",  "DeathBarExecutingIcon",
    "DeathBarRevivingIcon", "ParticleForceField", "YellowBarFilled",
    "YellowBarInProgress",  "LootLine",           "LootLineMultiple"};

// Gaps are collected while the test runs and compared with nothing until its end, so that one run
// lists them all instead of stopping at the first.
class GapsTest : public nimbrel::tests::ClientTest {
 protected:
  GapsTest() { RegisterMappers(); }

  // Chooses by what T can do, in this order: containers and strings, described types, then
  // whatever compares with nullptr. The place grows on the way down, so field F in the third
  // element of list L of the icons reads "Mappers/Icons.L[2].F". Numbers and flags fit no branch
  // and pass, even when they are zero.
  template <class T>
  void Look(const T& value, const std::string& place) {
    if constexpr (requires { value.size(); }) {
      if (value.empty()) Gaps.insert(place);
      if constexpr (std::is_same_v<T, std::string>) {
        // Terms have a group.
        if (value.find('/') != std::string::npos && !Localisation::HasTerm(value))
          Gaps.insert(place + ": no text for " + value);
      } else {
        for (std::size_t i = 0; i < value.size(); ++i) Look(value[i], fmt::format("{}[{}]", place, i));
      }
    } else if constexpr (describe::Described<T>) {
      describe::ForEachValue(value, [&](const auto& field, const auto& member) {
        // An optional field is skipped together with all that lies below it.
        if (!optional.contains(field.Name)) Look(member, place + "." + std::string(field.Name));
      });
    } else if constexpr (requires { value == nullptr; }) {
      // Pointers are tested for null but not followed, so the walk stays inside the mapper.
      if (!value) Gaps.insert(place);
    }
  }
  // A missing asset is noted under its path and replaced by an empty one, so the caller can
  // dereference the result without asking.
  template <class T>
  std::shared_ptr<T> Load(const std::string& path) {
    auto asset = Resources::Load<T>(path);
    // Both arms must have the same type; the cast drops the pair that insert returns.
    asset ? Look(*asset, path) : void(Gaps.insert(path));
    return asset ? asset : std::make_shared<T>();
  }
  void Check(bool isThere, std::string_view what, int id) {
    if (!isThere) Gaps.insert(fmt::format("{} {}", what, id));
  }

  // Sorted and without doubles: two colour lists that are too short for rarity 4 give one line.
  std::set<std::string> Gaps;
};

TEST_F(GapsTest, EverythingHasItsPicture) {
  const auto sprites = Load<VornSpriteMapper>("Mappers/Sprites");
  const auto animations = Load<PlayerAnimationMapper>("Mappers/Animations");
  // The result is dropped, because loading already walks through the asset.
  Load<VornShopGraphicsMapper>("Mappers/Shop");
  Load<ui::SpriteMapper>("Mappers/Icons");

  const auto config = config::Config::Instance();
  const auto& store = *config->StoreConfiguration;
  for (const auto& [id, product] : store.All) Check(config::GetIcon(*product) != nullptr, "icon of", id);
  for (const auto& [id, product] : store.avatars) Check(sprites->HasAvatar(id), "animal", id);
  // A worn piece may be a mesh or a texture on the body. The walk lets both be empty; here at
  // least one has to be there.
  const auto checkWorn = [&](const records::ProductMap& products, const AccessoryMap& map) {
    for (const auto& [id, product] : products) {
      const AccessoryMapper* worn = map.Find(id);
      Check(worn && (worn->ExtraMesh || worn->AddToPlayerTexture), "model of", id);
    }
  };
  checkWorn(store.hats, sprites->Hats);
  checkWorn(store.glasses, sprites->Glasses);
  checkWorn(store.feet, sprites->Shoes);
  checkWorn(store.chest, sprites->Armors);

  for (const auto& item : config->VornGameConfig->Loots) {
    const int id = item.Id;
    const LootGraphics* graphics = sprites->HasGraphics(id) ? sprites->GetGraphics(id) : nullptr;
    Check(graphics && graphics->KillFeedIcon, "picture of", id);
    // The division is whole, so 95 shuts out the ids 9500 to 9599.
    const bool isDropped = id != VornLootType::Fists && id < VornLootType::Storm && id / 100 != 95;
    if (isDropped) {
      Check(graphics && graphics->LootIcon && graphics->LootLine, "picture on the ground of", id);
      // Weapons and runes lie there one by one.
      const bool isPile = !VornLootType::IsWeapon(id) && id < VornLootType::LightningRune;
      Check(!isPile || (graphics && graphics->LootIconMultiple && graphics->LootLineMultiple),
            "picture of several", id);
    }
    const bool isWeapon = VornLootType::IsWeapon(id);
    // The walk accepts an empty ButtonIcon, since other loot needs none; weapons and gear do.
    if (isWeapon || VornLootType::IsGear(id)) Check(graphics && graphics->ButtonIcon, "button of", id);
    // Fists count as a weapon and need a button, but neither a model nor a way to hold them.
    if (!isWeapon || id == VornLootType::Fists) continue;
    const AccessoryMapper* held = sprites->Weapons.Find(id);
    Check(held && held->ExtraMesh, "model of", id);
    Check(FindLast(animations->CategoryForWeapon, id, &PlayerAnimationMapper::WeaponCategory::WeaponId),
          "way to hold", id);
  }
  for (int chat = 1; chat <= 18; ++chat) Check(sprites->GetChatMapperWithId(chat), "quick chat", chat);
  for (int rarity = 0; rarity < 5; ++rarity) {
    // A list of three colours is reported for the rarities 3 and 4.
    for (const auto* colors : {&sprites->RarityColors, &sprites->RarityLootStart, &sprites->RarityLootEnd})
      Check(colors->size() > std::size_t(rarity), "colours of rarity", rarity);
  }
  // The number in the report is the size that was found, not an id.
  for (const auto* colors :
       {&sprites->TeamMateColors, &sprites->TeamMateDarkColors, &sprites->TeamMateLightColors})
    Check(colors->size() == 3, "team colours instead of 3:", int(colors->size()));
  Check(sprites->ProgressionPathMapper.size() == 16,
        "leagues instead of 16:", int(sprites->ProgressionPathMapper.size()));

  EXPECT_THAT(Gaps, testing::IsEmpty());
}

}  // namespace
