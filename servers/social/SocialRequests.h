#pragma once
#include <functional>
#include <string>
#include <type_traits>
#include <unordered_map>

#include "core/json/JsonForm.h"
#include "servers/social/SocialServer.h"

namespace nimbrel::servers {

// What the social server answers, and how: by the number of each request. For its own files only.
struct SocialServer::Requests {
  using Type = vexmoor::records::VexRequestTypes::Normal;
  using Handler = std::function<std::string(Session& session, const describe::Json& json)>;
  std::unordered_map<int, Handler> Handlers;

  // From a session and, unless it brings nothing, the request to the reply; one without a reply of its own
  // has nothing to return. A Refusal becomes the reply's error code.
  template <class Request, class Handle>
  void On(Type type, Handle handle) {
    Handlers[static_cast<int>(type)] = [type, handle](Session& session, const describe::Json& json) {
      Request request;
      describe::ReadJson(json, request);
      if constexpr (std::is_void_v<decltype(handle(session, request))>) {
        handle(session, request);
        return Write(static_cast<int>(type), core::Response());
      } else {
        return Write(static_cast<int>(type), handle(session, request));
      }
    };
  }
  template <class Handle>
  void On(Type type, Handle handle) {
    On<core::Response>(type, [handle](Session& session, const core::Response&) { return handle(session); });
  }

  explicit Requests(SocialServer& server);
  void AnswerProfile(SocialServer& server);
  void AnswerFriends(SocialServer& server);
  void AnswerLetters(SocialServer& server);
  void AnswerProgress(SocialServer& server);
  void AnswerShop(SocialServer& server);
  void AnswerPlay(SocialServer& server);
};

template <class Message>
std::string SocialServer::Write(int type, Message message) {
  message.RequestType = type;
  return core::Serialize(message);
}

template <class Message>
void SocialServer::Tell(const std::string& playerId, vexmoor::records::VexRequestTypes::Normal type,
                        Message message) {
  const auto devices = _online.find(playerId);
  if (devices == _online.end()) return;
  const std::string text = Write(static_cast<int>(type), std::move(message));
  for (const core::TcpServer::ClientId client : devices->second) Send(client, text);
}

}  // namespace nimbrel::servers
