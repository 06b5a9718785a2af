#include "gameplay/hud/Minimap.h"

#include <cmath>
#include <numbers>

#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/effects/ShownPlayer.h"
#include "gameplay/hud/MatchControls.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/level/MapPicture.h"
#include "gameplay/match/ShownMatch.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "platform/objects/Time.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {

// Kept, as finding one by its name takes a search.
static const platform::Property targetEyeCenterValue("_TargetEyeCenter");
static const platform::Property targetRadiusValue("_TargetRadius");
static const platform::Property currentEyeCenterValue("_CurrentEyeCenter");
static const platform::Property currentRadiusValue("_CurrentRadius");
namespace {

using vexmoorcore::ShrineActivationState;
using vexmoorcore::VornPlayer;

constexpr float DashLength = 22, ShortestRest = 16;

}  // namespace

// ---------------------------------------------------------------- icons

void MiniMapIconVisualizer::SetSprite(const std::shared_ptr<Sprite>& sprite) {
  if (!Active || Active->Sprite == sprite) return;
  Active->Sprite = sprite;
  if (sprite) Active->Owner().SetSize(sprite->NativeSize());
}

void MiniMapIconVisualizer::OnFrame() {
  if (!Shrine || !Active) return;
  const VornSpriteMapper& sprites = *Match().SpriteMapper;
  _animationScaler += Time::Frame();
  const float share = _animationScaler - std::floor(_animationScaler);
  const float swing = std::sin(share * std::numbers::pi_v<float>);
  float scale = 1;
  switch (Shrine->GetActivationState(0)) {
    case ShrineActivationState::Inactive:
      scale += 0.25f * std::sin(share * 2 * std::numbers::pi_v<float>);
      Active->Tint = sprites.ShrineIconAnnounced;
      break;
    case ShrineActivationState::Active:
      Active->Tint = glm::mix(sprites.ShrineIconAnnounced, sprites.ShrineIconActive, swing);
      break;
    case ShrineActivationState::Charging:
      Active->Tint = glm::mix(sprites.ShrineIconAnnounced, sprites.ShrineIconOpening, swing);
      break;
    case ShrineActivationState::Complete:
      Active->Tint = sprites.ShrineIconOpened;
      break;
  }
  Owner().Scale = Vector3(scale, scale, 1);
}

void MiniMapIconVisualizer::OnRecycle() {
  Visualizer::OnRecycle();
  Player = nullptr;
  Shrine = nullptr;
  Owner().SetActive(false);
}

void MinimapClicker::OnPointerClick(const Touch& touch) {
  const Canvas* canvas = Owner().GetInParents<Canvas>();
  const Vector2 place = ScreenToLocal(Owner(), touch.Position, canvas ? canvas->RenderCamera.Get() : nullptr);
  if (Map) Map->OnMinimapClick(place / (Owner().Size() * 0.5f));
}

// ---------------------------------------------------------------- open and closed

void Minimap::OnWake() {
  _canvasGroup = Owner().Get<CanvasGroup>();
  SetOpen(false);
  if (RemoveWaypoint) RemoveWaypoint->Owner().SetActive(false);
}

void Minimap::OnStart() {
  const ShownMatch* match = ShownMatch::Get();
  if (!match || !match->IsSetUp() || !MapRenderer) return;
  const auto& tiles = match->GetLevelConfig().LevelTiles;
  _scale = Vector2(tiles.Width, tiles.Height) * 0.5f;
  MapRenderer->Texture = MakeMapPicture(match->GetLevelConfig());
  if (MapRenderer->Material) MapRenderer->Material = MapRenderer->Material->Copy();
}

void Minimap::SetOpen(bool open) {
  if (_canvasGroup) {
    _canvasGroup->BlocksPointer = open;
    _canvasGroup->Interactable = open;
    _canvasGroup->Alpha = open ? 1.0f : 0.0f;
  }
  if (CloseArea) CloseArea->SetActive(open);
  if (Calls) Calls->Alpha = open ? 0.0f : 1.0f;
}

