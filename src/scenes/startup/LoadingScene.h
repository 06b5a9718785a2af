#pragma once
#include "navigation/BaseScene.h"
#include "network/SignIn.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::gameplay {
class VornSpriteMapper;
}

namespace nimbrel::vexmoor::scenes {

// What is seen while the game gets ready: pictures are read, and the player is signed in. Leads to the menu,
// or says that there is no way to the servers, and ends the game.
class LoadingScene : public navigation::BaseScene {
 public:
  // Not where the screen is only looked at.
  static inline bool SignsIn = true;
  // Asked for once at most while the program runs, and again after the device was wiped.
  static inline bool HasConsent = false;

  Handle<Image> Bar;
  Handle<Label> LoadingText;  // the bar's share, in percent
  // Whoever gets no further can tell it to the support staff.
  Handle<Label> VersionText;

  void OnStart() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    using L = LoadingScene;
    using describe::Field;
    return describe::List(Field("Bar", &L::Bar), Field("LoadingText", &L::LoadingText),
                          Field("VersionText", &L::VersionText));
  }

 private:
  void ShowShare();
  void SayThereIsNoNetwork();

  network::SignIn _signIn;
  float _shown = 0;
  bool _isOver = false, _isOffline = false;
  int _frames = 0;
};

// Keeps what all screens use in memory. On the object "Globals".
class KeptAssets : public Component {
 public:
  std::shared_ptr<const gameplay::VornSpriteMapper> SpriteMapper;
  static constexpr auto Fields() {
    return describe::List(describe::Field("SpriteMapper", &KeptAssets::SpriteMapper));
  }
};

}  // namespace nimbrel::vexmoor::scenes
