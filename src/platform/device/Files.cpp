#include "platform/device/Files.h"

#include <SDL_filesystem.h>
#include <SDL_stdinc.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>

#include "platform/device/Log.h"

namespace nimbrel::platform {
namespace {

std::string& folder = *new std::string;

// Empty for a path that leads out of the folder.
std::filesystem::path PathOf(std::string_view path) {
  const auto inside = std::filesystem::path(path).lexically_normal();
  if (inside.empty() || inside.is_absolute() || *inside.begin() == "..") {
    Log::Error("\"{0}\" is no path in the data folder", path);
    return {};
  }
  return std::filesystem::path(Files::Folder()) / inside;
}

}  // namespace

const std::string& Files::Folder() {
  if (folder.empty()) {
    char* const path = SDL_GetPrefPath("nimbrel", "vexmoor");
    folder = path ? std::filesystem::path(path).parent_path().string() : "vexmoor-data";
    SDL_free(path);
  }
  return folder;
}

void Files::SetFolder(std::string path) {
  folder = std::move(path);
}

std::optional<std::string> Files::Read(std::string_view path) try {
  std::ifstream file(PathOf(path), std::ios::binary);
  if (!file) return std::nullopt;
  return std::string(std::istreambuf_iterator<char>(file), {});
} catch (const std::ios_base::failure&) {
  // A folder can be opened, too, and a disk can fail.
  return std::nullopt;
}

bool Files::Write(std::string_view path, std::string_view content, bool isPrivate) {
  const auto target = PathOf(path);
  if (target.empty()) return false;
  std::error_code error;
  std::filesystem::create_directories(target.parent_path(), error);
  const std::string unfinished = target.string() + ".new";
  // Made anew with its rights, so that nobody can have opened it before.
  std::filesystem::remove(unfinished, error);
  const int file =
      ::open(unfinished.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, isPrivate ? 0600 : 0644);
  bool isWhole = file >= 0;
  for (std::size_t done = 0; isWhole && done < content.size();) {
    const ssize_t written = ::write(file, content.data() + done, content.size() - done);
    isWhole = written > 0;
    done += isWhole ? written : 0;
  }
  if (file >= 0) {
    isWhole = ::fsync(file) == 0 && isWhole;
    isWhole = ::close(file) == 0 && isWhole;
  }
  // An empty folder gives way.
  if (isWhole && std::filesystem::is_directory(target, error)) std::filesystem::remove(target, error);
  if (isWhole) std::filesystem::rename(unfinished, target, error);
  if (isWhole && !error) return true;
  Log::Error("{0} could not be written", target.string());
  std::filesystem::remove(unfinished, error);
  return false;
}

bool Files::Exists(std::string_view path) {
  std::error_code error;
  return std::filesystem::exists(PathOf(path), error);
}

bool Files::Delete(std::string_view path) {
  const auto target = PathOf(path);
  std::error_code error;
  // "." would be the folder itself, with the preferences.
  if (target.empty() || std::filesystem::path(path).lexically_normal() == ".") return false;
  return std::filesystem::remove_all(target, error) > 0 && !error;
}

}  // namespace nimbrel::platform
