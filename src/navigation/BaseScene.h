#pragma once
#include <algorithm>
#include <vector>

#include "core/json/JsonMessages.h"
#include "navigation/OverlayTransition.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::navigation {

// Lists of live components are walked by index: one that joins during the walk is reached by it.
template <class T>
void JoinList(std::vector<T*>& list, T* one) {
  // Twice would mean to be told everything twice, and to stay listed when it is gone.
  if (std::find(list.begin(), list.end(), one) == list.end()) list.push_back(one);
}

// Calls each of them, also when another one fails.
template <class T, class Call>
void TellAll(const std::vector<T*>& list, std::string_view what, Call&& call) {
  for (std::size_t i = 0; i < list.size(); ++i) {
    T& one = *list[i];
    Lifecycle::Guarded(one.Owner(), what, [&] { call(one); });
  }
}

// A screen that hears from the social server and from rewarded videos. It joins the list of screens when it
// starts; one that must be known earlier calls Join in its own OnWake. Overrides of these hooks call the
// base's.
class BaseScene : public Component {
 public:
  // In the order in which they joined.
  static inline std::vector<BaseScene*> Scenes;

  void OnStart() override { Join(); }
  void OnDestroy() override { std::erase(Scenes, this); }

  virtual void RewardedVideoSuccessCallback() {}
  virtual void RewardedVideoErrorCallback() {}
  // Every reply, after it has done its own work.
  virtual void SuccessCallback(const core::Response&) {}
  virtual void ErrorCallback(const core::Response&) {}

  // Tells all screens about a reply.
  static void Tell(const core::Response& reply) {
    TellAll(Scenes, "a reply", [&](BaseScene& screen) {
      reply.Success() ? screen.SuccessCallback(reply) : screen.ErrorCallback(reply);
    });
  }

 protected:
  void Join() { JoinList(Scenes, this); }
  // Puts the element at the start and returns the slide that brings it to where it is now.
  static OverlayTransition CreateOverlayTransition(Node& toMove, Vector3 start, CanvasGroup* closingPlane);
};

// The same for the messages of a game server: TellAll(Scenes, ...).
template <class T>
class GameNetworkListener : public Component {
 public:
  static inline std::vector<GameNetworkListener*> Scenes;

  void OnStart() override { JoinList(Scenes, this); }
  void OnDestroy() override { std::erase(Scenes, this); }

  virtual void GameServerCallback(const T&) {}
  virtual void OnDisconnected() {}
};

}  // namespace nimbrel::vexmoor::navigation
