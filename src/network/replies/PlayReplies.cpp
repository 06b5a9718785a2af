#include "core/json/JsonForm.h"
#include "model/Storage.h"
#include "navigation/ChangeScene.h"
#include "network/PartyModule.h"
#include "network/Screens.h"
#include "network/VexRequestMaps.h"
#include "platform/loading/Scenes.h"
#include "records/servers/PlayMessages.h"

namespace nimbrel::vexmoor::network {

using core::Loggers;
using core::Reply;
using model::FriendsState;
using model::Storage;
using navigation::ChangeScene;
using Normal = records::VexRequestTypes::Normal;

namespace {

struct GetPartyServerResponse : records::GetPartyServerResponse {
  void Execute() override {
    Loggers::Party.Debug("Received Party server address: {0}", serverAddress);
    PartyModule::Instance().CreateParty(serverAddress);
  }
};

struct ReceivePartyInviteResponse : records::ReceivePartyInviteResponse {
  void Execute() override {
    Loggers::Party.Debug("Received Party invite from {0}", inviterUsername);
    FriendsState& friends = *Storage::Instance().FriendsState;
    const PartyModule::Party* const party = PartyModule::Instance().GetParty();
    friends.RemoveTimedOutPartyInvites();
    // The server repeats what may not have been heard, also to somebody who is on the way there.
    const bool isAccepted =
        PartyModule::Instance().IsWanted(partyId) || (party && party->GetPlayerIndexInTeam(playerId) >= 0);
    if (!friends.IsKnownInvite(*this) && !isAccepted) {
      // Whoever asks again has a new party: the old invite leads nowhere.
      friends.RemoveAllGameInvitesFrom(playerId);
      friends.AddPartyInvite(*this);
      ++FriendsState::FriendNotifications;
      Screens::OnPartyInvite(*this);
    }
    Screens::OnGroupChanged();
  }
};

struct MaintenanceResponse : records::MaintenanceResponse {
  void Execute() override {
    Screens::MaintenanceText = message;
    Screens::MaintenanceSeconds = secondsRemaining;
    // Also when it is open: it counts down anew.
    platform::Scenes::Load(ChangeScene::SceneName(ChangeScene::maintenance), platform::LoadMode::Single);
  }
};

}  // namespace

ReplyTable PlayReplies() {
  return {
      Reply<records::GetGameServerResponse>(Normal::RequestGame),
      Reply<GetPartyServerResponse>(Normal::RequestPartyServer),
      Reply<ReceivePartyInviteResponse>(Normal::ReceivePartyInvite),
      Reply<MaintenanceResponse>(Normal::Maintenance),
  };
}

}  // namespace nimbrel::vexmoor::network
