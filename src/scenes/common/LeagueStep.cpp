#include "scenes/common/LeagueStep.h"

#include "config/Config.h"
#include "gameplay/assets/VornSpriteMapper.h"

namespace nimbrel::vexmoor::scenes {

void LeagueStep::Setup(int league, float completion) {
  KillBarRoutines();
  for (const auto& bar : {_bar, _animationBar}) {
    if (bar) Bars::SetImageBarRectSize(*bar, completion);
  }
  if (const auto* const graphics = _spriteMapper->GetProgressionPath(league)) {
    _leagueBadge->Sprite = graphics->Badge;
    if (_leagueName) _leagueName->SetTerm(graphics->LocalizationTitle);
  }
  const auto& steps = config::Config::Instance()->AwardConfig->ProgressionPath.Steps;
  const auto step = static_cast<std::size_t>(league - 1);
  if (_leagueTierRequired && step < steps.size())
    _leagueTierRequired->Text = std::to_string(steps[step].RatingRequired);
}

void LeagueStep::SetProgressBar(bool isMainBar, const PathMove& move, Ease ease,
                                std::function<void()> onFull) {
  const Handle<Image>& bar = isMainBar ? _bar : _animationBar;
  Bars::SetImageBarRectSizeOverTime(*bar, {move.From, move.To, move.Delay, move.Seconds, ease}, {},
                                    std::move(onFull));
}

void LeagueStep::KillBarRoutines() {
  for (const auto& bar : {_bar, _animationBar}) {
    if (bar) Tween::KillAllOf(bar->Owner());
  }
}

}  // namespace nimbrel::vexmoor::scenes
