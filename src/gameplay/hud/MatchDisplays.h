#pragma once
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

class ChatOptions;
class Compass;
class GameOver;
class KillScreen;
class MatchAnnouncer;
class MatchControls;
class MatchHud;
class Minimap;

// Where the displays of a match find each other: the first three are components beside this one, the others
// are named by the scene. A scene may do without any of them, and a display that nobody asks for anything
// needs no place here: LatencyLabel is one.
class MatchDisplays : public Component {
 public:
  static inline Handle<MatchDisplays> Instance;

  Handle<MatchHud> Hud;            // labels, buttons, bars
  Handle<MatchControls> Controls;  // pad and buttons, as an input
  Handle<MatchAnnouncer> Announcer;
  Handle<Minimap> Map;
  Handle<gameplay::ChatOptions> ChatOptions;
  Handle<gameplay::Compass> Compass;
  Handle<gameplay::KillScreen> KillScreen;
  Handle<GameOver> GameOverScreen;

  void OnWake() override;

  static constexpr auto Fields() {
    using D = MatchDisplays;
    using describe::Field;
    return describe::List(Field("Map", &D::Map), Field("ChatOptions", &D::ChatOptions),
                          Field("Compass", &D::Compass), Field("KillScreen", &D::KillScreen),
                          Field("GameOverScreen", &D::GameOverScreen));
  }
};

inline MatchDisplays& Displays() {
  return *MatchDisplays::Instance;
}

}  // namespace nimbrel::vexmoor::gameplay
