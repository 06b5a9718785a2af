// A client takes updates from whoever says to be the server. Here it gets real ones with some bytes changed,
// and then has to live on with what it read.
#include "engine/hux/util/Console.h"
#include "support/ClientAndServer.h"

namespace {
using namespace nimbrel::vexmoorcore;
using nimbrel::tests::ClientAndServer;

constexpr int Players = 6;

VornInput Brawl(int player, int frame) {
  VornInput input;
  input.JoystickStrength = 7;
  input.JoystickRotation = static_cast<std::uint8_t>((frame / 20 * 13 + player * 17) % 64);
  input.PrimaryAttackButton = (frame + player * 5) % 25 < 12;
  input.SecondaryAttackButton = (frame + player * 7) % 60 < 12;
  return input;
}

struct Update {
  int Frame;
  std::vector<std::uint8_t> Whole;    // tells of everything in full
  std::vector<std::uint8_t> Changes;  // against the beginning of the match
};

struct Recording {
  std::shared_ptr<const VornConfig> Rules;
  std::vector<Update> Updates;
};

// Each kind of gear is on its way in some of the updates.
Recording Record() {
  Recording recording;
  for (const int gear : {VornLootType::Bomb, VornLootType::Sawbow, VornLootType::BearTrap,
                         VornLootType::HealingTotem, VornLootType::SyrupGun}) {
    const auto rules = nimbrel::tests::TestRules([gear](VornConfig& rules) {
      rules.CountDownFrames = 0;
      rules.StartSecondaryWeapon = gear;
      rules.StartSecondaryAmmo = 3;
      rules.InfiniteSecondaryAmmo = true;
    });
    if (!recording.Rules) recording.Rules = rules;
    ClientAndServer match(Brawl, Players, rules);
    const auto beginning = match.Confirmed;
    for (int i = 0; i < 4; ++i) {
      match.Run(45);
      match.MeOnServer().GetRecentlySentEntityStates().Clear();
      Update& update = recording.Updates.emplace_back();
      update.Frame = match.Server->GetFrameCounter();
      match.Confirmed = beginning;
      update.Changes = match.WriteUpdate();
      match.MeOnServer().GetRecentlySentEntityStates().Clear();
      match.Confirmed.Clear();
      update.Whole = match.WriteUpdate();
    }
  }
  return recording;
}

void Read(VornSession& client, std::span<const std::uint8_t> bytes, int offset) {
  HuxBitStream stream(bytes);
  client.ReadStateData(stream, offset, client.GetSyncResult());
}

}  // namespace

// Two bytes choose the update and how far back it lies, then each three change one byte: where, where, how.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size < 2) return 0;
  Console::SetSink([](std::string_view) {});
  static const Recording recording = Record();
  static const QuestConfig quests;
  const Update& update = recording.Updates[data[0] % recording.Updates.size()];
  const int offset = data[1] % 30;

  const auto client =
      VornSession::CreateSession(11, false, *recording.Rules, &recording.Rules->Levels[0], 1, quests);
  for (int i = 0; i < Players; ++i) {
    VornPlayerInfo info;
    info.Team = i / 3;
    client->CreatePlayer({info});
  }
  client->SetupWorld();
  client->GetPlayer(0)->LocalPlayer = true;
  client->SetClientMainPlayer(*client->GetPlayer(0));
  client->Rewind(-update.Frame - offset);  // the client has come this far
  Read(*client, update.Whole, offset);

  for (std::vector<std::uint8_t> bytes : {update.Changes, update.Whole}) {
    for (std::size_t i = 2; i + 2 < size; i += 3) {
      bytes[(data[i] * 256u + data[i + 1]) % bytes.size()] ^= data[i + 2];
    }
    Read(*client, bytes, offset);
  }
  Read(*client, {data + 2, size - 2}, offset);

  std::vector<VornEntity*> entities = client->GetSyncResult().GetEntitiesUpdated();
  entities.push_back(client->GetStorm());
  client->Rewind(offset);
  client->FastForward(offset, entities);
  for (int i = 0; i < 3; ++i) {
    client->EnableUpdatesForEntitiesCloseToMainPlayer(client->GetPlayer(0)->GetCurrentState().Position);
    client->FixedUpdate(0, false);
  }
  return 0;
}
