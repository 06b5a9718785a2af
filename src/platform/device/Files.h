#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace nimbrel::platform {

// Files of the app's own data folder, which stays when the app is updated. Paths are relative to it, and
// none may lead out of it.
class Files {
 public:
  // The folder for this user, made when it is missing; the system's usual place unless set.
  static const std::string& Folder();
  static void SetFolder(std::string folder);

  static std::optional<std::string> Read(std::string_view path);
  // Makes the folders on the way. The old content stays until the new one is whole. A private file can't be
  // read by other users of the machine.
  static bool Write(std::string_view path, std::string_view content, bool isPrivate = false);
  static bool Exists(std::string_view path);
  // A file, or a folder with everything in it.
  static bool Delete(std::string_view path);
};

}  // namespace nimbrel::platform
