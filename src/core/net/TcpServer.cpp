#include "core/net/TcpServer.h"

#include <linux/sockios.h>
#include <netinet/tcp.h>
#include <sys/ioctl.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <deque>
#include <map>
#include <mutex>
#include <unordered_map>

#include "core/net/Asio.h"
#include "core/net/FrameSplitter.h"
#include "core/net/Strangers.h"
#include "core/net/TcpListener.h"

namespace nimbrel::core {

using asio::ip::tcp;
using namespace std::chrono_literals;

namespace {

// An honest client says something every 50 s.
constexpr auto MostSilence = 150s;
// Whoever has merely come back has a new connection by then.
constexpr auto BenefitOfDoubt = 3s;
// The system ends a connection when what was sent isn't taken for so many milliseconds, those before
// included.
using EndsUnlessTaken = asio::detail::socket_option::integer<IPPROTO_TCP, TCP_USER_TIMEOUT>;
// For what was sent before a connection is closed.
constexpr auto Farewell = 2s;
// While so much of a client waits, nothing more is read from it; from a stranger while anything does.
constexpr std::size_t MostMessages = 32;
constexpr std::size_t MostBytes = 64 << 10;
constexpr int SystemBuffer = 128 << 10;

}  // namespace

// What the operations under way hold on to. Everything but the events belongs to the I/O thread.
struct TcpServer::House : std::enable_shared_from_this<House> {
  House(IoThread& io, const Logger& logger) : Log(logger), Listener(io, logger) {}

  void Admit(tcp::socket socket);
  void CloseAll();
  void BoundMemory();

  void Add(Event event, bool isKnown) {
    const std::lock_guard lock(EventsLock);
    Heard& heard = Events[event.Client];
    if (heard.Waiting.empty()) {
      auto& there = Speakers[event.From.Address];
      if (there.empty()) Turns.push_back(event.From.Address);
      there.push_back(event.Client);
    }
    // What a stranger said who is gone needs no answer.
    if (!event.Message && !isKnown) heard.Waiting.clear();
    heard.Bytes += event.Message ? event.Message->size() : 0;
    heard.Waiting.push_back(std::move(event));
  }
  bool IsBusyWith(ClientId client, bool isKnown) {
    const std::lock_guard lock(EventsLock);
    const auto heard = Events.find(client);
    return heard != Events.end() &&
           (!isKnown || heard->second.Waiting.size() >= MostMessages || heard->second.Bytes >= MostBytes);
  }

  const Logger& Log;
  OnceAMinute FullHouse;
  TcpListener Listener;
  std::map<ClientId, std::shared_ptr<Link>> Links;
  ClientId LastId = 0;
  std::size_t Waiting = 0;  // bytes for all clients

  struct Heard {
    std::deque<Event> Waiting;  // never empty
    std::size_t Bytes = 0;
  };
  std::mutex EventsLock;
  std::unordered_map<ClientId, Heard> Events;
  // Whoever opens many connections says no more than others. Clients with events, by their addresses, and
  // those addresses: each once.
  using Address = decltype(Endpoint::Address);
  std::map<Address, std::deque<ClientId>> Speakers;
  std::deque<Address> Turns;
};

struct TcpServer::Link : std::enable_shared_from_this<Link> {
  Link(std::shared_ptr<House> house, tcp::socket socket, Event about, std::size_t strangersBefore)
      : In(std::move(house)),
        Socket(std::move(socket)),
        Silence(Socket.get_executor()),
        Pause(Socket.get_executor()),
        Doubt(Socket.get_executor()),
        About(std::move(about)),
        From(About.From),
        StrangersBefore(strangersBefore) {}

