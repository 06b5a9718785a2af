#include "platform/device/Device.h"

#include <SDL_clipboard.h>
#include <SDL_locale.h>
#include <SDL_platform.h>
#include <SDL_stdinc.h>
#include <SDL_video.h>
#include <openssl/rand.h>
#include <sys/utsname.h>

#include "platform/device/Files.h"
#include "platform/device/Log.h"

namespace nimbrel::platform {

static std::string& clipboard = *new std::string;
static std::weak_ptr<ScreenKeyboard>& keyboard = *new std::weak_ptr<ScreenKeyboard>;

std::string Device::PlatformName() {
  switch (Kind) {
    case Platform::Android:
      return "Android";
    case Platform::IPhone:
      return "IPhonePlayer";
    default:
      return SDL_GetPlatform();
  }
}

std::string Device::Id() {
  constexpr std::string_view file = "device-id";
  unsigned char bytes[16] = {};
  std::string id = Files::Read(file).value_or("");
  // What is left of a spoilt one might be another device's.
  if (id.size() == 2 * sizeof(bytes) && id.find_first_not_of("0123456789abcdef") == std::string::npos)
    return id;
  id.clear();
  if (RAND_bytes(bytes, sizeof(bytes)) != 1) return id;
  for (const unsigned char byte : bytes) id += fmt::format("{:02x}", byte);
  Files::Write(file, id);
  return id;
}

std::string Device::Model() {
  utsname system{};
  return uname(&system) == 0 ? std::string(system.sysname) + " " + system.machine : "unknown";
}

std::string Device::ProcessorType() {
  utsname system{};
  return uname(&system) == 0 ? system.machine : "unknown";
}

std::string Device::SystemLanguage() {
  constexpr std::pair<std::string_view, std::string_view> names[] = {
      {"ar", "Arabic"},     {"cs", "Czech"},      {"da", "Danish"},     {"de", "German"},
      {"el", "Greek"},      {"es", "Spanish"},    {"fi", "Finnish"},    {"fr", "French"},
      {"he", "Hebrew"},     {"hu", "Hungarian"},  {"id", "Indonesian"}, {"it", "Italian"},
      {"ja", "Japanese"},   {"ko", "Korean"},     {"nl", "Dutch"},      {"no", "Norwegian"},
      {"pl", "Polish"},     {"pt", "Portuguese"}, {"ro", "Romanian"},   {"ru", "Russian"},
      {"sv", "Swedish"},    {"th", "Thai"},       {"tr", "Turkish"},    {"uk", "Ukrainian"},
      {"vi", "Vietnamese"}, {"zh", "Chinese"}};
  std::string found = "English";
  SDL_Locale* const locales = SDL_GetPreferredLocales();
  if (locales && locales->language) {
    for (const auto& [code, name] : names) {
      if (code == locales->language) found = name;
    }
  }
  SDL_free(locales);
  return found;
}

std::tm Device::LocalTime(Moment moment) {
  const std::time_t seconds = std::chrono::system_clock::to_time_t(moment);
  std::tm local{};
  localtime_r(&seconds, &local);
  return local;
}

void Device::OpenLink(const std::string& address) {
  const bool isKnown = address.starts_with("https://") || address.starts_with("http://") ||
                       address.starts_with("mailto:") || address.starts_with("market://");
  if (!isKnown) return Log::Warning("\"{0}\" is no address to open", address);
  if (LinkOpener) LinkOpener(address);
}

std::string Device::Clipboard() {
  if (!SDL_GetCurrentVideoDriver()) return clipboard;
  char* const text = SDL_GetClipboardText();
  const std::string copy = text ? text : "";
  SDL_free(text);
  return copy;
}

void Device::SetClipboard(const std::string& text) {
  clipboard = text;
  if (SDL_GetCurrentVideoDriver()) SDL_SetClipboardText(text.c_str());
}

void Device::Reset() {
  clipboard.clear();
  Kind = OwnKind;
  NetworkProbe = nullptr;
  LinkOpener = nullptr;
  UtcClock = nullptr;
  UtcChange = {};
}

std::shared_ptr<ScreenKeyboard> ScreenKeyboard::Open(std::string text, int characterLimit) {
  if (const auto last = Current()) last->Close();
  auto opened = std::make_shared<ScreenKeyboard>();
  opened->Text = std::move(text);
  opened->CharacterLimit = characterLimit;
  keyboard = opened;
  return opened;
}

std::shared_ptr<ScreenKeyboard> ScreenKeyboard::Current() {
  auto current = keyboard.lock();
  return current && current->IsActive ? current : nullptr;
}

}  // namespace nimbrel::platform
