#include "scenes/menu/NewsfeedScene.h"

#include "core/log/Logger.h"
#include "model/Storage.h"
#include "navigation/ChangeScene.h"
#include "network/Screens.h"
#include "network/SocialServer.h"
#include "platform/device/Device.h"
#include "platform/device/Screen.h"
#include "records/servers/RequestTypes.h"
#include "ui/Badges.h"
#include "ui/ShareButton.h"

namespace nimbrel::vexmoor::scenes {

using config::AppSettings;
using core::Loggers;

static std::string GetAddress() {
  std::string address;
  for (const char letter : network::Screens::NewsFeedUrl) {
    if (letter == ' ') {
      address += "%20";
    } else {
      address += letter;
    }
  }
  return address;
}

NewsfeedScene::Margins NewsfeedScene::GetMargins(int screenWidth) {
  const float scale = static_cast<float>(screenWidth) / 1334;
  const auto pixels = [=](int units) { return static_cast<int>(static_cast<float>(units) * scale); };
  return {pixels(226), pixels(112), pixels(226), pixels(36)};
}

bool NewsfeedScene::IsOnNewsSite(const std::string& address, const AppSettings& settings) {
  for (const std::string_view scheme : {"https://", "http://"}) {
    if (!address.starts_with(scheme)) continue;
    const std::string_view rest = std::string_view(address).substr(scheme.size());
    if (settings.NewsHost.empty() || !rest.starts_with(settings.NewsHost)) return false;
    // Another host may begin with the same letters.
    const std::string_view after = rest.substr(settings.NewsHost.size());
    return after.empty() || settings.NewsHost.ends_with('/') ||
           std::string_view("/?#").find(after[0]) != after.npos;
  }
  return false;
}

std::string NewsfeedScene::ToDesktopSite(const std::string& address, const AppSettings& settings) {
  const std::string& mobile = settings.MobileSitePrefix;
  if (mobile.empty() || !address.starts_with(mobile)) return address;
  return settings.DesktopSitePrefix + address.substr(mobile.size());
}

void NewsfeedScene::OnWake() {
  BackButton->SetActive(false);
  _webView = WebView::Open(
      {.OnMessage = [this](const std::string& text) { OnMessage(text); },
       .OnError = [](const std::string& text) { Loggers::System.Debug("CallOnError[{0}]", text); },
       .OnLoaded = [this](const std::string& address) { OnLoaded(address); }});
  if (!_webView) return;
  if (const std::string address = GetAddress(); !address.empty()) _webView->Load(address);
  const Margins margins = GetMargins(static_cast<int>(Screen::Size.x));
  _webView->SetMargins(margins.Left, margins.Top, margins.Right, margins.Bottom);
}

void NewsfeedScene::OnStart() {
  BaseScene::OnStart();
  MarkAsSeen();
}

void NewsfeedScene::MarkAsSeen() {
  model::Storage::Instance().PlayerAccount->NumberOfUnreadNewsfeedItems = 0;
  ui::DisplayNotification::RefreshNotificationType(ui::NotificationType::News);
  network::SocialServer::Instance().SendRequest(
      core::Request(records::VexRequestTypes::Normal::SetNewsTimestamp));
}

void NewsfeedScene::OnFrame() {
  BackButton->SetActive(_webView && _webView->CanGoBack());
}

void NewsfeedScene::GoBack() {
  if (_webView && _webView->CanGoBack()) _webView->GoBack();
}

void NewsfeedScene::OnMessage(const std::string& text) {
  constexpr std::string_view Share = "share:";
  Loggers::System.Debug("CallFromJS[{0}]", text);
  const auto settings = AppSettings::Instance();
  if (text.starts_with(Share)) {
    ui::ShareButton::ShareText(text.substr(Share.size()));
  } else if (!text.empty() && !IsOnNewsSite(text, *settings)) {
    Device::OpenLink(ToDesktopSite(text, *settings));
  }
}

void NewsfeedScene::OnLoaded(const std::string& address) {
  Loggers::System.Debug("CallOnLoaded[{0}]", address);
  if (!std::exchange(_initialLoadComplete, true)) _webView->SetVisible(true);
  const auto settings = AppSettings::Instance();
  if (address.empty() || IsOnNewsSite(address, *settings)) {
    _autoBackedAwayFromYouTube = false;
    return;
  }
  // The page led elsewhere: that opens outside, once.
  if (std::exchange(_autoBackedAwayFromYouTube, true)) return;
  GoBack();
  Loggers::System.Debug("Auto Backing from [{0}]", address);
  Device::OpenLink(ToDesktopSite(address, *settings));
}

void NewsButton::OnStart() {
  Owner().SetActive(!model::Storage::Instance().Settings->HideNewsFeed &&
                    !network::Screens::NewsFeedUrl.empty());
}

void NewsButton::Open() {
  if (WebView::Maker) return navigation::ChangeScene::LoadScene(navigation::ChangeScene::News, true, true);
  // A tap in the menu's first frame comes before the button hides itself.
  if (network::Screens::NewsFeedUrl.empty()) return;
  Device::OpenLink(GetAddress());
  NewsfeedScene::MarkAsSeen();
}

}  // namespace nimbrel::vexmoor::scenes
