#pragma once
#include <optional>
#include <string>
#include <vector>

#include "describe/Fields.h"
#include "records/Accessories.h"
#include "records/Leagues.h"

// What the shop sells and the server grants. Names in the player's language and pictures:
// config/Texts.h.
namespace nimbrel::vexmoor::records {

struct StarterPackContents {
  int Gems = 0;
  int Coins = 0;
  int GiftId = 0;

  static constexpr auto Fields() {
    return describe::List(describe::Field("gems", &StarterPackContents::Gems),
                          describe::Field("coins", &StarterPackContents::Coins),
                          describe::Field("gift", &StarterPackContents::GiftId));
  }
};

struct CrateContains {
  std::vector<int> contents;  // product ids
  std::vector<std::vector<int>> rarecontents_rarity;
  std::vector<std::vector<int>> spine;

  static constexpr auto Fields() {
    return describe::List(describe::Field("contents", &CrateContains::contents),
                          describe::Field("rarecontents_rarity", &CrateContains::rarecontents_rarity),
                          describe::Field("spine", &CrateContains::spine));
  }
};

// One product as the catalogue file describes it. Fields have the names of the file's members; those without
// an operation of their own are handed on as they are.
struct Product {
  enum class ECurrency : int {
    COINS = 0,
    GEMS = 1,
    Spin = 3,
    Achievement = 4,
    Gift = 5,
    Bundle = 6,
    Rating = 8,
    Xp = 9,
    CoinsAndGem = 10,
    Video = 11,
  };

  int itemId = -1;  // the key in the file
  int price = 0;    // 0 for animals and clothes: by rarity, from the file's price table
  ECurrency currency = ECurrency::COINS;
  std::string title;     // in English
  int version = 0;       // the first build of the app that knows it
  int storeVersion = 0;  // the first build that sells it; 0: the same
  int rare = 0;          // 1 to 5
  int theme = 0;
  int slot = 0;
  bool preOwned = false;  // everybody has it from the start
  int lvlreq = 0;
  int prestigereq = 0;
  bool hidden = false;
  std::string text;  // in English
  int tier = 0;
  int gems = 0;
  int coins = 0;
  std::string description;
  bool golden = false;
  bool diamond = false;
  int avatarId = 0;  // the animal it belongs to
  bool gift = false;
  bool giftself = true;
  bool bulk = false;
  bool clanBoost = false;
  bool starterPack = false;
  League leagueUpChest = League::Wood;
  int valuePackMultiplier = 0;
  int valuePackPercentage = 0;
  bool hideHead = false;  // worn, it takes the place of the animal's head
  bool board = false;
  bool skates = false;
  int chestlu = 0, chestll = 0, chestru = 0, chestrl = 0;
  int chestConfig = 0;
  std::optional<StarterPackContents> contains;
  std::optional<CrateContains> crate;
  bool arenaPrize = false;
  bool arenaTicket = false;
  bool clanPrize = false;
  bool weeklyPrice = false;
  int gibType = 0;
  int blinkType = 0;
  int effect = 0;
  int swap = 0;
  int handheld = 0;
  int handheldType = 0;
  int consumable = 0;  // above 0: the account counts it instead of owning it
  bool fullface = false;
  bool duration = false;
  int seasonal = 0;
  int battlePassId = 0;
  int progressionBonus = 0;
  bool catchup = false;
  int collectibles = 0;
  int collectibleId = 0;
  int bundleId = 0;
  int premiumType = 0;
  bool activetheme = false;
  double deltaXpMultiplier = 0;
  bool fake = false;    // granting it gives nothing
  int linkedCrate = 0;  // not from the file

  const std::string& GetEnglishName() const { return title; }
  const std::string& GetEnglishDescription() const { return text; }
  ECurrency GetCurrency() const { return currency; }
  void SetPrice(int newPrice, ECurrency newCurrency) {
    price = newPrice;
    currency = newCurrency;
  }
  void SetLinkedCrate(int id) { linkedCrate = id; }
  int GetStoreVersion() const { return storeVersion != 0 ? storeVersion : version; }
  bool IsBundle() const { return bundleId > 0; }
  bool IsCrate() const { return crate.has_value(); }
  bool IsConsumable() const { return consumable > 0; }
  bool IsPreOwned() const { return preOwned; }
  bool IsHidden() const { return hidden; }
  bool IsFake() const { return fake; }
  bool HideHead() const { return hideHead; }
  bool IsPrize() const { return clanPrize || arenaPrize || weeklyPrice; }
  std::string_view GetPrizeInfo() const;  // "CLAN_PRIZE", "ARENA_PRIZE", "LEAGUE_PRIZE" or nothing

