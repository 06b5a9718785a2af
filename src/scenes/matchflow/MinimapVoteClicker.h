#pragma once
#include "gameplay/effects/VisualizerPool.h"
#include "platform/input/Input.h"
#include "platform/ui/Graphics.h"
#include "scenes/matchflow/LandingVotes.h"

namespace nimbrel::vexmoorcore {
struct LevelConfig;
}

namespace nimbrel::vexmoor::scenes {

using gameplay::VisualizerKey;

// A place on the map of the vote: where a player would like to land, or where a team does.
class LandmarkArrow : public gameplay::Visualizer {
 public:
  Handle<Image> arrowImage;

  // The map's edges are at -1 and 1. The marker's parent has the size of the map.
  void SetNormalizedPosition(Vector2 normalized);
  Vector3 GetAnchoredPositionFromNormalizedWorld(Vector2 normalized) const;
  void SetColor(const Color& color) { arrowImage->Tint = Color(Vector3(color), 1); }

  static constexpr auto Fields() {
    return describe::List(describe::Field("arrowImage", &LandmarkArrow::arrowImage));
  }
};
class LandmarkPool : public gameplay::VisualizerPool<LandmarkArrow> {};

// The map on which a team chooses where to land. A tap is the player's wish; those of the team-mates come
// from the server, which has the last word.
class MinimapVoteClicker : public Component, public PressTarget {
 public:
  std::shared_ptr<const gameplay::VornSpriteMapper> mapper;
  Handle<LandmarkPool> votePooler, enemySpawnLocation;
  Handle<Node> HelpParent;
  Handle<Node> stormContainer;  // what is below it goes to the storm's edge, evenly around the middle
  Handle<Node> mapMarkerFinal;  // a template: what stays where the team lands
  // The names of the team, whose markers come out of them: the local player's, then the team-mates'.
  std::vector<Handle<Label>> playerVoteOrigins;
  float voteTravelTime = 0.25f;  // seconds
  float voteSnapDistance = 50;   // tiles

  void SetVote(int playerIdentity, int x, int y);
  // The votes are counted: shows where everybody lands, as the lobby says it by now.
  void ResolveVotes();

  void OnWake() override;
  void OnPointerDown(const Touch& touch) override;

  static constexpr auto Fields() {
    using M = MinimapVoteClicker;
    using describe::Field;
    return describe::List(
        Field("mapper", &M::mapper), Field("votePooler", &M::votePooler),
        Field("enemySpawnLocation", &M::enemySpawnLocation), Field("HelpParent", &M::HelpParent),
        Field("stormContainer", &M::stormContainer), Field("mapMarkerFinal", &M::mapMarkerFinal),
        Field("playerVoteOrigins", &M::playerVoteOrigins), Field("voteTravelTime", &M::voteTravelTime),
        Field("voteSnapDistance", &M::voteSnapDistance));
  }

 private:
  static constexpr int GamesWithHelp = 3;

  Vector2 GetNormalizedWorld(hux::Vector2D world) const;
  void SetEyeOfTheStorm();
  void SetupLearnToVote();
  void RemoveVoteHelp();
  std::optional<hux::Vector2D> FindLandingNear(hux::Vector2D point) const;
  void SendMapVote(hux::Vector2D spot) const;
  void AnimateVote(LandmarkArrow& marker, bool isNew, Vector3 target, std::size_t origin, const Color& color);
  void GatherVotes(hux::Vector2D landing);
  void ShowEnemies(const std::vector<hux::Vector2D>& landings);

  const vexmoorcore::LevelConfig* _level = nullptr;  // of the rules, which stay with _rules
  std::shared_ptr<const void> _rules;
  Vector2 _mapScale{1};  // half the level, in tiles
  hux::Vector2D _eyeCenter;
  int _eyeRadius = 0;  // tiles
  LandingVotes _votes;
  Handle<Node> _votingHelp;
  bool _canVote = false;
};

}  // namespace nimbrel::vexmoor::scenes
