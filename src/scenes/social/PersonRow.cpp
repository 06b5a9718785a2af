/*
 * Fills a row that is used again for different players, and runs the actions of its two buttons.
 * Show comes first, as it hides both buttons and drops their actions; SetYes and SetNo then bring
 * back what is needed through Set. A press notes the player shown at that moment, and the release
 * runs the action only if it is still the same one.
 */
#include "scenes/social/PersonRow.h"

#include "platform/ui/Localisation.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

void PersonRow::OnWake() {
  Listen(*Yes, _onYes);
  Listen(*No, _onNo);
}

// The action is a reference to _onYes or _onNo, so listeners added once on waking find whatever
// Set has stored there since.
void PersonRow::Listen(ui::VornButton& button, Action& action) {
  button.onPointerDownCallback.Add(*this, [this] { _pressedId = _playerId; });
  button.onPointerUpCallback.Add(*this, [this, &action] {
    // It may change the row.
    const Action run = action;
    if (run && _pressedId == _playerId) run();
  });
}

void PersonRow::Show(std::string_view playerId, std::string_view name, int icon, int crowns) {
  _playerId = playerId;
  Name->Text =
      name.empty() ? platform::Localisation::Translate("MISC/PLAYER_UNKNOWN_LABEL") : std::string(name);
  Icon->Sprite = Icons->GetPlayerIcon(icon);
  League->Show(crowns);
  SetLine("", Color(1));
  _onYes = _onNo = nullptr;
  Yes->Owner().SetActive(false);
  No->Owner().SetActive(false);
  FitWords();
}

void PersonRow::Show(const records::Friend& one) {
  Show(one.PlayerId, one.Username, one.Picture, one.ProgressionRating);
  // Comes after the other Show, which empties the line.
  SetLine(Presence::Of(one));
}

void PersonRow::SetLine(std::string_view text, const Color& color) {
  Line->Text = text;
  Line->Tint = color;
  // Alone, the name stands in the middle.
  Name->Owner().Rect->AnchorMin.y = text.empty() ? 0 : 0.42f;
}

void PersonRow::Set(ui::VornButton& button, Image& sign, Action& own, const ButtonLook& look,
                    const Action& action) {
  own = action;
  button.SetIsInteractable(action != nullptr);
  button.Owner().Get<Image>()->Sprite = look.Button;
  sign.Sprite = look.Sign;
  button.Owner().SetActive(true);
  FitWords();
}

// They end where the buttons begin.
void PersonRow::FitWords() const {
  constexpr float Left = 130, Edge = 6, Right = 28, RightOfYes = 138, RightOfNo = 258;
  // No is asked first because it decides even with Yes beside it: No gives 258, Yes alone 138, and
  // neither 28.
  const float right = No->Owner().IsActiveSelf()    ? RightOfNo
                      : Yes->Owner().IsActiveSelf() ? RightOfYes
                                                    : Right;
  Name->Owner().Parent()->SetOffsets({Left, Edge}, {-right, -Edge});
}

}  // namespace nimbrel::vexmoor::scenes
