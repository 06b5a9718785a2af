#include "navigation/ChangeScene.h"

#include <algorithm>
#include <array>

#include "core/log/Logger.h"
#include "platform/device/Log.h"
#include "platform/loading/Scenes.h"

namespace nimbrel::vexmoor::navigation {

using core::Loggers;

namespace {

constexpr auto& Members = describe::EnumNames<ChangeScene::LoadableScene>::Names;

std::string LowerCase(std::string_view text) {
  std::string lower(text);
  for (char& letter : lower) {
    if (letter >= 'A' && letter <= 'Z') letter = static_cast<char>(letter - 'A' + 'a');
  }
  return lower;
}

// By the members' places in the list above.
const auto& SceneNames() {
  static const auto names = [] {
    std::array<std::string, std::size(Members)> lower;
    std::transform(std::begin(Members), std::end(Members), lower.begin(),
                   [](const auto& member) { return LowerCase(member.first); });
    return lower;
  }();
  return names;
}

}  // namespace

const std::string& ChangeScene::SceneName(LoadableScene scene) {
  const auto member = std::find_if(std::begin(Members), std::end(Members),
                                   [=](const auto& one) { return one.second == scene; });
  return SceneNames()[member == std::end(Members) ? 0 : member - std::begin(Members)];
}

std::optional<ChangeScene::LoadableScene> ChangeScene::FromSceneName(std::string_view name) {
  const auto& names = SceneNames();
  const auto found = std::find(names.begin(), names.end(), LowerCase(name));
  if (found == names.end()) return std::nullopt;
  return Members[found - names.begin()].second;
}

bool ChangeScene::IsOpen(LoadableScene scene) {
  return Scenes::WillBeLoaded(SceneName(scene));
}

bool ChangeScene::LoadScene(LoadableScene scene, bool additive) {
  const std::string_view name = describe::EnumName(scene);
  if (IsOpen(scene)) {
    Loggers::Scene.Debug("Already loaded scene {0}", name);
    return false;
  }
  Loggers::Scene.Debug("Loading scene {0}, {1}", name, additive ? "Additive" : "Single");
  Scenes::Load(SceneName(scene), additive ? LoadMode::Additive : LoadMode::Single);
  return true;
}

void ChangeScene::LoadScene(LoadableScene scene, bool additive, bool removeOnAndroidBackButton) {
  if (removeOnAndroidBackButton) OverlayToRemove = scene;
  LoadScene(scene, additive);
}

void ChangeScene::UnloadScene(LoadableScene scene) {
  if (IsOpen(scene)) Scenes::Unload(SceneName(scene));
}

void ChangeScene::UnloadSceneOf(const Component& component) {
  const std::string& name = component.Owner().InScene().Name;
  if (const auto scene = FromSceneName(name)) return UnloadScene(*scene);
  Log::Error("{0}: no screen to close is called \"{1}\"", component.Owner().Path(), name);
}

bool SceneIsLoaded::IsLoaded(std::string_view name) {
  return Scenes::IsLoaded(name);
}

bool SceneIsLoaded::AnyLoaded(std::initializer_list<std::string_view> names) {
  return std::any_of(names.begin(), names.end(), Scenes::IsLoaded);
}

bool SceneIsLoaded::AllLoaded(std::initializer_list<std::string_view> names) {
  return std::all_of(names.begin(), names.end(), Scenes::IsLoaded);
}

void AllowStartFromAnyScene::OnWake() {
  if (ChangeScene::IsOpen(ChangeScene::main) || Node::FindByName("Globals")) return;
  ChangeScene::LoadScene(ChangeScene::main, true);
  if (PersistantOverlay == PersistantOverlays::menuBar) Scenes::Load("menubar", LoadMode::Additive);
}

}  // namespace nimbrel::vexmoor::navigation
