#include "servers/match/MatchHost.h"

#include <algorithm>
#include <numeric>
#include <stdexcept>

#include "engine/hux/math/HuxRandom.h"
#include "engine/vexmoorcore/bot/VornBot.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/quest/QuestTracker.h"

namespace nimbrel::servers {

using namespace vexmoorcore;

namespace {

// A fixed number, whatever the machine can do, so that a seed always gives the same match. Twelve bots ask
// less than once a second each.
constexpr int PathsPerFrame = 2;

constexpr const char* Names[] = {"Alder",  "Bramble", "Cinder", "Dapple",  "Ember",   "Fennel",
                                 "Gorse",  "Hazel",   "Iris",   "Juniper", "Kestrel", "Linnet",
                                 "Maple",  "Nettle",  "Osprey", "Pippin",  "Quill",   "Rowan",
                                 "Sorrel", "Thistle", "Umber",  "Vetch",   "Willow",  "Yarrow"};

}  // namespace

std::vector<VornPlayerInfo> CreateLobby(const VornConfig& rules, const LevelConfig& level, int gameMode,
                                        std::int64_t seed) {
  HuxRandom random(seed + 2);
  // In the onboarding match everybody has a place of their own; the newcomer's comes first.
  std::vector<SpawnPoint> places(level.FirstGameOnboardingSpawnPoints.begin(),
                                 level.FirstGameOnboardingSpawnPoints.end());
  if (!level.Onboarding) {
    places = level.RegularGameSpawnPoints;
    random.ShuffleList(places);
  }
  const int perTeam = rules.GetNumberOfPlayersPerTeam(gameMode);
  std::vector<int> names(std::size(Names));
  std::iota(names.begin(), names.end(), 0);
  random.ShuffleList(names);

  // Id 0 is what those are who have none.
  std::vector<const AnimalConfig::Animal*> animals;
  for (const AnimalConfig::Animal& animal : rules.AnimalConfig.Animals) {
    if (animal.Id != 0 || rules.AnimalConfig.Animals.size() == 1) animals.push_back(&animal);
  }

  std::vector<VornPlayerInfo> lobby;
  const GameModeConfig& mode = rules.GameModeConfigs[static_cast<std::size_t>(gameMode)];
  for (int i = 0; i < mode.NumberOfPlayers; ++i) {
    const AnimalConfig::Animal& animal =
        *animals[static_cast<std::size_t>(random.NextInt(static_cast<int>(animals.size())))];
    VornPlayerInfo& player = lobby.emplace_back();
    player.Name = Names[static_cast<std::size_t>(names[static_cast<std::size_t>(i) % names.size()])];
    player.Avatar = animal.Id;
    player.Level = random.NextInt(static_cast<int>(animal.LevelModifiers.size()));
    player.Team = i / perTeam;
    if (places.empty()) continue;
    player.SpawnPosition = places[static_cast<std::size_t>(player.Team) % places.size()].Get(i % perTeam);
  }
  return lobby;
}

MatchHost::MatchHost(std::shared_ptr<const VornConfig> rules, std::shared_ptr<const QuestConfig> questConfig,
                     const LevelConfig& level, int gameMode, std::int64_t seed,
                     const std::vector<VornPlayerInfo>& lobby, const std::vector<PlayerQuests>& quests)
    : _rules(std::move(rules)),
      _quests(std::move(questConfig)),
      _session(VornSession::CreateSession(seed, true, *_rules, &level, gameMode, *_quests)) {
  if (!_session) throw std::invalid_argument("the rules have no such game mode");
  if (level.Onboarding) _session->SetFirstGameEyeOfTheStorm();
  for (std::size_t i = 0; i < lobby.size(); ++i) {
    if (i >= quests.size()) {
      _session->CreatePlayer({lobby[i]});
      continue;
    }
    const auto& box = quests[i].CrownBoxQuest;
    VornPlayer& player = _session->CreatePlayer({lobby[i], quests[i].Quests, box ? &*box : nullptr});
    // By itself a match counts the crown box's quest only.
    for (Quest& quest : player.Quests) {
      _session->GetQuestTracker().AddTrackersForQuest(quest, player, *_session);
    }
  }
  _session->SetupWorld();
  _session->SetupServerSidedEntities();
  for (VornPlayer* player : _session->GetAllPlayers()) {
    player->SetControlledByBot();
    // The newcomer's opponents wait until they are found.
    const auto team = static_cast<std::size_t>(player->Info.Team);
    if (!level.Onboarding || player->GetId() == 0 || team >= level.FirstGameOnboardingSpawnPoints.size())
      continue;
    const OnboardingSpawnPoint& place = level.FirstGameOnboardingSpawnPoints[team];
    const auto member = static_cast<std::size_t>(player->GetMyTeamMemberIndex());
    player->GetBotController()->SetFirstGameBot(
        place.WaitTime * FramesPerSecond, place.SelfDestructIfNotActivated,
        member < place.botTypeOverrides.size() ? place.botTypeOverrides[member] : 0);
  }
}

void MatchHost::Step() {
  _session->ClearAllServerEvents();
  _session->GetPathRequests().Answer(PathsPerFrame);
  if (_session->GetFrameCounter() == _rules->MobSecondWaveFrame && !_session->IsOnboardingGame()) {
    _session->SpawnExtraMobs(_rules->MobSecondWaveMinimumGroupCount);
  }
  _session->FixedUpdate(0, false);
  _session->FlushAllEvents();
}

}  // namespace nimbrel::servers
