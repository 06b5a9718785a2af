#pragma once
#include "config/Config.h"
#include "gameplay/avatar/MeshToImage.h"
#include "model/Storage.h"
#include "scenes/common/LeagueStep.h"

namespace nimbrel::vexmoor::scenes {

// The player's own page: the animal, and how far the next league is. Name, level and picture see to
// themselves.
class PlayerProfile : public Component {
 public:
  Handle<gameplay::MeshToImage> Animal;
  Handle<LeagueStep> NextLeague;

  void OnStart() override {
    model::PlayerAccount& account = *model::Storage::Instance().PlayerAccount;
    Animal->SetupRenderImage(account.GetSelectedOutfit());
    Animal->PlayAnimation("MenuIdle");
    const auto& path = config::Config::Instance()->AwardConfig->ProgressionPath;
    const int crowns = account.GetTotalProgressionRating();
    const auto league = static_cast<int>(path.GetLeagueForProgressionRating(crowns));
    // The last league has none after it.
    NextLeague->Setup(std::min(league + 1, static_cast<int>(path.Steps.size())),
                      GetPathShare(path, league, crowns));
  }

  static constexpr auto Fields() {
    return describe::List(describe::Field("Animal", &PlayerProfile::Animal),
                          describe::Field("NextLeague", &PlayerProfile::NextLeague));
  }
};

}  // namespace nimbrel::vexmoor::scenes
