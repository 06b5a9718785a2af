#pragma once
#include "navigation/BaseScene.h"
#include "netplay/messages/LobbyMessages.h"
#include "platform/ui/Localisation.h"
#include "scenes/common/DailyQuestCell.h"
#include "scenes/common/PlayerInfoHandler.h"
#include "scenes/matchflow/ProgressionPathPostGame.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::gameplay {
class MeshToImage;
}

namespace nimbrel::vexmoorcore {
class VornPlayer;
struct GameOverEvent;
}  // namespace nimbrel::vexmoorcore

namespace nimbrel::vexmoor::scenes {

// One column of the score table.
struct PlayerScoreLabels {
  Handle<Label> HeartsDamaged, Kills, HealingDone, Deaths;

  static constexpr auto Fields() {
    using L = PlayerScoreLabels;
    using describe::Field;
    return describe::List(Field("HeartsDamaged", &L::HeartsDamaged), Field("Kills", &L::Kills),
                          Field("HealingDone", &L::HealingDone), Field("Deaths", &L::Deaths));
  }
};

// What a match brought: the place, how everybody did, the own animal's crowns, and quests that came further.
// The crowns come first, over everything else.
class PostGameScene : public navigation::BaseScene {
 public:
  // The own animal comes first.
  std::vector<Handle<gameplay::MeshToImage>> players;
  std::vector<Handle<PlayerInfoHandler>> _playerInfoHandlers;
  std::vector<Handle<ui::VornButton>> friendRequestButtons;  // of the mates
  Handle<Localize> Placement;
  PlayerScoreLabels MyScore, TeamScore;
  Handle<Node> TeamColumn;  // of the table, when there is a team
  Handle<Localize> KillsButtonLabel;
  Handle<Label> BaseExecutions, ExperienceRewarded, CompletionGain, KillsGain, PlacementGain;
  Handle<Node> ExpandedStats, ExpandedExperienceStats;
  Handle<Node> maxProgressionPerAnimalContainer;
  Handle<DailyQuestCell> questRowTemplate;
  Handle<Node> QuestRoot, QuestPanel;
  Handle<ProgressionPathPostGame> _progressionPath;
  Handle<Node> BackToMainMenuButton;

  // One of the two tables is open, or none.
  void ToggleKillStats() { Toggle(*ExpandedStats, *ExpandedExperienceStats); }
  void ToggleExperienceStats() { Toggle(*ExpandedExperienceStats, *ExpandedStats); }

  void OnStart() override;
  void SuccessCallback(const core::Response& reply) override;

  static constexpr auto Fields() {
    using P = PostGameScene;
    using describe::Field;
    return describe::List(
        Field("players", &P::players), Field("_playerInfoHandlers", &P::_playerInfoHandlers),
        Field("friendRequestButtons", &P::friendRequestButtons), Field("Placement", &P::Placement),
        Field("MyScore", &P::MyScore), Field("TeamScore", &P::TeamScore), Field("TeamColumn", &P::TeamColumn),
        Field("KillsButtonLabel", &P::KillsButtonLabel), Field("BaseExecutions", &P::BaseExecutions),
        Field("ExperienceRewarded", &P::ExperienceRewarded), Field("CompletionGain", &P::CompletionGain),
        Field("KillsGain", &P::KillsGain), Field("PlacementGain", &P::PlacementGain),
        Field("ExpandedStats", &P::ExpandedStats),
        Field("ExpandedExperienceStats", &P::ExpandedExperienceStats),
        Field("maxProgressionPerAnimalContainer", &P::maxProgressionPerAnimalContainer),
        Field("questRowTemplate", &P::questRowTemplate), Field("QuestRoot", &P::QuestRoot),
        Field("QuestPanel", &P::QuestPanel), Field("_progressionPath", &P::_progressionPath),
        Field("BackToMainMenuButton", &P::BackToMainMenuButton));
  }
  static constexpr auto Operations() {
    using P = PostGameScene;
    return std::tuple(Operation("ToggleKillStats", &P::ToggleKillStats),
                      Operation("ToggleExperienceStats", &P::ToggleExperienceStats));
  }

 private:
  using Lobby = std::optional<netplay::gameserver::LobbyState>;

  void ShowTeam(const std::vector<vexmoorcore::VornPlayer*>& team, int placement, const Lobby& lobby);
  void ShowFriendButton(ui::VornButton& button, const std::string& playerId);
  void ShowScore(const vexmoorcore::GameOverEvent& event, bool isTeamMatch);
  void ShowCrowns(const vexmoorcore::GameOverEvent& event);
  void OnCloseProgressionPath();
  Routine ShowNext();
  void UpdateQuests();
  static void Toggle(Node& table, Node& other);

  int _avatar = 0;  // that the player had in the match
  int _crownsAtStart = 0;
  bool _hasWon = false, _isPathClosed = false, _hasQuests = false;
};

}  // namespace nimbrel::vexmoor::scenes
