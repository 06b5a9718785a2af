/*
 * Reads the app's own list of countries and answers lookups by number. Instance parses the file,
 * Init then builds an index over the finished list, and GetCountry searches that index.
 */
#include "config/CountryConfiguration.h"

#include <stdexcept>

#include "config/Config.h"
#include "describe/Json.h"

namespace nimbrel::vexmoor::config {

// The map keeps pointers into Countries, so this must run after the vector is filled; changing the
// vector later would leave them dangling.
void CountryConfiguration::Init() {
  for (const Country& country : Countries) {
    if (!_countryMap.Add(country.NumericCode, &country)) {
      throw std::runtime_error("countries.json: " + country.ToString() + " has another one's number");
    }
  }
  // GetCountry dereferences this entry without a check when a number is unknown.
  if (!_countryMap.Contains(DEFAULT_COUNTRY)) throw std::runtime_error("countries.json: 840 is missing");
}

const CountryConfiguration& CountryConfiguration::Instance() {
  static const std::unique_ptr<const CountryConfiguration> instance = [] {
    auto countries = std::make_unique<CountryConfiguration>();
    describe::ReadJson(describe::ParseJson(Config::GetText(ConfigFileLocation::Local, "countries")),
                       *countries);
    countries->Init();
    return countries;
  }();
  return *instance;
}

const CountryConfiguration::Country& CountryConfiguration::GetCountry(int numericCode) {
  const auto& countries = Instance()._countryMap;
  const auto* country = countries.Find(numericCode);
  return **(country ? country : countries.Find(DEFAULT_COUNTRY));
}

}  // namespace nimbrel::vexmoor::config
