#pragma once
#include <memory>
#include <stdexcept>
#include <string>

#include "records/AwardConfiguration.h"
#include "records/PlayerIconConfiguration.h"
#include "records/StoreConfiguration.h"

// From the texts of data/config to what the game and its servers work with; the quests and the match rules:
// netplay/GameData.h. The texts may be downloaded ones: whatever is wrong with a file raises a
// ConfigFileError, and nothing of it remains.
namespace nimbrel::vexmoor::records {

// What is wrong and where: "hats.2001.rare: expected a whole number".
class ConfigFileError : public std::runtime_error {
  using std::runtime_error::runtime_error;
};

// The file is well-formed, but something that it must have isn't there.
class IncompleteFileError : public ConfigFileError {
  using ConfigFileError::ConfigFileError;
};

// Without the products that this build of the app doesn't know yet.
std::shared_ptr<const StoreConfiguration> LoadStoreConfiguration(const std::string& text, int build);
std::shared_ptr<const AwardConfiguration> LoadAwardConfiguration(const std::string& text);
std::shared_ptr<const PlayerIconConfiguration> LoadPlayerIconConfiguration(const std::string& text);

}  // namespace nimbrel::vexmoor::records
