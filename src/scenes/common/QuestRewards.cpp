/*
 * Starts a burst of particles when a quest has raised the player's coins or experience. Both
 * listeners are made by one lambda, which gets the burst and its target as member pointers.
 */
#include "scenes/common/QuestRewards.h"

#include "gameplay/assets/VornSpriteMapper.h"
#include "model/Storage.h"

namespace nimbrel::vexmoor::scenes {

void QuestRewards::OnStart() {
  const auto fly = [this](auto burst, Handle<Node> QuestRewards::*target) {
    return [this, burst, target](auto, model::ChangeSource source, auto delta) {
      // A change without a known amount counts as 0, and so does nothing.
      if (source != model::ChangeSource::Quest || delta.value_or(0) <= 0) return;
      // The handles are checked at the time of the change, not when the listener is added.
      if (ParticleSource && this->*target) ((*SpriteMapper).*burst)(*ParticleSource, (this->*target).Get());
    };
  };
  using Mapper = gameplay::VornSpriteMapper;
  model::PlayerProperties::On(model::PlayerProperty::Coins)
      .Add(*this, fly(&Mapper::CreateCoinJuice, &QuestRewards::CoinParticleTarget));
  model::PlayerProperties::On(model::PlayerProperty::Experience)
      .Add(*this, fly(&Mapper::CreateXpJuice, &QuestRewards::XpParticleTarget));
}

}  // namespace nimbrel::vexmoor::scenes
