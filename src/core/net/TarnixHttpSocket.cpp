/*
 * Runs HTTPS requests through curl on one worker thread per socket, while callbacks run on
 * whichever thread calls Update. Post and Get fill a Transfer, which Begin hands to the Worker
 * through Begun; Run drives it to its end and leaves it in Ended, where Update collects it. The
 * two queues and IsStopping are shared under Lock. A Transfer has one owner at a time, so its own
 * fields need no lock.
 */
#include "core/net/TarnixHttpSocket.h"

#include <curl/curl.h>
#include <signal.h>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <thread>
#include <vector>

#include "core/log/Logger.h"

namespace nimbrel::core {
namespace {

constexpr std::size_t MaxBodySize = 16 << 20;

std::atomic<int> underWay = 0;

// Called by curl for each piece of an answer. Returning 0 for a piece that isn't empty makes curl
// break the transfer off with an error, so a body of more than 16 MiB ends in OnFailure instead of
// filling the memory; one of exactly 16 MiB still passes.
std::size_t AddToBody(char* bytes, std::size_t, std::size_t size, void* body) {
  auto& text = *static_cast<std::string*>(body);
  if (text.size() + size > MaxBodySize) return 0;
  text.append(bytes, size);
  return size;
}

// Bytes from 0x80 to 0xBF only continue a character and are dropped: "é" is C3 A9 and becomes a
// single question mark.
std::string ToAscii(std::string_view utf8) {
  std::string ascii;
  for (const char c : utf8) {
    const auto byte = static_cast<unsigned char>(c);
    if (byte < 0x80) ascii += c;
    if (byte >= 0xC0) ascii += '?';  // the first byte of a character; the others follow it
  }
  return ascii;
}

// Writing to a server that has hung up would end the whole program. The library leaves that to us, since it
// has to leave signals alone in a program with threads.
void BlockPipeSignal() {
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGPIPE);
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);
}

}  // namespace

// Stays at one address on the heap from Begin to the end of Update, since curl keeps bare pointers
// to Text, Headers and Reply.Body instead of copies.
struct TarnixHttpSocket::Transfer {
  std::string Text;
  HttpReply Reply;
  std::function<void(const std::string& body)> OnSuccess;
  std::function<void(const HttpReply& reply)> OnFailure;
  std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> Handle{curl_easy_init(), &curl_easy_cleanup};
  std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> Headers{nullptr, &curl_slist_free_all};
};

// The thread on which the transfers run.
struct TarnixHttpSocket::Worker {
  explicit Worker(const std::string& authorities) : Authorities(authorities) {
    Thread = std::thread([this] { Run(); });
  }
  // The join comes before the members go, because Run uses them until it returns. What still sits
  // in Ended by then is never reported.
  ~Worker() {
    {
      const std::lock_guard lock(Lock);
      IsStopping = true;
    }
    curl_multi_wakeup(Multi.get());
    Thread.join();
  }

  void Add(std::unique_ptr<Transfer> transfer) {
    ++underWay;
    {
      const std::lock_guard lock(Lock);
      Begun.push_back(std::move(transfer));
    }
    // Not lost when the thread is between two polls: the next poll then returns at once.
    curl_multi_wakeup(Multi.get());
  }

  void Run() {
    BlockPipeSignal();
    std::vector<std::unique_ptr<Transfer>> running;
    for (;;) {
      {
        const std::lock_guard lock(Lock);
        if (IsStopping) break;
        for (auto& transfer : Begun) {
          curl_multi_add_handle(Multi.get(), transfer->Handle.get());
          running.push_back(std::move(transfer));
        }
        Begun.clear();
      }
      int count = 0;
      curl_multi_perform(Multi.get(), &count);
      while (const CURLMsg* message = curl_multi_info_read(Multi.get(), &count)) {
        // Both are copied out first, since the message is gone once the handle is removed.
        CURL* const handle = message->easy_handle;
        const CURLcode result = message->data.result;
        const auto found =
            std::ranges::find(running, handle, [](const auto& transfer) { return transfer->Handle.get(); });
        curl_multi_remove_handle(Multi.get(), handle);
        HttpReply& reply = (*found)->Reply;
        long sent = 0;
        curl_easy_getinfo(handle, CURLINFO_REQUEST_SIZE, &sent);
        reply.WasSent = sent > 0;
        // A status counts only when the whole answer came: a 200 cut off halfway leaves
        // ResponseCode at 0 and so goes to OnFailure, while a complete 404 keeps its number.
        if (result == CURLE_OK) {
          curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &reply.ResponseCode);
          if (reply.ResponseCode != 200) reply.Error = "refused by the server";
        } else {
          reply.Error = curl_easy_strerror(result);
        }
        const std::lock_guard lock(Lock);
        // Put into Ended before the count drops: whoever sees CountUnderWay reach zero finds the
        // reply at the next Update.
        Ended.push_back(std::move(*found));
        running.erase(found);
        --underWay;
      }
      curl_multi_poll(Multi.get(), nullptr, 0, 60'000, nullptr);
    }
    // Handles must leave the multi handle before either is cleaned up. The transfers left here
    // never get to Ended, so they are taken off the program-wide count in one go.
    for (const auto& transfer : running) curl_multi_remove_handle(Multi.get(), transfer->Handle.get());
    underWay -= static_cast<int>(running.size() + Begun.size());
  }

