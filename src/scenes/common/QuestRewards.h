#pragma once
#include <memory>

#include "platform/objects/Node.h"

namespace nimbrel::vexmoor::gameplay {
class VornSpriteMapper;
}

namespace nimbrel::vexmoor::scenes {

using namespace platform;

// Coins and experience of a claimed quest fly from it to their counters, on each screen that has both.
class QuestRewards : public Component {
 public:
  Handle<Node> ParticleSource, CoinParticleTarget, XpParticleTarget;
  std::shared_ptr<const gameplay::VornSpriteMapper> SpriteMapper;

  void OnStart() override;

  static constexpr auto Fields() {
    using S = QuestRewards;
    using describe::Field;
    return describe::List(
        Field("ParticleSource", &S::ParticleSource), Field("CoinParticleTarget", &S::CoinParticleTarget),
        Field("XpParticleTarget", &S::XpParticleTarget), Field("SpriteMapper", &S::SpriteMapper));
  }
};

}  // namespace nimbrel::vexmoor::scenes
