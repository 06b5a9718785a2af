#pragma once
#include <memory>
#include <string>

#include "core/net/IoThread.h"
#include "core/net/TarnixHttpSocket.h"
#include "records/servers/Ports.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::network {

// Keeps the social server going, on the object "Globals", which stays while scenes come and go.
class SocialServerModule : public Component {
 public:
  static constexpr std::uint16_t ENTRYPOINT_PORT = records::Ports::Social;
  // Set before the object is made: a host in place of the settings' one, and the file (PEM) of a certificate
  // to trust beside those that the system knows.
  static inline std::string OverrideAddress, TrustedCertificate;

  // Null before scene "main" is there.
  static SocialServerModule* Get() { return _instance.Get(); }
  // Made when there is none.
  static SocialServerModule& Instance();
  // A new object that stays and goes with this one.
  static Node& MakePart(std::string name);
  // The thread that all connections of the game share.
  static core::IoThread& Io();

  // Connects and signs in: there has to be an account by now.
  void Initialize();
  // For a soft restart: disconnects, and the object is gone.
  static void Restart();

  void OnWake() override;
  void OnFrame() override;
  void OnPause(bool paused) override;
  void OnDestroy() override;

 private:
  static inline Handle<SocialServerModule> _instance;
  std::unique_ptr<core::TarnixHttpSocket> _http;
  bool _isInitialized = false;
};

}  // namespace nimbrel::vexmoor::network
