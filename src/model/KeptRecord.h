#pragma once
#include <string>
#include <string_view>

#include "describe/Json.h"
#include "platform/device/Preferences.h"

// Described records that stay on the device, each under its key. Include this in .cpp files only: the JSON
// library is heavy.
namespace nimbrel::vexmoor::model {

// As new when there is none, or one that can't be read.
template <class Record>
Record ReadKept(std::string_view key) {
  const std::string text = platform::Preferences::GetString(key);
  Record record;
  try {
    if (!text.empty()) describe::ReadJson(describe::ParseJson(text), record);
  } catch (const describe::JsonError&) {
    record = {};
  }
  return record;
}

template <class Record>
void Keep(std::string_view key, const Record& record) {
  platform::Preferences::SetString(key, describe::WriteJson(record).dump());
  platform::Preferences::Save();
}

}  // namespace nimbrel::vexmoor::model
