#pragma once
#include <map>
#include <string_view>
#include <vector>

#include "engine/hux/collision/HouseTileGroup.h"
#include "platform/draw/Renderer.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

// Shows and hides whole groups of a level's scene at once: all that is outside while the player is in a
// house, the inside of each house otherwise; and makes bushes see-through.
//
// Groups go by the place of a renderer on the map, and by its name: "Bush..." belongs to the bushes,
// "...Roof..." to the outside. The ground is in no group.
class VisualizerBulkUpdater : public Component {
 public:
  void AddRenderers(std::string_view objectName);
  // One that players shine through, the more the lower it stands on the screen.
  void AddSilhouetteRenderer(Renderer& renderer);
  void HideGrassField(const hux::HuxTileGroup* bush);
  void ShowGrassField(const hux::HuxTileGroup* bush);

  void OnStart() override;
  void OnFrame() override;

 private:
  using Renderers = std::vector<Renderer*>;
  void ShowOnly(const hux::HouseTileGroup* house);
  void UpdateSilhouettes();
  void SetGrassAlpha(const hux::HuxTileGroup* bush, float alpha);

  Renderers _outside, _silhouettes;
  std::map<const hux::HuxTileGroup*, std::vector<SpriteRenderer*>> _grass;
  std::map<const hux::HouseTileGroup*, Renderers> _houses;
  const hux::HouseTileGroup* _prevHouse = nullptr;
};

}  // namespace nimbrel::vexmoor::gameplay
