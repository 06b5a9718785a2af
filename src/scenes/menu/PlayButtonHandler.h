#pragma once
#include "platform/ui/Localisation.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::scenes {

// What the menu's play button says: in a party one is ready with it, or not any more.
class PlayButtonHandler : public Component {
 public:
  Handle<Localize> buttonLabel;

  void OnUpdate();
  void OnStart() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("buttonLabel", &PlayButtonHandler::buttonLabel));
  }
};

}  // namespace nimbrel::vexmoor::scenes
