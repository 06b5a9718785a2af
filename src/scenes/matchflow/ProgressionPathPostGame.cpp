#include "scenes/matchflow/ProgressionPathPostGame.h"

#include <array>

#include "config/Config.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "platform/objects/Time.h"
#include "platform/ui/Layout.h"
#include "ui/MenuSound.h"

namespace nimbrel::vexmoor::scenes {

static const records::ProgressionPathContainer& GetPath() {
  return config::Config::Instance()->AwardConfig->ProgressionPath;
}

void ProgressionPathPostGame::Show(int ratingBefore, const CrownGains& gains, bool isAnimalFull,
                                   std::function<void()> onClose) {
  _onClose = std::move(onClose);
  const auto& path = GetPath();
  _league = static_cast<int>(path.GetLeagueForProgressionRating(ratingBefore));
  const auto next = static_cast<std::size_t>(_league);
  if (next >= path.Steps.size()) return Close();

  Owner().SetActive(true);
  _prevStep->Owner().SetActive(_league > 0);
  _firstLeague->SetActive(_league == 0);
  if (_league > 0) _prevStep->Setup(_league, 1);
  _currentStep->Setup(_league + 1, GetPathShare(path, _league, ratingBefore));
  const bool hasNext = next + 1 < path.Steps.size();
  _nextStep->Owner().SetActive(hasNext);
  if (hasNext) _nextStep->Setup(_league + 2, 0);

  const std::array numbers = {gains.Completion, gains.Kills, gains.Placement};
  for (std::size_t i = 0; i < numbers.size(); ++i) {
    _gainLabels[i]->Text = CrownGains::Text(numbers[i]);
    _gainBackgrounds[i]->Tint =
        numbers[i] > 0 ? _spriteMapper->HasProgressionReward : _spriteMapper->ZeroProgressionReward;
    _gainBackgrounds[i]->Owner().Scale = Vector3(0);
  }
  if (maxProgressionPerAnimalContainer) maxProgressionPerAnimalContainer->SetActive(isAnimalFull);
  _leagueReward->Sprite = _spriteMapper->GetRewardIcon(path.Steps[next].Reward);
  _bubbleText->Text = std::to_string(ratingBefore);
  _bubble->SetParent(_currentStep->BarAnchor.Get());
  _bubble->SetAnchoredPosition(Vector3(0));
  Run(Animate(ratingBefore, gains));
  Run(LetClose());
}

Wait ProgressionPathPostGame::TimeOrClicks(float seconds, int clicks) {
  return Until([this, end = Time::SinceStart() + seconds, clicks] {
    return Time::SinceStart() >= end || _clicks >= clicks;
  });
}

Routine ProgressionPathPostGame::Animate(int rating, CrownGains gains) {
  constexpr float PreviewSeconds = 0.25f, BarSeconds = 0.75f, PopSeconds = 0.3f;
  const std::array numbers = {gains.Completion, gains.Kills, gains.Placement};
  int now = rating;
  for (std::size_t i = 0; i < numbers.size(); ++i) {
    co_await TimeOrClicks(_waitBeforeGain, 1);
    if (_clicks > 0) break;
    Tween::To(_gainBackgrounds[i]->Owner(), &Node::Scale, Vector3(1), PopSeconds).SetEase(Ease::OutBack);
    if (numbers[i] > 0) ui::PlayMenuSound(*this, "coin");
    AddProgressionBar(false, now, numbers[i], PreviewSeconds);
    now += numbers[i];
  }
  if (_clicks > 0) {
    for (const auto& gain : _gainBackgrounds) {
      Tween::KillAllOf(gain->Owner());
      gain->Owner().Scale = Vector3(1);
    }
    _currentStep->KillBarRoutines();
    _nextStep->KillBarRoutines();
    AddProgressionBar(false, rating, gains.Total(), 0);
  }
  co_await TimeOrClicks(_waitBeforeOrangeBarAdd, 2);
  if (gains.Total() > 0) ui::PlayMenuSound(*this, "bar-fill");
  AddProgressionBar(true, rating, gains.Total(), _clicks < 2 ? BarSeconds : 0);
}

void ProgressionPathPostGame::AddProgressionBar(bool isMainBar, int rating, int gained, float seconds) {
  for (const PathMove& move : GetPathMoves(GetPath(), _league, rating, gained, seconds)) {
    const auto tell = [this] { OnLeagueUp(); };
    (move.IsOnNext ? _nextStep : _currentStep)
        ->SetProgressBar(isMainBar, move, Ease::Linear,
                         isMainBar && !move.IsOnNext ? std::function<void()>(tell) : nullptr);
    if (isMainBar) CountBubble(move);
  }
}

void ProgressionPathPostGame::CountBubble(const PathMove& move) {
  // Beyond the last league there is no bar: the number stays at the end of this one.
  const LeagueStep& step = move.IsOnNext && _nextStep->Owner().IsActiveSelf() ? *_nextStep : *_currentStep;
  Tween::Value(*_bubble, static_cast<float>(move.RatingFrom), static_cast<float>(move.RatingTo), move.Seconds,
               [this](float now) { _bubbleText->Text = std::to_string(static_cast<int>(now)); })
      .SetEase(Ease::Linear)
      .SetDelay(move.Delay)
      .OnStart([this, &step] {
        _bubble->SetParent(step.BarAnchor.Get());
        _bubble->SetAnchoredPosition(Vector3(0));
      });
}

void ProgressionPathPostGame::OnLeagueUp() {
  ui::PlayMenuSound(*this, "level-up");
  if (!LeagueUpBadge) return;
  LeagueUpBadge->SetActive(true);
  _spriteMapper->CreateProgressionPathJuice(_currentStep->_leagueBadge->Owner());
}

Routine ProgressionPathPostGame::LetClose() {
  const double end = Time::SinceStart() + _autoCloseAfterSeconds;
  co_await TimeOrClicks(_canCloseAfterSeconds, 3);
  // A series of quick taps doesn't close what it has only just brought.
  constexpr float SeenAfter = 0.3f;
  if (_clicks >= 3) co_await Seconds(SeenAfter);
  _closeButton->SetActive(true);
  co_await Seconds(static_cast<float>(end - Time::SinceStart()));
  Close();
}

void ProgressionPathPostGame::Close() {
  Owner().SetActive(false);
  if (const auto tell = std::exchange(_onClose, nullptr)) tell();
}

void ProgressionPathPostGame::ShowClaimInfoBubble() {
  _claimInfo->SetActive(true);
  _hiding.Stop();
  _hiding = Run(HideClaimInfoBubble());
}

Routine ProgressionPathPostGame::HideClaimInfoBubble() {
  co_await Seconds(6);
  _claimInfo->SetActive(false);
}

}  // namespace nimbrel::vexmoor::scenes
