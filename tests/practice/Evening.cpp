#include "tests/practice/Evening.h"

#include <fmt/format.h>
#include <sys/socket.h>

#include <array>
#include <fstream>
#include <map>
#include <sstream>

#include "core/Files.h"
#include "core/log/Logger.h"
#include "gameplay/GameController.h"
#include "model/GameStateData.h"
#include "network/SocialServerModule.h"
#include "platform/device/Device.h"
#include "platform/input/Input.h"
#include "platform/objects/Scene.h"
#include "scenes/GameStart.h"
#include "support/Buttons.h"
#include "support/ClientTest.h"
#include "tests/practice/GameProcess.h"

namespace nimbrel::tests {
namespace {

using platform::Input;
using platform::Node;

// Both ends of the pipe keep messages apart.
void SendWord(int pipe, const std::string& word) {
  send(pipe, word.data(), word.size(), MSG_NOSIGNAL);
}
// Nothing when the other side has gone.
std::optional<std::string> ReceiveWord(int pipe) {
  std::string word(1 << 16, 0);
  const ssize_t size = recv(pipe, word.data(), word.size(), 0);
  if (size <= 0) return std::nullopt;
  word.resize(static_cast<std::size_t>(size));
  return word;
}

// An address of this process, all of one length.
std::string MakeAddress(std::size_t number) {
  const int id = getpid();
  return fmt::format("127.{}.{}.{}", 150 + 20 * number + static_cast<std::size_t>(id / 65536 % 20),
                     100 + id / 100 % 100, 100 + id % 100);
}

}  // namespace

// The other end of a Friend's pipe.
class Phone : public ClientTest {
 protected:
  // While its clock still runs.
  ~Phone() override {
    platform::Engine::Reset();
    vexmoor::model::Storage::ClearStorage();
  }

  void Obey() {
    while (const auto word = ReceiveWord(STDIN_FILENO)) {
      const std::size_t end = std::min(word->find(' '), word->size());
      // An empty message would look like the end.
      SendWord(STDIN_FILENO, "." + Do(word->substr(0, end), word->substr(std::min(end + 1, word->size()))));
    }
  }

 private:
  std::string Do(const std::string& what, const std::string& rest) {
    std::istringstream words(rest);
    using platform::Engine;
    if (what == "frame") {
      CatchUp();
      PassTo(rest);
      Engine::Tick(std::chrono::duration<double>(TestServers::Frame).count());
      CatchUp();
    } else if (what == "sleep") {
      Engine::Pause(true);
      CatchUp();
      // The thread of the connections sleeps, too.
      SendWord(STDIN_FILENO, ".");
      std::optional<std::string> now;
      Io().Run([&] { now = ReceiveWord(STDIN_FILENO); });
      if (now) PassTo(*now);
      Engine::Pause(false);
    } else if (what == "start") {
      std::string address, id, token, rules;
      words >> address >> id >> token >> rules;
      Provide("config/vornGameConfig.json", core::ReadFile(rules));
      Start(address, id, token);
    } else if (what == "find") {
      if (const Node* const node = Find(rest)) {
        const platform::Vector2 at = MiddleOf(*node);
        return fmt::format("{} {}", at.x, at.y);
      }
    } else if (what == "shows") {
      const Node* const node = FindNode(rest);
      return node && node->IsActive() ? "yes" : "";
    } else if (what == "tap") {
      platform::Vector2 at;
      words >> at.x >> at.y;
      Input::Tap(at);
    } else if (what == "type") {
      Input::Type(rest);
      Input::Press(platform::Key::Return);
      Input::Release(platform::Key::Return);
    } else if (what == "back") {
      Input::Press(platform::Key::Escape);
      Input::Release(platform::Key::Escape);
    } else if (what == "read") {
      return Read();
    } else if (what == "match") {
      const auto* const match = vexmoor::gameplay::GameController::Get();
      if (match && match->IsSetUp() && match->GetCurrentFrame() > 0)
        return std::to_string(vexmoor::model::Storage::Instance().GameStateData->SessionSeed);
    } else if (what == "errors") {
      std::string all;
      for (const std::string& error : TakeErrors()) all += error + "\n";
      return all;
    }
    return "";
  }

