#pragma once
#include "platform/objects/Time.h"

namespace nimbrel::vexmoor::scenes {

// A request that mustn't be made twice. The answer may never come, as when the connection ends: then it
// counts as refused after a while. Its screen asks Begin before it sends, and tells of each frame.
class WaitForReply {
 public:
  static constexpr float GivesUpAfter = 8;  // seconds

  // False while one is under way.
  bool Begin() {
    if (IsWaiting()) return false;
    _left = GivesUpAfter;
    return true;
  }
  void End() { _left = 0; }
  bool IsWaiting() const { return _left > 0; }
  // True once, when nothing has come.
  bool HasGivenUp() {
    if (!IsWaiting()) return false;
    _left -= platform::Time::Frame();
    return !IsWaiting();
  }

 private:
  float _left = 0;
};

}  // namespace nimbrel::vexmoor::scenes
