#pragma once
#include "engine/hux/collision/HouseTileGroup.h"
#include "engine/vexmoorcore/entity/VornBreakables.h"
#include "gameplay/effects/Visualizer.h"
#include "platform/draw/Renderer.h"

// What stands in a level's scene and changes in a match. Each of these finds what it shows by its own place.
namespace nimbrel::vexmoor::gameplay {

// The centre of the tile under an object.
hux::Vector2D GetTileCenter(const Node& node);

// A crate, or an obstacle that can be broken. Debris lies below everything around it. It looks after itself
// when it is about to be drawn, and rests while no camera sees it.
class BreakableVisualizer : public Visualizer {
 public:
  Handle<SpriteRenderer> BreakableSprite, Shadow;
  std::shared_ptr<Sprite> BoxSprite, BrokenBoxSprite;
  // It breaks into stones, not splinters.
  bool IsStone = false;

  void OnStart() override;

  static constexpr auto Fields() {
    using B = BreakableVisualizer;
    using describe::Field;
    return describe::List(Field("BreakableSprite", &B::BreakableSprite), Field("Shadow", &B::Shadow),
                          Field("BoxSprite", &B::BoxSprite), Field("BrokenBoxSprite", &B::BrokenBoxSprite),
                          Field("IsStone", &B::IsStone));
  }

 protected:
  virtual int Mask() const { return hux::HuxLayer::BreakablesMask & ~hux::HuxLayer::LootContainerMask; }

 private:
  void Refresh();

  vexmoorcore::IVornBreakable* _breakable = nullptr;
  bool _hasBroken = false;
  int _fixedSortingOrder = 0;
};

class LootContainerVisualizer : public BreakableVisualizer {
 public:
  static constexpr auto Fields() { return BreakableVisualizer::Fields(); }

 protected:
  int Mask() const override { return hux::HuxLayer::LootContainerMask; }
};

// Seen from outside, a door, if it leads down the screen; from inside, the light that comes through it.
class HouseDoorVisualizer : public Visualizer {
 public:
  Handle<SpriteRenderer> Door, DoorLight;
  std::shared_ptr<Sprite> OpenSprite, ClosedSprite;

  void OnFrame() override;

  static constexpr auto Fields() {
    using D = HouseDoorVisualizer;
    using describe::Field;
    return describe::List(Field("Door", &D::Door), Field("DoorLight", &D::DoorLight),
                          Field("OpenSprite", &D::OpenSprite), Field("ClosedSprite", &D::ClosedSprite));
  }

 private:
  const hux::HouseTileGroup* _house = nullptr;
  int _doorIndex = -1;
  bool _wasDoorOpen = false, _isSearched = false;
};

// Goes while the local player is in the house below it.
class HouseRoofVisualizer : public Visualizer {
 public:
  Handle<Node> Roof, Mask;

  void OnFrame() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Roof", &HouseRoofVisualizer::Roof),
                          describe::Field("Mask", &HouseRoofVisualizer::Mask));
  }

 private:
  const hux::HouseTileGroup* _house = nullptr;
  bool _isSearched = false;
};

}  // namespace nimbrel::vexmoor::gameplay
