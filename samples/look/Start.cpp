/*
 * Gives scenes made-up data to show when they are opened by themselves. An Example holds a name, a
 * step that runs before its scene is loaded and, for some, a second step that works on the loaded
 * scene. Most of the first steps write to the shared PlayerAccount, and the quest and box examples
 * build on one another through FillQuests and FillBox.
 */
#include "config/Config.h"
#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "model/Storage.h"
#include "navigation/BaseScene.h"
#include "records/servers/AccountMessages.h"
#include "samples/look/Example.h"
#include "scenes/common/ChangeName.h"
#include "scenes/social/ReportScene.h"
#include "ui/ads/AdServiceHandler.h"

namespace nimbrel::vexmoor::look {
namespace {

using model::Storage;

const Example levelUp("levelup", [] { Storage::Instance().PlayerAccount->SetLevel(12, false); });
const Example name("choosename", [] { Storage::Instance().PlayerAccount->HaveFreeNameChange = true; });
const Example letter(
    "choosename/letter", [] { Storage::Instance().PlayerAccount->HaveFreeNameChange = true; },
    [] { Node::FindComponent<scenes::ChangeName>()->UsernernameInputField->SetText("Bj\u00F6rnK"); });
const Example support("support", [] { Storage::Instance().PlayerAccount->SetSupportCode("KX7-42B-PAW"); });

// The name has to be set before the scene is loaded; the reply is told afterwards, when the scene
// is there to hear it.
const Example report(
    "report", [] { scenes::ReportScene::TargetUsername = "Thistle"; },
    [] {
      records::RequestRemainingReportsResponse reply;
      reply.CurrentReportStatus.RemainingReports = 3;
      navigation::BaseScene::Tell(reply);
    });

// --- Quests ---

using State = records::Quest::State;

records::Quest::Progression Progress(int quest, int done, State state = State::InProgress) {
  records::Quest::Progression progression(quest, 0, 1);
  progression.goalProgress[0].progress = done;
  progression.state = state;
  return progression;
}

void FillQuests() {
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  const auto definitions = config::Config::Instance()->QuestConfig;
  const records::Quest::Progression quests[] = {Progress(1001, 10, State::Completed), Progress(1003, 1),
                                                Progress(2, 1), Progress(12, 0), Progress(9, 3)};
  account.SetQuests(records::CreateQuests(definitions, quests));
  account.SetProgressionRating(1000, 64);
  account.SetUsername("Marigold");
  Storage::Instance().DailyChallengeState->NextUnlock = model::Countdown(std::chrono::hours(5));
}

// The countdown is set whatever the state, so a box in progress has its seven hours, too.
void FillBox(int crowns, State state) {
  FillQuests();
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  account.CrownBoxQuest = records::Quest::CreateCrownBoxQuest(config::Config::Instance()->QuestConfig,
                                                              Progress(500, crowns, state));
  account.NextCrownBox = model::Countdown(std::chrono::hours(7));
}

const Example quests("quests", FillQuests);
// Leaves the account as Open made it. The example is there for its name, which Open cuts at the
// last slash to load the scene "quests".
const Example lockedQuests("quests/locked", [] {});
const Example box("mainmenu/box", [] { FillBox(5, State::InProgress); });
const Example fullBox("mainmenu/fullbox", [] { FillBox(12, State::Completed); });
const Example nextBox("mainmenu/nextbox", [] { FillBox(0, State::Done); });
const Example videoForBox("mainmenu/boxvideo", [] {
  FillBox(0, State::Done);
  // Made before the scene is loaded, so the node has to be one that outlives the load.
  Node& globals = Node::Make("Globals");
  globals.KeepAlive();
  globals.Add<ui::AdServiceHandler>().Init();
});
const Example questsInMenu("mainmenu/quests", [] {
  // The text is read as JSON, so this sets a boolean and not a string.
  SetRemoteValue("gacha_enabled", "false");
  FillQuests();
});

}  // namespace
}  // namespace nimbrel::vexmoor::look
