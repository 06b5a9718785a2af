#include "core/net/HttpsServer.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <deque>
#include <map>
#include <mutex>
#include <optional>

#include "core/net/Asio.h"
#include "core/net/Strangers.h"
#include "core/net/TcpListener.h"
// Behind Asio.h, which says how the library is used.
#include <asio/ssl.hpp>

namespace nimbrel::core {

using asio::ip::tcp;
using namespace std::chrono_literals;

namespace {

// For the answer, and the way to whoever asked.
constexpr auto MostTime = 20s;
constexpr std::size_t MostExchanges = 100;

// What is asked for by GET; empty for anything else.
std::string ReadPath(const std::string& header) {
  constexpr std::string_view get = "GET ";
  return header.starts_with(get) ? header.substr(get.size(), header.find(' ', get.size()) - get.size()) : "";
}

// The length that the header announces. Nothing when this is no request that can be answered.
std::optional<std::size_t> ReadHeader(std::string header) {
  std::ranges::transform(header, header.begin(),
                         [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; });
  constexpr std::string_view name = "\r\ncontent-length:";
  const auto found = header.find(name);
  if (!header.starts_with("post ") || found == std::string::npos) return std::nullopt;
  const auto start = header.find_first_not_of(' ', found + name.size());
  std::size_t length = 0;
  const auto [end, error] = std::from_chars(header.data() + start, header.data() + header.size(), length);
  if (error != std::errc() || *end != '\r' || length > HttpsServer::MaxRequestLength) return std::nullopt;
  return length;
}

}  // namespace

// Belongs to the I/O thread, but for the waiting exchanges.
struct HttpsServer::House : std::enable_shared_from_this<House> {
  House(IoThread& io, const Logger& logger) : Log(logger), Listener(io, logger) {}

  void Admit(tcp::socket socket);

  const Logger& Log;
  OnceAMinute FullHouse;
  asio::ssl::context Tls{asio::ssl::context::tls_server};
  TcpListener Listener;
  std::map<std::int64_t, std::shared_ptr<Exchange>> Exchanges;  // by their numbers
  std::int64_t LastNumber = 0;

  std::mutex WaitingLock;
  std::deque<std::shared_ptr<Exchange>> Waiting;
};

struct HttpsServer::Exchange : std::enable_shared_from_this<Exchange> {
  Exchange(std::shared_ptr<House> house, tcp::socket socket, std::int64_t number, const Endpoint& from,
           std::size_t strangersBefore)
      : In(std::move(house)),
        Stream(std::move(socket), In->Tls),
        Limit(Stream.get_executor()),
        Number(number),
        From(from),
        StrangersBefore(strangersBefore) {}

  void EndAfter(std::chrono::seconds time) {
    Limit.expires_after(time);
    Limit.async_wait([self = shared_from_this()](const asio::error_code& error) {
      if (!error) self->End();
    });
  }

  void Begin() {
    EndAfter(StrangersStay);
    Stream.async_handshake(asio::ssl::stream_base::server,
                           [self = shared_from_this()](const asio::error_code& error) {
                             if (error) return self->End();
                             self->ReadHead();
                           });
  }

  void ReadHead() {
    asio::async_read_until(Stream, asio::dynamic_buffer(Text, MaxRequestLength), "\r\n\r\n",
                           [self = shared_from_this()](const asio::error_code& error, std::size_t size) {
                             if (error) return self->End();
                             self->Path = ReadPath(self->Text);
                             if (!self->Path.empty()) return self->Wait();
                             const auto length = ReadHeader(self->Text.substr(0, size));
                             if (!length) return self->End();
                             self->Text.erase(0, size);
                             self->ReadBody(*length);
                           });
  }

  void ReadBody(std::size_t length) {
    const std::size_t missing = length - std::min(length, Text.size());
    asio::async_read(Stream, asio::dynamic_buffer(Text), asio::transfer_exactly(missing),
                     [self = shared_from_this()](const asio::error_code& error, std::size_t) {
                       error ? self->End() : self->Wait();
                     });
  }

  void Wait() {
    IsKnown = true;
    EndAfter(MostTime);
    const std::lock_guard lock(In->WaitingLock);
    In->Waiting.push_back(shared_from_this());
  }

