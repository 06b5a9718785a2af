#pragma once
#include <arpa/inet.h>
#include <linux/filter.h>
#include <linux/sockios.h>
#include <netinet/in.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <set>
#include <string>

namespace nimbrel::tests {

enum class Wires { Whole, OpenOnesDead, OpenOnesCut, AllDead };

// By getsockname or getpeername.
inline bool IsAt(const std::string& address, int socket, decltype(getpeername) getName) {
  sockaddr_in name{};
  socklen_t size = sizeof name;
  return getName(socket, reinterpret_cast<sockaddr*>(&name), &size) == 0 && name.sin_family == AF_INET &&
         name.sin_addr.s_addr == inet_addr(address.c_str());
}

// The sockets of this process that lead from or to an address.
inline std::set<int> FindSockets(const std::string& address) {
  std::set<int> found;
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
    const int socket = std::stoi(entry.path().filename());
    if (IsAt(address, socket, getsockname) || IsAt(address, socket, getpeername)) found.insert(socket);
  }
  return found;
}

// What happens to them. On dead ones nothing arrives any more, and nobody is told. Of cut ones the clients
// are told: a phone that changes its network ends its connections by itself.
inline void SetWires(const std::string& address, Wires wires, const std::set<int>& others) {
  const auto isOpen = [](int socket) {
    sockaddr_storage name{};
    socklen_t size = sizeof name;
    return getpeername(socket, reinterpret_cast<sockaddr*>(&name), &size) == 0;
  };
  sock_filter nothing[] = {{BPF_RET | BPF_K, 0, 0, 0}};
  const sock_fprog program = {1, nothing};
  std::set<int> sockets = FindSockets(address);
  for (const int other : others) sockets.erase(other);
  for (const int socket : sockets) {
    if (wires == Wires::Whole) {
      setsockopt(socket, SOL_SOCKET, SO_DETACH_FILTER, &program, sizeof program);
    } else if (wires == Wires::AllDead || isOpen(socket)) {
      setsockopt(socket, SOL_SOCKET, SO_ATTACH_FILTER, &program, sizeof program);
    }
  }
  if (wires != Wires::OpenOnesCut) return;
  const sockaddr nobody{};
  for (const int socket : sockets) {
    if (IsAt(address, socket, getpeername)) connect(socket, &nobody, sizeof nobody);
  }
}

// Until all that was sent has arrived, for a few seconds at the most: some ends may have gone.
inline void AwaitLost(const std::string& address) {
  const auto isUnderWay = [](int socket) {
    int type = 0, bytes = 0;
    socklen_t size = sizeof type;
    return getsockopt(socket, SOL_SOCKET, SO_TYPE, &type, &size) == 0 && type == SOCK_STREAM &&
           ioctl(socket, SIOCOUTQ, &bytes) == 0 && bytes > 0;
  };
  for (int i = 0; i < 5000 && std::ranges::any_of(FindSockets(address), isUnderWay); ++i) usleep(1000);
}

}  // namespace nimbrel::tests
