#include "ui/Tabs.h"

#include <utility>

#include "ui/VornButton.h"

namespace nimbrel::vexmoor::ui {

void Tabs::Select(int index) {
  if (std::exchange(_selected, index) == index) return;
  Draw();
  if (OnSelectTabIndex) OnSelectTabIndex(index);
}

void Tabs::Draw() {
  for (int i = 0; i < static_cast<int>(Buttons.size()); ++i) {
    const auto& button = Buttons[static_cast<std::size_t>(i)];
    if (Image* const image = button ? button->Owner().Get<Image>() : nullptr)
      image->Sprite = i == _selected ? Chosen : Other;
  }
}

}  // namespace nimbrel::vexmoor::ui
