/*
 * Turns the text of a config file into a finished record. Read parses it, fills the record and
 * checks its required members; for the store and the awards Init then derives the rest, before the
 * loader hands the record out as const.
 */
#include "records/ConfigFiles.h"

#include "core/log/Logger.h"
#include "describe/Json.h"

namespace nimbrel::vexmoor::records {
namespace {

using describe::Json;

// An explicit null counts as missing.
bool Has(const Json& file, std::string_view member) {
  const auto found = file.find(member);
  return found != file.end() && !found->is_null();
}

template <class Record>
std::shared_ptr<Record> Read(const std::string& text) {
  const Json file = describe::ParseJsonStrictly(text);
  auto record = std::make_shared<Record>();
  describe::ReadJson(file, *record);
  for (const std::string_view member : Record::RequiredMembers) {
    if (!Has(file, member)) throw IncompleteFileError(std::string(member) + " is missing");
  }
  // A record type may do without ExpectedMembers. One that is missing is only logged, while a
  // missing required member ends the loading.
  if constexpr (requires { Record::ExpectedMembers; }) {
    for (const std::string_view member : Record::ExpectedMembers) {
      if (!Has(file, member)) core::WriteLogLine(core::LogSeverity::Error, "Store ID mismatch");
    }
  }
  return record;
}

}  // namespace

std::shared_ptr<const StoreConfiguration> LoadStoreConfiguration(const std::string& text, int build) try {
  const auto store = Read<StoreConfiguration>(text);
  store->Init(build);
  return store;
} catch (const ConfigFileError&) {
  // Passed on as it is, so that an IncompleteFileError keeps its type; the handler below would
  // make a plain ConfigFileError of it.
  throw;
} catch (const std::runtime_error& error) {
  throw ConfigFileError(error.what());
}

std::shared_ptr<const AwardConfiguration> LoadAwardConfiguration(const std::string& text) try {
  const auto awards = Read<AwardConfiguration>(text);
  awards->Init();
  return awards;
} catch (const describe::JsonError& error) {
  throw ConfigFileError(error.what());
}

std::shared_ptr<const PlayerIconConfiguration> LoadPlayerIconConfiguration(const std::string& text) try {
  return Read<PlayerIconConfiguration>(text);
} catch (const describe::JsonError& error) {
  throw ConfigFileError(error.what());
}

}  // namespace nimbrel::vexmoor::records
