#include "platform/ui/Localisation.h"

#include <algorithm>
#include <map>

#include "describe/Json.h"
#include "platform/device/Device.h"
#include "platform/device/Log.h"
#include "platform/device/Preferences.h"
#include "platform/device/Resources.h"
#include "platform/objects/Node.h"
#include "platform/text/Utf8.h"
#include "platform/ui/Graphics.h"
#include "platform/ui/ReadingOrder.h"

namespace nimbrel::platform {
namespace {

constexpr std::string_view LanguageKey = "language";

using Texts = std::map<std::string, std::map<std::string, std::string>>;

struct State {
  bool IsRead = false;
  std::vector<Language> Languages;
  std::string Current;
  bool BeginsRight = false;
  Texts Own, Fallback;
};
State& state = *new State;
// Those that write their labels anew when the language changes.
std::vector<Localize*>& live = *new std::vector<Localize*>;

template <class T>
void Read(const std::string& path, T& value) {
  const auto text = Resources::ReadText(path);
  if (!text) return Log::Error("{0}: no such file", path);
  try {
    describe::ReadJson(describe::ParseJson(*text), value);
  } catch (const describe::JsonError& error) {
    Log::Error("{0}: {1}", path, error.what());
  }
}

// Hebrew, Arabic and their neighbours.
bool HasLettersThatRunLeft(const Texts& texts) {
  for (const auto& [group, terms] : texts) {
    for (const auto& [term, text] : terms) {
      if (std::ranges::any_of(ToCharacters(text), [](char32_t c) { return c >= 0x0590 && c < 0x0900; }))
        return true;
    }
  }
  return false;
}

// False when there is no such language.
bool Use(std::string_view name) {
  const auto& languages = state.Languages;
  const auto found = std::ranges::find(languages, name, &Language::Name);
  if (found == languages.end()) return false;
  state.Current = name;
  state.Own.clear();
  if (found != languages.begin()) Read("texts/" + state.Current + ".json", state.Own);
  state.BeginsRight = HasLettersThatRunLeft(state.Own.empty() ? state.Fallback : state.Own);
  return true;
}

void ReadAll() {
  if (state.IsRead) return;
  state.IsRead = true;
  Read("texts/languages.json", state.Languages);
  if (state.Languages.empty()) return;
  state.Current = state.Languages[0].Name;
  Read("texts/" + state.Current + ".json", state.Fallback);
  Use(Preferences::Has(LanguageKey) ? Preferences::GetString(LanguageKey) : Device::SystemLanguage());
}

const std::string* FindIn(const Texts& texts, std::string_view term) {
  const std::size_t slash = term.find('/');
  if (slash == std::string_view::npos) return nullptr;
  const auto group = texts.find(std::string(term.substr(0, slash)));
  if (group == texts.end()) return nullptr;
  const auto text = group->second.find(std::string(term.substr(slash + 1)));
  return text == group->second.end() ? nullptr : &text->second;
}

std::optional<std::string> ParameterOf(const Node& node, std::string_view name) {
  // What was set by name comes before what others work out.
  const LocalizationParams* const set = node.Get<LocalizationParams>();
  std::optional<std::string> value = set ? set->GetParameterValue(name) : std::nullopt;
  for (std::size_t i = 0; !value && i < node.Components().size(); ++i) {
    const auto* source = dynamic_cast<const ParameterSource*>(node.Components()[i].get());
    if (source) value = source->GetParameterValue(name);
  }
  const auto translated = value ? Localisation::Find(*value) : std::nullopt;
  return translated ? translated : value;
}

}  // namespace

bool LinesBeginRight() {
  ReadAll();
  return state.BeginsRight;
}

const std::vector<Language>& Localisation::Languages() {
  ReadAll();
  return state.Languages;
}

const std::string& Localisation::CurrentLanguage() {
  ReadAll();
  return state.Current;
}

bool Localisation::SetLanguage(std::string_view name) {
  if (CurrentLanguage() == name) return true;
  if (!Use(name)) return false;
  Preferences::SetString(LanguageKey, name);
  Preferences::Save();
  const auto labels = live;
  for (Localize* label : labels) label->Refresh();
  return true;
}

std::optional<std::string> Localisation::Find(std::string_view term) {
  ReadAll();
  const std::string* text = FindIn(state.Own, term);
  if (!text) text = FindIn(state.Fallback, term);
  return text ? std::optional(*text) : std::nullopt;
}

std::vector<std::string> Localisation::FindLanguagesWithout(std::string_view term) {
  std::vector<std::string> lacking;
  for (const Language& language : Languages()) {
    Texts texts;
    Read("texts/" + language.Name + ".json", texts);
    if (!FindIn(texts, term)) lacking.push_back(language.Name);
  }
  return lacking;
}

std::optional<std::string> Localisation::FindInFirstLanguage(std::string_view term) {
  ReadAll();
  const std::string* const text = FindIn(state.Fallback, term);
  return text ? std::optional(*text) : std::nullopt;
}

std::string Localisation::Translate(std::string_view term) {
  return Find(term).value_or(std::string(term));
}

std::string Localisation::ShapeRightToLeft(std::string_view text) {
  std::u32string characters = ToCharacters(text);
  std::erase_if(characters, [](char32_t c) {
    return (c >= 0x0591 && c <= 0x05BD) || c == 0x05BF || c == 0x05C1 || c == 0x05C2 || c == 0x05C4 ||
           c == 0x05C5 || c == 0x05C7 || (c >= 0x0610 && c <= 0x061A) || (c >= 0x064B && c <= 0x065F) ||
           c == 0x0670;
  });
  return ToUtf8(characters);
}

void Localisation::Reset() {
  state = State();
}

// ---------------------------------------------------------------- labels

void Localize::SetTerm(std::string_view term) {
  _term = term;
  Label* const label = Owner().Get<Label>();
  if (term.empty() && label && IsEnabled()) label->Text.clear();
  Refresh();
}

void Localize::Refresh() {
  Label* const label = Owner().Get<Label>();
  if (!label || !IsEnabled() || _term.empty()) return;
  const std::string text = Localisation::Translate(_term);
  std::string filled;
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t open = text.find("{[", at);
    const std::size_t close = open == std::string::npos ? open : text.find("]}", open);
    filled.append(text, at,
                  open == std::string::npos || close == std::string::npos ? std::string::npos : open - at);
    if (close == std::string::npos) break;
    const std::string name = text.substr(open + 2, close - open - 2);
    filled += ParameterOf(Owner(), name).value_or("{[" + name + "]}");
    at = close + 2;
  }
  label->Text = std::move(filled);
}

void Localize::OnEnable() {
  live.push_back(this);
  Refresh();
}

void Localize::OnDisable() {
  std::erase(live, this);
}

void LocalizationParams::SetParameterValue(std::string_view name, std::string_view value) {
  const auto found =
      std::find_if(_parameters.begin(), _parameters.end(), [&](auto& one) { return one.Name == name; });
  if (found == _parameters.end()) {
    _parameters.push_back({std::string(name), std::string(value)});
  } else {
    found->Value = value;
  }
  if (Localize* label = Owner().Get<Localize>()) label->Refresh();
}

std::optional<std::string> LocalizationParams::GetParameterValue(std::string_view name) const {
  for (const Parameter& parameter : _parameters) {
    if (parameter.Name == name) return parameter.Value;
  }
  return std::nullopt;
}

}  // namespace nimbrel::platform
