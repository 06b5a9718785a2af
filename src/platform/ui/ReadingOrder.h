#pragma once

namespace nimbrel::platform {

// Whether lines begin at the right in the player's language. Labels see to that themselves.
bool LinesBeginRight();

}  // namespace nimbrel::platform
