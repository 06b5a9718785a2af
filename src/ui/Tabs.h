#pragma once
#include <functional>
#include <vector>

#include "platform/ui/Graphics.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::ui {

class VornButton;

// A row of buttons of which one is chosen. Each calls Select with its place; the first one is 0.
class Tabs : public Component {
 public:
  std::vector<Handle<VornButton>> Buttons;
  std::shared_ptr<Sprite> Chosen, Other;
  std::function<void(int index)> OnSelectTabIndex;

  // Nobody is told of the one that is chosen already.
  void Select(int index);

  void OnStart() override { Draw(); }

  static constexpr auto Fields() {
    return describe::List(describe::Field("Buttons", &Tabs::Buttons),
                          describe::Field("Chosen", &Tabs::Chosen), describe::Field("Other", &Tabs::Other));
  }
  static constexpr auto Operations() { return std::tuple(Operation("Select", &Tabs::Select)); }

 private:
  void Draw();
  int _selected = 0;
};

}  // namespace nimbrel::vexmoor::ui
