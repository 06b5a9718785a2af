#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "describe/Fields.h"
#include "platform/objects/Component.h"

namespace nimbrel::platform {

struct Language {
  std::string Name;  // in English, as devices name it: "German"
  bool IsEnabled = true;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Name", &Language::Name),
                          describe::Field("Enabled", &Language::IsEnabled));
  }
};

// The texts of the interface by terms such as "MISC/ERROR_HEADER". data/texts/languages.json lists the
// languages, data/texts/NAME.json holds the texts of one: { "MISC": { "ERROR_HEADER": "..." } }. What a
// language lacks is taken from the first one in the list. The player's choice is kept on the device.
class Localisation {
 public:
  static const std::vector<Language>& Languages();
  static const std::string& CurrentLanguage();
  // Writes all live labels anew. False when there is no such language.
  static bool SetLanguage(std::string_view name);

  static std::optional<std::string> Find(std::string_view term);
  static bool HasTerm(std::string_view term) { return Find(term).has_value(); }
  // Languages that lack the term. Reads all of them anew: for checks.
  static std::vector<std::string> FindLanguagesWithout(std::string_view term);
  // In the first language, whatever the player reads.
  static std::optional<std::string> FindInFirstLanguage(std::string_view term);
  // The term itself when it has no text. Parameters stay as they are written: "{[NAME]}".
  static std::string Translate(std::string_view term);

  // Prepares right-to-left text for labels. These join and order the letters themselves, so that the text
  // stays in the order of reading; only the marks for vowels go.
  static std::string ShapeRightToLeft(std::string_view text);

 private:
  friend class Engine;
  static void Reset();
};

// Gives values for the parameters of the localised label on the same object.
class ParameterSource {
 public:
  virtual ~ParameterSource() = default;
  // Nothing for a name that isn't its own. The value may itself be a term.
  virtual std::optional<std::string> GetParameterValue(std::string_view name) const = 0;
};

// Writes a term into the label on its object. While it is disabled the label keeps the text that it has.
class Localize : public Component {
 public:
  const std::string& Term() const { return _term; }
  // An empty one empties the label.
  void SetTerm(std::string_view term);
  // Writes the text again, though the term is the same.
  void Refresh();

  void OnEnable() override;
  void OnDisable() override;

  static constexpr auto Fields() { return describe::List(describe::Field("Term", &Localize::_term)); }

 private:
  std::string _term;
};

// Parameters that are set by name; each setting writes the label anew.
class LocalizationParams : public Component, public ParameterSource {
 public:
  struct Parameter {
    std::string Name, Value;
    static constexpr auto Fields() {
      return describe::List(describe::Field("Name", &Parameter::Name),
                            describe::Field("Value", &Parameter::Value));
    }
  };

  void SetParameterValue(std::string_view name, std::string_view value);
  std::optional<std::string> GetParameterValue(std::string_view name) const override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Parameters", &LocalizationParams::_parameters));
  }

 private:
  std::vector<Parameter> _parameters;
};

}  // namespace nimbrel::platform
