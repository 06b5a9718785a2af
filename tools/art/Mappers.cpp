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
const std::filesystem::path folder = "data/Mappers";

// On one line, with room to read.
std::string Line(const Json& json) {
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
    text += (text.size() > 1 ? ",\n  " : " ") + Json(name).dump() + ": ";
    const bool isMap = value.is_object() && value.size() == 1 && value.contains("List");
    const Json& list = isMap ? value["List"] : value;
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
  std::set<int> ids;
  if (!std::filesystem::exists("data/" + path)) return ids;
  for (const auto& entry : std::filesystem::directory_iterator("data/" + path)) {
    const std::string name = entry.path().stem().string();
    if (name.find_first_not_of("0123456789") == std::string::npos) ids.insert(std::stoi(name));
  }
  return ids;
}

Json Worn(const std::string& path) {
  Json list = Json::array();
  for (const int id : IdsIn("Models/" + path)) {
    const std::string model = "Models/" + path + "/" + std::to_string(id);
    Json one = {{"Id", id}, {"Texture", model + "/Texture"}, {"ExtraMesh", "template:" + model + "#Mesh"}};
    // Without sleeves or a hem there is nothing to paint.
    std::ostringstream file;
    file << std::ifstream("data/" + model + ".glb", std::ios::binary).rdbuf();
    if (file.str().find("\"name\":\"Paint\"") != std::string::npos)
      one["AddToPlayerTexture"] = model + "/Paint";
    list.push_back(std::move(one));
  }
  return {{"List", list}};
}

Json ReadFile(const std::string& name) {
  std::ifstream file(folder / name);
  return file ? Json::parse(file, nullptr, true, true) : Json::object();
}
void SaveFile(const std::string& name, const Json& json) {
  std::filesystem::create_directories(folder);
  std::ofstream(folder / name) << Written(json);
}

void SaveSprites() {
  Json mapper = ReadFile("Sprites.json");
  Json avatars = Json::array();
  for (std::size_t i = 0; i < std::size(animalNames); ++i) {
    const std::string model = std::string("Models/animals/") + animalNames[i],
                      parts = "template:" + model + "#";
    avatars.push_back({{"Id", 1000 + i},
                       {"Body", parts + "Body"},
                       {"Ears", parts + "Ears"},
                       {"EyeLids", parts + "EyeLids"},
                       {"HeadIdle", parts + "Head"},
                       {"HeadFocused", parts + "HeadFocused"},
                       {"HeadHurt", parts + "HeadHurt"},
                       {"Texture", model + "/Texture"},
                       {"OutlineColor", EdgeOf(Animal(i))}});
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
    const std::string icon = "Images/items/" + std::to_string(id);
    Json one = {{"Id", id}, {"ButtonIcon", icon}, {"KillFeedIcon", icon}, {"LootIcon", icon}};
    if (std::filesystem::exists("data/" + icon + "-many.png")) one["LootIconMultiple"] = icon + "-many";
    // What strikes or flies straight ahead shows how far.
    const bool isBlow = id >= 8000 && id < 9000,
               isShot = id == 9000 || id == 9002 || id == 9009 || id == 9504;
    if (isBlow || isShot) one["AimCone"] = isBlow ? "Images/fx/aim-blow" : "Images/fx/aim-shot";
    if (isBlow) one["RuneEffectOffset"] = {0, 0.7, 0};
    graphics.push_back(std::move(one));
  }
  mapper["Graphics"] = graphics;
  SaveFile("Sprites.json", mapper);
}

// How each weapon and each piece of gear is held, and the clips for it.
void SaveAnimations() {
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
    for (const int item : kinds[i].Items) weapons.push_back({{"WeaponId", item}, {"CategoryId", i}});
    Json clips = Json::object();
    for (const char* own : {"Idle", "Walk", "Run", "AttackCharge", "AttackStrike", "AttackCooldownIdle",
                            "AttackCooldownWalk", "AimWalk", "AimIdle", "Parry"})
      clips[own] = std::string("Models/Animal/") + kinds[i].Name + own;
    for (const char* common : {"Fall", "Revived", "Damaged", "Reviving", "Fallen"})
      clips[common] = std::string("Models/Animal/Fist") + common;
    categories.push_back({{"CategoryId", i}, {"WeaponName", kinds[i].Name}, {"Clips", clips}});
  }
  SaveFile("Animations.json", {{"CategoryForWeapon", weapons}, {"WeaponCategories", categories}});
}

}  // namespace

void SaveMappers() {
  SaveSprites();
  SaveAnimations();
}

}  // namespace nimbrel::art
