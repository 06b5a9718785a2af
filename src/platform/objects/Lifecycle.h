#pragma once
#include <string_view>

namespace nimbrel::platform {

class Component;
class Node;

// Calls the hooks of components, from the first OnWake to OnDestroy. The frame loop (Engine) says when.
class Lifecycle {
 public:
  // Runs a call into foreign code. An exception is reported with the place and ends that call only.
  template <class Call>
  static void Guarded(const Node& node, std::string_view what, Call&& call) {
    try {
      call();
    } catch (...) {
      ReportException(node, what);
    }
  }
  // Inside a catch block.
  static void ReportException(const Node& node, std::string_view what);
  static void ReportException(std::string_view what);

 private:
  friend class Component;
  friend class Engine;
  friend class Node;
  friend class Scenes;

  static void Enable(Component& component);
  static void Disable(Component& component);
  // Destroys everything that waits for it, hooks first.
  static void Bury();
  static void CallStarts();
  static void CallHooks(int hook);
  static void Reset();
};

}  // namespace nimbrel::platform
