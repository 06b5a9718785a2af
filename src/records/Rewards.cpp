/*
 * Finds and removes received gifts by id. The lookup returns a pointer into GiftsReceived, which
 * adding or removing gifts can invalidate.
 */
#include "records/Rewards.h"

namespace nimbrel::vexmoor::records {

GiftModel* GiftContainer::GetGiftWithId(const std::string& id) {
  for (std::size_t i = GiftsReceived.size(); i-- > 0;) {
    if (GiftsReceived[i].Id == id) return &GiftsReceived[i];
  }
  return nullptr;
}

void GiftContainer::RemoveGiftWithId(const std::string& id) {
  std::erase_if(GiftsReceived, [&](const GiftModel& gift) { return gift.Id == id; });
}

}  // namespace nimbrel::vexmoor::records
