#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "engine/hux/math/Vector2D.h"
#include "engine/vexmoorcore/Common.h"

namespace nimbrel::vexmoorcore {

class VornSession;

enum class TarnixCommandType { CreatePlayer = 0 };

struct CommandCreatePlayerContent {
  int PlayerId = 0;
  Vector2D SpawnPosition;
  bool Bot = false;
};

// Something that a tool wants done in a certain frame.
struct TarnixCommand {
  std::int64_t Frame = 0;
  TarnixCommandType Type = TarnixCommandType::CreatePlayer;
  CommandCreatePlayerContent Arguments{};
  int PlayerId = 0;
  std::int64_t CommandId = 0;
};

// Runs commands in the frame that they are for, in the order of their ids.
class TarnixCommandHandler {
 public:
  explicit TarnixCommandHandler(const VornSession& session) : _vornSession(session) {}

  void AddCommand(const TarnixCommand& command) { _commands.push_back(command); }
  // To be called in every frame. A command whose frame has gone by is never run, and says so each time.
  void FixedUpdate();
  void ExecuteCommand(const TarnixCommand& command);
  std::int64_t GetNextAndIncrementCommandId() { return _nextCommandId++; }

  void RecordCommand(const TarnixCommand& command) { _recordedCommands.push_back(command); }
  // 0 when there is none.
  std::int64_t GetLastRecordedCommandFrame() const;
  // To run everything again from the start.
  void RewindAndAddAllCommands() { _commands = _recordedCommands; }
  std::string SerializeRecordedState() const;

 private:
  const VornSession& _vornSession;
  std::vector<TarnixCommand> _commands;
  std::vector<TarnixCommand> _recordedCommands;
  std::int64_t _nextCommandId = 1;
};

}  // namespace nimbrel::vexmoorcore
