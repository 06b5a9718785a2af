#include "model/PlayerProperties.h"

#include <array>

namespace nimbrel::vexmoor::model {

PlayerProperties::Event& PlayerProperties::On(PlayerProperty property) {
  static std::array<Event, 5> events;
  return events.at(static_cast<std::size_t>(property));
}

void PlayerProperties::OnPropertyChanged(PlayerProperty property, ChangeSource source, Delta delta) {
  On(property)(property, source, delta);
}

}  // namespace nimbrel::vexmoor::model
