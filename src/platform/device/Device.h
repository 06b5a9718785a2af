#pragma once
#include <chrono>
#include <ctime>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

namespace nimbrel::platform {

enum class Platform { Android, IPhone, Other };
// How the device reaches the network. What goes over the carrier's may cost the player money.
enum class Network { None, Carrier, Local };

// Facts about the device, and what the app asks its system to do. The functions that a window or a phone's
// own code has to provide are empty without one; the calls then do nothing.
class Device {
 public:
#if defined(__ANDROID__)
  static constexpr Platform OwnKind = Platform::Android;
#elif defined(__IPHONEOS__)
  static constexpr Platform OwnKind = Platform::IPhone;
#else
  static constexpr Platform OwnKind = Platform::Other;
#endif
  // A test can pretend to run elsewhere.
  static inline Platform Kind = OwnKind;
  static bool IsMobile() {
    return Kind != Platform::Other;
  }
  // "Android", "IPhonePlayer", or the name of the desktop system.
  static std::string PlatformName();
  // The same for as long as the app's data stays, also when the preferences go.
  static std::string Id();
  static std::string Model();
  static std::string ProcessorType();
  // In English: "German". "English" when it isn't known.
  static std::string SystemLanguage();
  static inline std::string AppVersion = "1.7.4";
  static inline std::function<Network()> NetworkProbe;
  // A local one unless the system knows better.
  static Network GetNetwork() {
    return NetworkProbe ? NetworkProbe() : Network::Local;
  }
  static bool IsNetworkReachable() {
    return GetNetwork() != Network::None;
  }

  static inline std::function<void(const std::string& address)> LinkOpener;
  // Only addresses of the web, of a mail program, and of a phone's store.
  static void OpenLink(const std::string& address);

  static std::string Clipboard();
  static void SetClipboard(const std::string& text);

  // UTC. A test can put another clock in its place.
  using Moment = std::chrono::system_clock::time_point;
  static inline std::function<Moment()> UtcClock;
  // As if somebody had set the device's time by so much since the app started: for tests.
  static inline Moment::duration UtcChange{};
  static Moment UtcNow() {
    return (UtcClock ? UtcClock() : std::chrono::system_clock::now()) + UtcChange;
  }
  // As a clock on the wall here shows it.
  static std::tm LocalTime(Moment moment);

 private:
  friend class Engine;
  static void Reset();
};

// The keyboard that a phone lays over the screen. Whoever opens it asks it in each frame.
class ScreenKeyboard {
 public:
  std::string Text;
  int CharacterLimit = 0;  // 0 is no limit
  bool IsActive = true;
  bool IsDone = false;
  bool IsCancelled = false;

  // Takes the place of one that was open.
  static std::shared_ptr<ScreenKeyboard> Open(std::string text, int characterLimit);
  // The open one, for the window that types into it; null when none is shown.
  static std::shared_ptr<ScreenKeyboard> Current();
  static bool IsVisible() { return Current() != nullptr; }
  void Close() { IsActive = false; }
  // Its own two ways to go: with what was written, and put away.
  void Submit() {
    IsDone = true;
    Close();
  }
  void Cancel() {
    IsCancelled = true;
    Close();
  }
};

}  // namespace nimbrel::platform
