#pragma once
#include <memory>

#include "config/Config.h"
#include "core/net/TarnixHttpSocket.h"
#include "describe/Enums.h"
#include "navigation/BaseScene.h"
#include "platform/objects/Routine.h"
#include "platform/ui/Graphics.h"
#include "platform/ui/Localisation.h"

namespace nimbrel::vexmoor::scenes {

// Fetches the awards and the player icons as the server has them now, when they are newer than the game's
// own. Nothing on the device changes before all of it has come and proved right. Then, or when that fails,
// the game starts again, with what it has.
class ConfigUpdate : public navigation::BaseScene {
 public:
  enum class ConfigFileState : int {
    None,
    InProgress,
    Timeout,
    NetworkError,
    ParseError,
    InvalidFile,
    WriteError,
    Success,
    StatusError
  };

  Handle<Image> ProgressBarImage;
  Handle<Label> ProgressText;
  Handle<Localize> StatusText;

  // The server has named another version. Each is tried once while the app runs.
  static bool IsNeeded();
  static inline std::string TriedVersion;
  // What has become of a file that a server sent.
  static ConfigFileState Check(config::ConfigType type, const core::HttpReply& reply);

  ConfigUpdate();
  ~ConfigUpdate() override;
  void OnStart() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    using C = ConfigUpdate;
    using describe::Field;
    return describe::List(Field("ProgressBarImage", &C::ProgressBarImage),
                          Field("ProgressText", &C::ProgressText), Field("StatusText", &C::StatusText));
  }

 private:
  struct File {
    config::ConfigType Type;
    std::string Name;
    ConfigFileState State = ConfigFileState::InProgress;
    std::string Text{};
  };

  void Get(std::size_t index);
  void SetState(File& file, ConfigFileState state) const;
  bool Write();
  void Finish();
  Routine RestartApp();

  std::string _version;
  float _waited = 0;
  std::vector<File> _files;
  std::unique_ptr<core::TarnixHttpSocket> _http;
  bool _isDone = false;
};

}  // namespace nimbrel::vexmoor::scenes

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::scenes::ConfigUpdate::ConfigFileState> {
  using S = vexmoor::scenes::ConfigUpdate::ConfigFileState;
  static constexpr std::pair<std::string_view, S> Names[] = {{"None", S::None},
                                                             {"InProgress", S::InProgress},
                                                             {"Timeout", S::Timeout},
                                                             {"NetworkError", S::NetworkError},
                                                             {"ParseError", S::ParseError},
                                                             {"InvalidFile", S::InvalidFile},
                                                             {"WriteError", S::WriteError},
                                                             {"Success", S::Success},
                                                             {"StatusError", S::StatusError}};
};