  void Start(const std::string& address, const std::string& id, const std::string& token) {
    using namespace vexmoor;
    BeginProcess();
    platform::Device::UtcClock = [this] { return platform::Device::Moment(_clock.Now() - core::UnixEpoch); };
    network::SocialServerModule::OverrideAddress = address;
    scenes::StartGame();
    model::PlayerAccount::SetGDPRConsent(true);
    model::Storage::Instance().PlayerAccount->SetIdentity(id, token);
    model::Storage::Instance().VexOnboardingState->HasSatNameOnce.Set(true);
  }
  void PassTo(const std::string& now) { _clock.Set(core::Time(core::Ticks(std::stoll(now)))); }

  static core::IoThread& Io() { return vexmoor::network::SocialServerModule::Io(); }
  static void CatchUp() {
    while (Io().CatchUp()) {
    }
  }

  // "Yes of Ben" is what has that name beside or around that text.
  static const Node* FindNode(const std::string& name) {
    const std::size_t of = name.find(" of ");
    if (of == std::string::npos) return Node::FindByName(name);
    for (const auto* const label : Node::FindComponents<platform::Label>()) {
      if (label->Text != name.substr(of + 4) || !label->Owner().IsActive()) continue;
      for (const Node* around = label->Owner().Parent(); around; around = around->Parent()) {
        const Node* const found = around->Find(name.substr(0, of));
        if (found && found->IsActive()) return found;
      }
    }
    return nullptr;
  }
  static const Node* Find(const std::string& name) {
    const Node* const node = FindNode(name);
    if (!node || !node->Rect) return nullptr;
    const auto* const button = ButtonOf(*node);
    if (button && !IsInteractable(*button)) return nullptr;
    const Node* hit = Input::HitAt(MiddleOf(*node));
    while (hit && hit != node) hit = hit->Parent();
    return hit;
  }
  static std::string Read() {
    std::string all;
    for (const auto& scene : platform::Scene::Loaded()) all += "[" + scene->Name + "] ";
    for (const auto* const label : Node::FindComponents<platform::Label>()) {
      const bool isShown = label->Owner().IsActive() && platform::CanvasGroup::AlphaOf(label->Owner()) > 0;
      if (isShown && !label->Text.empty()) all += label->Text + " | ";
    }
    return all.substr(0, 60000);
  }

  core::ManualClock _clock;
};

// Started by an evening only.
TEST_F(Phone, DISABLED_IsInSomebodysHand) {
  Obey();
}

Friend::Friend(Evening& evening, std::string name, const std::string& id, const std::string& token)
    : Name(std::move(name)),
      Id(id),
      _evening(evening),
      _line(MakeAddress(evening._friends.size() + 1), evening.Settings.Address),
      _output(evening.Settings.Folder + "/" + Name + ".txt") {
  std::array<int, 2> ends{};
  socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends.data());
  _pipe = ends[0];
  _game.emplace(std::vector<std::string>{"sh", "-c",
                                         "exec " + ThisProgram() +
                                             " --gtest_also_run_disabled_tests "
                                             "--gtest_filter=Phone.*"},
                _output, ends[1]);
  close(ends[1]);
  const std::string rules = evening.Settings.Folder + "/rules.json";
  std::ofstream(rules) << evening.Rules;
  Ask(fmt::format("start {} {} {} {}", MakeAddress(evening._friends.size() + 1), id, token, rules));
}

void Friend::Say(const std::string& what) {
  SendWord(_pipe, what);
}
std::string Friend::Hear() {
  const auto answer = ReceiveWord(_pipe);
  if (!answer) throw std::runtime_error(Name + "'s game has ended:\n" + core::ReadFile(_output));
  return answer->substr(1);
}
std::string Friend::Ask(const std::string& what) {
  Say(what);
  return Hear();
}

