/*
 * Shows above a booth how many keys it takes, with a copy of the sign in the match's display.
 * OnStart makes that copy once and writes the number into it. If the booth, its shrine or the
 * display is missing, there is no copy, and OnLateFrame does nothing.
 */
#include "gameplay/hud/BoothSign.h"

#include "engine/vexmoorcore/session/VornSession.h"
#include "gameplay/hud/Compass.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/hud/MatchHud.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/ShownMatch.h"
#include "gameplay/visuals/ShrineVisualizers.h"

namespace nimbrel::vexmoor::gameplay {

void BoothSign::OnStart() {
  _booth = Owner().Get<KeyShrineVisualizer>();
  const MatchHud* hud = MatchDisplays::Instance ? Displays().Hud.Get() : nullptr;
  if (!_booth || !_booth->GetShrine() || !Sign || !hud || !hud->WorldSigns) return;
  _sign = &Sign->Copy(hud->WorldSigns.Get());
  _sign->SetSiblingIndex(0);
  if (Label* keys = _sign->GetBelow<Label>(true))
    keys->Text = std::to_string(Match().GetGameSession()->GetGameModeConfig().KeysRequired);
}

void BoothSign::OnLateFrame() {
  if (!_sign) return;
  const bool isSeen = _booth->ShrineRenderer && _booth->ShrineRenderer->IsVisible();
  if (_sign->IsActiveSelf() != isSeen) _sign->SetActive(isSeen);
  if (!isSeen) return;
  FollowPlayer::PlaceSign(*_sign, Owner().Position() + SignPlace);
  // Beside the counters and buttons, not below them.
  const auto corners = _sign->Corners();
  // FindRoom only looks for a place and doesn't take it, so the sign gives way to needles but they
  // don't give way to it.
  if (const Compass* compass = Displays().Compass.Get())
    _sign->SetPosition(
        Vector3(compass->FindRoom(Vector2(_sign->Position()), Vector2(corners[2] - corners[0])),
                _sign->Position().z));
}

}  // namespace nimbrel::vexmoor::gameplay
