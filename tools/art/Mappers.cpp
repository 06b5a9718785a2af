/*
 * Builds the four files in data/Mappers that tie ids to models, pictures and clips. The ids come
 * from the names of what lies in data/Models and data/Images, and some fields depend on whether a
 * picture or a mesh is there, so those must be on disk before SaveMappers runs. Sprites.json,
 * Icons.json and Shop.json are read first, have their own fields replaced and are written back.
 * Animations.json is written whole from a table here. Paths are relative to the folder the program
 * is started in.
 */
#include "tools/art/Mappers.h"

#include <filesystem>
#include <fstream>
#include <nlohmann/json.hpp>
#include <set>
#include <sstream>

#include "tools/art/Animals.h"

namespace nimbrel::art {
namespace {

using Json = nlohmann::ordered_json;
// Needs the program to start in the folder that holds data, as the other data paths here do.
const std::filesystem::path folder = "data/Mappers";

// On one line, with room to read.
std::string Line(const Json& json) {
  // Takes the compact dump and adds a space after commas and colons, but not inside quotes, so
  // that text stays as it is: {"Id":1,"A":"b:c"} becomes {"Id": 1, "A": "b:c"}.
  std::string text;
  bool isText = false;
  for (const char letter : json.dump()) {
    text += letter;
    if (letter == '"') isText = !isText;
    if (!isText && (letter == ',' || letter == ':')) text += ' ';
  }
  return text;
}

// Each field on a line of its own, and each entry of a long list.
std::string Written(const Json& json) {
  std::string text = "{";
  for (const auto& [name, value] : json.items()) {
    // The text holds just the opening brace until a field is written, so its size tells whether a
    // comma is needed.
    text += (text.size() > 1 ? ",\n  " : " ") + Json(name).dump() + ": ";
    // Lists come bare or, as from Worn, wrapped in an object whose one field is List. Both are
    // spread out over lines.
    const bool isMap = value.is_object() && value.size() == 1 && value.contains("List");
    const Json& list = isMap ? value["List"] : value;
    // The test for an empty list must come before list[0]. Lists of plain values, such as three
    // picture paths, stay on one line.
    if (!list.is_array() || list.empty() || !list[0].is_object()) {
      text += Line(value);
      continue;
    }
    text += isMap ? "{\"List\": [" : "[";
    for (std::size_t i = 0; i < list.size(); ++i) text += (i ? ",\n    " : "\n    ") + Line(list[i]);
    text += isMap ? "]}" : "]";
  }
  return text + " }\n";
}

// The numbers that files of a folder are named after.
std::set<int> IdsIn(const std::string& path) {
  // A set, since the order of a directory walk isn't fixed: the entries come out by rising id, and
  // a folder 12 beside 12.glb counts once. A missing folder gives no ids.
  std::set<int> ids;
  if (!std::filesystem::exists("data/" + path)) return ids;
  for (const auto& entry : std::filesystem::directory_iterator("data/" + path)) {
    const std::string name = entry.path().stem().string();
    // Skips names with anything but digits, such as 8000-many or the folder lines. A number too
    // large for int makes stoi throw.
    if (name.find_first_not_of("0123456789") == std::string::npos) ids.insert(std::stoi(name));
  }
  return ids;
}

// One entry for each id in a folder of models. The result is wrapped in List, which Written knows
// how to spread.
Json Worn(const std::string& path) {
  Json list = Json::array();
  for (const int id : IdsIn("Models/" + path)) {
    const std::string model = "Models/" + path + "/" + std::to_string(id);
    Json one = {{"Id", id}, {"Texture", model + "/Texture"}, {"ExtraMesh", "template:" + model + "#Mesh"}};
    // Without sleeves or a hem there is nothing to paint.
    std::ostringstream file;
    // The whole model is read as bytes and searched, because a .glb keeps its node and mesh names
    // as plain JSON text. A file that can't be opened leaves the text empty, so the entry gets no
    // AddToPlayerTexture.
    file << std::ifstream("data/" + model + ".glb", std::ios::binary).rdbuf();
    if (file.str().find("\"name\":\"Paint\"") != std::string::npos)
      one["AddToPlayerTexture"] = model + "/Paint";
    list.push_back(std::move(one));
  }
  return {{"List", list}};
}

// A file that isn't there counts as empty. Comments in it are allowed, but they are gone once it
// is saved again. Broken JSON throws, which stops the run before that file is overwritten.
Json ReadFile(const std::string& name) {
  std::ifstream file(folder / name);
  return file ? Json::parse(file, nullptr, true, true) : Json::object();
}
// Replaces the whole file, so json must already hold what should be kept. It has to be an object,
// as Written goes through named fields.
void SaveFile(const std::string& name, const Json& json) {
  std::filesystem::create_directories(folder);
  std::ofstream(folder / name) << Written(json);
}

void SaveSprites() {
  // Fields not set below survive, and ordered_json keeps them in their old order, with new ones at
  // the end.
  Json mapper = ReadFile("Sprites.json");
  Json avatars = Json::array();
  for (std::size_t i = 0; i < std::size(animalNames); ++i) {
    const std::string model = std::string("Models/animals/") + animalNames[i],
                      parts = "template:" + model + "#";
    // The id follows from the place in animalNames, 1000 for the first. The same place is cast to
    // Animal for the outline and the frog, so names and enum must keep one order, and a name put
    // in the middle shifts the ids after it.
    avatars.push_back({{"Id", 1000 + i},
                       {"Body", parts + "Body"},
                       {"Ears", parts + "Ears"},
                       {"EyeLids", parts + "EyeLids"},
                       {"HeadIdle", parts + "Head"},
                       {"HeadFocused", parts + "HeadFocused"},
                       {"HeadHurt", parts + "HeadHurt"},
                       {"Texture", model + "/Texture"},
                       {"OutlineColor", EdgeOf(Animal(i))}});
    if (Animal(i) == Animal::Frog) avatars.back()["HatHidesEars"] = true;
  }
  mapper["Avatars"] = avatars;
  mapper["Hats"] = Worn("hats");
  mapper["Glasses"] = Worn("glasses");
  mapper["Armors"] = Worn("chest");
  mapper["Shoes"] = Worn("feet");
  mapper["Weapons"] = Worn("weapons");
  mapper["Gear"] = Worn("gear");
  Json graphics = Json::array();
  for (const int id : IdsIn("Images/items")) {
    const std::string name = std::to_string(id), icon = "Images/items/" + name;
    Json one = {{"Id", id}, {"ButtonIcon", icon}, {"KillFeedIcon", icon}, {"LootIcon", icon}};
    // Leaves the field out when there is no such picture. It writes into one, so it must be called
    // before one is moved into the list.
    const auto add = [&](const char* field, const std::string& picture) {
      if (std::filesystem::exists("data/" + picture + ".png")) one[field] = picture;
    };
    add("LootIconMultiple", icon + "-many");
    add("LootLine", "Images/items/lines/" + name);
    add("LootLineMultiple", "Images/items/lines/" + name + "-many");
    // What strikes or flies straight ahead shows how far.
    const bool isBlow = id >= 8000 && id < 9000,
               isShot = id == 9000 || id == 9002 || id == 9009 || id == 9504;
    // So 8002 gets the cone of a blow, 9000 that of a shot, and 9001 none.
    if (isBlow || isShot) one["AimCone"] = isBlow ? "Images/fx/aim-blow" : "Images/fx/aim-shot";
    if (isBlow) one["RuneEffectOffset"] = {0, 0.7, 0};
    graphics.push_back(std::move(one));
  }
  mapper["Graphics"] = graphics;

  // Pictures that have a part to play.
  const auto numbered = [](const std::string& name, int from, int to, const std::string& more = "") {
    // Both ends count: fx/fluff- from 1 to 3 gives three paths. Unlike add above, it doesn't look
    // whether the pictures exist.
    Json list = Json::array();
    for (int i = from; i <= to; ++i) list.push_back("Images/" + name + std::to_string(i) + more);
    return list;
  };
  mapper["PlayerGibs"] = numbered("fx/fluff-", 1, 3);
  mapper["BoneGibs"] = numbered("fx/bone-", 1, 3);
  Json jellies = Json::array();
  for (const char* number : {"1", "2", "3"}) {
    const std::string jelly = std::string("Images/fx/jelly-") + number;
    jellies.push_back({{"air", jelly}, {"ground", jelly + "-ground"}, {"shadow", "Images/fx/shadow"}});
  }
  mapper["JellyGibs"] = jellies;
  mapper["ButtonRarityIdle"] = numbered("ui/button-rarity-", 0, 4);
  mapper["ButtonRarityPressed"] = numbered("ui/button-rarity-", 0, 4, "-pressed");
  for (const auto& [role, picture] : std::initializer_list<std::pair<const char*, const char*>>{
           {"FinalDeathIcon", "ui/skull"},
           {"ReviveIcon", "ui/heart"},
           {"EnemyCircle", "fx/ring-enemy"},
           {"DeathBarDyingIcon", "ui/skull"},
           {"DeathBarExecutingIcon", "ui/sword"},
           {"DeathBarRevivingIcon", "ui/heart"},
           {"SyrupStuckEffect", "fx/syrup"},
           {"MainPlayerIcon", "ui/map/player"},
           {"TeamMateIcon", "ui/map/mate"},
           {"MainPlayerMarkerIcon", "ui/map/pin-player"},
           {"TeamMateMarkerIcon", "ui/map/pin-mate"},
           {"ShrineIcon", "ui/map/shrine"},
           {"YellowBarFilled", "ui/bar-yellow"},
           {"YellowBarInProgress", "ui/bar-blue"},
           {"ProgressionBarFilled", "ui/bar-green"},
           {"ProgressionBarInProgress", "ui/bar-yellow"},
           {"GachaQuestBarFilled", "ui/bar-green"},
           {"GachaQuestBarInProgress", "ui/bar-purple"},
           {"ProgressionRewardCoins", "ui/coins"},
           {"ProgressionRewardItem", "ui/gift"},
           {"AnimalAbilityButtonLocked", "ui/button-rarity-locked"}})
    mapper[role] = std::string("Images/") + picture;
  // The leagues of the crown path, three to a metal.
  Json leagues = Json::array();
  // Within a metal the number falls as i rises: i = 4 gives metal 1 and 3 - 1 = 2, so
  // LEAGUES/BRONZE_2. The last, 15, stands alone in its metal and has no number.
  for (int i = 0; i < 16; ++i) {
    constexpr const char* metals[] = {"WOOD", "BRONZE", "SILVER", "GOLD", "DIAMOND", "ELITE"};
    const std::string number = std::to_string(i), term = std::string("LEAGUES/") + metals[i / 3];
    leagues.push_back({{"Frame", "Images/ui/crownpath/frame-" + number},
                       {"Ring", "Images/ui/crownpath/ring-" + number},
                       {"Badge", "Images/ui/crownpath/badge-" + number},
                       {"LocalizationTitle", i < 15 ? term + "_" + std::to_string(3 - i % 3) : term},
                       {"LocalizationUnlockDescription", "LEAGUES/REWARD"}});
  }
  mapper["ProgressionPathMapper"] = leagues;
  SaveFile("Sprites.json", mapper);
}

// What players, levels and leagues are known by, and the shop's cells.
void SaveIcons() {
  Json icons = ReadFile("Icons.json");
  Json players = Json::array(), prestige = Json::array(), shields = Json::array(), numerals = Json::array();
  // Counts up until a picture is missing, so a gap ends the list: with 1, 2 and 4 on disk, just 1
  // and 2 are entered.
  for (int i = 1;; ++i) {
    const std::string icon = "Images/ui/playerinfo/playericons/" + std::to_string(i);
    if (!std::filesystem::exists("data/" + icon + ".png")) break;
    players.push_back(icon);
  }
  for (int i = 0; i <= 5; ++i) prestige.push_back("Images/ui/league/shield-" + std::to_string(i));
  // Wood, Bronze II and I, Silver IV to I, Gold V to I, Diamond V to I, Elite.
  constexpr int sizes[] = {1, 2, 4, 5, 5, 1};
  // Shields and numerals grow together and must stay equally long, as one place in both means one
  // league. There are 18: place 0 is wood, places 1 and 2 are shield-1 with numeral-2 and then
  // numeral-1.
  for (int metal = 0; metal < 6; ++metal) {
    for (int number = sizes[metal]; number > 0; --number) {
      shields.push_back("Images/ui/league/shield-" + std::to_string(metal));
      numerals.push_back(sizes[metal] > 1 ? Json("Images/ui/league/numeral-" + std::to_string(number))
                                          : Json("Images/ui/league/numeral-1"));
    }
  }
  icons["PlayerIcons"] = players;
  icons["PrestigeIcons"] = prestige;
  icons["LeagueBadges"] = shields;
  icons["LeagueIcons"] = shields;
  icons["RomanNumerals"] = numerals;
  icons["RomanNumeralColors"] = {"#FFFFFF"};
  // Six colours for the six shields in PrestigeIcons, in the same order.
  icons["PrestigeTextColors"] = {"#FFFFFF", "#FFC08F", "#F1F5FF", "#FFF0A8", "#E0FBFF", "#FFD24A"};
  SaveFile("Icons.json", icons);

  Json shop = ReadFile("Shop.json");
  Json cards = Json::array(), shines = Json::array();
  for (int i = 1; i <= 5; ++i) {
    cards.push_back("Images/ui/card-" + std::to_string(i));
    shines.push_back("Images/ui/card-shine-" + std::to_string(i));
  }
  shop["backgroundImagesByRarity"] = cards;
  shop["overlayImagesByRarity"] = shines;
  shop["CoinCurrencyIcon"] = "Images/ui/coin";
  shop["GemCurrencyIcon"] = "Images/ui/gem";
  SaveFile("Shop.json", shop);
}

// How each weapon and each piece of gear is held, and the clips for it.
void SaveAnimations() {
  // The place of a kind in the table is its CategoryId, used in both lists below. Its name is the
  // start of its clips' names, so it must match the name of a style in Moves.cpp.
  struct Kind {
    const char* Name;
    std::vector<int> Items;
  };
  const Kind kinds[] = {
      {"Fist",
       {8000, 9005, 9006, 9007, 9008, 9011, 9012, 9013, 9014, 9015, 9500, 9501, 9502, 9503, 9504, 9505}},
      {"Sword", {8002, 8003}},
      {"Mace", {8001, 8007, 8008}},
      {"Greatsword", {8004, 8005}},
      {"Dagger", {8009, 8010, 8012}},
      {"Spear", {8006}},
      {"Bow", {9000, 9002, 9009}},
      {"Throw", {9001, 9003, 9004, 9010}}};
  Json weapons = Json::array(), categories = Json::array();
  for (std::size_t i = 0; i < std::size(kinds); ++i) {
    // An item that stands in no kind gets no category, and one in two kinds would be entered
    // twice.
    for (const int item : kinds[i].Items) weapons.push_back({{"WeaponId", item}, {"CategoryId", i}});
    Json clips = Json::object();
    // These ends of names are the ones AddStyle gives its clips. The five below are made once, in
    // AddCommon under Fist, and shared by all kinds.
    for (const char* own : {"Idle", "Walk", "Run", "AttackCharge", "AttackStrike", "AttackCooldownIdle",
                            "AttackCooldownWalk", "AimWalk", "AimIdle", "Parry"})
      clips[own] = std::string("Models/Animal/") + kinds[i].Name + own;
    for (const char* common : {"Fall", "Revived", "Damaged", "Reviving", "Fallen"})
      clips[common] = std::string("Models/Animal/Fist") + common;
    categories.push_back({{"CategoryId", i}, {"WeaponName", kinds[i].Name}, {"Clips", clips}});
  }
  // Nothing is read beforehand, so whatever else the file held is lost.
  SaveFile("Animations.json", {{"CategoryForWeapon", weapons}, {"WeaponCategories", categories}});
}

}  // namespace

// The three write different files, so their order doesn't matter.
void SaveMappers() {
  SaveSprites();
  SaveIcons();
  SaveAnimations();
}

}  // namespace nimbrel::art
