#include "scenes/common/PlayerInfoHandler.h"

#include "config/Config.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "model/Storage.h"
#include "scenes/common/Bars.h"

namespace nimbrel::vexmoor::scenes {

using model::PlayerProperty;
using model::Storage;
using records::ProgressionPathContainer;

static void Write(const Handle<Label>& label, const std::string& text) {
  if (label) label->Text = text;
}
static std::string NumberFrom(int least, int number) {
  return number < least ? "" : std::to_string(number);
}

PlayerInfo PlayerInfo::Of(const records::Friend& one) {
  return {.PlayerId = one.PlayerId, .Username = one.Username, .LeagueRating = one.ProgressionRating};
}

PlayerInfo PlayerInfo::Of(const netplay::gameserver::PlayerLobbyState& one) {
  return {.PlayerId = one.playerId,
          .Username = one.username,
          .Level = one.level,
          .LeagueRating = one.progressionRating,
          .AvatarLevel = one.avatarLevel,
          .AvatarProgression = one.avatarProgression};
}

PlayerInfo PlayerInfo::OfAccount() {
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  return {.PlayerId = account.GetPlayerId(),
          .Username = account.GetUsername(),
          .Level = account.GetLevel(),
          .LeagueRating = account.GetTotalProgressionRating(),
          .AvatarLevel = account.GetAvatarLevel(),
          .AvatarProgression = account.GetAvatarProgression()};
}

void PlayerInfoHandler::SetPlayer(const PlayerInfo& player) {
  _playerId = player.PlayerId;
  Write(Username, player.Username);
  Write(ClanName, player.ClanName);
  Write(Level, NumberFrom(1, player.Level));
  if (_levelContainer) _levelContainer->SetActive(player.Level >= 1);
  const bool hasAnimal = player.AvatarLevel >= 0 && player.AvatarProgression >= 0;
  Write(_avatarLevelText, NumberFrom(1, player.AvatarLevel + 1));
  Write(_avatarProgressionText, NumberFrom(0, player.AvatarProgression));
  if (_progressionContainer) _progressionContainer->SetActive(hasAnimal);
  if (LeagueFrame) LeagueFrame->Show(player.LeagueRating);
  ShowWayToNextLeague();
  ShowExperience();
}

void PlayerInfoHandler::ShowWayToNextLeague() {
  const ProgressionPathContainer& path = config::Config::Instance()->AwardConfig->ProgressionPath;
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  const int own = account.GetTotalProgressionRating();
  const int claimable = account.GetClaimableProgressionPathLeague();
  if (LeagueBarFill) {
    const Bars::Look look =
        spriteMapper ? Bars::Look{spriteMapper->GetBarSprite(false), spriteMapper->GetBarSprite(true)}
                     : Bars::Look{};
    Bars::SetImageBarRectSize(*LeagueBarFill,
                              claimable != -1 ? 1 : path.GetNormalizedProgressionIntoNextLeague(own), look);
  }
  if (_nextLeagueReward && spriteMapper) {
    // Of the league that waits for the player, else of the next one. The last one has none.
    const auto step = static_cast<std::size_t>(
        claimable != -1 ? claimable - 1 : static_cast<int>(path.GetLeagueForProgressionRating(own)));
    _nextLeagueReward->SetEnabled(step < path.Steps.size());
    if (step < path.Steps.size())
      _nextLeagueReward->Sprite = spriteMapper->GetRewardIcon(path.Steps[step].Reward);
  }
}

void PlayerInfoHandler::ShowExperience() {
  if (!ExperienceBarFill) return;
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  const records::AwardConfiguration& awards = *config::Config::Instance()->AwardConfig;
  const int level = account.GetLevel();
  Bars::SetImageBarRectSize(*ExperienceBarFill,
                            awards.CanLevelUp(level)
                                ? static_cast<float>(account.GetExperience()) /
                                      static_cast<float>(awards.GetXpNeededToLevelUp(level))
                                : 1);
}

void PlayerInfoHandler::OnStart() {
  if (IsLocalMainPlayer) SetLocalMainPlayer();
}

void PlayerInfoHandler::SetLocalMainPlayer() {
  SetPlayer(PlayerInfo::OfAccount());
  if (std::exchange(_follows, true)) return;
  for (const auto property : {PlayerProperty::Username, PlayerProperty::Experience, PlayerProperty::Level}) {
    model::PlayerProperties::On(property).Add(*this, [this](auto...) {
      if (_playerId == Storage::Instance().PlayerAccount->GetPlayerId()) SetPlayer(PlayerInfo::OfAccount());
    });
  }
}

}  // namespace nimbrel::vexmoor::scenes