  void Begin() {
    EndAfter(StrangersStay);
    Read();
  }
  void Welcome() {
    if (HasEnded || IsLeaving || std::exchange(IsKnown, true)) return;
    Splitter.SetMaxLength(MaxMessageLength);
    EndAfter(MostSilence);
    // What comes after the greeting needn't wait any longer.
    Pause.cancel();
  }
  void EndAfter(std::chrono::seconds time) {
    Silence.expires_after(time);
    Silence.async_wait([self = shared_from_this()](const asio::error_code& error) {
      if (!error) self->End();
    });
  }

  void Read() {
    if (In->IsBusyWith(About.Client, IsKnown)) {
      Pause.expires_after(10ms);
      return Pause.async_wait([self = shared_from_this()](const asio::error_code&) {
        if (!self->HasEnded) self->Read();
      });
    }
    Socket.async_read_some(asio::buffer(Buffer),
                           [self = shared_from_this()](const asio::error_code& error, std::size_t size) {
                             self->OnRead(error, size);
                           });
  }

  void OnRead(const asio::error_code& error, std::size_t size) {
    if (error || HasEnded) return End();
    if (IsLeaving) return;
    if (IsKnown) EndAfter(MostSilence);
    try {
      Splitter.Add({Buffer.data(), size}, [this](ByteView message) {
        Event event = About;
        event.Message.emplace(message.begin(), message.end());
        In->Add(std::move(event), IsKnown);
      });
    } catch (const FrameError& failure) {
      // Strangers could fill the log with it.
      if (IsKnown) In->Log.Warn("{0}: {1}", About.From.ToString(), failure.what());
      return End();
    }
    Read();
  }

  void Write(Bytes frame) {
    if (HasEnded || IsLeaving) return;
    Waiting += frame.size();
    In->Waiting += frame.size();
    Outgoing.push_back(std::move(frame));
    if (Waiting > MaxOutgoing) return GiveUp();
    if (!IsWriting) WriteNext();
    In->BoundMemory();
  }

  void GiveUp() {
    if (IsKnown) In->Log.Warn("{0} doesn't take its messages", About.From.ToString());
    End();
  }

  void WriteNext() {
    IsWriting = !Outgoing.empty();
    if (!IsWriting) {
      if (IsLeaving) End();
      return;
    }
    asio::async_write(Socket, asio::buffer(Outgoing.front()),
                      [self = shared_from_this()](const asio::error_code& error, std::size_t) {
                        if (error || self->HasEnded) return self->End();
                        self->Waiting -= self->Outgoing.front().size();
                        self->In->Waiting -= self->Outgoing.front().size();
                        self->Outgoing.pop_front();
                        self->WriteNext();
                      });
  }

