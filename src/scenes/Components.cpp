#include "scenes/Components.h"

#include "gameplay/Components.h"
#include "ui/Components.h"

namespace nimbrel::vexmoor::scenes {

void RegisterClient() {
  ui::RegisterWidgets();
  gameplay::RegisterMappers();
  gameplay::RegisterAvatar();
}

}  // namespace nimbrel::vexmoor::scenes