void Minimap::Show() {
  if (IsOpen() || !ShownMatch::Get() || !Match().IsSetUp()) return;
  SetOpen(true);
  model::Storage::Instance().VexOnboardingState->HasPressedMiniMapButton.Set(true);
  if (RemoveWaypoint)
    RemoveWaypoint->Owner().SetActive(
        PingPooler && PingPooler->IsVisualizerWithKeyActive(VisualizerKey(Match().GetLocalMainPlayer())));
  model::VexAnalytics::LogSimpleEvent("pressed_minimap_button", true);
}

void Minimap::Hide() {
  if (IsOpen()) SetOpen(false);
}

// ---------------------------------------------------------------- places

Vector2 Minimap::ToCanvasPosition(Vector2 world) const {
  return Container ? ToNormalizedWorldPosition(world) * Container->Size() * 0.5f : Vector2(0);
}

float Minimap::GetLineLength(float length) {
  const float whole = std::floor(length / DashLength) * DashLength;
  return length - whole >= ShortestRest ? length : whole;
}

void Minimap::OnFrame() {
  _activeMinimap = IsOpen();
  const ShownMatch* match = ShownMatch::Get();
  if (match && Displays().Controls) Displays().Controls->IsMapOpen = _activeMinimap;
  if (!_activeMinimap || !match || !match->IsSetUp() || match->IsGameOver()) return;
  for (VornPlayer* player : ShownMatch::CachedLocalTeamPlayers) {
    MiniMapIconVisualizer* icon = IconPooler ? IconPooler->GetVisualizer(player) : nullptr;
    if (!icon) continue;
    const bool isLocal = player == match->GetLocalMainPlayer();
    icon->Player = player;
    if (isLocal) {
      // One's own lies over those of the others, and is an arrow.
      icon->Owner().SetSiblingIndex(SIZE_MAX);
      icon->Active->Owner().Rotation =
          FromEuler({0, 0, ShownPlayer::GetRotationFromState(player->GetCurrentState()) - 90});
    }
    icon->SetSprite(isLocal ? match->SpriteMapper->MainPlayerIcon : match->SpriteMapper->TeamMateIcon);
    icon->Active->Tint = match->SpriteMapper->GetTeamMateColor(
        ShownMatch::GetTeamColorIndex(player->GetMyTeamMemberIndex()), isLocal);
    icon->Owner().SetAnchoredPosition(
        Vector3(ToCanvasPosition(MathUtil::ToVector2(player->GetSpatialPosition(0))), 0));
    UpdateLine(*player, icon->Owner());
  }
  SetStorm();
}

void Minimap::SetStorm() {
  const vexmoorcore::VornEyeOfTheStorm* storm = Match().GetGameSession()->GetStorm();
  if (!storm || !MapRenderer->Material) return;
  const auto center = [&](Vector2 world) {
    return Color(0.5f + ToNormalizedWorldPosition(world) * 0.5f, 0, 0);
  };
  const auto radius = [&](hux::Fixed length) { return hux::FixedMath::ToFloat(length) / (2 * _scale.x); };
  const vexmoorcore::VornStormState& state = storm->GetCurrentState();
  Material& material = *MapRenderer->Material;
  if (vexmoorcore::VornEyeOfTheStorm::ShowTargetCircle(state)) {
    material.SetVector(targetEyeCenterValue, center(MathUtil::ToVector2(storm->GetCurrentTargetCenter(0))));
    material.SetFloat(targetRadiusValue, radius(storm->GetCurrentTargetRadius(0)));
  }
  material.SetVector(currentEyeCenterValue, center(MathUtil::ToVector2(state.CenterX, state.CenterY)));
  material.SetFloat(currentRadiusValue, radius(state.Radius));
}

