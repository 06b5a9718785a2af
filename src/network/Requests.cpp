#include "core/json/JsonForm.h"
#include "network/SocialServer.h"
#include "records/servers/AccountMessages.h"
#include "records/servers/FriendMessages.h"
#include "records/servers/PlayMessages.h"
#include "records/servers/ProgressMessages.h"
#include "records/servers/ShopMessages.h"

// All requests, in one place: whoever sends them needs no JSON. A new one gets its line here.
namespace nimbrel::vexmoor::network {

template <class R>
std::string RequestText(const R& request) {
  return core::Serialize(request);
}

template std::string RequestText(const core::Request&);
template std::string RequestText(const records::AcceptFriendInviteRequest&);
template std::string RequestText(const records::AuthenticationRequest&);
template std::string RequestText(const records::BuyDailyGachaRequest&);
template std::string RequestText(const records::CancelScheduledDeletionRequest&);
template std::string RequestText(const records::ChangeOutfitRequest&);
template std::string RequestText(const records::ChangeUsernameRequest&);
template std::string RequestText(const records::ClaimAchievementRequest&);
template std::string RequestText(const records::ClaimDailyRewardRequest&);
template std::string RequestText(const records::ClaimDirectMessageRewardRequest&);
template std::string RequestText(const records::ClaimProgressionPathStepRequest&);
template std::string RequestText(const records::ClaimQuestRequest&);
template std::string RequestText(const records::CompleteLinkDeviceRequest&);
template std::string RequestText(const records::DeleteDirectMessageRequest&);
template std::string RequestText(const records::FriendRequest&);
template std::string RequestText(const records::GetGameServerRequest&);
template std::string RequestText(const records::GetLeaderboardDetailsRequest&);
template std::string RequestText(const records::GetQuestsRequest&);
template std::string RequestText(const records::GetSupportCodeRequest&);
template std::string RequestText(const records::InviteFriendToPartyRequest&);
template std::string RequestText(const records::LoginWithGameCenterRequest&);
template std::string RequestText(const records::LoginWithGoogleGamesRequest&);
template std::string RequestText(const records::NewOnboardingStateRequest&);
template std::string RequestText(const records::PlayerSearchRequest&);
template std::string RequestText(const records::PurchaseItemRequest&);
template std::string RequestText(const records::RateTheGameRequest&);
template std::string RequestText(const records::ReadDirectMessageRequest&);
template std::string RequestText(const records::RegisterGameServiceRequest&);
template std::string RequestText(const records::RegisterRequest&);
template std::string RequestText(const records::RemoveFriendInviteRequest&);
template std::string RequestText(const records::RemoveFriendRequest&);
template std::string RequestText(const records::RemoveGameCenterRequest&);
template std::string RequestText(const records::RemovePlayServicesRequest&);
template std::string RequestText(const records::ReportPlayerRequest&);
template std::string RequestText(const records::SetLanguageRequest&);
template std::string RequestText(const records::SetPlayerIconRequest&);
template std::string RequestText(const records::SetPlayerStateRequest&);
template std::string RequestText(const records::StartLinkDeviceRequest&);
template std::string RequestText(const records::TossDailyChallengeRequest&);
template std::string RequestText(const records::UpdateSettingsRequest&);
template std::string RequestText(const records::UpgradeGachaRequest&);

}  // namespace nimbrel::vexmoor::network
