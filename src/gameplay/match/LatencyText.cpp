/*
 * Builds a text of several lines from figures that the caller has filled in; nothing is kept
 * between calls, and Signed formats the values that need a sign.
 */
#include "gameplay/match/LatencyText.h"

#include <fmt/format.h>

#include <cmath>

namespace nimbrel::vexmoor::gameplay {

// "+12.5" and "+0.0", but "-.5" and "-12.25".
static std::string Signed(double value) {
  const double rounded = std::round(std::abs(value) * 100) / 100;
  // A small negative that rounds to nothing goes this way too: -0.004 rounds to 0 and shows as
  // "+0.0", not as a bare minus.
  if (value >= 0 || rounded == 0) return fmt::format("+{:.1f}", std::abs(value));
  std::string text = fmt::format("{:.2f}", rounded);
  // At most one zero goes: -3 becomes "3.00", then "3.0", and shows as "-3.0".
  if (text.back() == '0') text.pop_back();
  return "-" + (text.starts_with("0") ? text.substr(1) : text);
}

std::string LatencyLabelText(const LatencyFigures& f) {
  const auto seconds = [](std::int64_t ms) { return static_cast<float>(ms) / 1000; };
  std::string text = fmt::format("Ping: {} ms\nFPS {}\n", f.HalfRTT, f.FramesPerSecond);
  text += fmt::format("DeltaTarget {}ms\n", Signed(f.LastCorrection));
  text += fmt::format("StartOffset: {}ms\n", Signed(static_cast<double>(f.StartOffset)));
  text += fmt::format("Server Input Rep. {:+.1f}\n", f.InputLead);
  text += fmt::format("TargetAhead {}ms\n", Signed(static_cast<double>(f.TargetMsAhead)));
  text += fmt::format("Input Delay {}\n", f.InputDelay);
  text += fmt::format("Resyncs: {} / {}\n", f.MainPlayerDesyncs, f.StateDesyncs);
  text += fmt::format("P loss: {} / {}\n", f.LostStates, f.PacketsOutOfOrder);
  text += fmt::format("Time scale {:.2f}\nEntities: {} \n", f.TimeScale, f.EntitiesConfirmed);
  text += fmt::format("Dup Inputs: {:+.1f} \n", f.InputLead);
  // The last two lines stay without a server, so the label keeps its number of lines.
  if (!f.HasServer) return text + "Clocks: N/A\nUDP in: N/A";
  return text + fmt::format("Clocks: {} / {} / {}\nUDP in: {}", seconds(f.ServerTime), seconds(f.StopWatch),
                            seconds(f.ServerTime - f.StopWatch), f.BitsIn);
}

}  // namespace nimbrel::vexmoor::gameplay