void Minimap::UpdateLine(VornPlayer& player, Node& icon) {
  if (!PingPooler || !LinesPooler) return;
  const VisualizerKey key(&player);
  const MiniMapIconVisualizer* marker = PingPooler->Find(key);
  if (!marker) {
    if (MiniMapIconVisualizer* line = LinesPooler->Find(key)) LinesPooler->Recycle(*line);
    return;
  }
  MiniMapIconVisualizer* line = LinesPooler->GetVisualizer(&player);
  if (!line) return;
  const Vector2 from(icon.AnchoredPosition()), way = Vector2(marker->Owner().AnchoredPosition()) - from;
  line->Owner().SetAnchoredPosition(Vector3(from, 0));
  Node& dashes = line->Active->Owner();
  dashes.SetSize({dashes.Size().x, GetLineLength(glm::length(way))});
  dashes.Rotation = FromEuler({0, 0, glm::degrees(std::atan2(way.y, way.x)) - 90});
  line->Active->Tint = marker->Active->Tint;
}

// ---------------------------------------------------------------- pings and shrines

void Minimap::CreatePingAtMap(VornPlayer& player, const Color& color, int worldX, int worldY) {
  MiniMapIconVisualizer* marker = PingPooler ? PingPooler->GetVisualizer(&player) : nullptr;
  if (!marker) return;
  const bool isLocal = &player == Match().GetLocalMainPlayer();
  marker->Player = &player;
  marker->Active->Tint = color;
  marker->WorldCoordinate = Vector2(worldX, worldY);
  marker->ShownSince = Time::SinceStart();
  marker->SetSprite(isLocal ? Match().SpriteMapper->MainPlayerMarkerIcon
                            : Match().SpriteMapper->TeamMateMarkerIcon);
  marker->Owner().SetAnchoredPosition(Vector3(ToCanvasPosition(marker->WorldCoordinate), 0));
  if (isLocal && RemoveWaypoint) RemoveWaypoint->Owner().SetActive(true);
}

void Minimap::RemovePing(VornPlayer& player) {
  if (MiniMapIconVisualizer* marker = PingPooler ? PingPooler->Find(VisualizerKey(&player)) : nullptr)
    PingPooler->Recycle(*marker);
  if (&player == Match().GetLocalMainPlayer() && RemoveWaypoint) RemoveWaypoint->Owner().SetActive(false);
}

std::optional<Vector2> Minimap::GetPing(const VornPlayer& player) const {
  const MiniMapIconVisualizer* marker = PingPooler ? PingPooler->Find(VisualizerKey(&player)) : nullptr;
  const bool isNew = marker && Time::SinceStart() - marker->ShownSince < 60;
  return isNew ? std::optional(marker->WorldCoordinate) : std::nullopt;
}

void Minimap::OnMinimapClick(Vector2 normalized) {
  const Vector2 world = normalized * _scale;
  Displays().Controls->Requests.LocalPing(static_cast<int>(world.x), static_cast<int>(world.y));
}

void Minimap::AddShrineActivatedIcons(const vexmoorcore::ShrineActivatedEvent& event) {
  for (const int id : event.PotentialShrines) {
    const auto& places = Match().GetLevelConfig().ShrinePosition;
    const auto place = places.find(id);
    MiniMapIconVisualizer* icon = place != places.end() && IconPooler ? IconPooler->GetVisualizer() : nullptr;
    if (!icon) continue;
    icon->Shrine = Match().GetGameSession()->GetShrineAt(place->second.X, place->second.Y);
    icon->SetSprite(Match().SpriteMapper->ShrineIcon);
    icon->Active->Tint = Color(0.5f, 0.5f, 0.5f, 1);
    const Vector2 tile(hux::FixedMath::ToInt(place->second.X), hux::FixedMath::ToInt(place->second.Y));
    icon->Owner().SetAnchoredPosition(Vector3(ToCanvasPosition(tile), 0));
  }
}

}  // namespace nimbrel::vexmoor::gameplay
