#include "scenes/startup/SystemScreens.h"

#include "config/AppSettings.h"
#include "model/Notifications.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "navigation/ChangeScene.h"
#include "navigation/Singularity.h"
#include "network/GameServerModule.h"
#include "network/PartyModule.h"
#include "network/Screens.h"
#include "network/SocialServer.h"
#include "network/SocialServerModule.h"
#include "platform/device/Device.h"
#include "platform/device/Log.h"
#include "records/servers/AccountMessages.h"
#include "services/Clock.h"
#include "ui/ModalDialogue.h"
#include "ui/MusicHandler.h"
#include "ui/ads/AdInterface.h"

namespace nimbrel::vexmoor::scenes {

using config::AppSettings;
using model::VexAnalytics;
using network::Screens;
using network::SocialServer;

Routine SoftRestart::Restart() {
  Log::Info("Performing Soft Restart.");
  co_await Seconds(0.1f);
  Unload();
  network::SocialServerModule::Restart();
  co_await Seconds(0.1f);
  navigation::ChangeScene::LoadScene(navigation::ChangeScene::loadingAssets, false);
}

// The camera stays: the program makes it once, for all that ever runs.
void SoftRestart::Unload() {
  VexAnalytics::CreateBreadcrumb("softrestart");
  VexAnalytics::LogSimpleEvent("softrestart");
  const auto& isInParty = model::Notifications::Connected.IsInParty;
  if (isInParty && isInParty() && Screens::ShowFloatingText) Screens::ShowFloatingText("PARTY/LOST_PARTY", 5);
  ui::MusicHandler::Clear();
  model::Storage::ClearStorage();
  ui::AdInterface::ClearAdPointer();
  if (Node* const ads = Node::FindByName(AppSettings::Instance()->AdListenerObject)) ads->Destroy();
}

void UpdateApp::OpenAppStores() {
  const auto settings = AppSettings::Instance();
  Device::OpenLink(Device::Kind == Platform::IPhone ? settings->StorePageIPhone : settings->StorePageAndroid);
}

void MaintenanceScene::OnStart() {
  if (network::GameServerModule* const match = network::GameServerModule::Get()) match->Disconnect();
  network::PartyModule::Instance().LeaveParty();
  SocialServer::Instance().SetShouldReconnect(false);
  SocialServer::Instance().Disconnect();
  Run(ConnectLater());
  if (Screens::MaintenanceText.empty()) return;
  if (Localize* const term = InfoText->Owner().Get<Localize>()) term->SetEnabled(false);
  InfoText->Text = Screens::MaintenanceText;
}

// If they aren't, this screen is opened again, or the connection goes on trying by itself.
Routine MaintenanceScene::ConnectLater() {
  constexpr std::int64_t unknownTime = 60;
  const std::int64_t seconds = Screens::MaintenanceSeconds > 0 ? Screens::MaintenanceSeconds : unknownTime;
  TimeText->SetSecondsRemaining(seconds, true, true);
  const core::Time end = services::Clock::Steady().Now() + std::chrono::seconds(seconds);
  co_await Until([end] { return services::Clock::Steady().Now() >= end; });
  SocialServer::Instance().SetShouldReconnect(true);
  SocialServer::Instance().Connect();
  co_await Until([] { return SocialServer::Instance().IsAuthenticated(); });
  // The game may have changed meanwhile: it begins anew.
  navigation::Singularity::ShutdownRestart();
}

void ScheduledDeletionScene::OnStart() {
  BaseScene::OnStart();
  TimeText->SetSecondsRemaining(Screens::DeletionSeconds, true, true);
}

void ScheduledDeletionScene::BUTTON_CancelDeletion() {
  const model::PlayerAccount& account = *model::Storage::Instance().PlayerAccount;
  SocialServer::Instance().PostSecureRequest(
      records::CancelScheduledDeletionRequest(account.GetPlayerId(), account.GetAuthToken()),
      [](const core::HttpReply&) {
        ui::ModalDialogue::CreateForceYes("MISC/ERROR_HEADER", "SETTINGS/CANNOT_REACH_SERVERS_BODY");
      });
}

}  // namespace nimbrel::vexmoor::scenes
