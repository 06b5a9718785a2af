#pragma once
#include <memory>
#include <string>
#include <vector>

#include "describe/Fields.h"
#include "describe/OrderedMap.h"

namespace nimbrel::vexmoor::config {

// Countries by the number that accounts carry, from data/config/countries.json. Read at the first question.
class CountryConfiguration {
 public:
  static constexpr int DEFAULT_COUNTRY = 840;

  struct Country {
    int NumericCode = 0;
    std::string Name;
    std::string StringCode;

    std::string ToString() const { return Name + ":" + std::to_string(NumericCode); }

    static constexpr auto Fields() {
      return describe::List(describe::Field("c", &Country::NumericCode), describe::Field("n", &Country::Name),
                            describe::Field("s", &Country::StringCode));
    }
  };

  std::vector<Country> Countries;

  // Throws std::runtime_error, and tries again the next time, when the file is missing or broken.
  static const CountryConfiguration& Instance();
  // The default country for a number that isn't known.
  static const Country& GetCountry(int numericCode);

  static constexpr auto Fields() {
    return describe::List(describe::Field("Countries", &CountryConfiguration::Countries));
  }

 private:
  void Init();

  describe::OrderedMap<int, const Country*> _countryMap;
};

}  // namespace nimbrel::vexmoor::config
