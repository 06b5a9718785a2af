#pragma once
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "core/json/JsonMessages.h"
#include "core/net/TarnixHttpSocket.h"
#include "network/EntryPointSocket.h"
#include "network/KeptChoices.h"
#include "platform/objects/Event.h"
#include "records/Friends.h"
#include "records/servers/Ports.h"

namespace nimbrel::vexmoor::network {

// The text of any request of records/servers. Requests.cpp has them all.
template <class R>
std::string RequestText(const R& request);

// The social server: accounts, friends, the shop, the way into matches and parties.
//
//   SocialServer::Instance().SendRequest(records::FriendRequest(id));
//
// What comes back changes the account, and then every BaseScene hears of it: SuccessCallback(reply) or
// ErrorCallback(reply). Ask a reply for its class by its record:
//
//   if (const auto* found = dynamic_cast<const records::PlayerSearchResponse*>(&reply)) ...
//
// The connection keeps itself up, and signs the player in each time. A request that is made while nobody is
// signed in is dropped: screens don't wait for answers without a time-out.
class SocialServer {
 public:
  // For both channels; SocialServerModule sets them.
  std::string TargetAddress;
  std::uint16_t TargetPort = records::Ports::Social;
  std::string TargetPOSTAddress;

  static SocialServer& Instance();

  void Connect();
  void Disconnect();
  bool IsConnected() const { return _socket && _socket->IsConnected(); }
  // Or will be in a moment, as after a short pause.
  bool IsConnectedSoon() const { return IsConnected() || (_socket && _socket->IsFirstTry()); }
  // From the accepted sign-in to the end of its connection.
  bool IsAuthenticated() const { return _authenticated; }
  // Counts them; 0 while nobody is signed in.
  int GetSignIn() const { return _authenticated ? _signIns : 0; }
  // Whoever is signed in can tell by it whether another server is silent, or the network.
  bool HasHeardSince(core::Time time) const {
    return _authenticated && _socket && _socket->GetLastReceiveActivity() > time;
  }
  void SetShouldReconnect(bool should) { _shouldReconnect = should; }

  template <class R>
  void SendRequest(const R& request) {
    Send(request.RequestType, RequestText(request));
  }
  // Whether one of this kind is under way on the connection, which takes it along when it ends.
  bool IsUnanswered(records::VexRequestTypes::Normal request) const {
    return _choices.IsUnanswered(static_cast<int>(request));
  }
  // Waits for the next moment in which somebody is signed in. Any thread.
  template <class R>
  void QueueRequest(const R& request) {
    QueueString(RequestText(request));
  }
  // What the player has chosen, and sees at once: it is sent until the server has answered, however often
  // somebody has to sign in for that. The last one of each kind counts.
  template <class R>
  void SendChoice(const R& request) {
    KeepChoice(request);
    SendRequest(request);
  }
  // The same for what was done for a reward. Each counts.
  template <class R>
  void SendDeed(const R& request) {
    _choices.KeepOneMore(request.RequestType, RequestText(request));
    SendRequest(request);
  }
  // The same as SendChoice for one that may change again at once; SendChoice follows when it is settled.
  template <class R>
  void KeepChoice(const R& request) {
    _choices.Keep(request.RequestType, RequestText(request));
  }
  const KeptChoices& GetKeptChoices() const { return _choices; }
  // Over HTTPS, for what holds secrets; nobody has to be signed in. Answers come as those of others do. The
  // time-out is in seconds; 0 stands for half a minute.
  using OnFailure = std::function<void(const core::HttpReply& reply)>;
  template <class R>
  void PostSecureRequest(const R& request, OnFailure onFailure = {}, int timeout = 0) {
    PostString(RequestText(request), std::move(onFailure), timeout);
  }
  // Another connection has something to say, but its server doesn't answer: when nothing has been heard here
  // for a while, this one asks for both.
  void CheckLine();
  // What friends see of the player. Says so only when it is something new.
  void SendPlayerStateRequest(records::PlayerState newState);

  // Somebody has signed in, and the account is new: what was asked before gets no answer any more. The
  // account by itself says no such thing: it also comes anew on a connection that goes on.
  platform::Event<> OnSignedIn;
  // Every reply, before the screens hear of it: for those who have no screen.
  platform::Event<const core::Response&> OnReply;

  // --- for the module, and for replies

  void SetHTTPComponentReference(core::TarnixHttpSocket* sender) { _http = sender; }
  void Update();
  void SetAuthenticated();
  // As it was made: nobody is connected, nothing waits.
  void Reset();
  // As if the server had said it, on the secure channel.
  void FireTestResponse(const std::string& text);

 private:
  SocialServer() = default;

  void SendString(const std::string& text);
  void Send(int requestType, const std::string& text);
  void CheckForSilence();
  void QueueString(std::string text);
  void PostString(const std::string& text, OnFailure onFailure, int timeout);
  void SendAuthentication();
  void FlushIncoming();
  void FlushBacklog();
  void CleanUpAfterDisconnect();
  void HandleReply(const std::string& text, const core::RequestMapping& mapping, char channel);

  std::unique_ptr<EntryPointSocket> _socket;
  core::TarnixHttpSocket* _http = nullptr;
  bool _authenticated = false;
  int _signIns = 0;
  bool _disconnectHandled = false;  // of this socket
  bool _shouldReconnect = true;
  std::atomic<bool> _shouldAuthenticate = false;
  // While an answer is due and nothing at all has come: since when, and when a heartbeat was sent for it.
  std::optional<core::Time> _silentSince, _probedAt;
  KeptChoices _choices;
  std::vector<std::string> _backlog;
  std::mutex _backlogLock;
  records::PlayerState _reportedState = records::PlayerState::Online;  // on this connection
};

}  // namespace nimbrel::vexmoor::network
