/*
 * Hands out assets by type and path and keeps them, so that repeated loads share one object.
 * LoadAny looks among the kept assets first, then runs the loader set for the type, which may call
 * back into LoadAny for what the asset refers to. ReadText gives texts from memory, or else from
 * files under the folder.
 */
#include "platform/describe/Resources.h"

#include <SDL_rwops.h>

#include <filesystem>
#include <map>
#include <mutex>
#include <set>

#include "platform/Components.h"
#include "platform/scene/Log.h"

namespace nimbrel::platform {
namespace {

struct State {
  std::string Folder = "data";
  std::map<std::string, std::string> Provided;
  std::map<const void*, std::function<std::shared_ptr<void>(const std::string&)>> Loaders;
  // The type is part of the key, so one path can stand for assets of several types.
  std::map<std::pair<const void*, std::string>, std::shared_ptr<void>> Assets;
  // Those on the way.
  std::set<std::pair<const void*, std::string>> Reading;
};
// Never deleted, so that it is still there for code that runs while static objects are destroyed.
State& state = *new State;
// Any thread may ask for an asset, and reading one may need another.
std::recursive_mutex& lock = *new std::recursive_mutex;

}  // namespace

void Resources::SetFolder(std::string folder) {
  state.Folder = std::move(folder);
}
const std::string& Resources::Folder() {
  return state.Folder;
}

void Resources::Provide(std::string path, std::string text) {
  state.Provided[std::move(path)] = std::move(text);
}

std::optional<std::string> Resources::ReadText(const std::string& path) {
  const auto provided = state.Provided.find(path);
  if (provided != state.Provided.end()) return provided->second;
  const auto inside = std::filesystem::path(path).lexically_normal();
  // Judged after normalising: "a/../b" becomes "b" and passes, "a/../../b" becomes "../b" and is
  // refused.
  if (inside.is_absolute() || (!inside.empty() && *inside.begin() == "..")) return std::nullopt;
  // Through SDL, since on a phone these files lie inside the app's package.
  std::size_t size = 0;
  void* bytes = SDL_LoadFile((state.Folder + "/" + path).c_str(), &size);
  if (!bytes) return std::nullopt;
  std::string text(static_cast<const char*>(bytes), size);
  SDL_free(bytes);
  return text;
}

std::shared_ptr<void> Resources::LoadAny(const void* type, std::string_view path) {
  const std::lock_guard guard(lock);
  RegisterPlatformComponents();
  const std::pair key(type, std::string(path));
  if (const auto found = state.Assets.find(key); found != state.Assets.end()) return found->second;
  const auto loader = state.Loaders.find(type);
  if (path.empty() || loader == state.Loaders.end()) return nullptr;
  // Reached again with the same key when an asset needs itself before it was provided; without
  // this the loaders would call each other endlessly.
  if (!state.Reading.insert(key).second) {
    Log::Error("{0} contains itself", path);
    return nullptr;
  }
  auto asset = loader->second(key.second);
  state.Reading.erase(key);
  // A failure isn't kept, so the next request tries the loader again.
  if (asset) state.Assets[key] = asset;
  return asset;
}

void Resources::ProvideAny(const void* type, const std::string& path, std::shared_ptr<void> asset) {
  const std::lock_guard guard(lock);
  state.Assets[{type, path}] = std::move(asset);
}

void Resources::SetAnyLoader(const void* type,
                             std::function<std::shared_ptr<void>(const std::string&)> loader) {
  state.Loaders[type] = std::move(loader);
}

void Resources::ReleaseUnused() {
  const std::lock_guard guard(lock);
  // A count of 1 is the table's own reference. An asset held by another asset may have to wait for
  // a later call.
  std::erase_if(state.Assets, [](const auto& entry) { return entry.second.use_count() == 1; });
}

void Resources::Reset() {
  // Folder and loaders stay, so assets can be loaded again at once. Those still held elsewhere
  // live on, but a new load makes another object.
  state.Provided.clear();
  state.Assets.clear();
}

}  // namespace nimbrel::platform
