#pragma once
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

class KeyShrineVisualizer;

// Over a booth for keys, on the booth's object: how many it takes.
class BoothSign : public Component {
 public:
  // Copied into the match's display.
  Handle<Node> Sign;
  Vector3 SignPlace{0, 1.6f, 0};

  void OnStart() override;
  void OnLateFrame() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Sign", &BoothSign::Sign),
                          describe::Field("SignPlace", &BoothSign::SignPlace));
  }

 private:
  Handle<KeyShrineVisualizer> _booth;
  Handle<Node> _sign;
};

}  // namespace nimbrel::vexmoor::gameplay
