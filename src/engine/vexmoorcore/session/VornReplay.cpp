#include "engine/vexmoorcore/session/VornReplay.h"

#include <algorithm>
#include <cctype>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/session/VornSession.h"

namespace nimbrel::vexmoorcore {

namespace {

constexpr int PlayerCountBits = 5;

template <class Element>
void WriteList(HuxBitStream& stream, const std::vector<Element>& list) {
  stream.WriteIntFixedBits(static_cast<int>(list.size()), PlayerCountBits, false);
  for (const Element& element : list) element.Encode(stream);
}

template <class Element>
std::vector<Element> ReadList(HuxBitStream& stream) {
  std::vector<Element> list;
  for (int left = stream.ReadIntFixedBits(PlayerCountBits, false); left > 0; --left)
    list.push_back(Element::Decode(stream));
  return list;
}

template <class Element>
std::vector<std::uint8_t> EncodeList(const std::vector<Element>& list) {
  HuxBitStream stream;
  WriteList(stream, list);
  return stream.ToByteArray();
}

void WriteInt64(HuxBitStream& stream, std::int64_t value) {
  stream.WriteInt32(static_cast<std::int32_t>(value));
  stream.WriteInt32(static_cast<std::int32_t>(value >> 32));
}

std::int64_t ReadInt64(HuxBitStream& stream) {
  const auto low = static_cast<std::uint32_t>(stream.ReadInt32());
  const std::int64_t high = stream.ReadInt32();
  return high << 32 | low;
}

}  // namespace

void VornInputLog::Encode(HuxBitStream& stream) const {
  stream.WriteInt32(static_cast<int>(Inputs.size()));
  for (std::size_t i = 0; i < Inputs.size(); ++i)
    Inputs[i].EncodeInput(stream, i == 0 ? nullptr : &Inputs[i - 1]);
}

VornInputLog VornInputLog::Decode(HuxBitStream& stream) {
  VornInputLog log;
  // The count is not trusted with memory: a cut log ends with an error long before.
  for (int left = stream.ReadInt32(); left > 0; --left) {
    VornInput input;
    input.DecodeInput(stream, log.Inputs.empty() ? nullptr : &log.Inputs.back());
    input.Frame = static_cast<std::int16_t>(log.Inputs.size());
    log.Inputs.push_back(input);
  }
  return log;
}

std::string VornInputLog::ToVerboseDebugString() const {
  std::string text;
  for (std::size_t i = 0; i < Inputs.size(); ++i) {
    VornInput input = Inputs[i];
    input.Frame = static_cast<std::int16_t>(i);
    text += (i == 0 ? "" : "\n") + input.ToString();
  }
  std::transform(text.begin(), text.end(), text.begin(), [](unsigned char c) { return std::tolower(c); });
  return text;
}

VornReplay VornReplay::Generate(VornSession& session) {
  VornReplay replay;
  replay.RandomSeed = session.GetSeed();
  replay.MobDraws = session.GetMobDraws();
  for (VornPlayer* player : session.GetAllPlayers()) {
    player->GenerateInputLog();
    replay.PlayerInfo.push_back(player->Info);
    replay.PlayerInputs.push_back(player->GetInputLog() ? *player->GetInputLog() : VornInputLog());
  }
  return replay;
}

void VornReplay::Setup(VornSession& session) const {
  session.SetReplaying(MobDraws);
  for (std::size_t i = 0; i < PlayerInfo.size(); ++i) {
    VornPlayer& player = session.CreatePlayer({PlayerInfo[i]});
    player.LocalPlayer = true;
    for (const VornInput& input : PlayerInputs[i].Inputs) player.AddInput(input, false, 0);
    if (i > 0) player.SetControlledByBot();
    Console::Line("Added {0} inputs for player {1} team {2}", PlayerInputs[i].Inputs.size(), player.Info.Name,
                  player.Info.Team);
  }
}

std::vector<std::uint8_t> VornReplay::Encode() const {
  HuxBitStream stream;
  for (const int value : {MapId, GameMode, EngineVersion, static_cast<int>(MobDraws.size())})
    stream.WriteInt32(value);
  for (const std::int64_t value : {Timestamp, RandomSeed}) WriteInt64(stream, value);
  for (const std::int64_t draw : MobDraws) WriteInt64(stream, draw);
  WriteList(stream, PlayerInfo);
  WriteList(stream, PlayerInputs);
  return stream.ToByteArray();
}

VornReplay VornReplay::Decode(std::span<const std::uint8_t> bytes) {
  HuxBitStream stream(bytes);
  VornReplay replay;
  replay.MapId = stream.ReadInt32();
  replay.GameMode = stream.ReadInt32();
  replay.EngineVersion = stream.ReadInt32();
  const int mobDraws = stream.ReadInt32();
  replay.Timestamp = ReadInt64(stream);
  replay.RandomSeed = ReadInt64(stream);
  for (int i = 0; i < mobDraws; ++i) replay.MobDraws.push_back(ReadInt64(stream));
  replay.PlayerInfo = ReadList<VornPlayerInfo>(stream);
  replay.PlayerInputs = ReadList<VornInputLog>(stream);
  return replay;
}

std::vector<std::uint8_t> VornReplay::EncodePlayerInfo() const {
  return EncodeList(PlayerInfo);
}
std::vector<std::uint8_t> VornReplay::EncodePlayerInputs() const {
  return EncodeList(PlayerInputs);
}
std::vector<VornPlayerInfo> VornReplay::DecodePlayerInfo(std::span<const std::uint8_t> bytes) {
  HuxBitStream stream(bytes);
  return ReadList<VornPlayerInfo>(stream);
}
std::vector<VornInputLog> VornReplay::DecodeInputLogs(std::span<const std::uint8_t> bytes) {
  HuxBitStream stream(bytes);
  return ReadList<VornInputLog>(stream);
}

}  // namespace nimbrel::vexmoorcore
