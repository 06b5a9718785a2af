#pragma once
#include <memory>
#include <string>

namespace nimbrel::tests {

// The way from one phone to the servers, through this process. To the phone they are at the line's address,
// which takes the place of theirs wherever they name it, and has to be as long.
class PhoneLine {
 public:
  PhoneLine(const std::string& address, const std::string& servers);
  ~PhoneLine();

  // Hands on what has come from either side; false when that was nothing.
  bool Carry();

  // Nothing gets through any more, and nobody is told. Connections may outlive it, and get what was held up.
  void SetDead(bool isDead);

 private:
  struct Sockets;
  const std::unique_ptr<Sockets> _sockets;
};

}  // namespace nimbrel::tests
