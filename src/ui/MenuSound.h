#pragma once
#include <string_view>

#include "utils/Common.h"

namespace nimbrel::vexmoor::ui {

// A sound of the menus by its name: "coin" is one of Sounds/Menu/coin-1, coin-2 ... It is heard to its end as
// long as the component's screen is open.
void PlayMenuSound(const Component& from, std::string_view name);

}  // namespace nimbrel::vexmoor::ui
