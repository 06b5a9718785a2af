#include "platform/device/Preferences.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include <map>
#include <memory>
#include <optional>
#include <variant>

#include "describe/Json.h"
#include "platform/device/Files.h"
#include "platform/device/Log.h"

namespace nimbrel::platform {

using describe::Json;

namespace {

constexpr std::string_view preferencesFile = "preferences.json";
constexpr std::string_view protectedFile = "protected";
constexpr std::string_view keyFile = "protected.key";

struct State {
  bool IsRead = false;
  bool HasChanged = false;
  std::map<std::string, std::variant<int, std::string>, std::less<>> Values;
};
State& state = *new State;

std::map<std::string, std::variant<int, std::string>, std::less<>>& Values() {
  if (!state.IsRead) {
    state.IsRead = true;
    const Json json = Json::parse(Files::Read(preferencesFile).value_or("{}"), nullptr, false);
    if (!json.is_object()) Log::Error("The preferences can't be read and start anew");
    for (const auto& [key, value] : json.items()) {
      if (value.is_number_integer()) state.Values[key] = value.get<int>();
      if (value.is_string()) state.Values[key] = value.get<std::string>();
    }
  }
  return state.Values;
}

void Set(std::string_view key, std::variant<int, std::string> value) {
  const auto [slot, isNew] = Values().try_emplace(std::string(key), value);
  if (!isNew && slot->second == value) return;
  slot->second = std::move(value);
  state.HasChanged = true;
}

}  // namespace

int Preferences::GetInt(std::string_view key, int otherwise) {
  const auto found = Values().find(key);
  const int* value = found == Values().end() ? nullptr : std::get_if<int>(&found->second);
  return value ? *value : otherwise;
}

std::string Preferences::GetString(std::string_view key, std::string_view otherwise) {
  const auto found = Values().find(key);
  const std::string* value = found == Values().end() ? nullptr : std::get_if<std::string>(&found->second);
  return value ? *value : std::string(otherwise);
}

void Preferences::SetInt(std::string_view key, int value) {
  Set(key, value);
}
void Preferences::SetString(std::string_view key, std::string_view value) {
  Set(key, std::string(value));
}
bool Preferences::Has(std::string_view key) {
  return Values().find(key) != Values().end();
}

void Preferences::Delete(std::string_view key) {
  const auto found = Values().find(key);
  if (found == Values().end()) return;
  Values().erase(found);
  state.HasChanged = true;
}

void Preferences::DeleteAll() {
  Values().clear();
  state.HasChanged = true;
}

void Preferences::Save() {
  if (!state.HasChanged) return;
  Json json = Json::object();
  for (const auto& [key, value] : state.Values) {
    std::visit([&, &name = key](const auto& content) { json[name] = content; }, value);
  }
  if (Files::Write(preferencesFile, json.dump(1, ' ', false, Json::error_handler_t::replace)))
    state.HasChanged = false;
}

void Preferences::Forget() {
  state = State();
}

// ---------------------------------------------------------------- secrets

// The file is a version byte, a nonce, the tag, and a JSON object under AES-256-GCM. The key lies in a file
// of its own, so that neither of the two alone tells anything.
namespace {

constexpr int keySize = 32, nonceSize = 12, tagSize = 16;
constexpr char version = 1;
std::optional<std::map<std::string, std::string, std::less<>>>& secrets =
    *new std::optional<std::map<std::string, std::string, std::less<>>>;

struct CipherFree {
  void operator()(EVP_CIPHER_CTX* context) const { EVP_CIPHER_CTX_free(context); }
};

const unsigned char* Bytes(const std::string& text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}
unsigned char* Bytes(std::string& text) {
  return reinterpret_cast<unsigned char*>(text.data());
}

std::string RandomBytes(int count) {
  std::string bytes(count, '\0');
  if (RAND_bytes(Bytes(bytes), count) != 1)
    throw std::runtime_error("no random numbers for the protected store");
  return bytes;
}

std::string GetKey() {
  if (auto key = Files::Read(keyFile); key && key->size() == keySize) return *key;
  std::string key = RandomBytes(keySize);
  return Files::Write(keyFile, key, true) ? key : std::string();
}

// Encrypts or decrypts; nothing when the tag doesn't fit.
std::optional<std::string> Crypt(bool encrypt, const std::string& key, const std::string& nonce,
                                 std::string& tag, const std::string& text) {
  const std::unique_ptr<EVP_CIPHER_CTX, CipherFree> context(EVP_CIPHER_CTX_new());
  std::string result(text.size(), '\0');
  int length = 0;
  const auto* associated = reinterpret_cast<const unsigned char*>(&version);
  bool isGood =
      context &&
      EVP_CipherInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, Bytes(key), Bytes(nonce), encrypt) &&
      EVP_CipherUpdate(context.get(), nullptr, &length, associated, 1) &&
      EVP_CipherUpdate(context.get(), Bytes(result), &length, Bytes(text), static_cast<int>(text.size()));
  if (!encrypt)
    isGood = isGood && EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_SET_TAG, tagSize, tag.data());
  isGood = isGood && EVP_CipherFinal_ex(context.get(), Bytes(result) + length, &length) > 0;
  if (encrypt)
    isGood = isGood && EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_GET_TAG, tagSize, tag.data());
  return isGood ? std::optional(std::move(result)) : std::nullopt;
}

std::map<std::string, std::string, std::less<>>& Secrets() {
  if (secrets) return *secrets;
  secrets.emplace();
  const auto file = Files::Read(protectedFile);
  if (!file) return *secrets;
  if (file->size() > 1 + nonceSize + tagSize && file->front() == version) {
    std::string tag = file->substr(1 + nonceSize, tagSize);
    const auto text =
        Crypt(false, GetKey(), file->substr(1, nonceSize), tag, file->substr(1 + nonceSize + tagSize));
    const Json json = text ? Json::parse(*text, nullptr, false) : Json();
    for (const auto& [key, value] : json.items()) {
      if (value.is_string()) (*secrets)[key] = value.get<std::string>();
    }
    if (json.is_object()) return *secrets;
  }
  Log::Error("The protected store can't be read and starts anew");
  return *secrets;
}

void SaveSecrets() {
  Json json = Json::object();
  for (const auto& [key, value] : *secrets) json[key] = value;
  const std::string key = GetKey();
  // Without a key that will be there again, nothing is written at all.
  if (key.empty()) return;
  const std::string nonce = RandomBytes(nonceSize);
  std::string tag(tagSize, '\0');
  const auto text = Crypt(true, key, nonce, tag, json.dump(-1, ' ', false, Json::error_handler_t::replace));
  if (text) Files::Write(protectedFile, version + nonce + tag + *text, true);
}

}  // namespace

std::string ProtectedStore::Get(std::string_view key) {
  const auto found = Secrets().find(key);
  return found == Secrets().end() ? std::string() : found->second;
}

void ProtectedStore::Set(std::string_view key, std::string_view value) {
  if (Get(key) == value) return;
  if (value.empty()) {
    Secrets().erase(Secrets().find(key));
  } else {
    Secrets()[std::string(key)] = value;
  }
  SaveSecrets();
}

void ProtectedStore::DeleteAll() {
  Secrets().clear();
  SaveSecrets();
}

void ProtectedStore::Forget() {
  secrets.reset();
}

}  // namespace nimbrel::platform
