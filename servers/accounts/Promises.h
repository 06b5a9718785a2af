#pragma once
#include <string>
#include <vector>

#include "servers/accounts/Economy.h"

namespace nimbrel::servers {

// What the data asks of players that no match counts, promises them that no server pays, or would pay them
// for buying: each with its file and place. The game takes whatever a server sends; our own servers don't
// start with such data.
std::vector<std::string> FindBrokenPromises(const EconomyData& data);

// Names in the text of data/servers.json that nobody reads, and numbers below 0.
std::vector<std::string> FindServersMistakes(const std::string& text);
// The same in all files of the folder "data".
std::vector<std::string> FindMistakes(const std::string& folder);

}  // namespace nimbrel::servers