  static constexpr auto Fields() {
    using S = Product;
    using describe::Field;
    return describe::List(
        Field("price", &S::price), Field("currency", &S::currency), Field("title", &S::title),
        Field("version", &S::version), Field("storeVersion", &S::storeVersion), Field("rare", &S::rare),
        Field("theme", &S::theme), Field("slot", &S::slot), Field("preOwned", &S::preOwned),
        Field("lvlreq", &S::lvlreq), Field("prestigereq", &S::prestigereq), Field("hidden", &S::hidden),
        Field("text", &S::text), Field("tier", &S::tier), Field("gems", &S::gems), Field("coins", &S::coins),
        Field("description", &S::description), Field("golden", &S::golden), Field("diamond", &S::diamond),
        Field("avatarId", &S::avatarId), Field("gift", &S::gift), Field("giftself", &S::giftself),
        Field("bulk", &S::bulk), Field("clanBoost", &S::clanBoost), Field("starterPack", &S::starterPack),
        Field("leagueUpChest", &S::leagueUpChest), Field("valuePackMultiplier", &S::valuePackMultiplier),
        Field("valuePackPercentage", &S::valuePackPercentage), Field("hideHead", &S::hideHead),
        Field("board", &S::board), Field("skates", &S::skates), Field("chestlu", &S::chestlu),
        Field("chestll", &S::chestll), Field("chestru", &S::chestru), Field("chestrl", &S::chestrl),
        Field("chestConfig", &S::chestConfig), Field("contains", &S::contains), Field("crate", &S::crate),
        Field("arenaPrize", &S::arenaPrize), Field("arenaTicket", &S::arenaTicket),
        Field("clanPrize", &S::clanPrize), Field("weeklyPrice", &S::weeklyPrice),
        Field("gibType", &S::gibType), Field("blinkType", &S::blinkType), Field("effect", &S::effect),
        Field("swap", &S::swap), Field("handheld", &S::handheld), Field("handheldType", &S::handheldType),
        Field("consumable", &S::consumable), Field("fullface", &S::fullface), Field("duration", &S::duration),
        Field("seasonal", &S::seasonal), Field("battlePassId", &S::battlePassId),
        Field("progressionBonus", &S::progressionBonus), Field("catchup", &S::catchup),
        Field("collectibles", &S::collectibles), Field("collectibleId", &S::collectibleId),
        Field("bundleId", &S::bundleId), Field("premiumType", &S::premiumType),
        Field("activetheme", &S::activetheme), Field("deltaXpMultiplier", &S::deltaXpMultiplier),
        Field("fake", &S::fake));
  }
};

// A price that holds for a while, as the server sends it.
struct SaleModel {
  int SaleId = 0;  // what a purchase names in place of the product
  int ItemId = 0;
  int SalePrice = 0;
  int SaleGems = 0;
  std::int64_t StartTime = 0;
  std::int64_t EndTime = 0;  // seconds left when it arrived

  static constexpr auto Fields() {
    using S = SaleModel;
    using describe::Field;
    return describe::List(Field("_id", &S::SaleId), Field("i", &S::ItemId), Field("p", &S::SalePrice),
                          Field("g", &S::SaleGems), Field("x", &S::StartTime), Field("y", &S::EndTime));
  }
};

// A product on the shop's shelf. The catalogue's own are never changed: who wants to put one on sale, or to
// mark it as owned, works on a copy.
struct ShopProduct : Product {
  enum class EProductState : int { AVAILABLE, OWNED, EQUIPPED, HIDDEN, LOCKED };
  enum class EProductType : int { ACCESSORY, POWERUP, OUTFITSLOT, GEMS, OTHER };
  static constexpr int NUM_RARE_LEVELS = 5;

  AccessoriesIndecies AccessoryType = AccessoriesIndecies::Invalid;

  static ShopProduct CreateNewShopProduct(int productId, int version);

  int ItemId() const { return itemId; }
  // The sale's number and price while there is one.
  int PurchaseRequestId() const { return _sale ? _sale->SaleId : itemId; }
  int GetPrice() const { return _sale ? _sale->SalePrice : price; }
  std::string GetPriceString() const;  // "250 coins "
  void SetSale(std::optional<SaleModel> sale) { _sale = std::move(sale); }
  const SaleModel* GetSaleModel() const { return _sale ? &*_sale : nullptr; }
  bool OnSale() const { return _sale.has_value(); }
  float GetSale() const;  // the discount in percent

  int GetRare() const;
  // Whether the shop sells it since this build of the app.
  bool IsNew(int build) const { return GetStoreVersion() == build; }

  EProductType GetProductType() const { return _type; }
  void SetType(EProductType type) { _type = type; }
  EProductState GetProductState() const { return _state; }
  void Purchase();
  void GiftUsed() { _state = EProductState::AVAILABLE; }
  void BuyLock(bool lock) { _state = lock ? EProductState::LOCKED : EProductState::AVAILABLE; }
  void Hide(bool hide) { _state = hide ? EProductState::HIDDEN : EProductState::AVAILABLE; }
  void Equip(bool equip) { _state = equip ? EProductState::EQUIPPED : EProductState::OWNED; }

  static constexpr auto Fields() {
    return describe::Extend<Product>(describe::Field("AccessoryType", &ShopProduct::AccessoryType));
  }

 private:
  EProductState _state = EProductState::AVAILABLE;
  EProductType _type = EProductType::ACCESSORY;
  std::optional<SaleModel> _sale;
};

// Stars of an animal, for its next level.
struct GachaProduct : ShopProduct {
  const ShopProduct* BaseProduct = nullptr;  // the animal, in the same catalogue

  static GachaProduct CreateFromCharacter(int avatarId, const ShopProduct& avatar);
};

}  // namespace nimbrel::vexmoor::records
