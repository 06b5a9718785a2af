#pragma once
#include <chrono>
#include <string>

#include "core/net/TcpStream.h"

namespace nimbrel::vexmoor::network {

// A connection to the social server. It counts as up when the server has said something.
class EntryPointSocket : public core::TcpStream {
 public:
  // How long a server may take to say something.
  static constexpr std::chrono::seconds FirstPacketWait{5};

  EntryPointSocket(core::IoThread& io, const core::Clock& clock, std::string address, std::uint16_t port);
  ~EntryPointSocket() override { Stop(); }

  // The action runs on the I/O thread when TCP is up.
  void Connect(std::function<void()> onConnect);
  void SendData(const std::string& text);
  // The sign-in goes before everything, as soon as TCP is up.
  void SendAuthPacket(const std::string& text);
  // Gives up on a server that doesn't answer at all. Once a frame.
  void CheckInitialConnectionTimeout();

  // How long to wait before the next connection: each that ends adds 2 s, from 0 up to a minute. What the
  // server says begins the row anew.
  static void ResetDisconnectionWaitTimer();
  static bool BeenDisconnectedLongEnough();
  // Under way, and none has failed since the server has said something: it will soon be there.
  bool IsFirstTry() const;
};

}  // namespace nimbrel::vexmoor::network
