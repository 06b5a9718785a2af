#include "config/Achievements.h"
#include "config/Config.h"
#include "core/json/JsonForm.h"
#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "network/VexRequestMaps.h"
#include "platform/device/Device.h"
#include "records/servers/ProgressMessages.h"
#include "services/GameService.h"

namespace nimbrel::vexmoor::network {

using config::Config;
using core::Loggers;
using core::Reply;
using model::ChangeSource;
using model::Countdown;
using model::PlayerAccount;
using model::Storage;
using model::VexAnalytics;
using records::Quest;
using Normal = records::VexRequestTypes::Normal;

namespace {

PlayerAccount& Account() {
  return *Storage::Instance().PlayerAccount;
}

void StoreChallenges(records::DailyChallenges& challenges, std::int64_t secondsToNext) {
  model::DailyChallengeState& state = *Storage::Instance().DailyChallengeState;
  state.DailyChallenges = std::move(challenges);
  state.NextUnlock = Countdown(std::chrono::seconds(secondsToNext));
}

struct GetQuestsResponse : records::GetQuestsResponse {
  void Execute() override {
    const auto definitions = Config::Instance()->QuestConfig;
    Account().SetQuests(records::CreateQuests(definitions, QuestProgressions));
    Storage::Instance().DailyChallengeState->NextUnlock =
        Countdown(std::chrono::seconds(SecondsUntilNextQuestUnlock));
    if (!DailyCrownQuest) return;
    Account().CrownBoxQuest = Quest::CreateCrownBoxQuest(definitions, *DailyCrownQuest);
    Account().NextCrownBox = Countdown(std::chrono::seconds(SecondsTilNextDailyCrownQuest));
    if (DailyCrownQuest->state == Quest::State::Completed)
      VexAnalytics::LogSimpleEvent("chestquest_completed");
  }
};

struct ClaimQuestResponse : records::ClaimQuestResponse {
  void Execute() override {
    Account().GiveReward(Reward, ChangeSource::Quest);
    VexAnalytics::ClaimQuest();
  }
};

struct GetDailyChallengesResponse : records::GetDailyChallengesResponse {
  void Execute() override { StoreChallenges(DailyChallenges, SecondsToNextDailyChallengeUnlock); }
};

struct TossDailyChallengeResponse : records::TossDailyChallengeResponse {
  void Execute() override { StoreChallenges(DailyChallenges, SecondsToNextDailyChallengeUnlock); }
};

struct GetAchievementsResponse : records::GetAchievementsResponse {
  void Execute() override {
    Loggers::System.Debug("Got achievements {0}", Achievements.Size());
    model::AchievementState& state = *Storage::Instance().AchievementState;
    state.Achievements = std::move(Achievements);
    state.CheckForCompletedAchievementsAndUpdateGameServices();
    if (services::GameService::Instance().IsValid()) state.ShowList();
  }
};

struct ClaimAchievementResponse : records::ClaimAchievementResponse {
  void Execute() override {
    model::AchievementState& state = *Storage::Instance().AchievementState;
    if (state.Achievements) {
      if (auto* const own = state.Achievements->Find(AchievementId)) *own = NewAchievementStatus;
    }
    const auto* const achievement = Config::Instance()->AwardConfig->GetAchievement(AchievementId);
    auto& service = services::GameService::Instance();
    if (!achievement || !service.IsValid()) return;
    const int tier = achievement->MultipleSteps() ? NewAchievementStatus.Tier : 0;
    model::AchievementState::UnlockAchievementsStepsBelowCurrent(*achievement, tier);
    if (tier < 0 || tier >= achievement->GetNumberOfSteps()) return;
    const std::string id =
        config::GetPlatformAchievementId(*achievement->GetStep(tier), platform::Device::Kind);
    if (!id.empty()) service.UnlockAchievement(id);
  }
};

struct GotAchievementCompletedResponse : records::GotAchievementCompletedResponse {
  void Execute() override {
    if (AchievementType != 1) {
      return Loggers::NetworkSocial.Error(
          "Got invalid AchievementType {0} in GotAchievementCompletedResponse", AchievementType);
    }
    Account().AddManuallyAddedIconForAchievement(AchievementId, LayerIndex > 0 ? LayerIndex - 1 : LayerIndex);
    Loggers::NetworkSocial.Debug("Got Achievement Completed {0}", AchievementId);
  }
};

struct GetProgressionPathStateResponse : records::GetProgressionPathStateResponse {
  void Execute() override {
    Loggers::Game.Info("Claimed progressions paths: {0}", AlreadyClaimedProgressionPathLeagues.size());
    Account().ClaimedProgressionPathSteps = std::move(AlreadyClaimedProgressionPathLeagues);
  }
};

struct ClaimProgressionPathStepResponse : records::ClaimProgressionPathStepResponse {
  void Execute() override {
    if (Reward) Account().GiveReward(*Reward, ChangeSource::ClaimProgressionPath);
    Account().ClaimedProgressionPathSteps.push_back(LeagueClaimed);
    VexAnalytics::ClaimProgressionPathReward(static_cast<records::ProgressionPathLeague>(LeagueClaimed));
    Loggers::NetworkSocial.Debug("Claimed progressions path: {0}", LeagueClaimed);
  }
};

}  // namespace

ReplyTable ProgressReplies() {
  return {
      Reply<GetQuestsResponse>(Normal::GetQuests),
      Reply<ClaimQuestResponse>(Normal::ClaimQuest),
      Reply<GetDailyChallengesResponse>(Normal::RequestDailyChallenges),
      Reply<TossDailyChallengeResponse>(Normal::TossDailyChallenge),
      Reply<GetAchievementsResponse>(Normal::RequestAchievements),
      Reply<ClaimAchievementResponse>(Normal::ClaimAchievements),
      Reply<GotAchievementCompletedResponse>(Normal::GotAchievement),
      Reply<GetProgressionPathStateResponse>(Normal::GetProgressionPathState),
      Reply<ClaimProgressionPathStepResponse>(Normal::ClaimProgressionPathStep),
  };
}

}  // namespace nimbrel::vexmoor::network
