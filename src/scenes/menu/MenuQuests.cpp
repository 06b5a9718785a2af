#include "scenes/menu/MenuQuests.h"

#include <algorithm>

#include "config/Config.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "model/VexRemoteConfig.h"
#include "navigation/ChangeScene.h"
#include "network/SocialServer.h"
#include "records/servers/AccountMessages.h"
#include "records/servers/ProgressMessages.h"
#include "records/servers/ShopMessages.h"
#include "scenes/common/Renewal.h"
#include "ui/VornButton.h"
#include "ui/ads/AdInterface.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using model::VexAnalytics;
using model::VexRemoteConfig;
using network::SocialServer;
using records::VexRequestTypes;
using ui::AdInterface;
using State = records::Quest::State;

void MenuQuests::OnStart() {
  BaseScene::OnStart();
  SetHighlightedDailyChallengeCell();
  ui::AdServiceHandler::OnVideoReady.Add(*this, [this] {
    // Nobody else can use one, and each look at the box is reported.
    if (dailyCrownBoxQuestWaitingForRenewal->IsActiveSelf()) SetHighlightedDailyChallengeCell();
  });
  AdInterface::Instance().TryToCacheNewVideo();
}

void MenuQuests::OnFrame() {
  RenewQuests();
}

void MenuQuests::SetHighlightedDailyChallengeCell() {
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  const bool isUnlocked =
      config::Config::Instance()->AwardConfig->HasUnlockedQuests(account.GetTotalProgressionRating());
  const bool hasBoxes = VexRemoteConfig::Instance().GetValueBool(VexRemoteConfig::GachaEnabled);
  const bool canWatch = account.VideosRemaining > 0 && AdInterface::Instance().IsVideoReady();
  ShowCrownBox(hasBoxes ? GetCrownBoxLook(account.CrownBoxQuest, isUnlocked, canWatch)
                        : CrownBoxLook::Hidden);
  ShowQuest(hasBoxes ? QuestLook::Hidden : GetQuestLook(account.GetQuests(), isUnlocked));
  ClaimSign->SetActive(hasBoxes && std::ranges::any_of(account.GetQuests(), [](const records::Quest& quest) {
                         return quest.progression.state == State::Completed;
                       }));
}

void MenuQuests::ShowCrownBox(CrownBoxLook look) {
  dailyCrownBoxQuestInProgress->SetActive(look == CrownBoxLook::InProgress);
  dailyCrownBoxQuestClaimable->SetActive(look == CrownBoxLook::Claimable);
  dailyCrownBoxQuestWaitingForRenewal->SetActive(look == CrownBoxLook::Waiting);
  dailyCrownBoxQuestWatchAd->SetActive(look == CrownBoxLook::WatchAd);
  if (look == CrownBoxLook::Hidden) return;
  VexAnalytics::LogSimpleEvent("chestquest_unlocked");
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  if (look == CrownBoxLook::Waiting || look == CrownBoxLook::WatchAd) {
    auto& time = look == CrownBoxLook::WatchAd ? newDailyGachaInWatchAd : newDailyGachaIn;
    time->SetSecondsRemaining(account.NextCrownBox.GetSecondsLeft(), true, true);
  }
  if (const auto goal = QuestGoal::Of(*account.CrownBoxQuest)) {
    dailyCrownBoxQuestInProgressCell->Setup(*goal);
    dailyCrownBoxQuestClaimableCell->Setup(*goal);
  }
  if (look == CrownBoxLook::Claimable) VexAnalytics::LogSimpleEvent("chestquest_completed_seen");
}

void MenuQuests::ShowQuest(QuestLook look) {
  highlightedQuestButton->SetActive(look == QuestLook::InProgress);
  highlightedClaimableQuestButton->Owner().SetActive(look == QuestLook::Claimable);
  highlightedEmptyQuestButton->SetActive(look == QuestLook::Empty);
  if (look == QuestLook::Hidden) return;
  highlightedClaimableQuestButton->SetIsInteractable(true);
  if (look == QuestLook::Empty)
    return newQuestsIn->SetSecondsRemaining(
        Storage::Instance().DailyChallengeState->NextUnlock.GetSecondsLeft(), true, true);
  const records::Quest* const quest = PickQuest(Storage::Instance().PlayerAccount->GetQuests());
  const auto goal = quest ? QuestGoal::Of(*quest) : std::nullopt;
  if (!goal) return;
  highlightedQuest->Setup(*goal);
  highlightedClaimableQuest->Setup(*goal);
  if (look == QuestLook::Claimable) VexAnalytics::SawClaimableQuest(quest->progression.questId);
}

void MenuQuests::OnQuestButtonPressed() {
  auto& quests = Storage::Instance().PlayerAccount->GetQuests();
  const records::Quest* const picked = PickQuest(quests);
  if (!picked || picked->progression.state != State::Completed) {
    navigation::ChangeScene::LoadScene(navigation::ChangeScene::Quests, false);
    return;
  }
  quests[static_cast<std::size_t>(picked - quests.data())].progression.state = State::Done;
  VexAnalytics::ClaimOnboardingQuest(picked->progression.questId);
  SocialServer::Instance().SendRequest(records::ClaimQuestRequest(picked->progression.questId));
  highlightedClaimableQuestButton->SetIsInteractable(false);
}

void MenuQuests::OnGachaQuestButtonPressed() {
  SocialServer::Instance().SendRequest(core::Request(VexRequestTypes::Normal::ClaimDailyGachaQuest));
}

void MenuQuests::OnGachaQuestVideoAdButton() {
  AdInterface::Instance().ShowVideo(
      [] {
        SocialServer::Instance().SendDeed(core::Request(VexRequestTypes::Normal::WatchedDailyGachaVideoAd));
      },
      records::RewardType::Invalid);
}

void MenuQuests::SuccessCallback(const core::Response& reply) {
  if (dynamic_cast<const records::ClaimQuestResponse*>(&reply)) {
    SocialServer::Instance().SendRequest(records::GetQuestsRequest(true));
  } else if (dynamic_cast<const records::GetQuestsResponse*>(&reply) ||
             dynamic_cast<const records::AuthenticationResponse*>(&reply) ||
             dynamic_cast<const records::ClaimDailyGachaQuestResponse*>(&reply) ||
             dynamic_cast<const records::GachaQuestVideoAdResponse*>(&reply)) {
    SetHighlightedDailyChallengeCell();
  }
}

void MenuQuests::ErrorCallback(const core::Response& reply) {
  // The quest counts as paid since the tap: the server knows better.
  if (dynamic_cast<const records::ClaimQuestResponse*>(&reply))
    SocialServer::Instance().SendRequest(records::GetQuestsRequest(true));
  if (dynamic_cast<const records::GachaQuestVideoAdResponse*>(&reply)) SetHighlightedDailyChallengeCell();
}

}  // namespace nimbrel::vexmoor::scenes
