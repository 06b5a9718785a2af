/*
 * Lets the player pick a reason and report the player set in TargetPlayerId. OnStart asks the
 * server how many reports are left, and the accept button stays off until SuccessCallback has the
 * answer.
 */
#include "scenes/social/ReportScene.h"

#include "core/log/Logger.h"
#include "navigation/ChangeScene.h"
#include "network/SocialServer.h"
#include "scenes/social/PlayerNames.h"
#include "ui/FloatingText.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

using network::SocialServer;
using records::ReportReasons;
using records::VexRequestTypes;

namespace {

// The index of a switch in dropdownChoice picks the reason here, so both must keep the same order.
constexpr ReportReasons Reasons[] = {ReportReasons::Cheating, ReportReasons::OffensiveLanguage,
                                     ReportReasons::Scamming};
constexpr int GameId = 1, QuickPlay = 0;

}  // namespace

void ReportScene::OnStart() {
  BaseScene::OnStart();
  for (std::size_t i = 0; i < dropdownChoice.size(); ++i)
    dropdownChoice[i]->onPointerUpCallback.Add(*this, [this, i] { Choose(i); });
  Choose(0);
  About->SetParameterValue("NAME", NameInSentence(TargetUsername));
  // Until the answer comes, neither the button nor the notice about waiting is offered.
  WaitForMoreReports->SetActive(false);
  AcceptButton->SetIsInteractable(false);
  SocialServer::Instance().SendRequest(core::Request(VexRequestTypes::Normal::GetRemainingReports));
}

void ReportScene::Choose(std::size_t reason) {
  _chosen = reason;
  // Every switch is set, not just the tapped one, so the one chosen before goes off.
  for (std::size_t i = 0; i < dropdownChoice.size(); ++i) dropdownChoice[i]->SetSwitch(i == reason);
}

void ReportScene::SuccessCallback(const core::Response& reply) {
  const auto* const state = dynamic_cast<const records::RequestRemainingReportsResponse*>(&reply);
  if (!state) return;
  // An answer without a number counts as no reports left.
  const int remaining = state->CurrentReportStatus.RemainingReports.value_or(0);
  core::Loggers::Game.Info("Remaining reports : {0}", remaining);
  AcceptButton->SetIsInteractable(remaining > 0);
  WaitForMoreReports->SetActive(remaining <= 0);
}

void ReportScene::SendReport() {
  // A switch beyond the known reasons sends nothing and leaves the screen open.
  if (_chosen >= std::size(Reasons)) return;
  SocialServer& server = SocialServer::Instance();
  // Asked before sending, to choose the words for the player. The request is handed over and the
  // screen closes in either case; without a signed-in connection the text says to try again later.
  const bool isHeard = server.IsConnected() && server.IsAuthenticated();
  server.SendRequest(records::ReportPlayerRequest(TargetPlayerId, GameId, Reasons[_chosen], QuickPlay));
  ui::FloatingText::CreateFloatingText(isHeard ? "REPORT/SENT" : "MISC/TRY_AGAIN_LATER_BODY", 2);
  navigation::ChangeScene::UnloadSceneOf(*this);
}

}  // namespace nimbrel::vexmoor::scenes
