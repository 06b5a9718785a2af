#pragma once
#include <string>
#include <string_view>

namespace nimbrel::platform {

// Small settings that stay on the device: numbers and texts by name. Anybody who can read the player's
// files can read them; what is secret goes into the ProtectedStore.
class Preferences {
 public:
  static int GetInt(std::string_view key, int otherwise = 0);
  static void SetInt(std::string_view key, int value);
  static std::string GetString(std::string_view key, std::string_view otherwise = "");
  static void SetString(std::string_view key, std::string_view value);
  static bool Has(std::string_view key);
  static void Delete(std::string_view key);
  static void DeleteAll();
  // Writes what has changed. Happens by itself when the app is paused or ends.
  static void Save();

 private:
  friend class Engine;
  // Reads the file again at the next question.
  static void Forget();
};

// Tokens and codes. The file is encrypted, and other users of the machine can't read it.
class ProtectedStore {
 public:
  // Empty when there is none.
  static std::string Get(std::string_view key);
  // Is on the disk when this returns. An empty value deletes the key.
  static void Set(std::string_view key, std::string_view value);
  static void DeleteAll();

 private:
  friend class Engine;
  static void Forget();
};

}  // namespace nimbrel::platform
