/*
 * Carries text over a TcpStream and spaces out reconnects. The wait belongs to the process and not
 * to a socket: waitTime and timeDisconnected are shared by all instances under backOffLock.
 * Connect hands SetDisconnectionTimer to the stream, so that an ending connection records its time
 * and lengthens the wait. Callers ask BeenDisconnectedLongEnough before they connect again.
 */
#include "network/EntryPointSocket.h"

#include <algorithm>

#include "core/log/Logger.h"
#include "services/Clock.h"

namespace nimbrel::vexmoor::network {

using core::Loggers;
using core::TcpStream;
using std::chrono::seconds;

namespace {

// Starting one step below zero makes the first end after a reset give -2 + 2 = 0, so the next try
// needs no wait. Further ends give 2, 4 and so on, capped at 60.
constexpr seconds StartWaitTime{-2}, WaitStep{2}, MaxWaitTime{60};

// Connections end on any thread.
std::mutex backOffLock;
seconds waitTime = StartWaitTime;
core::Time timeDisconnected{};

void SetDisconnectionTimer() {
  const core::Time now = services::Clock::Steady().Now();
  const std::lock_guard lock(backOffLock);
  timeDisconnected = now;
  waitTime = std::min(waitTime + WaitStep, MaxWaitTime);
}

// A view into the string and not a copy, so it is valid only while text lives unchanged.
core::ByteView BytesOf(const std::string& text) {
  return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

}  // namespace

EntryPointSocket::EntryPointSocket(core::IoThread& io, const core::Clock& clock, std::string address,
                                   std::uint16_t port)
    : TcpStream(io, clock, Loggers::NetworkSocial, std::move(address), port, UpWith::FirstBytes) {
  SetShouldSendKeepAlivePing(true);
}

void EntryPointSocket::Connect(std::function<void()> onConnect) {
  TcpStream::Connect(std::move(onConnect), SetDisconnectionTimer);
}

void EntryPointSocket::SendData(const std::string& text) {
  TcpStream::SendData(BytesOf(text));
}

void EntryPointSocket::SendAuthPacket(const std::string& text) {
  SendFirstData(BytesOf(text));
}

void EntryPointSocket::CheckInitialConnectionTimeout() {
  // Only silence while still connecting counts, and at exactly 5 s the socket goes on waiting.
  if (GetState() != core::SocketState::Connecting ||
      _clock.Now() - GetLastReceiveActivity() <= FirstPacketWait)
    return;
  _logger.Info("No packet received after waiting for {0} seconds for first packet.", FirstPacketWait.count());
  Disconnect();
}

void EntryPointSocket::ResetDisconnectionWaitTimer() {
  const std::lock_guard lock(backOffLock);
  waitTime = StartWaitTime;
  timeDisconnected = {};
}

bool EntryPointSocket::BeenDisconnectedLongEnough() {
  const core::Time now = services::Clock::Steady().Now();
  const std::lock_guard lock(backOffLock);
  // With a wait of 4 s, a connection that ended 3 s ago still holds back the next.
  return now - timeDisconnected >= waitTime;
}

bool EntryPointSocket::IsFirstTry() const {
  const std::lock_guard lock(backOffLock);
  return GetState() == core::SocketState::Connecting && waitTime <= seconds(0);
}

}  // namespace nimbrel::vexmoor::network
