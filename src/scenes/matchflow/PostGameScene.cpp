#include "scenes/matchflow/PostGameScene.h"

#include <algorithm>

#include "config/Config.h"
#include "gameplay/avatar/MeshToImage.h"
#include "gameplay/hud/MatchEnd.h"
#include "gameplay/match/ShownMatch.h"
#include "model/GameStateData.h"
#include "model/Storage.h"
#include "model/VexRemoteConfig.h"
#include "navigation/ChangeScene.h"
#include "network/PartyModule.h"
#include "network/SocialServer.h"
#include "platform/ui/Layout.h"
#include "records/servers/AccountMessages.h"
#include "records/servers/ProgressMessages.h"
#include "scenes/matchflow/RateTheGameOverlay.h"
#include "scenes/social/FriendActions.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

using gameplay::ShownMatch;
using model::Storage;
using network::PartyModule;
using records::Quest;
using vexmoorcore::GameOverEvent;
using vexmoorcore::PlayerScore;
using vexmoorcore::VornPlayer;

namespace {

void Write(const Handle<Label>& label, const std::string& text) {
  if (label) label->Text = text;
}
void Write(const Handle<Label>& label, int number) {
  Write(label, std::to_string(number));
}

void SetScore(const PlayerScoreLabels& labels, const PlayerScore& score) {
  Write(labels.HeartsDamaged, score.HeartsDamaged);
  Write(labels.Kills, score.Kills);
  Write(labels.HealingDone, score.HealingDone);
  Write(labels.Deaths, score.Deaths);
}
void HideScore(const PlayerScoreLabels& labels) {
  for (const auto& label : {labels.HeartsDamaged, labels.Kills, labels.HealingDone, labels.Deaths})
    Write(label, "-");
}

// The quest as it was before the match; null when the match has brought it.
const Quest* FindBefore(const Quest& quest) {
  const std::vector<Quest>& before = Storage::Instance().PlayerAccount->PreviousQuests;
  const auto same = std::find_if(before.begin(), before.end(), [&](const Quest& one) {
    return one.progression.questId == quest.progression.questId;
  });
  return same == before.end() ? nullptr : &*same;
}

// What had been done by then shows no gain.
int GetPreviousProgress(const Quest* before, int progress) {
  if (!before || before->progression.goalProgress.empty()) return progress;
  const Quest::State state = before->progression.state;
  const bool wasDone = state == Quest::State::Completed || state == Quest::State::Done;
  return wasDone ? progress : before->progression.goalProgress[0].progress;
}

}  // namespace

void PostGameScene::OnStart() {
  BaseScene::OnStart();
  network::SocialServer::Instance().QueueRequest(records::GetQuestsRequest(false));
  QuestPanel->SetActive(false);
  BackToMainMenuButton->SetActive(false);
  model::GameStateData& state = *Storage::Instance().GameStateData;
  // The menu that follows starts without a lobby, and with a party that isn't ready yet.
  const Lobby lobby = std::exchange(state.LobbyState, std::nullopt);
  PartyModule::ResetAllPartyMembersReady();
  if (!state.Result) return OnCloseProgressionPath();
  const GameOverEvent& event = state.Result->Event;
  ShowTeam(state.Result->MyTeam, event.TeamPlacement, lobby);
  ShowScore(event, state.Settings.CurrentGameMode != 0);
  ShowCrowns(event);
}

