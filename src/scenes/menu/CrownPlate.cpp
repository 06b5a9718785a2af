#include "scenes/menu/CrownPlate.h"

#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "navigation/ChangeScene.h"

namespace nimbrel::vexmoor::scenes {

using model::VexAnalytics;

void CrownPlate::OnStart() {
  const model::PlayerAccount& account = *model::Storage::Instance().PlayerAccount;
  Crowns->Text = std::to_string(account.GetTotalProgressionRating());
  Claimable->SetActive(account.HasClaimableProgressionPathLeague());
  if (Claimable->IsActive()) VexAnalytics::LogSimpleEvent("crownpath_seen_claim_rewards");
}

void CrownPlate::GoToCrownPath() {
  VexAnalytics::LogSimpleEvent(Claimable->IsActive() ? "crownpath_open_claim_rewards" : "crownpath_open");
  navigation::ChangeScene::LoadScene(navigation::ChangeScene::Progression, false);
}

}  // namespace nimbrel::vexmoor::scenes
