#pragma once
#include <arpa/inet.h>
#include <linux/filter.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <filesystem>
#include <set>
#include <string>

namespace nimbrel::tests {

enum class Wires { Whole, OpenOnesDead, AllDead };

// The sockets of this process that lead from or to an address.
inline std::set<int> FindSockets(const std::string& address) {
  const auto leadsThere = [&](auto getName, int socket) {
    sockaddr_in name{};
    socklen_t size = sizeof name;
    return getName(socket, reinterpret_cast<sockaddr*>(&name), &size) == 0 && name.sin_family == AF_INET &&
           name.sin_addr.s_addr == inet_addr(address.c_str());
  };
  std::set<int> found;
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
    const int socket = std::stoi(entry.path().filename());
    if (leadsThere(getsockname, socket) || leadsThere(getpeername, socket)) found.insert(socket);
  }
  return found;
}

// What happens to them. On dead ones nothing arrives any more, and nobody is told.
inline void SetWires(const std::string& address, Wires wires, const std::set<int>& others) {
  const auto isOpen = [](int socket) {
    sockaddr_storage name{};
    socklen_t size = sizeof name;
    return getpeername(socket, reinterpret_cast<sockaddr*>(&name), &size) == 0;
  };
  sock_filter nothing[] = {{BPF_RET | BPF_K, 0, 0, 0}};
  const sock_fprog program = {1, nothing};
  for (const int socket : FindSockets(address)) {
    if (others.contains(socket)) continue;
    if (wires == Wires::Whole) {
      setsockopt(socket, SOL_SOCKET, SO_DETACH_FILTER, &program, sizeof program);
    } else if (wires == Wires::AllDead || isOpen(socket)) {
      setsockopt(socket, SOL_SOCKET, SO_ATTACH_FILTER, &program, sizeof program);
    }
  }
}

}  // namespace nimbrel::tests
