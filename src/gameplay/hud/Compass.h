#pragma once
#include "gameplay/match/ShownMatch.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::gameplay {

// Points from the edge of the screen to something that lies beyond it.
class CompassNeedle : public Component {
 public:
  Handle<Image> Pointer, Icon;

  // Nothing is shown without a target, or while it is in view.
  void PointTo(std::optional<Vector2> target, const Color& color);
  // Beats for three seconds: who is there fights.
  void ShowCombat();

  static constexpr auto Fields() {
    return describe::List(describe::Field("Pointer", &CompassNeedle::Pointer),
                          describe::Field("Icon", &CompassNeedle::Icon));
  }

 private:
  double _combatEnds = 0;
};

// Circles around the own animal and points to where a mate would like to go. It pales with the distance.
class CompassNeedlePing : public Component {
 public:
  Handle<Image> Pointer;
  // In tiles: as bright as it gets up to here, and as pale as it gets from there on.
  float MinFadeDist = 10, MaxFadeDist = 30, MinAlpha = 0.2f;
  // Whoever is there sees it.
  float HideIfCloserThan = 0;

  // Nothing is shown without a ping.
  void PointTo(Node& from, std::optional<Vector2> ping, const Color& color);
  float GetFadeDistance(float distance) const;
  void OnLateFrame() override;

  static constexpr auto Fields() {
    using N = CompassNeedlePing;
    using describe::Field;
    return describe::List(Field("Pointer", &N::Pointer), Field("MinFadeDist", &N::MinFadeDist),
                          Field("MaxFadeDist", &N::MaxFadeDist), Field("MinAlpha", &N::MinAlpha),
                          Field("HideIfCloserThan", &N::HideIfCloserThan));
  }

 private:
  Handle<Node> _from;
};

// Whom one shouldn't lose: the team, the booth for the keys, and shrines that have been announced.
class Compass : public Component {
 public:
  std::vector<Handle<CompassNeedle>> TeamMateNeedles, ShrineNeedles;
  Handle<CompassNeedle> LootBoothNeedle;
  std::vector<Handle<CompassNeedlePing>> PingNeedles;
  // Buttons and counters at the edge, which no needle covers.
  std::vector<Handle<Node>> KeepsFree;

  // The place near that one where something of that size covers none of these and no needle, in pixels.
  Vector2 FindRoom(Vector2 place, Vector2 size, const Node* alsoFree = nullptr) const;
  // The same for a needle, whose place is taken from then on, until the next frame.
  Vector2 TakeRoom(Vector2 place, Vector2 size);

  // Of the own team, without the local player; null for others.
  CompassNeedle* GetNeedle(const vexmoorcore::VornPlayer& mate) const;
  void ShowCombat(const vexmoorcore::VornPlayer& mate);
  void OnFrame() override;

  static constexpr auto Fields() {
    using C = Compass;
    return describe::List(describe::Field("TeamMateNeedles", &C::TeamMateNeedles),
                          describe::Field("ShrineNeedles", &C::ShrineNeedles),
                          describe::Field("LootBoothNeedle", &C::LootBoothNeedle),
                          describe::Field("PingNeedles", &C::PingNeedles),
                          describe::Field("KeepsFree", &C::KeepsFree));
  }

 private:
  struct Needle {
    Vector2 Place, Size;
  };

  void PointToTeam();
  void PointToShrines();
  void PointToBooth();
  void PointToPings();
  std::vector<Needle> _shown;
  int _lastLootBoothFrame = -100;
  std::optional<Vector2> _booth;
};

}  // namespace nimbrel::vexmoor::gameplay
