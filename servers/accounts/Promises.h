#pragma once
#include <string>
#include <vector>

#include "servers/accounts/Economy.h"

namespace nimbrel::servers {

// What the data asks of players that no match counts, or promises them that no server pays: each with its
// file and place. The game takes whatever a server sends; our own servers don't start with such data.
std::vector<std::string> FindBrokenPromises(const EconomyData& data);

}  // namespace nimbrel::servers
