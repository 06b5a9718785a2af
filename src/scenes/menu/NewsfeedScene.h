#pragma once
#include <string>

#include "config/AppSettings.h"
#include "navigation/BaseScene.h"
#include "platform/device/WebView.h"

namespace nimbrel::vexmoor::scenes {

// The news: a page of the web within a frame. Links to other places open in the phone's own browser.
class NewsfeedScene : public navigation::BaseScene {
 public:
  Handle<Node> BackButton;

  struct Margins {
    int Left, Top, Right, Bottom;  // pixels
    bool operator==(const Margins&) const = default;
  };
  static Margins GetMargins(int screenWidth);
  static bool IsOnNewsSite(const std::string& address, const config::AppSettings& settings);
  // A page for phones becomes the one for large screens.
  static std::string ToDesktopSite(const std::string& address, const config::AppSettings& settings);

  static void MarkAsSeen();
  void GoBack();

  void OnWake() override;
  void OnStart() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("BackButton", &NewsfeedScene::BackButton));
  }
  static constexpr auto Operations() { return std::tuple(Operation("GoBack", &NewsfeedScene::GoBack)); }

 private:
  void OnMessage(const std::string& text);
  void OnLoaded(const std::string& address);

  std::unique_ptr<WebView> _webView;
  bool _initialLoadComplete = false;
  bool _autoBackedAwayFromYouTube = false;
};

// Leads to the news, while there are any. The browser shows them where the game itself can't.
class NewsButton : public Component {
 public:
  void Open();
  void OnStart() override;

  static constexpr auto Operations() { return std::tuple(Operation("Open", &NewsButton::Open)); }
};

}  // namespace nimbrel::vexmoor::scenes
