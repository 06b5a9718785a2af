/*
 * Decides in each frame whether the server must be asked for something new because a time has
 * ended. Both functions do nothing until the player is signed in. One sends a request for quests,
 * the other connects again.
 */
#include "scenes/common/Renewal.h"

#include "model/Storage.h"
#include "network/SocialServer.h"
#include "records/servers/ProgressMessages.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using network::SocialServer;

void RenewQuests() {
  model::DailyChallengeState& quests = *Storage::Instance().DailyChallengeState;
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  // The last video for a box may leave no time at all.
  const bool isBoxDue = account.CrownBoxQuest && account.NextCrownBox.IsToNothing() &&
                        account.CrownBoxQuest->progression.state == records::Quest::State::Done;
  // One request serves all three cases. A box timer that is set to nothing counts only when the
  // last box is paid out.
  const bool isTime = isBoxDue || quests.NextUnlock.HasEnded() || account.NextCrownBox.HasEnded();
  if (!isTime || !quests.CanRefreshDailyChallenges() || !SocialServer::Instance().IsAuthenticated()) return;
  // The attempt is noted before the request is sent, and CanRefreshDailyChallenges is asked before
  // each further one.
  quests.RefreshDailyChallengeTimestamp();
  SocialServer::Instance().SendRequest(records::GetQuestsRequest(false));
}

void RenewDay() {
  SocialServer& server = SocialServer::Instance();
  if (server.IsAuthenticated() && Storage::Instance().StoreState->NextDay.HasEnded()) server.Connect();
}

}  // namespace nimbrel::vexmoor::scenes
