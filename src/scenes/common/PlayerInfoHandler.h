#pragma once
#include <string>

#include "netplay/messages/LobbyMessages.h"
#include "platform/ui/Graphics.h"
#include "records/Friends.h"
#include "scenes/common/LeagueFrame.h"

namespace nimbrel::vexmoor::scenes {

// Who somebody is, as name panels show it.
struct PlayerInfo {
  std::string PlayerId, Username, ClanName;
  int Level = 0;         // 0 when it isn't known
  int LeagueRating = 0;  // all crowns
  // Of the animal that is played; -1 when they aren't known.
  int AvatarLevel = -1, AvatarProgression = -1;

  static PlayerInfo Of(const records::Friend& one);
  static PlayerInfo Of(const netplay::gameserver::PlayerLobbyState& one);
  static PlayerInfo OfAccount();
};

// The name panel of a player, wherever there is one. It has what its scene gives it: a label that is missing
// isn't written.
class PlayerInfoHandler : public Component {
 public:
  Handle<Label> Username, ClanName, Level;
  Handle<scenes::LeagueFrame> LeagueFrame;
  // How far the local player is on the way to the next league, whoever the panel shows, and what waits there.
  Handle<Image> LeagueBarFill, _nextLeagueReward;
  Handle<Image> ExperienceBarFill;  // only of the local player
  // Shown with what is known. Without the level the name moves to the middle.
  Handle<Node> _levelContainer, _progressionContainer;
  Handle<Label> _avatarLevelText, _avatarProgressionText;
  std::shared_ptr<const gameplay::VornSpriteMapper> spriteMapper;
  bool IsLocalMainPlayer = false;

  void SetPlayer(const PlayerInfo& player);
  // Shows the account of this device from now on, and follows its name and level. Scenes say it by the field.
  void SetLocalMainPlayer();
  const std::string& GetPlayerId() const { return _playerId; }
  void OnStart() override;

  static constexpr auto Fields() {
    using P = PlayerInfoHandler;
    using describe::Field;
    return describe::List(
        Field("Username", &P::Username), Field("ClanName", &P::ClanName), Field("Level", &P::Level),
        Field("LeagueFrame", &P::LeagueFrame), Field("LeagueBarFill", &P::LeagueBarFill),
        Field("_nextLeagueReward", &P::_nextLeagueReward), Field("ExperienceBarFill", &P::ExperienceBarFill),
        Field("_levelContainer", &P::_levelContainer),
        Field("_progressionContainer", &P::_progressionContainer),
        Field("_avatarLevelText", &P::_avatarLevelText),
        Field("_avatarProgressionText", &P::_avatarProgressionText), Field("spriteMapper", &P::spriteMapper),
        Field("IsLocalMainPlayer", &P::IsLocalMainPlayer));
  }

 private:
  void ShowWayToNextLeague();
  void ShowExperience();

  std::string _playerId;
  bool _follows = false;
};

}  // namespace nimbrel::vexmoor::scenes
