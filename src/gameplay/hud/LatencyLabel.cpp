/*
 * Spreads the match's latency text over the columns about twice a second, if the setting asks for
 * it.
 */
#include "gameplay/hud/LatencyLabel.h"

#include <algorithm>

#include "gameplay/match/ShownMatch.h"
#include "model/Storage.h"
#include "network/GameServerModule.h"
#include "platform/objects/Time.h"

namespace nimbrel::vexmoor::gameplay {

void LatencyLabel::OnWake() {
  for (const auto& column : Columns)
    column->Owner().SetActive(model::Storage::Instance().Settings->NetworkDebugging);
}

void LatencyLabel::OnFrame() {
  if (!model::Storage::Instance().Settings->NetworkDebugging) return;
  _left -= Time::Frame();
  const ShownMatch* const match = ShownMatch::Get();
  const network::GameServerModule* const server = network::GameServerModule::Get();
  // The time left starts anew only when text is written, so the first text comes as soon as match
  // and server are there.
  if (_left > 0 || !match || !match->IsSetUp() || !server) return;
  _left = SecondsBetween;
  const std::string text = match->LatencyLabelText() + (server->HasUDPConnection() ? "" : "\nUDP: false");
  std::size_t begin = 0;
  for (const auto& column : Columns) {
    std::size_t end = begin;
    // A last line without a break ends at the end of the text: in "a\nb" the ends are 2 and 3.
    // Lines that fit in no column are dropped.
    for (int line = 0; line < LinesInColumn && end < text.size(); ++line)
      end = std::min(text.find('\n', end), text.size() - 1) + 1;
    column->Text = text.substr(begin, end - begin);
    begin = end;
  }
}

}  // namespace nimbrel::vexmoor::gameplay
