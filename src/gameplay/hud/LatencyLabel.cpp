#include "gameplay/hud/LatencyLabel.h"

#include <fmt/format.h>

#include "engine/vexmoorcore/session/VornSession.h"
#include "gameplay/match/GameController.h"
#include "model/Storage.h"
#include "network/GameServerModule.h"
#include "platform/scene/Time.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::gameplay {

void LatencyLabel::OnFrame() {
  if (!model::Storage::Instance().Settings->NetworkDebugging) return;
  _frames.Update();
  _left -= Time::Frame();
  const GameController* const match = GameController::Get();
  const network::GameServerModule* const server = network::GameServerModule::Get();
  if (_left > 0 || !match || !match->IsSetUp() || !server || !server->HasLink()) return;
  _left = SecondsBetween;
  Owner().Get<Label>()->Text = fmt::format(
      "Ping: {0} ms\nFPS {1:.0f}\nInput Delay {2}\nResyncs: {3}{4}",
      server->Talk().GetServerClock().GetHalfRTT(), _frames.Average, match->GetInputFrameDelay(),
      match->GetGameSession()->GetMainPlayerDesyncs(), server->HasUDPConnection() ? "" : "\nUDP: false");
}

}  // namespace nimbrel::vexmoor::gameplay