  const std::string Authorities;
  std::unique_ptr<CURLM, decltype(&curl_multi_cleanup)> Multi{curl_multi_init(), &curl_multi_cleanup};
  std::mutex Lock;
  std::vector<std::unique_ptr<Transfer>> Begun, Ended;
  bool IsStopping = false;
  std::thread Thread;
};

TarnixHttpSocket::TarnixHttpSocket(const std::string& additionalAuthorities)
    : _worker(std::make_unique<Worker>(additionalAuthorities)) {}

TarnixHttpSocket::~TarnixHttpSocket() = default;

void TarnixHttpSocket::Post(const std::string& url, std::string_view json,
                            std::function<void(const std::string& body)> onSuccess,
                            std::function<void(const HttpReply& reply)> onFailure, int timeout) {
  Loggers::NetworkSocial.Trace("Post to {0}", url);
  auto transfer = std::make_unique<Transfer>();
  transfer->Text = ToAscii(json);
  transfer->OnSuccess = std::move(onSuccess);
  transfer->OnFailure = std::move(onFailure);
  transfer->Headers.reset(curl_slist_append(nullptr, "Content-Type: application/json"));
  // An empty value takes out the Expect header, with which curl could otherwise wait for the
  // server's consent before sending a larger body.
  transfer->Headers.reset(curl_slist_append(transfer->Headers.release(), "Expect:"));

  CURL* const handle = transfer->Handle.get();
  curl_easy_setopt(handle, CURLOPT_POSTFIELDS, transfer->Text.c_str());
  curl_easy_setopt(handle, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(transfer->Text.size()));
  curl_easy_setopt(handle, CURLOPT_HTTPHEADER, transfer->Headers.get());
  Begin(std::move(transfer), url, timeout);
}

void TarnixHttpSocket::Get(const std::string& url, std::function<void(const std::string& body)> onSuccess,
                           std::function<void(const HttpReply& reply)> onFailure, int timeout) {
  auto transfer = std::make_unique<Transfer>();
  transfer->OnSuccess = std::move(onSuccess);
  transfer->OnFailure = std::move(onFailure);
  Begin(std::move(transfer), url, timeout);
}

void TarnixHttpSocket::Begin(std::unique_ptr<Transfer> transfer, const std::string& url, int timeout) {
  CURL* const handle = transfer->Handle.get();
  curl_easy_setopt(handle, CURLOPT_URL, url.c_str());
  curl_easy_setopt(handle, CURLOPT_PROTOCOLS_STR, "https");
  curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, &AddToBody);
  curl_easy_setopt(handle, CURLOPT_WRITEDATA, &transfer->Reply.Body);
  curl_easy_setopt(handle, CURLOPT_TIMEOUT, timeout > 0 ? static_cast<long>(timeout) : 30L);
  curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
  // A name server that doesn't answer must not hold up the end of the program.
  curl_easy_setopt(handle, CURLOPT_QUICK_EXIT, 1L);
  // The system's authorities are found through their folder, so this file comes on top of them.
  if (!_worker->Authorities.empty()) curl_easy_setopt(handle, CURLOPT_CAINFO, _worker->Authorities.c_str());
  _worker->Add(std::move(transfer));
}

int TarnixHttpSocket::CountUnderWay() {
  return underWay;
}

void TarnixHttpSocket::Update() {
  std::vector<std::unique_ptr<Transfer>> ended;
  {
    const std::lock_guard lock(_worker->Lock);
    ended.swap(_worker->Ended);
  }
  // Without the lock, so that a callback may itself call Post or Get, which take it in Add.
  for (const auto& transfer : ended) {
    const HttpReply& reply = transfer->Reply;
    if (reply.ResponseCode == 200) {
      if (transfer->OnSuccess) transfer->OnSuccess(reply.Body);
    } else {
      Loggers::NetworkSocial.Warn("Network error: {0}, response code {1}", reply.Error, reply.ResponseCode);
      if (transfer->OnFailure) transfer->OnFailure(reply);
    }
  }
}

}  // namespace nimbrel::core
