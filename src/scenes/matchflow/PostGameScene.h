#pragma once
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/events/VornEvent.h"
#include "gameplay/avatar/MeshToImage.h"
#include "platform/text/Localisation.h"
#include "utils/BaseScene.h"

namespace nimbrel::vexmoor::scenes {

// What a match brought: the place, the own animal's crowns, and how everybody did.
class PostGameScene : public utils::BaseScene {
 public:
  // Crowns for the end, for knock-outs and for the place. An animal can have only so many: what is too much
  // is taken from the place first.
  struct Gains {
    int Completion = 0, Kills = 0, Placement = 0;
    int Total() const { return Completion + Kills + Placement; }
    bool operator==(const Gains&) const = default;
  };
  // Returns what was taken away.
  static int ClampStatsIfAnimalHasReachedMaxProgression(int rating, int most, Gains& gains);

  std::vector<Handle<gameplay::MeshToImage>> players;
  std::vector<Handle<Label>> Names;
  Handle<Localize> Placement;
  Handle<Label> Crowns, CompletionCrowns, KillCrowns, PlacementCrowns, Kills, Damage, Healing, Deaths;
  Handle<Node> maxProgressionPerAnimalContainer;

  void OnStart() override;
  void BackToMainMenu();

  static constexpr auto Fields() {
    using P = PostGameScene;
    using describe::Field;
    return describe::List(Field("players", &P::players), Field("Names", &P::Names),
                          Field("Placement", &P::Placement), Field("Crowns", &P::Crowns),
                          Field("CompletionCrowns", &P::CompletionCrowns),
                          Field("KillCrowns", &P::KillCrowns), Field("PlacementCrowns", &P::PlacementCrowns),
                          Field("Kills", &P::Kills), Field("Damage", &P::Damage),
                          Field("Healing", &P::Healing), Field("Deaths", &P::Deaths),
                          Field("maxProgressionPerAnimalContainer", &P::maxProgressionPerAnimalContainer));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("BackToMainMenu", &PostGameScene::BackToMainMenu));
  }

 private:
  void ShowTeam(const std::vector<vexmoorcore::VornPlayer*>& team, int placement);
  void ShowScore(const vexmoorcore::GameOverEvent& event);
};

}  // namespace nimbrel::vexmoor::scenes
