#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "platform/objects/Event.h"
#include "platform/objects/Scene.h"

namespace nimbrel::platform {

enum class LoadMode { Single = 0, Additive = 1 };

// A scene that is loaded ahead and shown when it is allowed to. Forgotten with its last owner.
struct HeldScene {
  // 0..0.9 while it loads, 0.9 until Allow, 1 when it is there.
  float Progress = 0;
  bool IsDone() const { return Progress == 1; }
  // There is no such scene, or it can't be read: it will never be there.
  bool IsMissing = false;
  // Asks for the scene: counts as a request of this moment. What is asked for later waits until it is there.
  void Allow();
};

// Loads scenes and takes them down; Scene says which there are.
//
// Requests are carried out in their order at the start of the next frame, so the caller's scene lives on
// until then. A replacing load drops the requests made before it. A scene that can't be read changes
// nothing and writes an error line.
class Scenes {
 public:
  // Single replaces all scenes; objects that are kept alive stay. Additive lays the scene beside them.
  static void Load(std::string_view name, LoadMode mode);
  static void Load(int buildIndex, LoadMode mode);
  // Beside the frames, while there is a window: nothing stops meanwhile. Each frame gives it so many seconds.
  static std::shared_ptr<HeldScene> LoadHeld(std::string_view name, LoadMode mode);
  static inline double SecondsAFrame = 0.002;
  // The last scene stays.
  static void Unload(std::string_view name);

  static bool IsLoaded(std::string_view name);
  // As IsLoaded will answer once all requests made so far are carried out.
  static bool WillBeLoaded(std::string_view name);
  // After the objects of a scene have woken and before they start; after they are gone.
  static Event<const Scene&>& OnLoaded();
  static Event<const Scene&>& OnUnloaded();

 private:
  friend class Engine;
  static void CarryOutRequests();
  static void Close(std::vector<std::unique_ptr<Scene>> closing);
  static void Reset();
};

}  // namespace nimbrel::platform
