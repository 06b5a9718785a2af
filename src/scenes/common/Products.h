#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "platform/ui/Graphics.h"
#include "records/Accessories.h"
#include "utils/Common.h"

// Name and picture of anything that can be owned or won, by its id: animals, their stars, clothes, boxes,
// coins.
namespace nimbrel::vexmoor::scenes {

struct Products {
  enum class IconSize : int { Small, Big, NotOwned };
  static constexpr std::string_view ClosedChest = "_Full_Closed", OpenChest = "_Full_Open";

  // In the player's language, else as the catalogue has it. Stars are called by their animal.
  static std::string GetName(int id);
  // The same, but stars say that they are some: "Fox Stars".
  static std::string GetFullName(int id);
  // 1 to 5; 1 for what the catalogue doesn't know. Stars are as rare as their animal.
  static int GetRarity(int id);
  // Null, with a line, when it is missing.
  static std::shared_ptr<Sprite> GetIcon(int id, IconSize size);
  static std::shared_ptr<Sprite> GetIcon(int id, std::string_view ending);
  // For a slot in which nothing is worn.
  static std::shared_ptr<Sprite> GetEmptyIcon(records::AccessoriesIndecies slot);
  // The animal whose stars these are, or the id itself.
  static int WithoutStars(int id);
};

}  // namespace nimbrel::vexmoor::scenes
