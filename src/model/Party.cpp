/*
 * Translates the name of a game mode, with a key made from the enum's name except for QuickPlay.
 */
#include "model/Party.h"

#include <algorithm>
#include <cctype>

#include "platform/ui/Localisation.h"

namespace nimbrel::vexmoor::model {

std::string GameModes::GetDisplayName(GameMode gameMode) {
  if (gameMode == GameMode::QuickPlay) {
    return platform::Localisation::Translate("MAIN_MENU/PLAY_BUTTON_LABEL");
  }
  std::string name(describe::EnumName(gameMode));
  // toupper is undefined for negative chars, hence unsigned. TwoVersusTwo gives the key
  // "GAME_MODE/GAME_MODE_TWOVERSUSTWO".
  std::transform(name.begin(), name.end(), name.begin(),
                 [](unsigned char letter) { return std::toupper(letter); });
  return platform::Localisation::Translate("GAME_MODE/GAME_MODE_" + name);
}

}  // namespace nimbrel::vexmoor::model
