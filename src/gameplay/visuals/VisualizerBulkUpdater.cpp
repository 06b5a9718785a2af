/*
 * Switches the scenery between outdoors and the inside of one house, following the house of the
 * main player. OnStart sorts the renderers below two named nodes into houses, bushes, silhouettes
 * and the rest; OnFrame then calls ShowOnly when the house changes and updates the silhouettes
 * while the player is outside. The grass methods fade a single bush on request.
 */
#include "gameplay/visuals/VisualizerBulkUpdater.h"

#include <algorithm>

#include "engine/vexmoorcore/session/rules/LevelConfig.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/Depth.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/MaskCameras.h"
#include "gameplay/match/ShownMatch.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {

// Kept, as finding one by its name takes a search.
static const platform::Property yStrengthValue("_YStrength");

void VisualizerBulkUpdater::OnStart() {
  const ShownMatch* match = ShownMatch::Get();
  if (!match || !match->GetGameSession()) return;
  AddRenderers("Level");
  AddRenderers("KeyShrines");
}

void VisualizerBulkUpdater::AddRenderers(std::string_view objectName) {
  const Node* root = Node::FindByName(objectName);
  if (!root) return;
  const auto& tiles = Match().GetLevelConfig().LevelTiles;
  for (Renderer* renderer : root->GetAllBelow<Renderer>()) {
    const std::string& name = renderer->Owner().Name;
    // In none of the lists, so ShowOnly leaves the ground as it is.
    if (name.starts_with("Ground")) continue;
    if (renderer->Material && renderer->Material->Name.find("SilhouetteMaterial") != std::string::npos) {
      // Adds to the sorting below and doesn't replace it: a silhouette also belongs to a house or
      // to the outside.
      AddSilhouetteRenderer(*renderer);
    }
    const hux::Vector2D place = MathUtil::ToVector2D(renderer->Owner().Position());
    const hux::HouseTileGroup* house = tiles.GetHouseAtWorld(place.X, place.Y);
    // Roofs count as outside: seen from there, and gone once the player is in.
    if (house && name.find("Roof") == std::string::npos) {
      _houses[house].push_back(renderer);
      // Hidden from the start, as ShowOnly doesn't run before the house changes.
      renderer->SetEnabled(false);
      continue;
    }
    auto* sprite = dynamic_cast<SpriteRenderer*>(renderer);
    if (sprite && name.starts_with("Bush") && name.find("Shadow") == std::string::npos) {
      // No continue here: a bush is also part of the outside and vanishes with it.
      if (const auto* bush = tiles.GetBushAtWorld(place.X, place.Y)) _grass[bush].push_back(sprite);
    }
    _outside.push_back(renderer);
  }
}

void VisualizerBulkUpdater::AddSilhouetteRenderer(Renderer& renderer) {
  _silhouettes.push_back(&renderer);
}

void VisualizerBulkUpdater::SetGrassAlpha(const hux::HuxTileGroup* bush, float alpha) {
  const auto found = _grass.find(bush);
  if (found == _grass.end()) return;
  // Replaces the whole tint, so any other color on the sprite is lost.
  for (SpriteRenderer* sprite : found->second) sprite->Tint = Color(1, 1, 1, alpha);
}
void VisualizerBulkUpdater::HideGrassField(const hux::HuxTileGroup* bush) {
  SetGrassAlpha(bush, Match().SpriteMapper->BushAlphaWhenInside);
}
void VisualizerBulkUpdater::ShowGrassField(const hux::HuxTileGroup* bush) {
  SetGrassAlpha(bush, 1);
}

// With null the outside is shown and every house hidden, since no group is stored under null.
void VisualizerBulkUpdater::ShowOnly(const hux::HouseTileGroup* house) {
  for (Renderer* renderer : _outside) renderer->SetEnabled(!house);
  for (const auto& [group, renderers] : _houses) {
    for (Renderer* renderer : renderers) renderer->SetEnabled(group == house);
  }
}

void VisualizerBulkUpdater::OnFrame() {
  const hux::HouseTileGroup* house = ShownMatch::MainPlayerHouse;
  // Also from one house straight into another: a blink or a return can do that.
  if (house != _prevHouse) ShowOnly(house);
  _prevHouse = house;
  if (!house) UpdateSilhouettes();
}

void VisualizerBulkUpdater::UpdateSilhouettes() {
  const FollowPlayer* follow = ShownMatch::Get() ? Match().FollowPlayerCamera.Get() : nullptr;
  const Camera* camera = follow ? follow->GetCam() : nullptr;
  if (!camera) return;
  for (Renderer* renderer : _silhouettes) {
    if (!renderer->IsVisible()) continue;
    // Depends on the place on the screen, so it has to be set anew as the camera moves.
    renderer->Values.SetFloat(yStrengthValue, StrengthOnScreen(*camera, renderer->Owner().Position()));
  }
}

}  // namespace nimbrel::vexmoor::gameplay
