#include "engine/vexmoorcore/session/VornReplay.h"

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/session/VornSession.h"

namespace nimbrel::vexmoorcore {

namespace {

constexpr int PlayerCountBits = 5;

template <class Write>
std::vector<std::uint8_t> EncodeList(std::size_t count, Write write) {
  HuxBitStream stream;
  stream.WriteIntFixedBits(static_cast<int>(count), PlayerCountBits, false);
  for (std::size_t i = 0; i < count; ++i) write(stream, i);
  return stream.ToByteArray();
}

template <class Element, class Read>
std::vector<Element> DecodeList(std::span<const std::uint8_t> bytes, Read read) {
  HuxBitStream stream;
  stream.ResetWith(bytes);
  std::vector<Element> list;
  for (int left = stream.ReadIntFixedBits(PlayerCountBits, false); left > 0; --left)
    list.push_back(read(stream));
  return list;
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

std::vector<std::uint8_t> VornReplay::EncodePlayerInfo() const {
  return EncodeList(PlayerInfo.size(),
                    [&](HuxBitStream& stream, std::size_t i) { PlayerInfo[i].Encode(stream); });
}
std::vector<std::uint8_t> VornReplay::EncodePlayerInputs() const {
  return EncodeList(PlayerInputs.size(),
                    [&](HuxBitStream& stream, std::size_t i) { PlayerInputs[i].Encode(stream); });
}
std::vector<VornPlayerInfo> VornReplay::DecodePlayerInfo(std::span<const std::uint8_t> bytes) {
  return DecodeList<VornPlayerInfo>(bytes, VornPlayerInfo::Decode);
}
std::vector<VornInputLog> VornReplay::DecodeInputLogs(std::span<const std::uint8_t> bytes) {
  return DecodeList<VornInputLog>(bytes, VornInputLog::Decode);
}

}  // namespace nimbrel::vexmoorcore
