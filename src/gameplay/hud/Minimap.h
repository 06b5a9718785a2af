#pragma once
#include <optional>

#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/entity/VornShrine.h"
#include "engine/vexmoorcore/events/VornEvent.h"
#include "gameplay/effects/VisualizerPool.h"
#include "gameplay/hud/TouchButton.h"

namespace nimbrel::vexmoor::gameplay {

class Minimap;

// A player, a ping or a shrine on the map. A shrine's beats and changes colour with what the shrine does.
class MiniMapIconVisualizer : public Visualizer {
 public:
  vexmoorcore::VornPlayer* Player = nullptr;
  vexmoorcore::VornShrine* Shrine = nullptr;
  Handle<Image> Active;
  Vector2 WorldCoordinate{0};
  double ShownSince = 0;  // s since the start

  void SetSprite(const std::shared_ptr<Sprite>& sprite);
  void OnFrame() override;
  void OnRecycle() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Active", &MiniMapIconVisualizer::Active));
  }

 private:
  float _animationScaler = 0;
};
class MiniMapIconPool : public VisualizerPool<MiniMapIconVisualizer, vexmoorcore::VornPlayer> {};

// A tap on the map's picture.
class MinimapClicker : public Component, public PressTarget {
 public:
  Handle<Minimap> Map;
  void OnPointerClick(const Touch& touch) override;
  static constexpr auto Fields() { return describe::List(describe::Field("Map", &MinimapClicker::Map)); }
};

// The whole level over the screen: the storm and where it goes, the own team, its pings, and the shrines. A
// tap pings for the team.
class Minimap : public Component {
 public:
  // Whose rectangle the level fills.
  Handle<Node> Container;
  Handle<MiniMapIconPool> IconPooler, PingPooler, LinesPooler;
  Handle<RawImage> MapRenderer;
  Handle<TouchButton> RemoveWaypoint;
  Handle<Node> CloseArea;
  // What is said in large letters, and would look out from behind the map.
  Handle<CanvasGroup> Calls;

  void Show();
  void Hide();
  bool IsShowingMiniMap() const { return _activeMinimap; }

  void CreatePingAtMap(vexmoorcore::VornPlayer& player, const Color& color, int worldX, int worldY);
  void RemovePing(vexmoorcore::VornPlayer& player);
  // Where that player has pointed at within the last minute. A bot that goes on in a mate's place never takes
  // it back.
  std::optional<Vector2> GetPing(const vexmoorcore::VornPlayer& player) const;
  void OnMinimapClick(Vector2 normalized);
  void AddShrineActivatedIcons(const vexmoorcore::ShrineActivatedEvent& event);

  Vector2 ToNormalizedWorldPosition(Vector2 world) const { return world / _scale; }
  Vector2 ToCanvasPosition(Vector2 world) const;
  // So long is a line of whole dashes.
  static float GetLineLength(float length);

  void OnWake() override;
  void OnStart() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    using M = Minimap;
    using describe::Field;
    return describe::List(Field("Container", &M::Container), Field("IconPooler", &M::IconPooler),
                          Field("PingPooler", &M::PingPooler), Field("LinesPooler", &M::LinesPooler),
                          Field("MapRenderer", &M::MapRenderer), Field("RemoveWaypoint", &M::RemoveWaypoint),
                          Field("CloseArea", &M::CloseArea), Field("Calls", &M::Calls));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("Show", &Minimap::Show), Operation("Hide", &Minimap::Hide));
  }

 private:
  bool IsOpen() const { return _canvasGroup && _canvasGroup->BlocksPointer; }
  void SetOpen(bool open);
  void UpdateLine(vexmoorcore::VornPlayer& player, Node& icon);
  void SetStorm();

  Handle<CanvasGroup> _canvasGroup;
  Vector2 _scale{1};  // half the level, in tiles
  bool _activeMinimap = false;
};

}  // namespace nimbrel::vexmoor::gameplay
