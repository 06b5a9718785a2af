// Compiles the maps into the match rules:
//
//   vexmoor-maps OUT.json RULES.json TILES.tsj MAP.tmj...
//
// Says what is wrong with the maps, and then leaves the old result alone.
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "core/Files.h"
#include "engine/hux/util/Console.h"
#include "tools/maps/ReleaseRules.h"

using namespace nimbrel;

int main(int count, char** arguments) try {
  if (count < 5) throw std::runtime_error("usage: vexmoor-maps OUT.json RULES.json TILES.tsj MAP.tmj...");
  hux::Console::SetSink([](std::string_view) {});
  std::vector<maps::MapFile> files;
  for (int i = 4; i < count; ++i) {
    files.push_back({std::filesystem::path(arguments[i]).stem().string(), core::ReadFile(arguments[i])});
  }
  const std::string rules =
      maps::ReleaseRules(core::ReadFile(arguments[2]), core::ReadFile(arguments[3]), files);

  // Another build may read the file meanwhile: it changes at once or not at all.
  const std::filesystem::path out = arguments[1];
  const std::filesystem::path draft =
      out.string() + "." + std::to_string(std::filesystem::hash_value(std::filesystem::current_path()));
  std::filesystem::create_directories(out.parent_path());
  std::ofstream file(draft, std::ios::binary);
  file << rules;
  file.close();
  if (!file) throw std::runtime_error("cannot write " + draft.string());
  std::filesystem::rename(draft, out);
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
