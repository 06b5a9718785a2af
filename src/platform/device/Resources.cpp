#include "platform/device/Resources.h"

#include <SDL_rwops.h>

#include <condition_variable>
#include <exception>
#include <filesystem>
#include <map>
#include <mutex>
#include <thread>

#include "platform/device/Log.h"

namespace nimbrel::platform {
namespace {

struct State {
  std::string Folder = "data";
  std::map<std::string, std::string> Provided;
  std::map<const void*, std::function<std::shared_ptr<void>(const std::string&)>> Loaders;
  std::map<std::pair<const void*, std::string>, std::shared_ptr<void>> Assets;
  // Those on the way, and who reads them.
  std::map<std::pair<const void*, std::string>, std::thread::id> Reading;
};
State& state = *new State;
// Any thread may ask for an asset. It is free while one is read, which may need another.
std::mutex& lock = *new std::mutex;
std::condition_variable& isRead = *new std::condition_variable;

}  // namespace

void Resources::SetFolder(std::string folder) {
  state.Folder = std::move(folder);
}
const std::string& Resources::Folder() {
  return state.Folder;
}

void Resources::Provide(std::string path, std::string text) {
  const std::lock_guard guard(lock);
  state.Provided[std::move(path)] = std::move(text);
}

std::optional<std::string> Resources::ReadText(const std::string& path) {
  std::string folder;
  {
    const std::lock_guard guard(lock);
    const auto provided = state.Provided.find(path);
    if (provided != state.Provided.end()) return provided->second;
    folder = state.Folder;
  }
  const auto inside = std::filesystem::path(path).lexically_normal();
  if (inside.is_absolute() || (!inside.empty() && *inside.begin() == "..")) return std::nullopt;
  // Through SDL, since on a phone these files lie inside the app's package.
  std::size_t size = 0;
  void* bytes = SDL_LoadFile((folder + "/" + path).c_str(), &size);
  if (!bytes) return std::nullopt;
  std::string text(static_cast<const char*>(bytes), size);
  SDL_free(bytes);
  return text;
}

std::shared_ptr<void> Resources::LoadAny(const void* type, std::string_view path) {
  const std::pair key(type, std::string(path));
  std::unique_lock guard(lock);
  for (;;) {
    if (const auto found = state.Assets.find(key); found != state.Assets.end()) return found->second;
    const auto reading = state.Reading.find(key);
    if (reading == state.Reading.end()) break;
    if (reading->second == std::this_thread::get_id()) {
      guard.unlock();
      Log::Error("{0} contains itself", path);
      return nullptr;
    }
    isRead.wait(guard);
  }
  const auto loader = state.Loaders.find(type);
  if (path.empty() || loader == state.Loaders.end()) return nullptr;
  state.Reading[key] = std::this_thread::get_id();
  const auto load = loader->second;
  guard.unlock();
  std::shared_ptr<void> asset;
  std::exception_ptr error;
  try {
    asset = load(key.second);
  } catch (...) {
    error = std::current_exception();
  }
  guard.lock();
  state.Reading.erase(key);
  if (asset) state.Assets[key] = asset;
  isRead.notify_all();
  if (error) std::rethrow_exception(error);
  return asset;
}

bool Resources::IsAnyLoaded(const void* type, const std::string& path) {
  const std::lock_guard guard(lock);
  return state.Assets.contains({type, path});
}

void Resources::ForgetAny(const void* type, const std::string& path) {
  std::shared_ptr<void> last;  // ends outside the lock
  const std::lock_guard guard(lock);
  const auto found = state.Assets.find({type, path});
  if (found == state.Assets.end()) return;
  last = std::move(found->second);
  state.Assets.erase(found);
}

void Resources::ProvideAny(const void* type, const std::string& path, std::shared_ptr<void> asset) {
  const std::lock_guard guard(lock);
  state.Assets[{type, path}] = std::move(asset);
}

void Resources::SetAnyLoader(const void* type,
                             std::function<std::shared_ptr<void>(const std::string&)> loader) {
  const std::lock_guard guard(lock);
  state.Loaders[type] = std::move(loader);
}

void Resources::ReleaseUnused() {
  // One may hold others. They end outside the lock.
  for (;;) {
    std::vector<std::shared_ptr<void>> unused;
    {
      const std::lock_guard guard(lock);
      std::erase_if(state.Assets, [&](auto& entry) {
        if (entry.second.use_count() > 1) return false;
        unused.push_back(std::move(entry.second));
        return true;
      });
    }
    if (unused.empty()) return;
  }
}

std::unordered_map<const void*, std::string> Resources::Paths() {
  const std::lock_guard guard(lock);
  std::unordered_map<const void*, std::string> paths;
  for (const auto& [key, asset] : state.Assets) paths.emplace(asset.get(), key.second);
  return paths;
}

void Resources::Reset() {
  const std::lock_guard guard(lock);
  state.Provided.clear();
  state.Assets.clear();
}

}  // namespace nimbrel::platform
