#include <array>
#include <cstdlib>
#include <map>
#include <random>

#include "core/net/TcpServer.h"
#include "core/net/TcpStream.h"
#include "describe/Json.h"
#include "navigation/ChangeScene.h"
#include "network/SocialServer.h"
#include "platform/input/Input.h"
#include "platform/objects/Scene.h"
#include "records/servers/Ports.h"
#include "tests/practice/OnlineRoad.h"
#include "tests/support/Buttons.h"

namespace nimbrel::vexmoor {
namespace {

using core::TcpServer;
using core::TcpStream;
using describe::Json;
using navigation::ChangeScene;
using navigation::SceneIsLoaded;
using network::SocialServer;
using network::SocialServerModule;

// Between the game and the social server sits somebody who spoils what the server says: members are missing,
// have other types or absurd values, texts are cut, connections end. Longer with VEXMOOR_NONSENSE=SECONDS.
class NonsenseTest : public tests::OnlineRoad {
 protected:
  std::size_t Draw(std::size_t below) { return _random() % below; }

  // --- The spoiler

  void SpoilValue(Json& value) {
    static const std::array<Json, 14> others = {Json(nullptr),
                                                Json(0),
                                                Json(-1),
                                                Json(7),
                                                Json(99999),
                                                Json(INT64_MIN),
                                                Json(1e300),
                                                Json(true),
                                                Json(""),
                                                Json("<size=900%>\u202E"),
                                                Json(std::string(3000, 'W')),
                                                Json::array(),
                                                Json::object(),
                                                Json::array({1000, 0, Json::object()})};
    if (value.is_structured() && !value.empty() && Draw(4) != 0) {
      const auto member = std::next(value.begin(), static_cast<std::ptrdiff_t>(Draw(value.size())));
      if (Draw(8) != 0) return SpoilValue(*member);
      value.erase(member);
      return;
    }
    // Most often what reads like the real thing.
    if (value.is_number_integer() && Draw(2) == 0) {
      value = value.get<std::int64_t>() + static_cast<std::int64_t>(Draw(5)) - 2;
    } else if (value.is_array() && !value.empty() && Draw(2) == 0) {
      value.push_back(value[0]);
    } else {
      value = others[Draw(others.size())];
    }
  }
  std::string Spoil(const core::Bytes& message) {
    std::string text(message.begin(), message.end());
    if (Draw(3) != 0) return text;
    if (Draw(20) == 0) return text.substr(0, Draw(text.size()));
    Json json = describe::ParseJson(text);
    const Json type = json["m"];
    for (std::size_t times = 1 + Draw(4); times > 0; --times) SpoilValue(json);
    // Whoever never gets in sees nothing of the rest.
    if (json.is_object() && Draw(20) != 0) json["m"] = type;
    if (json.is_object() && Draw(10) != 0) json["r"] = 0;
    return json.dump(-1, ' ', false, Json::error_handler_t::replace);
  }

  void PassOn() {
    while (const auto event = _spoiler->RemoveNextEvent()) {
      auto& line = _lines[event->Client];
      if (!event->Message) {
        _lines.erase(event->Client);
        continue;
      }
      if (!line) {
        _spoiler->Welcome(event->Client);
        line = std::make_unique<TcpStream>(SocialServerModule::Io(), House->GetClock(),
                                           core::Loggers::NetworkParty, Settings.Address,
                                           records::Ports::Social, TcpStream::UpWith::Connection);
        line->Connect([stream = line.get(), first = *event->Message] { stream->SendFirstData(first); });
      } else {
        line->SendData(*event->Message);
      }
    }
    for (const auto& [client, line] : _lines) {
      if (line->IsDisconnected()) _spoiler->Close(client);
      while (const auto message = line->RemoveNextMessageInQueue()) {
        const std::string text =
            _isHonest ? std::string(message->Bytes.begin(), message->Bytes.end()) : Spoil(message->Bytes);
        _spoiler->Send(client, {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
        if (!_isHonest && Draw(60) == 0) _spoiler->Close(client);
      }
    }
    SocialServer::Instance().TargetAddress = _address;
  }

  // --- The player

  void DoAnything() {
    if (Draw(12) == 0) {
      Input::Press(Key::Escape);
      return Input::Release(Key::Escape);
    }
    if (Draw(200) == 0) {
      ChangeScene::LoadScene(ChangeScene::softRestart, false);
      return;
    }
    std::vector<tests::VornButton*> buttons = tests::FindButtons();
    std::erase_if(buttons, [](const tests::VornButton* button) {
      const Node& object = tests::ObjectOf(*button);
      return !object.Rect || object.Path().find("Delete") != std::string::npos;
    });
    if (!buttons.empty()) Input::Tap(MiddleOf(tests::ObjectOf(*buttons[Draw(buttons.size())])));
  }

  const std::string _address =
      fmt::format("127.{0}.{1}.{2}", 230 + getpid() / 65536 % 20, getpid() / 256 % 256, getpid() % 254 + 1);
  std::optional<TcpServer> _spoiler;
  std::map<TcpServer::ClientId, std::unique_ptr<TcpStream>> _lines;
  std::mt19937 _random{11};
  bool _isHonest = false;
};

TEST_F(NonsenseTest, HarmsNobodyForLong) {
  const char* const longer = std::getenv("VEXMOOR_NONSENSE");
  if (longer) _random.seed(static_cast<unsigned>(std::time(nullptr)));
  _spoiler.emplace(SocialServerModule::Io(), core::Loggers::NetworkParty,
                   core::Endpoint::FromText(_address, records::Ports::Social));
  StartGame();
  int frames = 0;
  std::map<std::string, int> said, seen;
  PlayUntil(longer ? std::atof(longer) : 120, [&] {
    if (Engine::IsQuitting()) {
      Engine::Reset();
      StartGame();
    }
    PassOn();
    if (++frames % 16 != 0) return false;
    for (const auto& scene : Scene::Loaded()) ++seen[scene->Name];
    for (const std::string& line : TakeErrors()) ++said[line.substr(0, 100)];
    if (!SceneIsLoaded::InGame() || Draw(100) == 0) DoAnything();
    return false;
  });
  if (longer) {
    for (const auto& [scene, times] : seen) fmt::print("{0:>8} {1}\n", times, scene);
    for (const auto& [line, times] : said) fmt::print("{0:>8} {1}\n", times, line);
  }

  // Who starts anew with an honest server finds everything in order.
  _isHonest = true;
  Engine::Reset();
  StartGame();
  EXPECT_TRUE(PlayUntil(600, [&] {
    PassOn();
    if (++frames % 16 == 0 && !SceneIsLoaded::MainMenu()) {
      if (const Node* const accept = Node::FindByName("Box/Accept")) Input::Tap(MiddleOf(*accept));
      if (const Node* const okay = Node::FindByName("Box/Checkmark")) Input::Tap(MiddleOf(*okay));
    }
    return SceneIsLoaded::MainMenu() && SocialServer::Instance().IsAuthenticated();
  }));
  TakeErrors();
  Engine::Reset();
  _lines.clear();
  _spoiler.reset();
}

}  // namespace
}  // namespace nimbrel::vexmoor
