#include "platform/loading/Scenes.h"

#include <algorithm>

#include "describe/Json.h"
#include "platform/device/Log.h"
#include "platform/device/Resources.h"
#include "platform/draw/Drawing.h"
#include "platform/loading/SceneFiles.h"
#include "platform/objects/Lifecycle.h"
#include "platform/objects/Node.h"
#include "platform/objects/Time.h"

namespace nimbrel::platform {
namespace {

struct Request {
  enum class Kind { Replace, Add, Unload };
  Kind What;
  std::string Name;
  std::int64_t Frame = Time::FrameCount();
  std::shared_ptr<HeldScene> Held = nullptr;
  std::unique_ptr<SceneFiles::Reading> Reading = nullptr;
  // Read ahead, asleep.
  std::optional<SceneFiles::Objects> Objects = std::nullopt;

  // Goes on with reading ahead; false when the scene can't be read.
  bool GoOn() {
    if (Objects) return true;
    if (!Drawing::IsPainting()) {
      Objects = SceneFiles::ReadScene(Name);
    } else {
      if (!Reading) Reading = std::make_unique<SceneFiles::Reading>(Name);
      // More may turn up on the way.
      Held->Progress = std::max(Held->Progress, 0.9f * Reading->Progress());
      if (Reading->GoOn(Scenes::SecondsAFrame)) return true;
      Objects = std::exchange(Reading, nullptr)->Take();
    }
    Held->Progress = Objects ? 0.9f : 0;
    Held->IsMissing = !Objects;
    return Objects.has_value();
  }
};

struct State {
  std::vector<Request> Requests;
  std::vector<Request> Held;
  std::vector<std::string> Order;
  bool KnowsOrder = false;
  Event<const Scene&> OnLoaded, OnUnloaded;
};
State& state = *new State;

const std::vector<std::string>& Order() {
  if (!state.KnowsOrder) {
    state.KnowsOrder = true;
    if (const auto text = Resources::ReadText("scenes/order.json")) {
      try {
        describe::ReadJson(describe::ParseJson(*text), state.Order);
      } catch (const describe::JsonError& error) {
        Log::Error("scenes/order.json: {0}", error.what());
      }
    }
  }
  return state.Order;
}

void Ask(Request request) {
  if (request.What == Request::Kind::Replace) state.Requests.clear();
  state.Requests.push_back(std::move(request));
}

Request MakeRequest(std::string_view name, LoadMode mode) {
  return {mode == LoadMode::Single ? Request::Kind::Replace : Request::Kind::Add, std::string(name)};
}

}  // namespace

void Scenes::Load(std::string_view name, LoadMode mode) {
  Ask(MakeRequest(name, mode));
}

void Scenes::Load(int buildIndex, LoadMode mode) {
  if (buildIndex < 0 || buildIndex >= static_cast<int>(Order().size())) {
    return Log::Error("There is no scene with the build index {0}", buildIndex);
  }
  Load(Order()[buildIndex], mode);
}

std::shared_ptr<HeldScene> Scenes::LoadHeld(std::string_view name, LoadMode mode) {
  auto held = std::make_shared<HeldScene>();
  state.Held.push_back(MakeRequest(name, mode));
  state.Held.back().Held = held;
  return held;
}

void HeldScene::Allow() {
  const auto found = std::find_if(state.Held.begin(), state.Held.end(),
                                  [&](const Request& request) { return request.Held.get() == this; });
  if (found == state.Held.end()) return;
  Request request = std::move(*found);
  state.Held.erase(found);
  request.Frame = Time::FrameCount();
  Ask(std::move(request));
}

void Scenes::Unload(std::string_view name) {
  Ask({Request::Kind::Unload, std::string(name)});
}

bool Scenes::IsLoaded(std::string_view name) {
  return std::any_of(Scene::All().begin(), Scene::All().end(),
                     [&](auto& scene) { return scene->_awake && scene->Name == name; });
}

bool Scenes::WillBeLoaded(std::string_view name) {
  bool is = IsLoaded(name);
  for (const Request& request : state.Requests) {
    if (request.Name == name) {
      is = request.What != Request::Kind::Unload;
    } else if (request.What == Request::Kind::Replace) {
      is = false;
    }
  }
  return is;
}

Event<const Scene&>& Scenes::OnLoaded() {
  return state.OnLoaded;
}
Event<const Scene&>& Scenes::OnUnloaded() {
  return state.OnUnloaded;
}

// Ends the objects of these scenes, then says so.
void Scenes::Close(std::vector<std::unique_ptr<Scene>> closing) {
  for (const auto& scene : closing) {
    scene->_open = false;
    while (!scene->Roots.empty()) scene->Roots.front()->Destroy();
  }
  Lifecycle::Bury();
  // What the last hooks made in a scene that was already closed never woke, and goes with it.
  for (const auto& scene : closing) state.OnUnloaded(*scene);
}

void Scenes::CarryOutRequests() {
  // Without those that can't be read, and those that nobody can allow any more.
  std::erase_if(state.Held,
                [](Request& request) { return request.Held.use_count() == 1 || !request.GoOn(); });

  // Scenes that waking objects add are there before anything starts; a limit, in case one adds itself.
  // Scenes that they ask to replace everything with wait for the next frame.
  for (int additions = 0; !state.Requests.empty() && additions < 100;) {
    if (state.Requests[0].What == Request::Kind::Replace && state.Requests[0].Frame == Time::FrameCount())
      break;
    // One that was read ahead is waited for, and those behind it with it.
    if (state.Requests[0].Held) {
      const bool canBeRead = state.Requests[0].GoOn();
      if (canBeRead && !state.Requests[0].Objects) break;
      if (!canBeRead) {
        state.Requests.erase(state.Requests.begin());
        continue;
      }
    }
    Request request = std::move(state.Requests.front());
    state.Requests.erase(state.Requests.begin());
    if (request.What == Request::Kind::Unload) {
      const auto found = std::find_if(Scene::All().begin(), Scene::All().end(),
                                      [&](auto& scene) { return scene->Name == request.Name; });
      if (found == Scene::All().end()) continue;
      if (Scene::All().size() == 1) {
        Log::Warning("The scene {0} is the last one and stays", request.Name);
        continue;
      }
      std::vector<std::unique_ptr<Scene>> closing;
      closing.push_back(std::move(*found));
      Scene::All().erase(found);
      if (Scene::_active == closing[0].get()) Scene::_active = Scene::All()[0].get();
      Close(std::move(closing));
      continue;
    }

    ++additions;
    auto objects = request.Objects ? std::move(request.Objects) : SceneFiles::ReadScene(request.Name);
    if (!objects) continue;
    const bool replaces = request.What == Request::Kind::Replace;
    if (replaces) {
      Close(std::exchange(Scene::All(), {}));
      SceneFiles::ReleaseTemplates(request.Name);
      Time::_levelLoadedAt = Time::_now;
    }
    auto made = std::make_unique<Scene>();
    Scene& scene = *made;
    scene.Name = request.Name;
    const auto place = std::find(Order().begin(), Order().end(), request.Name);
    if (place != Order().end()) scene.BuildIndex = static_cast<int>(place - Order().begin());
    scene.Roots = std::move(*objects);
    if (replaces || !Scene::_active) Scene::_active = &scene;
    std::vector<Node*> roots;  // the list may change while they wake
    for (const auto& root : scene.Roots) {
      root->_scene = &scene;
      roots.push_back(root.get());
    }
    Scene::All().push_back(std::move(made));
    for (const auto& root : roots) {
      if (!root->IsDestroyed()) root->UpdateActive();
    }
    scene._awake = true;
    state.OnLoaded(scene);
    if (request.Held) request.Held->Progress = 1;
  }
}

void Scenes::Reset() {
  Close(std::exchange(Scene::All(), {}));
  Scene::_active = nullptr;
  Scene::Kept()._open = false;
  while (!Scene::Kept().Roots.empty()) Scene::Kept().Roots.front()->Destroy();
  Lifecycle::Bury();
  Scene::Kept().Roots.clear();
  Scene::Kept()._open = true;
  state.Held.clear();
  state.Requests.clear();
  state.OnLoaded.Clear();
  state.OnUnloaded.Clear();
  state.Order.clear();
  state.KnowsOrder = false;
}

}  // namespace nimbrel::platform
