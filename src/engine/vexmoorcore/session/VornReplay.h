#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/vexmoorcore/entity/VornPlayerInfo.h"
#include "engine/vexmoorcore/io/VornInput.h"

namespace nimbrel::vexmoorcore {

class VornSession;

// Everything that one player did in a match, frame by frame.
class VornInputLog {
 public:
  std::vector<VornInput> Inputs;

  void Encode(HuxBitStream& stream) const;
  static VornInputLog Decode(HuxBitStream& stream);
  // A line for each input, in small letters.
  std::string ToVerboseDebugString() const;
};

// What is needed to play a match again: who took part and what each of them did. The same seed and the same
// rules do the rest.
//
//   auto session = VornSession::CreateSession(replay.RandomSeed, true, ...);  // in place of the players:
//   replay.Setup(*session);
//   session->SetupWorld();
//   ...
struct VornReplay {
  // To be filled in by whoever keeps replays.
  int MapId = 0;
  int GameMode = 0;
  std::int64_t Timestamp = 0;

  std::int64_t RandomSeed = 0;
  int EngineVersion = vexmoorcore::EngineVersion;
  std::vector<std::int64_t> MobDraws;  // see VornSession::SetReplaying
  std::vector<VornPlayerInfo> PlayerInfo;
  std::vector<VornInputLog> PlayerInputs;

  static VornReplay Generate(VornSession& session);
  // Creates the players in a new session and gives them their inputs.
  void Setup(VornSession& session) const;

  // All of it, for a file. Decode throws StreamError when the bytes end too early.
  std::vector<std::uint8_t> Encode() const;
  static VornReplay Decode(std::span<const std::uint8_t> bytes);

  // Parts of it, each on its own.
  std::vector<std::uint8_t> EncodePlayerInfo() const;
  std::vector<std::uint8_t> EncodePlayerInputs() const;
  static std::vector<VornPlayerInfo> DecodePlayerInfo(std::span<const std::uint8_t> bytes);
  static std::vector<VornInputLog> DecodeInputLogs(std::span<const std::uint8_t> bytes);
};

}  // namespace nimbrel::vexmoorcore
