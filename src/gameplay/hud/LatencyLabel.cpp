#include "gameplay/hud/LatencyLabel.h"

#include "gameplay/match/ShownMatch.h"
#include "model/Storage.h"
#include "network/GameServerModule.h"
#include "platform/objects/Time.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::gameplay {

void LatencyLabel::OnFrame() {
  if (!model::Storage::Instance().Settings->NetworkDebugging) return;
  _left -= Time::Frame();
  const ShownMatch* const match = ShownMatch::Get();
  const network::GameServerModule* const server = network::GameServerModule::Get();
  if (_left > 0 || !match || !match->IsSetUp() || !server) return;
  _left = SecondsBetween;
  Owner().Get<Label>()->Text = match->LatencyLabelText() + (server->HasUDPConnection() ? "" : "\nUDP: false");
}

}  // namespace nimbrel::vexmoor::gameplay
