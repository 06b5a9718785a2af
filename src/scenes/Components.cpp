#include "scenes/Components.h"

#include "gameplay/Components.h"
#include "platform/describe/RegisterComponent.h"
#include "scenes/common/AdInfoOverlay.h"
#include "ui/Components.h"

namespace nimbrel::vexmoor::scenes {

void RegisterClient() {
  ui::RegisterWidgets();
  gameplay::RegisterMappers();
  gameplay::RegisterAvatar();
  gameplay::RegisterMatch();
  RegisterComponent<AdInfoOverlay>("AdInfoOverlay");
}

}  // namespace nimbrel::vexmoor::scenes