void Friend::Touch(const std::string& what) {
  std::string at;
  int framesAtRest = 0;
  _evening.Await(Name + " touches " + what, [&] {
    const std::string before = std::exchange(at, Ask("find " + what));
    framesAtRest = !at.empty() && at == before ? framesAtRest + 1 : 0;
    return framesAtRest > 10;
  });
  if (Evening::HasFailure()) return;
  Ask("tap " + at);
  _evening.Play();
}

std::string Friend::TouchAnyOf(std::initializer_list<std::string> things) {
  for (const std::string& one : things) {
    const std::string at = Ask("find " + one);
    if (at.empty()) continue;
    Ask("tap " + at);
    return one;
  }
  return "";
}

void Friend::Write(const std::string& field, const std::string& text) {
  Touch(field);
  Ask("type " + text);
}

void Friend::PutAway() {
  Ask("sleep");
  _isAway = true;
}
void Friend::TakeUp() {
  _isAway = false;
  Ask(std::to_string(_evening.Clock.Now().time_since_epoch().count()));
}
void Friend::Sleep(std::chrono::seconds time) {
  PutAway();
  _evening.PlayUntil(static_cast<double>(time.count()), [] { return false; });
  TakeUp();
}

Evening::Evening() : TestServers(MakeAddress(0)) {
  core::SetLogOutput([](core::LogSeverity severity, std::string_view line) {
    if (severity != core::LogSeverity::Information) ADD_FAILURE() << "The servers say: " << line;
  });
  ShortenMatches();
}

Evening::~Evening() {
  core::SetLogOutput(nullptr);
  for (const auto& one : _friends) {
    close(one->_pipe);
    EXPECT_TRUE(one->_game->IsContent()) << one->Name << "\n" << core::ReadFile(one->_output);
  }
}

Friend& Evening::Come(const std::string& name) {
  const auto [id, token] = MakeAccount([&](auto& shown) { shown.Username = name; });
  Friend& one = *_friends.emplace_back(new Friend(*this, name, id, token));
  Await(name + " is in the menu", [&] { return one.CanTouch("Safe/Play"); });
  return one;
}

Friend& Evening::ComeAsFriendOf(Friend& host, const std::string& name) {
  Friend& one = Come(name);
  House->GetAccounts().MakeFriends(host.Id, one.Id);
  // They hear of it when they sign in again.
  for (Friend* const each : {&host, &one}) each->Sleep(std::chrono::seconds(4));
  Await(name + " is seen", [&] { return host.Reads("Online"); });
  return one;
}

// Those who play do it side by side. What they send waits in the lines, so that the servers get it in one
// order, whoever is faster.
void Evening::Play() {
  Clock.Advance(Frame);
  House->Update();
  CatchUp();
  const std::string frame = fmt::format("frame {}", Clock.Now().time_since_epoch().count());
  for (const auto& one : _friends) {
    if (!one->_isAway) one->Say(frame);
  }
  for (const auto& one : _friends) {
    if (!one->_isAway) one->Hear();
  }
  CatchUp();
}

void Evening::CatchUp() {
  // Once more when all is quiet: the servers' threads may have been faster, and sent something.
  for (int quiet = 0; quiet < 2; ++quiet) {
    bool hasMoved = House->CatchUp();
    for (const auto& one : _friends) hasMoved = one->_line.Carry() || hasMoved;
    if (hasMoved) quiet = -1;
  }
}

bool Evening::PlayUntil(double seconds, const std::function<bool()>& isDone) {
  const core::Time end =
      Clock.Now() + std::chrono::duration_cast<core::Ticks>(std::chrono::duration<double>(seconds));
  for (; Clock.Now() < end; Play()) {
    if (isDone()) return true;
  }
  return isDone();
}

void Evening::Await(const std::string& what, const std::function<bool()>& isTrue, double seconds) {
  if (HasFailure() || PlayUntil(seconds, isTrue)) return;
  ADD_FAILURE() << what;
  for (const auto& one : _friends) {
    if (!one->_isAway) ADD_FAILURE() << one->Name << " sees " << one->Screen();
  }
}

}  // namespace nimbrel::tests
