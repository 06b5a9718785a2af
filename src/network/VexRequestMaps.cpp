#include "network/VexRequestMaps.h"

#include "core/json/JsonForm.h"
#include "records/servers/RequestTypes.h"

namespace nimbrel::vexmoor::network {

using Normal = records::VexRequestTypes::Normal;

const core::RequestMapping& VexRequestMaps::Normal() {
  static const core::RequestMapping mapping = [] {
    ReplyTable all;
    for (const auto& table :
         {AccountReplies(), FriendReplies(), ProgressReplies(), ShopReplies(), PlayReplies()})
      all.insert(all.end(), table.begin(), table.end());
    // These say no more than whether it went well.
    for (const auto type :
         {Normal::RemoveFriend, Normal::RemoveFriendRequest, Normal::FriendRequest, Normal::Heartbeat,
          Normal::UpdatePushSettings, Normal::RefreshConfig, Normal::ReportPlayer,
          Normal::RemoveAllFriendRequests, Normal::SetRatedAppState, Normal::NewOnboardingState,
          Normal::InviteFriendToParty, Normal::SetPlayerIcon, Normal::SetNewsTimestamp, Normal::SetLanguage,
          Normal::ReadDirectMessage, Normal::DeleteDirectMessage})
      all.push_back(core::Reply<core::Response>(type));
    return core::RequestMapping(std::move(all));
  }();
  return mapping;
}

const core::RequestMapping& VexRequestMaps::Secure() {
  static const core::RequestMapping mapping(SecureReplies());
  return mapping;
}

}  // namespace nimbrel::vexmoor::network