  // Until everything has been taken: after that, the next tunnel may be as long as any other.
  void KeepDoubting() {
    Doubt.expires_after(BenefitOfDoubt);
    Doubt.async_wait([self = shared_from_this()](const asio::error_code& error) {
      if (error || self->HasEnded) return;
      int untaken = 0;
      ioctl(self->Socket.native_handle(), SIOCOUTQ, &untaken);
      asio::error_code ignored;
      self->Socket.set_option(EndsUnlessTaken(untaken > 0 ? 10'000 : 0), ignored);
      if (untaken > 0) self->KeepDoubting();
    });
  }

  void Leave() {
    IsLeaving = true;
    if (!IsWriting) return End();
    EndAfter(Farewell);
  }

  void End() {
    if (std::exchange(HasEnded, true)) return;
    In->Waiting -= Waiting;
    asio::error_code ignored;
    Socket.shutdown(tcp::socket::shutdown_both, ignored);
    Socket.close(ignored);
    Silence.cancel();
    Pause.cancel();
    Doubt.cancel();
    In->Add(About, IsKnown);
    In->Links.erase(About.Client);
  }

  const std::shared_ptr<House> In;
  tcp::socket Socket;
  asio::steady_timer Silence;
  asio::steady_timer Pause;
  asio::steady_timer Doubt;
  const Event About;
  const Endpoint From;
  const std::size_t StrangersBefore;
  bool IsKnown = false;
  FrameSplitter Splitter{MaxFirstLength};
  std::array<std::uint8_t, 4096> Buffer;
  std::deque<Bytes> Outgoing;
  std::size_t Waiting = 0;
  bool IsWriting = false;
  bool IsLeaving = false;
  bool HasEnded = false;
};

void TcpServer::House::Admit(tcp::socket socket) {
  asio::error_code gone;
  const auto from = socket.remote_endpoint(gone);
  if (gone) return;
  const auto at = socket.local_endpoint(gone);
  if (gone) return;
  socket.set_option(tcp::no_delay(true), gone);
  // Or the system would take megabytes more for each client that reads nothing.
  socket.set_option(asio::socket_base::send_buffer_size(SystemBuffer), gone);
  const Event about{++LastId, FromAsio(from.address(), from.port()), FromAsio(at.address(), at.port()),
                    std::nullopt};
  const auto strangers = MakeRoom(Links, MaxClients, about.From, Log, FullHouse);
  if (!strangers) return;
  (Links[about.Client] = std::make_shared<Link>(shared_from_this(), std::move(socket), about, *strangers))
      ->Begin();
}

void TcpServer::House::BoundMemory() {
  while (Waiting > MaxOutgoingOfAll) {
    const auto greediest =
        std::ranges::max_element(Links, {}, [](const auto& link) { return link.second->Waiting; });
    std::shared_ptr(greediest->second)->GiveUp();
  }
}

void TcpServer::House::CloseAll() {
  Listener.Close();
  while (!Links.empty()) {
    const auto link = Links.begin()->second;
    link->End();
  }
}

TcpServer::TcpServer(IoThread& io, const Logger& logger, const Endpoint& address)
    : _io(io), _house(std::make_shared<House>(io, logger)) {
  _house->Listener.Open(address);
  _io.Post([house = _house] {
    house->Listener.Accept([house](tcp::socket socket) { house->Admit(std::move(socket)); });
  });
}

TcpServer::~TcpServer() {
  _io.Run([this] { _house->CloseAll(); });
}

Endpoint TcpServer::GetAddress() const {
  return _house->Listener.GetAddress();
}

std::optional<TcpServer::Event> TcpServer::RemoveNextEvent() {
  const std::lock_guard lock(_house->EventsLock);
  if (_house->Turns.empty()) return std::nullopt;
  const auto there = _house->Speakers.find(_house->Turns.front());
  _house->Turns.pop_front();
  const ClientId client = there->second.front();
  there->second.pop_front();
  const auto heard = _house->Events.find(client);
  std::optional event(std::move(heard->second.Waiting.front()));
  heard->second.Waiting.pop_front();
  if (heard->second.Waiting.empty()) {
    _house->Events.erase(heard);
  } else {
    heard->second.Bytes -= event->Message ? event->Message->size() : 0;
    there->second.push_back(client);
  }
  if (there->second.empty()) {
    _house->Speakers.erase(there);
  } else {
    _house->Turns.push_back(there->first);
  }
  return event;
}

void TcpServer::Welcome(ClientId client) {
  _io.Post([house = _house, client] {
    const auto link = house->Links.find(client);
    if (link != house->Links.end()) link->second->Welcome();
  });
}

void TcpServer::Send(ClientId client, ByteView message) {
  _io.Post([house = _house, client, frame = FrameMessage(message)]() mutable {
    const auto link = house->Links.find(client);
    if (link != house->Links.end()) std::shared_ptr(link->second)->Write(std::move(frame));
  });
}

void TcpServer::DoubtLine(ClientId client) {
  _io.Post([house = _house, client] {
    const auto link = house->Links.find(client);
    if (link != house->Links.end()) link->second->KeepDoubting();
  });
}

void TcpServer::Close(ClientId client) {
  _io.Post([house = _house, client] {
    const auto link = house->Links.find(client);
    if (link != house->Links.end()) std::shared_ptr(link->second)->Leave();
  });
}

}  // namespace nimbrel::core
