#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

#include <cstdlib>
#include <filesystem>

#include "core/log/Logger.h"
#include "core/net/Asio.h"
#include "core/net/TarnixHttpSocket.h"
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
class HttpsServer {
 public:
  explicit HttpsServer(std::vector<std::string> answers) : _answers(std::move(answers)) {
    MakeCertificate();
    _thread = std::thread([this] {
      for (const std::string& answer : _answers) Serve(answer);
    });
  }
  ~HttpsServer() { std::filesystem::remove(CertificateFile); }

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
  void MakeCertificate() {
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(EVP_EC_gen("P-256"), &EVP_PKEY_free);
    const std::unique_ptr<X509, decltype(&X509_free)> certificate(X509_new(), &X509_free);
    X509_set_version(certificate.get(), 2);
    X509_gmtime_adj(X509_getm_notBefore(certificate.get()), -3600);
    X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 3600);
    X509_NAME* const subject = X509_get_subject_name(certificate.get());
    X509_NAME_add_entry_by_txt(subject, "CN", MBSTRING_ASC, reinterpret_cast<const std::uint8_t*>("test"), -1,
                               -1, 0);
    X509_set_issuer_name(certificate.get(), subject);
    X509_set_pubkey(certificate.get(), key.get());
    const std::unique_ptr<X509_EXTENSION, decltype(&X509_EXTENSION_free)> name(
        X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, "IP:127.0.0.1"), &X509_EXTENSION_free);
    X509_add_ext(certificate.get(), name.get(), -1);
    X509_sign(certificate.get(), key.get(), EVP_sha256());

    const std::unique_ptr<std::FILE, decltype(&std::fclose)> file(std::fopen(CertificateFile.c_str(), "w"),
                                                                  &std::fclose);
    PEM_write_X509(file.get(), certificate.get());
    SSL_CTX_use_certificate(_tls.native_handle(), certificate.get());
    SSL_CTX_use_PrivateKey(_tls.native_handle(), key.get());
  }

  void Serve(const std::string& answer) {
    asio::ssl::stream<tcp::socket> client(_acceptor.accept(), _tls);
    asio::error_code error;
    client.handshake(asio::ssl::stream_base::server, error);
    std::string request;
    asio::read_until(client, asio::dynamic_buffer(request), "end", error);
    if (error) return;
    _requests.push_back(request);
    if (answer.empty()) {
      asio::read(client, asio::dynamic_buffer(request), error);
    } else {
      asio::write(client, asio::buffer(answer), error);
    }
  }

  const std::vector<std::string> _answers;
  std::vector<std::string> _requests;
  asio::io_context _context;
  asio::ssl::context _tls{asio::ssl::context::tls_server};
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
    SetLogOutput({});
    Loggers::NetworkSocial.Level = LogLevel::Info;
    EXPECT_THAT(Log, Not(HasSubstr("secret")));
  }

  // "body" or "code: body".
  std::string Post(TarnixHttpSocket& http, const std::string& url, int timeout = 0) {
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
  HttpsServer server({"HTTP/1.1 200 OK\r\n" + close + "10\r\n\r\nthe secret",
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
  EXPECT_THAT(request, HasSubstr(R"({"secret":"Zo? ?","t":"end"})"));
}

TEST_F(Http, TellsNothingToServersThatNobodyVouchesFor) {
  HttpsServer server({""});
  TarnixHttpSocket http;
  EXPECT_EQ(Post(http, server.GetUrl()), "0: ");
  EXPECT_EQ(Post(http, "http://127.0.0.1:1/"), "0: ");
  EXPECT_THAT(Log, HasSubstr("Network error: Unsupported protocol"));
  EXPECT_TRUE(server.Finish().empty());
}

}  // namespace
