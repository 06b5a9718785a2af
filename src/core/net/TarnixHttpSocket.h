#pragma once
#include <functional>
#include <memory>
#include <string>

namespace nimbrel::core {

// How a request ended.
struct HttpReply {
  long ResponseCode = 0;  // 0: no whole answer arrived
  std::string Error;
  std::string Body;
  bool WasSent = false;  // the server may have heard the request, whatever has come back
};

// Sends JSON and fetches files over HTTPS, for what must stay secret on the way: neither the requests nor the
// answers are ever logged. Servers have to prove who they are, and plain HTTP is refused.
//
// Requests run by themselves, any number at once; Update, once per rendered frame, reports those that ended.
class TarnixHttpSocket {
 public:
  // Servers are trusted when the system's authorities vouch for them, or else those in the file (PEM) named
  // here: a test server's own.
  explicit TarnixHttpSocket(const std::string& additionalAuthorities = {});
  // Breaks off what is under way, without a word.
  ~TarnixHttpSocket();

  // Calls onSuccess with the answer's body when the response code is 200, and onFailure in every other case;
  // either may be empty. The text has to be ASCII: any other character is sent as a question mark. The
  // time-out is in seconds; 0 stands for half a minute.
  void Post(const std::string& url, std::string_view json,
            std::function<void(const std::string& body)> onSuccess,
            std::function<void(const HttpReply& reply)> onFailure, int timeout = 0);
  // Fetches a file in the same way.
  void Get(const std::string& url, std::function<void(const std::string& body)> onSuccess,
           std::function<void(const HttpReply& reply)> onFailure, int timeout = 0);

  void Update();

  // Requests of the whole program whose answers haven't arrived yet. For tests whose clock waits for them.
  static int CountUnderWay();

 private:
  struct Worker;
  struct Transfer;
  void Begin(std::unique_ptr<Transfer> transfer, const std::string& url, int timeout);
  std::unique_ptr<Worker> _worker;
};

}  // namespace nimbrel::core