  void Reply(int code, const std::string& body) {
    Text = fmt::format(
        "HTTP/1.1 {0} {1}\r\nContent-Type: application/json\r\nContent-Length: {2}\r\nConnection: "
        "close\r\n\r\n{3}",
        code,
        code == 200   ? "OK"
        : code == 404 ? "Not Found"
                      : "Bad Request",
        body.size(), body);
    asio::async_write(Stream, asio::buffer(Text),
                      [self = shared_from_this()](const asio::error_code& error, std::size_t) {
                        if (error) return self->End();
                        self->IsKnown = false;  // Only a farewell is missing.
                        self->Stream.async_shutdown([self](const asio::error_code&) { self->End(); });
                      });
  }

  void End() {
    asio::error_code ignored;
    Stream.lowest_layer().close(ignored);
    Limit.cancel();
    In->Exchanges.erase(Number);
  }

  const std::shared_ptr<House> In;
  asio::ssl::stream<tcp::socket> Stream;
  asio::steady_timer Limit;
  const std::int64_t Number;
  const Endpoint From;
  const std::size_t StrangersBefore;
  bool IsKnown = false;  // the request is there
  std::string Path;      // of a file
  std::string Text;      // first the request, then the answer
};

void HttpsServer::House::Admit(tcp::socket socket) {
  asio::error_code gone;
  const auto address = socket.remote_endpoint(gone);
  if (gone) return;
  const Endpoint from = FromAsio(address.address(), address.port());
  const auto strangers = MakeRoom(Exchanges, MostExchanges, from, Log, FullHouse);
  if (!strangers) return;
  const std::int64_t number = ++LastNumber;
  (Exchanges[number] =
       std::make_shared<Exchange>(shared_from_this(), std::move(socket), number, from, *strangers))
      ->Begin();
}

HttpsServer::HttpsServer(IoThread& io, const Logger& logger, const Endpoint& address,
                         const std::string& certificateFile, const std::string& keyFile, Answer answer,
                         FindFile findFile)
    : _io(io),
      _answer(std::move(answer)),
      _findFile(std::move(findFile)),
      _house(std::make_shared<House>(io, logger)) {
  _house->Tls.use_certificate_chain_file(certificateFile);
  _house->Tls.use_private_key_file(keyFile, asio::ssl::context::pem);
  _house->Listener.Open(address);
  _io.Post([house = _house] {
    house->Listener.Accept([house](tcp::socket socket) { house->Admit(std::move(socket)); });
  });
}

HttpsServer::~HttpsServer() {
  _io.Run([this] {
    _house->Listener.Close();
    while (!_house->Exchanges.empty()) std::shared_ptr(_house->Exchanges.begin()->second)->End();
  });
  const std::lock_guard lock(_house->WaitingLock);
  _house->Waiting.clear();
}

Endpoint HttpsServer::GetAddress() const {
  return _house->Listener.GetAddress();
}

void HttpsServer::Update(const std::function<bool()>& isKept) {
  std::deque<std::shared_ptr<Exchange>> waiting;
  {
    const std::lock_guard lock(_house->WaitingLock);
    waiting.swap(_house->Waiting);
  }
  struct Reply {
    int Code = 200;
    std::string Text;
  };
  std::vector<Reply> replies;
  for (const auto& exchange : waiting) {
    Reply& reply = replies.emplace_back();
    try {
      if (exchange->Path.empty()) {
        reply.Text = _answer(exchange->Text, exchange->From);
      } else if (const auto file = _findFile ? _findFile(exchange->Path) : std::nullopt) {
        reply.Text = *file;
      } else {
        reply.Code = 404;
      }
    } catch (const std::exception&) {
      reply.Code = 400;
    }
  }
  if (isKept && !isKept()) replies.assign(waiting.size(), {400, ""});
  for (std::size_t i = 0; i < waiting.size(); ++i) {
    _io.Post(
        [exchange = waiting[i], reply = std::move(replies[i])] { exchange->Reply(reply.Code, reply.Text); });
  }
}

}  // namespace nimbrel::core
