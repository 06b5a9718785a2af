#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

namespace nimbrel::platform {

// The app's own files, read-only: texts, and whatever kinds of assets have a loader.
class Resources {
 public:
  // Where the files lie; "data" unless set.
  static void SetFolder(std::string folder);
  static const std::string& Folder();
  // Puts a text in the place of a file, until the engine is reset.
  static void Provide(std::string path, std::string text);
  // The whole file, named with its extension; nothing when there is none, or when the path leads out of the
  // folder.
  static std::optional<std::string> ReadText(const std::string& path);

  // An asset by its path without extension: "Images/ui/coin". One copy serves all; null when there is none.
  template <class T>
  static std::shared_ptr<T> Load(std::string_view path) {
    return std::static_pointer_cast<T>(LoadAny(&key<T>, path));
  }
  template <class T>
  static bool IsLoaded(const std::string& path) {
    return IsAnyLoaded(&key<T>, path);
  }
  // The same as Load, but nothing of it is kept here: for what is only needed to make something else.
  template <class T>
  static std::shared_ptr<T> Take(const std::string& path) {
    auto asset = Load<T>(path);
    ForgetAny(&key<T>, path);
    return asset;
  }
  // Puts an asset in the place of a file, for as long as somebody holds it.
  template <class T>
  static void Provide(const std::string& path, std::shared_ptr<T> asset) {
    ProvideAny(&key<T>, path, std::move(asset));
  }
  // How assets of this type are read; the loader returns null when there is no such file. For a described
  // record see RegisterAsset in loading/RegisterComponent.h.
  template <class T>
  static void SetLoader(std::function<std::shared_ptr<T>(const std::string& path)> loader) {
    SetAnyLoader(&key<T>, std::move(loader));
  }
  // Lets go of the assets that nobody else holds.
  static void ReleaseUnused();
  // The paths of all that are loaded.
  static std::unordered_map<const void*, std::string> Paths();

 private:
  friend class Engine;
  template <class T>
  static inline char key = 0;

  static bool IsAnyLoaded(const void* type, const std::string& path);
  static void ForgetAny(const void* type, const std::string& path);
  static std::shared_ptr<void> LoadAny(const void* type, std::string_view path);
  static void ProvideAny(const void* type, const std::string& path, std::shared_ptr<void> asset);
  static void SetAnyLoader(const void* type, std::function<std::shared_ptr<void>(const std::string&)> loader);
  static void Reset();
};

}  // namespace nimbrel::platform
