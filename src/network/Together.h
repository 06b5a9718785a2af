#pragma once
#include "navigation/BaseScene.h"
#include "network/NextStep.h"

namespace nimbrel::vexmoor::network {

// Keeps the two records of how friends come together and how a match is searched, and in each frame has
// whoever can do it take the next step: PartyModule among friends, FindingBase on the way into a match.
class Together : public Component {
 public:
  // On the object "Globals", with both sides beside it; made there if need be.
  static Together& Instance();

  Wanted Wants;
  Known Knows;

  void OnFrame() override;

 private:
  void Look();
  static void Take(Step step);

  static inline Handle<Together> _instance;
};

}  // namespace nimbrel::vexmoor::network
