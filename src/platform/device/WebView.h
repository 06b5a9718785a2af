#pragma once
#include <functional>
#include <memory>
#include <string>

namespace nimbrel::platform {

// A page of the web, shown over the screen by the browser that the device has built in. Ending it hides it.
class WebView {
 public:
  // Called on the main thread.
  struct Listeners {
    std::function<void(const std::string& text)> OnMessage;  // from the page's own script
    std::function<void(const std::string& text)> OnError;
    std::function<void(const std::string& address)> OnLoaded;
  };

  // A phone's own code provides it; there is none on a desktop.
  static inline std::function<std::unique_ptr<WebView>(Listeners)> Maker;
  // Null when the device has none.
  static std::unique_ptr<WebView> Open(Listeners listeners) {
    return Maker ? Maker(std::move(listeners)) : nullptr;
  }

  virtual ~WebView() = default;
  virtual void Load(const std::string& address) = 0;
  // In pixels from the edges of the screen.
  virtual void SetMargins(int left, int top, int right, int bottom) = 0;
  // Hidden at first.
  virtual void SetVisible(bool isVisible) = 0;
  virtual bool CanGoBack() const = 0;
  virtual void GoBack() = 0;
};

}  // namespace nimbrel::platform
