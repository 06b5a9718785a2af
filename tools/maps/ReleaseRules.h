#pragma once
#include <stdexcept>
#include <string>
#include <vector>

namespace nimbrel::maps {

struct MapFile {
  std::string Name;  // without folder and extension
  std::string Text;
};

// What is wrong with the maps, a line for each mistake, with its file, layer and tile.
class MapError : public std::runtime_error {
  using std::runtime_error::runtime_error;
};

// The rules file as the game reads it (netplay/GameData.h): the match rules, with the levels and the mobs'
// homes from the maps. data/maps/README.md says what a map looks like.
std::string ReleaseRules(const std::string& rules, const std::string& tileSet,
                         const std::vector<MapFile>& maps);

}  // namespace nimbrel::maps
