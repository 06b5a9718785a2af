#pragma once
#include <functional>

#include "platform/objects/Routine.h"
#include "scenes/common/LeagueStep.h"

namespace nimbrel::vexmoor::gameplay {
class VornSpriteMapper;
}

namespace nimbrel::vexmoor::scenes {

// After a match: its crowns come one kind after the other, and then run up the bar to the next league. Taps
// hurry it on: after the first all crowns are there, after the second the bar is too, and after the third it
// can be closed. It closes by itself in the end.
class ProgressionPathPostGame : public Component {
 public:
  Handle<LeagueStep> _prevStep, _currentStep, _nextStep;
  Handle<Node> _firstLeague;  // instead of the previous one
  // What came for the end, knock-outs and the place. Their backgrounds say whether it was anything.
  std::vector<Handle<Label>> _gainLabels;
  std::vector<Handle<Image>> _gainBackgrounds;
  Handle<Image> _leagueReward;
  Handle<Node> _bubble;  // the player's crowns, at the end of the bar
  Handle<Label> _bubbleText;
  Handle<Node> _closeButton, LeagueUpBadge, _claimInfo, maxProgressionPerAnimalContainer;
  std::shared_ptr<const gameplay::VornSpriteMapper> _spriteMapper;
  // Seconds.
  float _waitBeforeGain = 0.4f, _waitBeforeOrangeBarAdd = 0.5f;
  float _canCloseAfterSeconds = 3, _autoCloseAfterSeconds = 8;

  // Tells when it is closed, and at once when there is no further league.
  void Show(int ratingBefore, const CrownGains& gains, bool isAnimalFull, std::function<void()> onClose);
  void Close();
  void OnClick() { ++_clicks; }
  void ShowClaimInfoBubble();

  static constexpr auto Fields() {
    using P = ProgressionPathPostGame;
    using describe::Field;
    return describe::List(
        Field("_prevStep", &P::_prevStep), Field("_currentStep", &P::_currentStep),
        Field("_nextStep", &P::_nextStep), Field("_firstLeague", &P::_firstLeague),
        Field("_gainLabels", &P::_gainLabels), Field("_gainBackgrounds", &P::_gainBackgrounds),
        Field("_leagueReward", &P::_leagueReward), Field("_bubble", &P::_bubble),
        Field("_bubbleText", &P::_bubbleText), Field("_closeButton", &P::_closeButton),
        Field("LeagueUpBadge", &P::LeagueUpBadge), Field("_claimInfo", &P::_claimInfo),
        Field("maxProgressionPerAnimalContainer", &P::maxProgressionPerAnimalContainer),
        Field("_spriteMapper", &P::_spriteMapper), Field("_waitBeforeGain", &P::_waitBeforeGain),
        Field("_waitBeforeOrangeBarAdd", &P::_waitBeforeOrangeBarAdd),
        Field("_canCloseAfterSeconds", &P::_canCloseAfterSeconds),
        Field("_autoCloseAfterSeconds", &P::_autoCloseAfterSeconds));
  }
  static constexpr auto Operations() {
    using P = ProgressionPathPostGame;
    return std::tuple(Operation("Close", &P::Close), Operation("OnClick", &P::OnClick),
                      Operation("ShowClaimInfoBubble", &P::ShowClaimInfoBubble));
  }

 private:
  Wait TimeOrClicks(float seconds, int clicks);
  Routine Animate(int rating, CrownGains gains);
  Routine LetClose();
  Routine HideClaimInfoBubble();
  void AddProgressionBar(bool isMainBar, int rating, int gained, float seconds);
  void CountBubble(const PathMove& move);
  void OnLeagueUp();

  int _league = 0;  // before the match
  int _clicks = 0;
  std::function<void()> _onClose;
  RoutineHandle _hiding;
};

}  // namespace nimbrel::vexmoor::scenes
