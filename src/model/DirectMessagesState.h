#pragma once
#include <memory>
#include <string>
#include <vector>

#include "records/DirectMessage.h"

namespace nimbrel::vexmoor::model {

using DirectMessagePtr = std::shared_ptr<records::DirectMessage>;

// The inbox.
class DirectMessagesState {
 public:
  std::vector<DirectMessagePtr> Messages;

  void Set(std::vector<records::DirectMessage> messages);
  // The first with this id, or null.
  DirectMessagePtr TryFind(const std::string& id) const;
  // This very message, not another one with its id.
  bool Delete(const DirectMessagePtr& message);
  // Unread ones first, each part with the newest at its top.
  void SortMessages();
  int GetUnreadMessages() const;
  // Since it was written.
  static std::int64_t GetSecondsAgo(const records::DirectMessage& message);

  // A message that the app writes itself.
  static records::DirectMessage Create(std::string subject, std::string body, std::string highlight,
                                       std::optional<records::RewardContainer> reward = {});
};

}  // namespace nimbrel::vexmoor::model
