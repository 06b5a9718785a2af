#include <benchmark/benchmark.h>

#include "model/Storage.h"
#include "platform/device/Resources.h"
#include "platform/draw/Drawing.h"
#include "platform/loading/Scenes.h"
#include "platform/loop/Engine.h"
#include "platform/ui/Layout.h"
#include "scenes/Components.h"
#include "scenes/social/Friends.h"
#include "support/Allocations.h"
#include "support/Paths.h"

namespace {
using namespace nimbrel::vexmoor;

std::vector<records::Friend> MakeFriends(std::size_t count) {
  std::vector<records::Friend> friends(count);
  for (std::size_t i = 0; i < friends.size(); ++i) {
    friends[i].PlayerId = "player-" + std::to_string(i);
    friends[i].Username = "Friend" + std::to_string(i * 7919 % 100000);
    friends[i].Picture = static_cast<int>(i % 20) + 1;
    friends[i].LastOnline = static_cast<std::int64_t>(i) * 5;
  }
  return friends;
}

// A frame in which a finger pulls a list of 5,000 friends on by 90 units, with all that is drawn and without
// the graphics card. Every second frame or so another friend comes in.
void ScrollFriends(benchmark::State& state) {
  Engine::Reset();
  Drawing::AlwaysPaints = true;
  Resources::SetFolder(nimbrel::tests::SourcePath("data"));
  scenes::RegisterClient();
  model::Storage::Instance().FriendsState->SetFriends(MakeFriends(5000), {});
  Scenes::Load("friends", LoadMode::Single);
  for (int i = 0; i < 60; ++i) Engine::Tick(1 / 60.0);
  ScrollView& view = *Node::FindComponent<scenes::Friends>()->List->Owner().GetInParents<ScrollView>();
  const float room = view.Content->Size().y - view.Owner().Size().y;
  float at = 0, step = 90;
  const auto scroll = [&] {
    at += step;
    if (at > room || at < 0) step = -step;
    view.SetPosition(Vector2(0, 1 - at / room));
    Engine::Tick(1 / 60.0);
  };
  for (int i = 0; i < 1000; ++i) scroll();
  const std::size_t before = nimbrel::tests::Allocations();
  for (auto _ : state) scroll();
  state.counters["allocations"] = benchmark::Counter(
      static_cast<double>(nimbrel::tests::Allocations() - before), benchmark::Counter::kAvgIterations);
  state.counters["draws"] = static_cast<double>(Drawing::LastFrame().Draws);
  Engine::Reset();
}
BENCHMARK(ScrollFriends)->Unit(benchmark::kMicrosecond);

// After one of so many friends has come online.
void BuildList(benchmark::State& state) {
  Engine::Reset();
  Resources::SetFolder(nimbrel::tests::SourcePath("data"));
  scenes::RegisterClient();
  model::Storage::Instance().FriendsState->SetFriends(MakeFriends(state.range(0)), {});
  scenes::FriendList list;
  list.OpenNews();
  for (auto _ : state) list.Build();
  Engine::Reset();
}
BENCHMARK(BuildList)->Arg(100)->Arg(5000)->Unit(benchmark::kMicrosecond);

}  // namespace
