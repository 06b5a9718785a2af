/*
 * Runs the HTTPS client against a scripted server and against the project's own, over real TLS on
 * the loopback address. The client's callbacks fill a result while the test keeps calling Update;
 * the scripted server works on its own thread and records what it was sent. The fixture gathers
 * the log at its Trace level and checks at the end that the word "secret" isn't in it, which is
 * why bodies, answers and errors carry that word.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "core/log/Logger.h"
#include "core/net/Asio.h"
#include "core/net/Certificate.h"
#include "core/net/HttpsServer.h"
#include "core/net/TarnixHttpSocket.h"
#include "core/net/TcpStream.h"
#include "support/Network.h"
// Behind Asio.h, which says how the library is used.
#include <asio/ssl.hpp>

namespace {
using namespace nimbrel::core;
using asio::ip::tcp;
using nimbrel::tests::WaitFor;
using testing::HasSubstr;
using testing::Not;

// A server on 127.0.0.1 that vouches for itself with a fresh certificate, and answers each request with what
// comes next in Answers; an empty answer leaves the client waiting.
class RawHttpsServer {
 public:
  // The key file is needed only until the TLS context has read it; the certificate stays for
  // clients to trust. The thread starts last, when all it uses is ready. It accepts one connection
  // for each answer, so a test must make as many connections as it gives answers, then call Finish
  // once before the server goes away: a thread not joined would end the program.
  explicit RawHttpsServer(std::vector<std::string> answers) : _answers(std::move(answers)) {
    const std::string key = CertificateFile + ".key";
    MakeCertificate(CertificateFile, key, {"IP:127.0.0.1"});
    _tls.use_certificate_chain_file(CertificateFile);
    _tls.use_private_key_file(key, asio::ssl::context::pem);
    std::filesystem::remove(key);
    _thread = std::thread([this] {
      for (const std::string& answer : _answers) Serve(answer);
    });
  }
  ~RawHttpsServer() { std::filesystem::remove(CertificateFile); }

  std::string GetUrl() const {
    return "https://127.0.0.1:" + std::to_string(_acceptor.local_endpoint().port()) + "/";
  }

  const std::string CertificateFile = testing::TempDir() + "vexmoor-" + std::to_string(getpid()) + ".pem";

  // What the clients sent, once all of them are gone.
  const std::vector<std::string>& Finish() {
    _thread.join();
    return _requests;
  }

 private:
  // A failed handshake isn't checked by itself: the read after it fails too, and nothing is
  // recorded. The read stops at "end", the last value in the body that Http::Post sends.
  void Serve(const std::string& answer) {
    asio::ssl::stream<tcp::socket> client(_acceptor.accept(), _tls);
    asio::error_code error;
    client.handshake(asio::ssl::stream_base::server, error);
    std::string request;
    asio::read_until(client, asio::dynamic_buffer(request), "end", error);
    if (error) return;
    _requests.push_back(request);
    if (answer.empty()) {
      // Reads until the client hangs up, so the client has to give up by its own timeout.
      asio::read(client, asio::dynamic_buffer(request), error);
    } else {
      asio::write(client, asio::buffer(answer), error);
    }
  }

  const std::vector<std::string> _answers;
  std::vector<std::string> _requests;
  asio::io_context _context;
  asio::ssl::context _tls{asio::ssl::context::tls_server};
  // Port 0 lets the system pick a free one, which GetUrl reads back.
  tcp::acceptor _acceptor{_context, tcp::endpoint(asio::ip::address_v4::loopback(), 0)};
  std::thread _thread;
};

struct Http : testing::Test {
  Http() {
    setenv("no_proxy", "127.0.0.1", 1);
    Loggers::NetworkSocial.Level = LogLevel::Trace;
    SetLogOutput([this](LogSeverity, std::string_view line) { Log.append(line).append("\n"); });
  }
  ~Http() override {
    // Taken back before Log is destroyed, since the output function writes to it.
    SetLogOutput({});
    Loggers::NetworkSocial.Level = LogLevel::Info;
    EXPECT_THAT(Log, Not(HasSubstr("secret")));
  }

  // "body" or "code: body".
  std::string Post(TarnixHttpSocket& http, const std::string& url, int timeout = 0) {
    // Both callbacks write here. A failure without a code or a body still gives "0: ", which isn't
    // empty, so the wait ends.
    std::string result;
    http.Post(
        url, R"({"secret":"Zoë 🐻","t":"end"})", [&](const std::string& body) { result = body; },
        [&](const HttpReply& reply) { result = std::to_string(reply.ResponseCode) + ": " + reply.Body; },
        timeout);
    WaitFor([&] {
      http.Update();
      return !result.empty();
    });
    return result;
  }

  std::string Log;
};

TEST_F(Http, OnlyAWholeAnswerWithCode200Succeeds) {
  const std::string close = "Connection: close\r\nContent-Length: ";
  // The third answer promises 10 bytes and sends 3, so it counts as a failure with code 0 in spite
  // of its 200, and keeps "sec". The fourth is silence, met with a timeout.
  RawHttpsServer server({"HTTP/1.1 200 OK\r\n" + close + "10\r\n\r\nthe secret",
                         "HTTP/1.1 500 Broken\r\n" + close + "7\r\n\r\nsecret!",
                         "HTTP/1.1 200 OK\r\n" + close + "10\r\n\r\nsec", ""});
  TarnixHttpSocket http(server.CertificateFile);
  EXPECT_EQ(Post(http, server.GetUrl()), "the secret");
  EXPECT_EQ(Post(http, server.GetUrl()), "500: secret!");
  EXPECT_EQ(Post(http, server.GetUrl()), "0: sec");
  EXPECT_EQ(Post(http, server.GetUrl(), 1), "0: ");
  EXPECT_THAT(Log, HasSubstr("NetworkSocial:Network error: Timeout was reached, response code 0"));
  const std::string& request = server.Finish().at(0);
  EXPECT_THAT(request, HasSubstr("Content-Type: application/json\r\n"));
  EXPECT_THAT(request, Not(HasSubstr("Expect")));
  // Each character outside ASCII becomes one question mark, however many bytes it has: two for ë,
  // four for the bear.
  EXPECT_THAT(request, HasSubstr(R"({"secret":"Zo? ?","t":"end"})"));
}

TEST_F(Http, OurOwnServerAnswersWhatItCanRead) {
  const std::string certificate = testing::TempDir() + "vexmoor-own-" + std::to_string(getpid()) + ".pem";
  MakeCertificate(certificate, certificate + ".key", {"IP:127.0.0.1"});
  IoThread io;
  std::string asked;
  HttpsServer server(io, Loggers::NetworkSocial, Endpoint::FromText("127.0.0.1", 0), certificate,
                     certificate + ".key", [&](const std::string& body, const Endpoint&) -> std::string {
                       asked = body;
                       // Short bodies make the handler throw, which the client sees as 400; the
                       // error's text must stay out of the log.
                       if (body.size() < 100) throw std::runtime_error("secret");
                       return body;
                     });
  TarnixHttpSocket http(certificate);
  const std::string url = "https://" + server.GetAddress().ToString();
  const auto post = [&](const std::string& body) {
    std::string result;
    http.Post(
        url, body, [&](const std::string& reply) { result = "200: " + reply; },
        [&](const HttpReply& reply) { result = std::to_string(reply.ResponseCode); });
    WaitFor([&] {
      server.Update();
      http.Update();
      return !result.empty();
    });
    return result;
  };
  EXPECT_EQ(post("{}"), "400");
  EXPECT_EQ(asked, "{}");
  const std::string longest(HttpsServer::MaxRequestLength, 'a');
  EXPECT_EQ(post(longest), "200: " + longest);
  // One byte over the limit gets no answer at all, hence code 0 and not an HTTP error.
  EXPECT_EQ(post(longest + "a"), "0");
  EXPECT_EQ(post(std::string(8 << 20, 'a')), "0") << "the server hangs up while it is still being written to";

  // Many who connect and stay silent keep nobody out.
  std::vector<std::unique_ptr<TcpStream>> silent;
  const ManualClock time;
  // All 150 streams stay open to the end of the test and send nothing, so the last post has to get
  // through beside them.
  for (int i = 0; i < 150; ++i) {
    silent.push_back(std::make_unique<TcpStream>(io, time, Loggers::NetworkSocial, "127.0.0.1",
                                                 server.GetAddress().Port, TcpStream::UpWith::Connection));
    silent.back()->Connect({});
    WaitFor([&] { return silent.back()->IsConnected(); });
  }
  EXPECT_EQ(post(longest), "200: " + longest);
  std::filesystem::remove(certificate);
  std::filesystem::remove(certificate + ".key");
}

TEST_F(Http, TellsNothingToServersThatNobodyVouchesFor) {
  RawHttpsServer server({""});
  TarnixHttpSocket http;
  // This client isn't given the certificate, so the handshake fails before any request is sent.
  // The second URL is refused for its plain http, and the server, which expects one connection,
  // can finish.
  EXPECT_EQ(Post(http, server.GetUrl()), "0: ");
  EXPECT_EQ(Post(http, "http://127.0.0.1:1/"), "0: ");
  EXPECT_THAT(Log, HasSubstr("Network error: Unsupported protocol"));
  EXPECT_TRUE(server.Finish().empty());
}

}  // namespace
