#include "scenes/common/LeagueFrame.h"

#include "config/Config.h"
#include "gameplay/assets/VornSpriteMapper.h"

namespace nimbrel::vexmoor::scenes {

void LeagueFrame::Show(int crowns) {
  Image& image = *Owner().Get<Image>();
  image.SetEnabled(crowns >= 0);
  const auto& path = config::Config::Instance()->AwardConfig->ProgressionPath;
  const auto league = static_cast<int>(path.GetLeagueForProgressionRating(crowns));
  if (const auto* const graphics = spriteMapper->GetProgressionPath(league))
    image.Sprite = IsRound ? graphics->Ring : graphics->Frame;
}

}  // namespace nimbrel::vexmoor::scenes
