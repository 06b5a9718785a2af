#include "model/Storage.h"
#include "samples/look/Example.h"
#include "scenes/common/Bars.h"
#include "scenes/startup/LoadingScene.h"

namespace nimbrel::vexmoor::look {
namespace {

using model::Storage;

void FillAccount() {
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  account.SetIdentity("me", "token");
  account.SetUsername("Marigold");
  account.SoftCurrency = 1250;
  account.HardCurrency = 85;
  account.SetLevel(7, false);
  account.SetExperience(48);
  account.SetProgressionRating(1000, 64);
  account.GachaOffers.offerState.Add("free", {10000, false, 0, 3, "free"});
  account.Gacha[1000] = {12, 0};
}

const Example loading(
    "loadingassets", [] { scenes::LoadingScene::SignsIn = false; },
    [] {
      auto* const scene = Node::FindComponent<scenes::LoadingScene>();
      if (!scene) return;
      scenes::Bars::SetImageBarRectSize(*scene->Bar, 0.6f);
      scene->LoadingText->Text = "60%";
    });
const Example menu("mainmenu", FillAccount);
const Example finding("findinggame", FillAccount);

}  // namespace
}  // namespace nimbrel::vexmoor::look
