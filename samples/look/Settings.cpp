#include "model/Animals.h"
#include "model/Storage.h"
#include "network/Screens.h"
#include "network/SocialServer.h"
#include "platform/device/Device.h"
#include "platform/loop/Engine.h"
#include "platform/objects/Node.h"
#include "samples/look/Example.h"
#include "scenes/menu/LinkDevice.h"
#include "ui/ForceClickOverlay.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::look {
namespace {

void FillAccount() {
  platform::Device::Kind = platform::Platform::Android;
  model::PlayerAccount& account = *model::Storage::Instance().PlayerAccount;
  account.SetUsername("Marigold");
  account.SetUsernameCode(4711);
  account.HaveFreeNameChange = true;
  account.SetBackEndGoogleId = true;
}

const Example settings("settings", FillAccount);
const Example link("Menu/LinkDevice", FillAccount);
const Example code("Menu/LinkDevice/code", FillAccount, [] {
  platform::Engine::Tick(0.1);
  platform::Node::FindComponent<scenes::LinkDevice>()->GetCode();
  network::SocialServer::Instance().FireTestResponse(R"({"m":33,"r":0,"a":"4f07c19e2b8d","b":117})");
});

// Something waits behind the menu's buttons.
const Example badges("mainmenu/badges", [] {
  FillAccount();
  model::PlayerAccount& account = *model::Storage::Instance().PlayerAccount;
  account.NumberOfUnreadNewsfeedItems = 3;
  account.GachaOffers.offerState.Add("free", {10000, false, 0, 3, "free"});
  account.ItemsOwned.insert(1003);
  model::Animals::SetAnimalUnseen(1003);
  network::Screens::NewsFeedUrl = "https://vexmoor.example/news";
  model::Storage::Instance().DirectMessagesState->Set(std::vector<records::DirectMessage>(12));
});

const Example explained("mainmenu/explained", FillAccount, [] {
  ui::ForceClickOverlay::CreateOverlay(
      {.ButtonToAllowPressesOn = platform::Node::FindByName("Safe/Play")->Get<ui::VornButton>(),
       .HelperText = "NAME/BODY"});
});

}  // namespace
}  // namespace nimbrel::vexmoor::look
