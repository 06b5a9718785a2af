/*
 * Starts a child by fork and execvp, with its output redirected, and collects its exit status by
 * waitpid. HasEnded, IsContent and the destructor share Wait, which remembers the end.
 */
#pragma once
#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <string>
#include <vector>

namespace nimbrel::tests {

// Another program, which ends with the test at the latest. What it says goes into a file.
class Process {
 public:
  Process(std::vector<std::string> command, const std::string& output, int input = STDIN_FILENO) {
    std::vector<char*> arguments;
    for (std::string& one : command) arguments.push_back(one.data());
    arguments.push_back(nullptr);
    _id = fork();
    if (_id != 0) return;
    // Covers a test that dies without running the destructor.
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    const int file = open(output.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
    dup2(input, STDIN_FILENO);
    dup2(file, STDOUT_FILENO);
    dup2(file, STDERR_FILENO);
    execvp(arguments[0], arguments.data());
    // Reached only when execvp fails; _exit leaves the parent's exit handlers and buffers alone.
    _exit(127);
  }
  Process(const Process&) = delete;
  ~Process() {
    if (HasEnded()) return;
    kill(_id, SIGKILL);
    waitpid(_id, nullptr, 0);
  }
  bool HasEnded() { return Wait(WNOHANG); }
  // Waits for its end.
  bool IsContent() { return Wait(0) && WIFEXITED(_status) && WEXITSTATUS(_status) == 0; }

 private:
  // Once collected, the id is not waited for again, and _status keeps its value.
  bool Wait(int how) { return _hasEnded = _hasEnded || waitpid(_id, &_status, how) == _id; }

  pid_t _id = 0;
  int _status = 0;
  bool _hasEnded = false;
};

}  // namespace nimbrel::tests
