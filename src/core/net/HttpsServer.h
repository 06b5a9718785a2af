#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "core/log/Logger.h"
#include "core/net/Endpoint.h"
#include "core/net/IoThread.h"

namespace nimbrel::core {

// The other end of TarnixHttpSocket: answers JSON that is posted over HTTPS, and hands out files. One request
// for each connection; whatever is no such request gets no answer. Neither requests nor answers are ever
// logged.
class HttpsServer {
 public:
  // From a request's body to the answer's. What it throws is answered with the code 400.
  using Answer = std::function<std::string(const std::string& body, const Endpoint& from)>;
  // From "/name" to what the file holds; nothing for one that doesn't exist.
  using FindFile = std::function<std::optional<std::string>(const std::string& path)>;

  // Whoever asks is a stranger.
  static constexpr std::size_t MaxRequestLength = 8 << 10;

  // The files (PEM) with the server's certificate and its key. Throws std::system_error when they can't be
  // used, or the port is taken; port 0 finds a free one.
  HttpsServer(IoThread& io, const Logger& logger, const Endpoint& address, const std::string& certificateFile,
              const std::string& keyFile, Answer answer, FindFile findFile = {});
  ~HttpsServer();

  Endpoint GetAddress() const;

  // Answers what has come in, on this thread. `isKept` is asked when all is done, before the first answer
  // leaves; if not, they have failed.
  void Update(const std::function<bool()>& isKept = {});

 private:
  struct Exchange;
  struct House;

  IoThread& _io;
  const Answer _answer;
  const FindFile _findFile;
  const std::shared_ptr<House> _house;
};

}  // namespace nimbrel::core