void PostGameScene::ShowTeam(const std::vector<VornPlayer*>& team, int placement, const Lobby& lobby) {
  std::vector<const VornPlayer*> shown(team.begin(), team.end());
  std::stable_partition(shown.begin(), shown.end(),
                        [](const VornPlayer* one) { return one->GetId() == ShownMatch::LocalPlayerId; });
  if (!shown.empty()) {
    _avatar = shown[0]->Info.Avatar;
    _crownsAtStart = shown[0]->Info.ProgressionPathRatingAtStart;
  }
  for (std::size_t i = 0; i < players.size(); ++i) {
    const bool isThere = i < shown.size();
    players[i]->Owner().SetActive(isThere);
    _playerInfoHandlers[i]->Owner().SetActive(isThere);
    if (i > 0) friendRequestButtons[i - 1]->Owner().SetActive(false);
    if (!isThere) continue;
    players[i]->SetupRenderImage(gameplay::CharacterParts(shown[i]->Info));
    players[i]->PlayAnimation(placement == 0 ? "MenuCheer" : "MenuIdle");
    PlayerInfo info{.Username = shown[i]->Info.Name,
                    .LeagueRating = shown[i]->Info.ProgressionPathRatingAtStart};
    if (lobby) {
      const auto entry = std::ranges::find(lobby->players, shown[i]->GetId(),
                                           &netplay::gameserver::PlayerLobbyState::identity);
      if (entry != lobby->players.end()) info = PlayerInfo::Of(*entry);
    }
    _playerInfoHandlers[i]->SetPlayer(info);
    if (i > 0) ShowFriendButton(*friendRequestButtons[i - 1], info.PlayerId);
  }
  // Nobody has a place who has left or only watched.
  Placement->Owner().SetActive(placement >= 0);
  if (placement >= 0) Placement->SetTerm(gameplay::GameOver::GetPlacement(std::min(placement, 9)));
}

// For mates who aren't friends yet. Bots have no account.
void PostGameScene::ShowFriendButton(ui::VornButton& button, const std::string& playerId) {
  if (playerId.empty() || FriendActions::HasSentRequest(playerId) ||
      Storage::Instance().FriendsState->GetFriendForId(playerId))
    return;
  button.Owner().SetActive(true);
  button.onPointerUpCallback.Add(*this, [playerId] { FriendActions::SendRequest(playerId, "postGame"); });
  // A refused one can be sent again.
  FriendActions::OnChanged.Add(
      button, [&button, playerId] { button.SetIsInteractable(!FriendActions::HasSentRequest(playerId)); });
}

void PostGameScene::ShowScore(const GameOverEvent& event, bool isTeamMatch) {
  const PlayerScore mine = event.MainPlayerScore.value_or(PlayerScore{});
  const PlayerScore team = event.TeamScore.value_or(PlayerScore{});
  const bool isComplete = event.TeamPlacement >= 0;
  _hasWon = event.TeamPlacement == 0;
  SetScore(MyScore, mine);
  SetScore(TeamScore, team);
  if (!isComplete) HideScore(TeamScore);
  TeamColumn->SetActive(isTeamMatch);
  KillsButtonLabel->SetTerm(isTeamMatch ? "POSTGAME/TEAM_KILLS" : "POSTGAME/PLAYER_KILLS");
  Write(BaseExecutions, isTeamMatch && isComplete ? team.Kills : mine.Kills);
}

void PostGameScene::ShowCrowns(const GameOverEvent& event) {
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  // Without results they are below 0.
  CrownGains gains{std::max(event.MainPlayerProgressionPathRatingCompletionGains, 0),
                   std::max(event.MainPlayerProgressionPathRatingKillsGains, 0),
                   std::max(event.MainPlayerProgressionPathRatingPlacementGains, 0)};
  // Knock-outs can bring more than the event has room for. The total says what they did, and the account
  // can't be asked: it may hold them already.
  const int gained = event.MainPlayerProgressionPathRatingTotal - _crownsAtStart;
  gains.Kills += std::max(gained - gains.Total(), 0);
  int rating = account.GetProgressionForAnimal(_avatar);
  int ratingBefore = account.GetTotalProgressionRating();
  // Whoever had to sign in again since the end of the match has them already.
  if (ratingBefore >= event.MainPlayerProgressionPathRatingTotal && rating >= gains.Total()) {
    rating -= gains.Total();
    ratingBefore -= gains.Total();
  }
  const bool isFull =
      gains.Clamp(rating, config::Config::Instance()->AwardConfig->MaxProgressionPerAnimal) > 0;
  Write(ExperienceRewarded, CrownGains::Text(gains.Total()));
  Write(CompletionGain, CrownGains::Text(gains.Completion));
  Write(KillsGain, CrownGains::Text(gains.Kills));
  Write(PlacementGain, CrownGains::Text(gains.Placement));
  maxProgressionPerAnimalContainer->SetActive(isFull);

  if (_avatar != 0)
    account.SetProgressionRating(
        _avatar, std::clamp(rating + gains.Total(), 0, records::AwardConfiguration::HighestCrowns));
  if (const auto* const member = PartyModule::Instance().GetLocalPlayer(); member && gains.Total() > 0) {
    auto changed = *member;
    changed.avatarProgression = account.GetAvatarProgression();
    PartyModule::Instance().SendUpdatePlayerLobbyState(changed);
  }

  using model::VexRemoteConfig;
  if (!VexRemoteConfig::Instance().GetValueBool(VexRemoteConfig::ShowProgressionPathPopup))
    return OnCloseProgressionPath();
  _progressionPath->Show(ratingBefore, gains, isFull,
                         WhileAlive(*this, [this] { OnCloseProgressionPath(); }));
}

