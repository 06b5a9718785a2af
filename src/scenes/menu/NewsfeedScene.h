#pragma once
#include <string>

#include "config/AppSettings.h"
#include "platform/device/WebView.h"
#include "utils/BaseScene.h"

namespace nimbrel::vexmoor::scenes {

// The news: a page of the web within a frame. Links to other places open in the phone's own browser.
class NewsfeedScene : public utils::BaseScene {
 public:
  Handle<Node> BackButton;
  // Where the device can't show pages inside the game.
  Handle<Node> Unavailable;

  struct Margins {
    int Left, Top, Right, Bottom;  // pixels
    bool operator==(const Margins&) const = default;
  };
  static Margins GetMargins(int screenWidth);
  static bool IsOnNewsSite(const std::string& address, const config::AppSettings& settings);
  // A page for phones becomes the one for large screens.
  static std::string ToDesktopSite(const std::string& address, const config::AppSettings& settings);

  void GoBack();

  void OnWake() override;
  void OnStart() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("BackButton", &NewsfeedScene::BackButton),
                          describe::Field("Unavailable", &NewsfeedScene::Unavailable));
  }
  static constexpr auto Operations() { return std::tuple(Operation("GoBack", &NewsfeedScene::GoBack)); }

 private:
  void OnMessage(const std::string& text);
  void OnLoaded(const std::string& address);

  std::unique_ptr<WebView> _webView;
  bool _initialLoadComplete = false;
  bool _autoBackedAwayFromYouTube = false;
};

}  // namespace nimbrel::vexmoor::scenes
