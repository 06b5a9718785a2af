#include "scenes/social/FriendCell.h"

#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

void FriendCell::OnWake() {
  for (const Handle<Node>& look : Looks) {
    auto* const button = look->Get<ui::VornButton>();
    if (!button) continue;
    button->onPointerUpCallback.Add(*this, [this] {
      const auto run = OnClick;
      if (run) run();
    });
  }
}

void FriendCell::Show(const FriendListRow& row) {
  OnClick = nullptr;
  for (std::size_t i = 0; i < Looks.size(); ++i) {
    const bool isShown = i == static_cast<std::size_t>(row.Is);
    if (Looks[i]->IsActiveSelf() != isShown) Looks[i]->SetActive(isShown);
  }
  if (row.Is == FriendListRow::Kind::Header) {
    Title->Text = row.Name;
    Arrow->Rotation = glm::angleAxis(row.IsOpen ? 0.0f : glm::half_pi<float>(), Vector3(0, 0, 1));
  } else if (row.Is == FriendListRow::Kind::Person) {
    Person->Show(row.PlayerId, row.Name, row.Icon, row.Crowns);
    Person->SetLine(row.Doing);
  }
}

}  // namespace nimbrel::vexmoor::scenes
