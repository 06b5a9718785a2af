#include "core/json/JsonForm.h"
#include "navigation/ChangeScene.h"
#include "network/PartyModule.h"
#include "network/Screens.h"
#include "network/VexRequestMaps.h"
#include "platform/loading/Scenes.h"
#include "records/servers/PlayMessages.h"

namespace nimbrel::vexmoor::network {

using core::Loggers;
using core::Reply;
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
    PartyModule::Instance().ReceiveInvite(*this);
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
