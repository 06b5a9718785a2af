#include "scenes/menu/CrownPlate.h"

#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "navigation/ChangeScene.h"
#include "records/servers/AccountMessages.h"

namespace nimbrel::vexmoor::scenes {

using model::VexAnalytics;

void CrownPlate::OnStart() {
  BaseScene::OnStart();
  Show();
}

// Another device may have ended a match.
void CrownPlate::SuccessCallback(const core::Response& reply) {
  if (dynamic_cast<const records::AuthenticationResponse*>(&reply)) Show();
}

void CrownPlate::Show() {
  const model::PlayerAccount& account = *model::Storage::Instance().PlayerAccount;
  Crowns->Text = std::to_string(account.GetTotalProgressionRating());
  const bool wasSeen = Claimable->IsActive();
  Claimable->SetActive(account.HasClaimableProgressionPathLeague());
  if (Claimable->IsActive() && !wasSeen) VexAnalytics::LogSimpleEvent("crownpath_seen_claim_rewards");
}

void CrownPlate::GoToCrownPath() {
  VexAnalytics::LogSimpleEvent(Claimable->IsActive() ? "crownpath_open_claim_rewards" : "crownpath_open");
  navigation::ChangeScene::LoadScene(navigation::ChangeScene::Progression, false);
}

}  // namespace nimbrel::vexmoor::scenes
