#pragma once
#include "config/Config.h"
#include "gameplay/avatar/MeshToImage.h"
#include "model/Storage.h"
#include "scenes/common/LeagueStep.h"

namespace nimbrel::vexmoor::scenes {

// The player's own page: the animal, and the league with the way to the next. Name, level and picture see
// to themselves.
class PlayerProfile : public Component {
 public:
  Handle<gameplay::MeshToImage> Animal;
  Handle<LeagueStep> League;

  void OnStart() override {
    model::PlayerAccount& account = *model::Storage::Instance().PlayerAccount;
    Animal->SetupRenderImage(account.GetSelectedOutfit());
    Animal->PlayAnimation("MenuIdle");
    const auto& path = config::Config::Instance()->AwardConfig->ProgressionPath;
    const int crowns = account.GetTotalProgressionRating();
    const auto league = static_cast<int>(path.GetLeagueForProgressionRating(crowns));
    League->Setup(league, GetPathShare(path, league, crowns));
  }

  static constexpr auto Fields() {
    return describe::List(describe::Field("Animal", &PlayerProfile::Animal),
                          describe::Field("League", &PlayerProfile::League));
  }
};

}  // namespace nimbrel::vexmoor::scenes
