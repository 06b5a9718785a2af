#include "tests/practice/PhoneLine.h"

#include <poll.h>

#include <array>
#include <list>
#include <map>
#include <string_view>
#include <utility>

#include "core/net/Asio.h"
#include "records/servers/Ports.h"

namespace nimbrel::tests {

using asio::ip::tcp, asio::ip::udp;
using vexmoor::records::Ports;

struct PhoneLine::Sockets {
  struct Call {
    tcp::socket Phone, Servers;
  };

  Sockets(const std::string& address, const std::string& servers) : Address(address), Servers(servers) {
    for (tcp::acceptor* const door : {&Social, &Party}) {
      const std::uint16_t port = door == &Social ? Ports::Social : Ports::Party;
      door->open(tcp::v4());
      core::KeepFromOtherPrograms(*door);
      door->set_option(tcp::acceptor::reuse_address(true));
      door->bind({asio::ip::make_address(address), port});
      door->listen();
      door->non_blocking(true);
    }
    Match.open(udp::v4());
    core::KeepFromOtherPrograms(Match);
    Match.bind({asio::ip::make_address(address), Ports::Match});
    Match.non_blocking(true);
  }

  bool Admit(tcp::acceptor& door) {
    asio::error_code error;
    tcp::socket phone = door.accept(error);
    if (error) return false;
    // It has given up while the line was dead.
    pollfd end{phone.native_handle(), POLLRDHUP, 0};
    if (poll(&end, 1, 0) > 0) return true;
    tcp::socket servers(Context);
    servers.connect({asio::ip::make_address(Servers), door.local_endpoint().port()}, error);
    if (error) return true;
    for (tcp::socket* const one : {&phone, &servers}) {
      core::KeepFromOtherPrograms(*one);
      one->set_option(tcp::no_delay(true));
      one->non_blocking(true);
    }
    Calls.push_back({std::move(phone), std::move(servers)});
    return true;
  }

  // False when the connection has ended.
  static bool Pass(tcp::socket& from, tcp::socket& to, std::string_view name, std::string_view newName,
                   bool& hasMoved) {
    std::array<char, 65536> buffer;
    asio::error_code error;
    while (const std::size_t size = from.read_some(asio::buffer(buffer), error)) {
      hasMoved = true;
      std::string text(buffer.data(), size);
      for (std::size_t at = 0; (at = text.find(name, at)) != std::string::npos;)
        text.replace(at, name.size(), newName);
      asio::write(to, asio::buffer(text), error);
      if (error) return false;
    }
    return error == asio::error::would_block;
  }

  bool PassDatagrams() {
    std::array<char, 65536> buffer;
    bool hasMoved = false;
    asio::error_code error;
    udp::endpoint from;
    while (const std::size_t size = Match.receive_from(asio::buffer(buffer), from, 0, error)) {
      hasMoved = true;
      auto way = Players.find(from);
      if (way == Players.end()) {
        way = Players.emplace(from, udp::socket(Context, udp::v4())).first;
        core::KeepFromOtherPrograms(way->second);
        way->second.connect({asio::ip::make_address(Servers), Ports::Match});
        way->second.non_blocking(true);
      }
      if (!IsDead) way->second.send(asio::buffer(buffer, size), 0, error);
    }
    for (auto& [phone, way] : Players) {
      while (const std::size_t size = way.receive(asio::buffer(buffer), 0, error)) {
        hasMoved = true;
        if (!IsDead) Match.send_to(asio::buffer(buffer, size), phone, 0, error);
      }
    }
    return hasMoved;
  }

  const std::string Address, Servers;
  asio::io_context Context;
  tcp::acceptor Social{Context}, Party{Context};
  udp::socket Match{Context};
  std::list<Call> Calls;
  std::map<udp::endpoint, udp::socket> Players;  // by the phone's end
  bool IsDead = false;
};

PhoneLine::PhoneLine(const std::string& address, const std::string& servers)
    : _sockets(std::make_unique<Sockets>(address, servers)) {}

PhoneLine::~PhoneLine() = default;

void PhoneLine::SetDead(bool isDead) {
  _sockets->IsDead = isDead;
}

bool PhoneLine::Carry() {
  Sockets& all = *_sockets;
  bool hasMoved = all.PassDatagrams();
  if (all.IsDead) return hasMoved;
  for (tcp::acceptor* const door : {&all.Social, &all.Party}) {
    while (all.Admit(*door)) hasMoved = true;
  }
  std::erase_if(all.Calls, [&](Sockets::Call& call) {
    return !Sockets::Pass(call.Phone, call.Servers, all.Address, all.Servers, hasMoved) ||
           !Sockets::Pass(call.Servers, call.Phone, all.Servers, all.Address, hasMoved);
  });
  return hasMoved;
}

}  // namespace nimbrel::tests
