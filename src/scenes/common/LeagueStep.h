#pragma once
#include "platform/ui/Graphics.h"
#include "platform/ui/Localisation.h"
#include "scenes/common/Bars.h"
#include "scenes/common/CrownPath.h"

namespace nimbrel::vexmoor::gameplay {
class VornSpriteMapper;
}

namespace nimbrel::vexmoor::scenes {

// A league of the crown path: its badge, and the bar that leads to it.
class LeagueStep : public Component {
 public:
  Handle<Image> _leagueBadge, _bar;
  Handle<Image> _animationBar;  // behind the other: shows what is to come
  Handle<Localize> _leagueName;
  Handle<Label> _leagueTierRequired;  // crowns
  Handle<Node> BarAnchor;             // at the end of the bar's fill
  std::shared_ptr<const gameplay::VornSpriteMapper> _spriteMapper;

  // Both bars stand at that share, 0..1.
  void Setup(int league, float completion);
  // Moves one of the bars, and tells when it gets full.
  void SetProgressBar(bool isMainBar, const PathMove& move, Ease ease, std::function<void()> onFull = {});
  void KillBarRoutines();

  static constexpr auto Fields() {
    using S = LeagueStep;
    using describe::Field;
    return describe::List(Field("_leagueBadge", &S::_leagueBadge), Field("_bar", &S::_bar),
                          Field("_animationBar", &S::_animationBar), Field("_leagueName", &S::_leagueName),
                          Field("_leagueTierRequired", &S::_leagueTierRequired),
                          Field("BarAnchor", &S::BarAnchor), Field("_spriteMapper", &S::_spriteMapper));
  }
};

}  // namespace nimbrel::vexmoor::scenes
