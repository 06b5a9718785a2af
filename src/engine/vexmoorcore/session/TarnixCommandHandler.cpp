#include "engine/vexmoorcore/session/TarnixCommandHandler.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/session/VornSession.h"

namespace nimbrel::vexmoorcore {

void TarnixCommandHandler::FixedUpdate() {
  const int frame = _vornSession.GetFrameCounter();
  std::vector<TarnixCommand> due;
  for (const TarnixCommand& command : _commands) {
    if (command.Frame == frame) due.push_back(command);
    if (command.Frame < frame) {
      Console::Line("We missed a command at frame {0}, our frame is {1}", command.Frame, frame);
    }
  }
  std::erase_if(_commands, [&](const TarnixCommand& command) { return command.Frame == frame; });
  std::ranges::stable_sort(due, {}, &TarnixCommand::CommandId);
  for (const TarnixCommand& command : due) ExecuteCommand(command);
}

void TarnixCommandHandler::ExecuteCommand(const TarnixCommand& command) {
  // Players are created before a match begins, so there is nothing left to do for this one.
  if (command.Type == TarnixCommandType::CreatePlayer) return;
  Console::Line("[TarnixCommandHandler Error] Executing unknown command type {0}",
                static_cast<int>(command.Type));
}

std::int64_t TarnixCommandHandler::GetLastRecordedCommandFrame() const {
  std::int64_t last = 0;
  for (const TarnixCommand& command : _recordedCommands) last = std::max(last, command.Frame);
  return last;
}

std::string TarnixCommandHandler::SerializeRecordedState() const {
  std::string text;
  for (std::size_t i = 0; i < _recordedCommands.size(); ++i) {
    const TarnixCommand& command = _recordedCommands[i];
    text += fmt::format("[{0}] id:{1} frame:{2} type: {3} playerId: {4}\n", i, command.CommandId,
                        command.Frame, static_cast<int>(command.Type), command.PlayerId);
  }
  return text;
}

}  // namespace nimbrel::vexmoorcore