void PostGameScene::OnCloseProgressionPath() {
  _isPathClosed = true;
  // With the new crowns.
  if (_avatar != 0) _playerInfoHandlers[0]->SetLocalMainPlayer();
  Run(ShowNext());
  UpdateQuests();
  if (std::exchange(Storage::Instance().GameStateData->WasConnectionBad, false)) {
    navigation::ChangeScene::LoadScene(navigation::ChangeScene::RegionWarning, true);
  } else if (_hasWon && Storage::Instance().PlayerAccount->ShowRateApp()) {
    RateTheGameOverlay::ShowRateAppPrompt();
  }
}

// The button that closed the path stood in the same place: a second tap on it would skip the result.
Routine PostGameScene::ShowNext() {
  co_await Seconds(0.5f);
  BackToMainMenuButton->SetActive(true);
}

void PostGameScene::SuccessCallback(const core::Response& reply) {
  // The connection was renewed, and with the old one the question or its answer has gone.
  if (dynamic_cast<const records::AuthenticationResponse*>(&reply) && !_hasQuests)
    network::SocialServer::Instance().SendRequest(records::GetQuestsRequest(false));
  if (!dynamic_cast<const records::GetQuestsResponse*>(&reply)) return;
  _hasQuests = true;
  UpdateQuests();
}

// Their bars grow when nothing lies over them any more.
void PostGameScene::UpdateQuests() {
  if (!_hasQuests || !_isPathClosed) return;
  constexpr float FirstDelay = 0.4f, NextDelay = 0.25f;
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  // The match's own crowns may have brought some, which it then did nothing for: they come last.
  struct Row {
    const Quest *Now, *Before;
    auto Order() const { return std::pair(!Before, -Now->GetProgressPercentage(0)); }
  };
  std::vector<Row> rows;
  for (const Quest& quest : account.GetQuests()) rows.push_back({&quest, FindBefore(quest)});
  std::ranges::stable_sort(rows, {}, &Row::Order);
  while (QuestRoot->ChildCount() > 0) QuestRoot->Child(QuestRoot->ChildCount() - 1).Destroy();
  float delay = FirstDelay;
  for (const Row& row : rows) {
    const auto goal = QuestGoal::Of(*row.Now);
    if (!goal || row.Now->progression.state == Quest::State::Done) continue;
    DailyQuestCell& cell = *questRowTemplate->Owner().Copy(QuestRoot.Get()).Get<DailyQuestCell>();
    cell.Setup(*goal, GetPreviousProgress(row.Before, goal->Progress), delay);
    if (!row.Before) cell.ShowAsNew();
    delay += NextDelay;
  }
  QuestPanel->SetActive(QuestRoot->ChildCount() > 0);
  // As high as its rows, as far as there is room: then the last one is cut, and the list is seen to go on.
  LayoutRule::Rebuild(*QuestPanel);
  const float around = QuestPanel->Size().y - QuestRoot->Parent()->Size().y;
  QuestPanel->Rect->SizeDelta.y = std::min(QuestRoot->Size().y + around, QuestPanel->Parent()->Size().y);
}

void PostGameScene::Toggle(Node& table, Node& other) {
  other.SetActive(false);
  table.SetActive(!table.IsActiveSelf());
}

}  // namespace nimbrel::vexmoor::scenes
