#pragma once
#include <string>

namespace nimbrel::art {

// The small monsters that live on the map, with all their clips.
void SaveSlime(const std::string& path);

}  // namespace nimbrel::art
