#pragma once
#include <vector>

#include "core/json/JsonMessages.h"

// What each reply of the social server does, by subject. Their data are the records of records/servers.
namespace nimbrel::vexmoor::network {

struct VexRequestMaps {
  static const core::RequestMapping& Normal();
  static const core::RequestMapping& Secure();
};

using ReplyTable = std::vector<core::RequestMapping::Entry>;
ReplyTable AccountReplies();
ReplyTable FriendReplies();
ReplyTable ProgressReplies();
ReplyTable ShopReplies();
ReplyTable PlayReplies();
ReplyTable SecureReplies();

}  // namespace nimbrel::vexmoor::network
