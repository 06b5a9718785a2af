#include "model/Storage.h"

#include "model/GameStateData.h"
#include "platform/device/Device.h"

namespace nimbrel::vexmoor::model {

using platform::Preferences;

static std::unique_ptr<Storage> current;
static constexpr std::string_view WipeKey = "MarkPlayerPrefsForDeletion";

Storage::Storage()
    : DeviceUniqueIdentifier(platform::Device::Id()),
      GameStateData(std::make_shared<model::GameStateData>()) {}

Storage& Storage::Instance() {
  if (!current) ClearStorage();
  return *current;
}

void Storage::ClearStorage() {
  current.reset(new Storage());
}

void Storage::WipeDevice() {
  // The preferences last: they hold the wish for this, and the next start finishes what was broken off.
  platform::ProtectedStore::DeleteAll();
  Preferences::DeleteAll();
  Preferences::Save();
  ClearStorage();
}

bool Storage::WipeAtNextStart() {
  if (IsWipeDue()) return false;
  Preferences::SetInt(WipeKey, 1);
  Preferences::Save();
  return true;
}

bool Storage::IsWipeDue() {
  return Preferences::GetInt(WipeKey) == 1;
}

}  // namespace nimbrel::vexmoor::model
