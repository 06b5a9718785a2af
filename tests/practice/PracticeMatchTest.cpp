#include "practice/PracticeMatch.h"

#include <gtest/gtest.h>
#include <malloc.h>

#include <cstdlib>
#include <set>

#include "engine/vexmoorcore/entity/VornHouse.h"
#include "engine/vexmoorcore/entity/VornMob.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "gameplay/GameController.h"
#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/avatar/MeshToImage.h"
#include "gameplay/avatar/MeshToTexture.h"
#include "gameplay/avatar/PlayerMesh.h"
#include "gameplay/effects/CircleVisualizer.h"
#include "gameplay/effects/MatchEffects.h"
#include "gameplay/hud/MatchAnnouncer.h"
#include "gameplay/hud/MatchControls.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/hud/MatchEnd.h"
#include "gameplay/hud/MatchHud.h"
#include "gameplay/hud/Minimap.h"
#include "gameplay/hud/QuickChat.h"
#include "gameplay/match/DebugTools.h"
#include "gameplay/visuals/EntityPresenter.h"
#include "gameplay/visuals/EventPresenter.h"
#include "gameplay/visuals/HealthBars.h"
#include "gameplay/visuals/LevelVisualizers.h"
#include "gameplay/visuals/LootVisualizer.h"
#include "gameplay/visuals/MobVisualizer.h"
#include "gameplay/visuals/PlayerVisualizer.h"
#include "gameplay/visuals/ShrineVisualizers.h"
#include "gameplay/visuals/SpeedVisualizer.h"
#include "gameplay/visuals/StormVisualizer.h"
#include "model/GameStateData.h"
#include "model/Storage.h"
#include "network/GameServerModule.h"
#include "platform/audio/Audio.h"
#include "platform/input/Input.h"
#include "platform/loading/Scenes.h"
#include "platform/ui/Graphics.h"
#include "platform/ui/Localisation.h"
#include "scenes/matchflow/QuestNotification.h"
#include "scenes/menu/AndroidBackButton.h"
#include "services/Analytics.h"
#include "support/Brawl.h"
#include "support/Wave.h"
#include "tests/practice/MatchClientTest.h"
#include "ui/VornButton.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::practice {
namespace {

using gameplay::Displays;
using gameplay::Effects;
using gameplay::Entities;
using gameplay::Events;
using gameplay::GameController;
using model::Storage;

class PracticeMatches : public tests::MatchClientTest {
 protected:
  void Enter(std::int64_t seed, const std::string& level = "Onboarding_solo") {
    const bool isTeam = level.ends_with("_team");
    Handle<PracticeMatch> match =
        &PracticeMatch::Begin({.Level = level,
                               .GameMode = isTeam ? vexmoorcore::VornConfig::GameModeVornTeam
                                                  : vexmoorcore::VornConfig::GameModeVornSolo,
                               .Seed = seed,
                               .IsWatched = true,
                               .Lag = {.OneWayLatency = std::chrono::milliseconds(60)}});
    ASSERT_TRUE(PlayUntil(120, [&] { return match->IsReady(); }));
    Scenes::Load("ingame", LoadMode::Single);
    ASSERT_TRUE(PlayUntil(5, [] { return GameController::Get() && GameController::Get()->IsSetUp(); }));
  }
  // The player does nothing.
  static void StandStill() {
    gameplay::MatchControls::Autopilot = [](auto&, auto& input) { input = {.Frame = input.Frame}; };
  }
  // A match that has no other sound than what a test causes.
  void EnterWithSoundAndNobodyMoving() {
    setenv("ALSOFT_DRIVERS", "null", 1);
    ASSERT_TRUE(Audio::OpenForMixing());
    Enter(3, "Farm_solo");
    StandStill();
    for (vexmoorcore::VornPlayer* player :
         Node::FindComponent<PracticeMatch>()->GetHostSession()->GetAllPlayers())
      player->RemoveBotController();
  }
  static vexmoorcore::VornPlayer& FindEnemy(const vexmoorcore::VornSession& session) {
    return **std::ranges::find_if(session.GetAllPlayers(), [](const auto* one) {
      return one->Info.Team != GameController::LocalPlayerTeam;
    });
  }
  // Of the same house.
  static std::pair<hux::Vector2D, hux::Vector2D> FindDoorAndRoom(const hux::HuxTileContainer& tiles) {
    std::pair<hux::Vector2D, hux::Vector2D> found;
    for (const hux::Vector2D& tile : tiles.HouseTileGroup.GetAllGroups().at(0).GetAllCoordinates()) {
      const int x = hux::FixedMath::ToInt(tile.X) - tiles.HalfWidth,
                y = hux::FixedMath::ToInt(tile.Y) - tiles.HalfHeight;
      const bool isDoor = tiles.GetSpecialTileTypeData(x, y) == hux::VornTileType::HouseDoor;
      if (tiles.GetTileCollisionData(x, y) == hux::HuxTileCollision::None)
        (isDoor ? found.first : found.second) = hux::Vector2D::TileCenter(x, y);
    }
    return found;
  }
};

TEST_F(PracticeMatches, OneIsPlayedToItsEnd) {
  static std::string reportedWeapon;
  struct Recorder : services::Analytics {
    void LogEvent(std::string_view name, const Parameters& parameters) override {
      for (const auto& [key, value] : parameters)
        if (name == "game_results" && key == "finalWeaponId") reportedWeapon = std::get<std::string>(value);
    }
  };
  services::Analytics::Provide(std::make_unique<Recorder>());
  Enter(4, "Farm_solo");
  const auto& result = Storage::Instance().GameStateData->Result;
  int weapon = 0;
  ASSERT_TRUE(PlayUntil(600, [&] {
    const auto& player = GameController::Get()->GetLocalMainPlayer()->GetCurrentState();
    if (player.Health > 0) weapon = player.PrimaryWeapon;
    return result.has_value();
  }));
  services::Analytics::Provide(nullptr);
  EXPECT_EQ(reportedWeapon, GameController::Get()->GetGameConfig().GetLootConfig(weapon)->Name);
  GameController::Get()->GameServerCallback({.type = netplay::gameserver::MessageType::EXIT});
  EXPECT_GT(result->Event.TeamPlacement, 0) << "though it asked to leave; and who wins still has a weapon";
  PlayUntil(2, [] { return false; });
  EXPECT_EQ(Entities().StormVisualizer->StormSound->Volume, 0) << "under the podium";
}

TEST_F(PracticeMatches, TellTheirPlayerWhatHappensToIt) {
  Enter(3);
  PlayUntil(1, [] { return false; });
  const GameController& match = *GameController::Get();
  const auto players = match.GetGameSession()->GetAllPlayers();
  const vexmoorcore::VornPlayer& enemy = FindEnemy(*match.GetGameSession());

  const Handle<Node> warning = Displays().Announcer->AnnounceStormWarning;
  const vexmoorcore::WeaponHitEvent storm{
      .WeaponId = vexmoorcore::VornLootType::Storm, .HpDamage = 1, .TargetId = GameController::LocalPlayerId};
  for (int time = 1; time <= 2; ++time) {
    EXPECT_TRUE(PlayUntil(5, [&] { return !warning->IsActive(); }));
    Events().HandleServerEvent(storm);
    EXPECT_TRUE(warning->IsActive());
    EXPECT_EQ(warning->Get<Graphic>()->Alpha(), 1) << "time " << time;
  }
  PlayUntil(1, [] { return false; });
  Events().HandleServerEvent(storm);
  Engine::Tick(1.0 / 30);
  EXPECT_EQ(warning->Scale.x, 1) << "it stands there, and doesn't begin again";
  Events().HandleServerEvent(
      vexmoorcore::VornPlayerKilledEvent{.VictimId = GameController::LocalPlayerId,
                                         .KillerId = -1,
                                         .KilledBy = vexmoorcore::VornLootType::Storm});
  EXPECT_FALSE(warning->IsActive()) << "who has fallen can't run";

  gameplay::MatchAnnouncer& announcer = *Displays().Announcer;
  announcer.AnnounceTeamsRemaining(5);
  EXPECT_TRUE(announcer.AnnounceTeamsRem5Solo->IsActive());
  announcer.AnnounceTeamsRemaining(4);
  EXPECT_FALSE(announcer.AnnounceTeamsRem5Solo->IsActive()) << "it isn't so any more";

  Events().HandleServerEvent(vexmoorcore::ShrineActivatedEvent{});
  PlayUntil(1, [] { return false; });
  EXPECT_TRUE(Displays().Hud->MapButtonNotification->IsActive());
  Tap(Displays().Controls->MapButton->Owner());
  PlayUntil(1, [] { return false; });
  EXPECT_TRUE(Displays().Controls->IsMapOpen);
  EXPECT_FALSE(Displays().Hud->MapButtonNotification->IsActive());
  Node::Make("Globals").Add<scenes::AndroidBackButton>();
  Input::Press(platform::Key::Escape);
  Input::Release(platform::Key::Escape);
  EXPECT_TRUE(PlayUntil(1, [] { return !Displays().Controls->IsMapOpen; }));

  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  account.SetProgressionRating(1000, 20);  // opens the quests
  const std::vector<records::Quest::Progression> begun{{1, 0, 1}};
  account.SetQuests(records::CreateQuests(config::Config::Instance()->QuestConfig, begun));
  Events().HandleServerEvent(
      vexmoorcore::QuestEvent{.PlayerId = GameController::LocalPlayerId, .QuestId = 1, .Progression = 1});
  const Node& quest = Node::FindComponent<scenes::QuestNotification>()->Cell->Owner();
  EXPECT_TRUE(quest.IsActive());
  EXPECT_EQ(account.GetQuests()[0].progression.goalProgress[0].progress, 0) << "the result begins there";
  Displays().Announcer->MainPlayerArrowSelf->SetActive(true);

  Events().HandleServerEvent(
      vexmoorcore::VornPlayerKilledEvent{.VictimId = GameController::LocalPlayerId,
                                         .KillerId = enemy.GetId(),
                                         .KilledBy = vexmoorcore::VornLootType::Greatsword});
  EXPECT_TRUE(Displays().KillScreen->IsActive());
  EXPECT_FALSE(Displays().Announcer->MainPlayerArrowSelf->IsActive()) << "nobody stands there";
  Engine::Tick(1.0 / 30);
  EXPECT_FALSE(quest.IsActive()) << "the killer stands there";
  EXPECT_FALSE(Displays().Announcer->AnnounceStormWarning->IsActive()) << "nothing lies under it";
  EXPECT_EQ(Displays().KillScreen->KillerName->Text, enemy.Info.Name);
  EXPECT_TRUE(PlayUntil(6, [&] { return !Displays().KillScreen->IsActive(); }));
  EXPECT_TRUE(PlayUntil(1, [&] { return quest.IsActive(); })) << "nobody has read it yet";
  EXPECT_TRUE(Displays().Hud->UpperRightGroupAnchor->IsActive()) << "back, though the wait was never seen";
  EXPECT_FALSE(Displays().Controls->IsMapOpen);
  EXPECT_EQ(Displays().Hud->Kills.Text->Text, "0") << "of an enemy";
  Events().HandleServerEvent(vexmoorcore::VornPlayerKilledEvent{.VictimId = enemy.GetId(),
                                                                .KillerId = GameController::LocalPlayerId});
  PlayUntil(1, [] { return false; });
  EXPECT_EQ(Displays().Hud->Kills.Text->Text, "1");

  EXPECT_TRUE(quest.IsActive());
  Displays().GameOverScreen->Show(8, {players.begin(), players.begin() + 3});
  Engine::Tick(1.0 / 30);
  EXPECT_FALSE(quest.IsActive()) << "the place is written there";
  std::set<std::string_view> moves;
  for (const auto& mate : Displays().GameOverScreen->MeshToImages)
    moves.insert(mate->GetAnimator()->StateOf());
  EXPECT_EQ(moves.size(), 3) << "each takes it in another way";
}

TEST_F(PracticeMatches, SendToTheMapWhenAMatePoints) {
  Enter(3, "Farm_team");
  const GameController& match = *GameController::Get();
  const auto& team = GameController::CachedLocalTeamPlayers;
  vexmoorcore::VornPlayer& mate = *team[team[0] == match.GetLocalMainPlayer() ? 1 : 0];
  const Node& news = *Displays().Hud->MapButtonNotification;
  PlayUntil(1, [] { return false; });
  ASSERT_FALSE(news.IsActive());
  const int frame = match.GetCurrentFrame();
  mate.AddInput({.Frame = static_cast<std::int16_t>(frame), .HasPing = true, .PingX = 9, .PingY = -4}, false,
                frame);
  EXPECT_TRUE(PlayUntil(1, [&] { return news.IsActive(); }));
  EXPECT_TRUE(Displays().Map->PingPooler->IsVisualizerWithKeyActive(gameplay::VisualizerKey(&mate)));
  const Node& needle = *Node::FindByName("Bars/Pings/Mate1");
  EXPECT_TRUE(PlayUntil(15, [&] { return needle.IsActive(); })) << "it is followed without the map";
  const auto corners = needle.Child(0).Corners();
  const Vector2 pointer = Vector2(corners[0] + corners[2]) * 0.5f - Vector2(needle.Position());
  const Vector2 way =
      *Displays().Map->GetPing(mate) -
      Vector2(Entities().GetPlayerVisualizer(GameController::LocalPlayerId)->Owner().Position());
  EXPECT_GT(glm::dot(glm::normalize(pointer), glm::normalize(way)), 0.99f) << "it leads elsewhere";
  Displays().Map->PingPooler->Find(gameplay::VisualizerKey(&mate))->ShownSince -= 60;
  EXPECT_TRUE(PlayUntil(1, [&] { return !needle.IsActive(); })) << "a bot never takes it back";
  Displays().Map->RemovePing(mate);

  for (const auto* player : team)
    Displays().ChatOptions->PromptChat(player->GetId(), vexmoorcore::VornChatType::LETS_GO_HERE, 0);
  TickFor(0.5);
  const auto& bubbles = Displays().ChatOptions->ChatPromptPool->GetAllActiveVisualizers();
  ASSERT_EQ(bubbles.size(), 3);
  for (std::size_t i = 0; i < 3; ++i) {
    const auto own = bubbles[i]->Bubble->Corners(), next = bubbles[(i + 1) % 3]->Bubble->Corners();
    EXPECT_NEAR(gameplay::ChatPromptVisualizer::GetShift(own[0], own[2], next[0], next[2], false), 0, 2)
        << "bubbles over each other";
  }
}

// The server says no more of an enemy who waits to return, and the match takes it for alive for two seconds.
TEST_F(PracticeMatches, HaveNoMarkAndNoBarOverAFallenEnemy) {
  Engine::Draw = nullptr;  // nobody aims unseen
  Enter(3, "Farm_team");
  const GameController& match = *GameController::Get();
  StandStill();
  const vexmoorcore::VornSession& host = *Node::FindComponent<PracticeMatch>()->GetHostSession();
  const auto& self = host.GetPlayer(GameController::LocalPlayerId)->GetCurrentState();
  vexmoorcore::VornPlayer& enemy = FindEnemy(host);
  const Node& mark =
      Entities().GetPlayerVisualizer(GameController::LocalPlayerId)->TargetLockAnimator->Owner();
  const gameplay::PlayerVisualizer& visual = *Entities().GetPlayerVisualizer(enemy.GetId());
  const auto isMarked = [&] {
    return mark.IsActive() && glm::distance(mark.Position(), visual.Owner().Position()) < 2;
  };
  const int begin = match.GetGameConfig().CountDownFrames + 90;
  ASSERT_TRUE(PlayUntil(30, [&] {
    enemy.GetCurrentState().Position = self.Position + hux::Vector2D::FromDoubles(1.5, 0);
    enemy.GetCurrentState().Health = host.GetConfig().MaxHealth;
    return match.GetCurrentFrame() > begin && isMarked();
  }));
  enemy.Damage(enemy.GetCurrentState(), 10'000, GameController::LocalPlayerId,
               vexmoorcore::VornLootType::Spear, self.Position, nullptr, 0);
  Events().HandleServerEvent(vexmoorcore::VornPlayerKilledEvent{
      .VictimId = enemy.GetId(), .DeathPosition = enemy.GetCurrentState().Position});
  Engine::Tick(1.0 / 32);
  int marks = 0, bars = 0;
  float shown = 1;
  PlayUntil(1, [&] {
    const auto* const bar = Entities().HpInWorldPooler->Find(gameplay::VisualizerKey(&visual));
    const float before = std::exchange(shown, bar ? bar->Group->Alpha : 0);
    bars += shown > before;
    marks += isMarked();
    return false;
  });
  EXPECT_EQ(marks, 0);
  EXPECT_EQ(bars, 0);
}

// No input follows the last one, and the thumb may still be down.
TEST_F(PracticeMatches, EndWithoutCirclesAndMarks) {
  Engine::Draw = nullptr;
  Enter(3, "Farm_team");
  const GameController& match = *GameController::Get();
  gameplay::MatchControls::Autopilot = [](auto&, vexmoorcore::VornInput& input) {
    input = {.Frame = input.Frame, .AttackJoystickStrength = 25, .SecondaryAttackButton = true};
  };
  vexmoorcore::VornSession& host = *Node::FindComponent<PracticeMatch>()->GetHostSession();
  vexmoorcore::VornPlayerState& self = host.GetPlayer(GameController::LocalPlayerId)->GetCurrentState();
  vexmoorcore::VornPlayer& enemy = FindEnemy(host);
  const Node& mark =
      Entities().GetPlayerVisualizer(GameController::LocalPlayerId)->TargetLockAnimator->Owner();
  const auto countCircles = [] {
    return std::ranges::count_if(Node::FindComponents<gameplay::CircleVisualizer>(),
                                 [](const auto* one) { return one->Owner().IsActive(); });
  };
  const int begin = match.GetGameConfig().CountDownFrames + 30;
  ASSERT_TRUE(PlayUntil(30, [&] {
    self.SecondaryWeapon = vexmoorcore::VornLootType::Bomb;
    self.SecondaryWeaponAmmo = 3;
    enemy.GetCurrentState().Position = self.Position + hux::Vector2D::FromDoubles(1.5, 0);
    return match.GetCurrentFrame() > begin && mark.IsActive() && countCircles() == 3;
  }));
  ASSERT_TRUE(PlayUntil(30, [&] {
    for (vexmoorcore::VornPlayer* player : host.GetAllPlayers()) {
      vexmoorcore::VornPlayerState& state = player->GetCurrentState();
      state.RespawnTimer = 0;
      if (player->Info.Team != GameController::LocalPlayerTeam && state.Health > 0)
        player->Damage(state, 10'000, GameController::LocalPlayerId, vexmoorcore::VornLootType::Spear,
                       self.Position, nullptr, 0);
    }
    return match.IsGameOver();
  }));
  TickFor(0.5);
  EXPECT_FALSE(mark.IsActive());
  EXPECT_EQ(countCircles(), 0);
}

// Its ears would stand out of it.
TEST_F(PracticeMatches, DrawAMateInAHouseBehindTheRoof) {
  Engine::Draw = nullptr;  // nobody is seen otherwise
  Enter(3, "Farm_team");
  const GameController& match = *GameController::Get();
  StandStill();
  const vexmoorcore::VornSession& host = *Node::FindComponent<PracticeMatch>()->GetHostSession();
  const auto& team = GameController::CachedLocalTeamPlayers;
  const int mate = team[team[0] == match.GetLocalMainPlayer() ? 1 : 0]->GetId();
  const auto [door, room] = FindDoorAndRoom(host.GetLevelConfig().LevelTiles);
  const int landed = match.GetGameConfig().CountDownFrames + 60;
  PlayUntil(30, [&, &door = door, &room = room] {
    host.GetPlayer(GameController::LocalPlayerId)->GetCurrentState().Position =
        door - hux::Vector2D::Tiles(0, 2);
    host.GetPlayer(mate)->GetCurrentState().Position = room;
    return match.GetCurrentFrame() > landed;
  });
  const Renderer& figure = *Entities().GetPlayerVisualizer(mate)->FinalRenderer->SpriteRenderer;
  EXPECT_TRUE(figure.IsVisible());
  EXPECT_GT(Entities().GetPlayerVisualizer(mate)->FinalRenderer->SilhouetteColor, 0)
      << "the roof shows it in its colour";
  const auto houses = Node::FindComponents<gameplay::HouseRoofVisualizer>();
  const auto* const house = *std::ranges::min_element(houses, {}, [&, &room = room](const auto* one) {
    return glm::distance(one->Owner().Position(), utils::MathUtil::ToVector3(room));
  });
  for (const Renderer* roof : house->Roof->GetAllBelow<Renderer>(true))
    EXPECT_LT(figure.SortingOrder, roof->SortingOrder);
}

TEST_F(PracticeMatches, HaveNoPlaceForWhoLeaves) {
  Enter(3, "Farm_team");
  ui::VornButton& leave = *Displays().Hud->LeaveButton->Get<ui::VornButton>();
  leave.onPointerUpCallback();
  EXPECT_FALSE(leave.IsInteractable()) << "until the server has answered";
  const auto& result = Storage::Instance().GameStateData->Result;
  ASSERT_TRUE(PlayUntil(5, [&] { return result.has_value(); }));
  EXPECT_EQ(result->Event.TeamPlacement, -1);
}

// On a lossy line its state may come long after the news.
TEST_F(PracticeMatches, LetAFallenMateBurstWhateverComesFirst) {
  Engine::Draw = nullptr;  // who isn't seen bursts elsewhere
  Enter(3, "Farm_team");
  const GameController& match = *GameController::Get();
  ASSERT_TRUE(PlayUntil(30, [&] { return match.GetCurrentFrame() > match.GetGameConfig().CountDownFrames; }));
  const auto mate = std::ranges::find_if(match.CachedLocalTeamPlayers, [&](const auto* one) {
    return one != match.GetLocalMainPlayer() && Entities().GetPlayerVisualizer(*one)->IsDrawn();
  });
  ASSERT_NE(mate, match.CachedLocalTeamPlayers.end());
  const int id = (*mate)->GetId();
  const hux::Vector2D place = (*mate)->GetCurrentState().Position;
  Events().HandleServerEvent(vexmoorcore::VornPlayerKilledEvent{.VictimId = id, .DeathPosition = place});
  Engine::Tick(1.0 / 30);
  auto& dead = Node::FindComponent<PracticeMatch>()->GetHostSession()->GetPlayer(id)->GetCurrentState();
  dead.Health = 0;
  // It looks on from there.
  const bool isRight = place.X > match.GetLocalMainPlayer()->GetCurrentState().Position.X;
  dead.Position = place + hux::Vector2D::Tiles(isRight ? -12 : 12, 0);
  PlayUntil(2, [] { return false; });
  EXPECT_FALSE(Entities().GetPlayerVisualizer(id)->IsDrawn()) << "it lies there";
  // What is left of it goes, too: a match has many who fall.
  std::size_t remains = 0;
  for (const auto kind : {gameplay::EffectKind::GibSkull, gameplay::EffectKind::GooLargeSplat,
                          gameplay::EffectKind::GooMediumSplat, gameplay::EffectKind::GooSmallSplat}) {
    for (const auto* one : Effects().GetPool(kind)->GetAllActiveVisualizers()) {
      EXPECT_LE(one->LiveToFrame, match.GetCurrentFrame() + 450) << describe::EnumName(kind);
      EXPECT_LT(glm::distance(one->Owner().Position(), utils::MathUtil::ToVector3(place)), 6)
          << describe::EnumName(kind);
      ++remains;
    }
  }
  EXPECT_GT(remains, 1);

  // Whoever comes back to a match hears no news of those who have fallen meanwhile.
  const auto other = std::ranges::find_if(match.CachedLocalTeamPlayers, [&](const auto* one) {
    return one != match.GetLocalMainPlayer() && one->GetId() != id;
  });
  const gameplay::PlayerVisualizer& visual = *Entities().GetPlayerVisualizer(**other);
  ASSERT_TRUE(PlayUntil(20, [&] { return visual.IsDrawn(); }));
  vexmoorcore::VornPlayerState& fallen =
      Node::FindComponent<PracticeMatch>()->GetHostSession()->GetPlayer((*other)->GetId())->GetCurrentState();
  fallen.Health = 0;
  fallen.RespawnedNumberOfTimes = 1;
  fallen.RespawnTimer = match.GetCurrentFrame() + 900;
  PlayUntil(3, [] { return false; });
  EXPECT_FALSE(visual.IsDrawn()) << "it follows its mates about";
}

// An enemy at the border of what is safe: now there is a place, now there is none.
TEST_F(PracticeMatches, ShowTheWaitForAReturnWithoutABreak) {
  Enter(3, "Farm_team");
  const GameController& match = *GameController::Get();
  vexmoorcore::VornSession& host = *Node::FindComponent<PracticeMatch>()->GetHostSession();
  ASSERT_TRUE(PlayUntil(30, [&] { return match.GetCurrentFrame() > match.GetGameConfig().CountDownFrames; }));
  std::vector<vexmoorcore::VornPlayer*> fallen;
  vexmoorcore::VornPlayer *mate = nullptr, *enemy = nullptr;
  for (vexmoorcore::VornPlayer* player : host.GetAllPlayers()) {
    if (player->Info.Team != GameController::LocalPlayerTeam) {
      enemy = player;
    } else if (player->GetId() != GameController::LocalPlayerId && !mate) {
      mate = player;
    } else {
      fallen.push_back(player);
    }
  }
  for (vexmoorcore::VornPlayer* player : fallen) {
    vexmoorcore::VornPlayerState& state = player->GetCurrentState();
    player->Damage(state, 10'000, enemy->GetId(), vexmoorcore::VornLootType::Sword, state.Position, {}, 0);
  }
  const Node& counters = *Displays().Hud->UpperRightGroupAnchor;
  const Vector3 place = counters.AnchoredPosition();
  Displays().Hud->LerpTopUIIn();  // they have hardly come
  Events().HandleServerEvent(
      vexmoorcore::VornPlayerKilledEvent{.VictimId = GameController::LocalPlayerId,
                                         .KillerId = enemy->GetId(),
                                         .KilledBy = vexmoorcore::VornLootType::Sword});
  const std::vector<Handle<Node>> shown = {
      Displays().Hud->respawnTimerContainer.Element, Displays().Hud->unableToRespawnContainer.Element,
      Displays().Hud->spectateContainer, Entities().HealthControllers[1]->respawnContainer,
      Displays().Hud->UpperRightGroupAnchor};
  std::vector<int> changes(shown.size());
  std::vector<bool> wasShown(shown.size());
  PlayUntil(12, [&] {
    for (vexmoorcore::VornPlayer* player : {mate, enemy})
      player->GetCurrentState().Health = host.GetConfig().MaxHealth;
    enemy->GetCurrentState().Position = mate->GetCurrentState().Position + hux::Vector2D::Tiles(12, 12);
    for (std::size_t i = 0; i < shown.size(); ++i) {
      const bool isShown = shown[i]->IsActiveSelf();
      changes[i] += isShown != wasShown[i];
      wasShown[i] = isShown;
    }
    return false;
  });
  EXPECT_EQ(changes, (std::vector{2, 1, 1, 1, 3})) << "the counters make room for who has struck";
  EXPECT_EQ(counters.AnchoredPosition(), place);
}

TEST_F(PracticeMatches, ShowAndSoundEveryEventAndItem) {
  using namespace vexmoorcore;
  using gameplay::EffectKind;
  using Loot = VornLootType;
  Enter(3);
  const GameController& match = *GameController::Get();
  const int me = GameController::LocalPlayerId;
  ASSERT_TRUE(PlayUntil(30, [&] {
    return match.GetCurrentFrame() > match.GetGameConfig().CountDownFrames + 30 &&
           Entities().GetPlayerVisualizer(me)->IsDrawn();
  }));
  const auto& players = match.GetGameSession()->GetAllPlayers();
  const int other = players[players[0]->GetId() == me ? 1 : 0]->GetId();
  const hux::Vector2D here = match.GetLocalMainPlayer()->GetCurrentState().Position;
  const int life = match.GetGameConfig().GetMaxHealth(*match.GetLocalMainPlayer());
  const auto hit = [&](int weapon, int health, int armor) {
    return WeaponHitEvent{
        .UserId = other, .WeaponId = weapon, .HpDamage = health, .ArmorDamage = armor, .TargetId = me};
  };
  const struct {
    VornEvent Event;
    EffectKind Effect;
    int Id = 0;
  } shown[] = {
      {hit(Loot::Sword, 1, 0), EffectKind::DamageEffect1},
      {hit(Loot::Sword, life / 4, 0), EffectKind::DamageEffect2},
      {hit(Loot::Sword, life / 2, 0), EffectKind::DamageEffect3},
      {hit(Loot::Sword, 0, 3), EffectKind::DamageEffectArmor},
      {hit(Loot::Storm, 1, 0), EffectKind::StormHit},
      {ChainLightningEvent{other, me}, EffectKind::ChainLightning},
      {PickupEvent{me, Loot::HeartPotion, here.X, here.Y}, EffectKind::PickupHeart},
      {PickupEvent{me, Loot::LightningRune, here.X, here.Y}, EffectKind::PickupRuneLightning},
      {PickupEvent{me, Loot::Sword, here.X, here.Y}, EffectKind::PickupGeneric},
      {GearBlinkEvent{.UserId = me, .Start = here, .End = here}, EffectKind::BlinkEffects, 0},
      {GearBlinkEvent{.UserId = me, .Start = here, .End = here}, EffectKind::BlinkEffects, 1},
      {GearBlinkEvent{.UserId = me, .Start = here, .End = here}, EffectKind::BlinkEffects, 2},
      {GearEvent{me, Loot::HealingTotem, me}, EffectKind::HealingPulseEffects, 1},
      {RegenHealthEvent{me}, EffectKind::HealingPulseEffects, 1},
      {VornPlayerKilledEvent{.VictimId = other, .KillerId = me, .DeathPosition = here},
       EffectKind::DeathFlash},
  };
  for (const auto& row : shown) {
    const auto* pool = Effects().GetPool(row.Effect, row.Id);
    ASSERT_TRUE(pool) << describe::EnumName(row.Effect);
    const std::size_t before = pool->GetAllActiveVisualizers().size();
    Events().HandleServerEvent(row.Event);
    EXPECT_GT(pool->GetAllActiveVisualizers().size(), before) << describe::EnumName(row.Effect) << row.Id;
  }

  // What has a look for each number is asked for by item below.
  for (const auto& [name, kind] : describe::EnumNames<EffectKind>::Names) {
    const bool goesByItem = kind == EffectKind::AttackEffect || kind == EffectKind::HeavyAttackEffect ||
                            kind == EffectKind::HitEffect;
    EXPECT_TRUE(goesByItem || Effects().HasPool(kind)) << name;
  }
  const gameplay::VornAudioMapper& sounds = *match.AudioMapper;
  for (const vexmoorcore::LootConfig& item : match.GetGameConfig().Loots) {
    const int id = item.Id;
    // A stun is what some blows leave, and nothing to be used.
    const bool isWeapon = id >= 8000 && id < 9000, isGear = id >= 9000 && id < 9500 && id != Loot::Stun;
    EXPECT_TRUE(id >= 12000 || match.SpriteMapper->HasGraphics(id)) << item.Name;
    if (isWeapon) {
      EXPECT_TRUE(Effects().HasPool(EffectKind::AttackEffect, id)) << item.Name;
      EXPECT_TRUE(Effects().HasPool(EffectKind::HeavyAttackEffect, id)) << item.Name;
      // Each blow of a weapon counts as a strong one.
      EXPECT_TRUE(sounds.OnUseHeavy.HasSoundPair(id) && sounds.OnHitHeavy.HasSoundPair(id)) << item.Name;
    }
    EXPECT_TRUE(!(isWeapon || isGear) || sounds.OnUse.HasSoundPair(id)) << item.Name;
    EXPECT_TRUE(!Effects().HasPool(EffectKind::HitEffect, id) || sounds.OnHit.HasSoundPair(id)) << item.Name;
  }
  EXPECT_TRUE(sounds.OnHit.HasSoundPair(Loot::LightningRune));
}

// Nor what it holds, nor its after-images. It is fast, and aims with gear all the time.
TEST_F(PracticeMatches, DrawNoEnemyWhoHides) {
  using Loot = vexmoorcore::VornLootType;
  Engine::Draw = nullptr;  // nobody is seen otherwise
  Enter(3);
  const GameController& match = *GameController::Get();
  StandStill();
  vexmoorcore::VornSession& host = *Node::FindComponent<PracticeMatch>()->GetHostSession();
  vexmoorcore::VornPlayerState& self = host.GetPlayer(GameController::LocalPlayerId)->GetCurrentState();
  vexmoorcore::VornPlayer& enemy = FindEnemy(host);
  enemy.RemoveBotController();
  gameplay::PlayerVisualizer& visual = *Entities().GetPlayerVisualizer(enemy.GetId());
  const Node& own = Entities().GetPlayerVisualizer(GameController::LocalPlayerId)->Owner();
  const auto countImages = [&] {
    std::ptrdiff_t images = 0;
    for (const auto* trail : Node::FindComponents<gameplay::SpeedVisualizer>())
      images += std::ranges::count_if(trail->renderers, [](const auto& one) { return one->IsEnabled(); });
    return images;
  };

  // The first bush with open ground beside it.
  const hux::HuxTileContainer& tiles = host.GetLevelConfig().LevelTiles;
  const auto middleOf = [](int x, int y) { return hux::Vector2D::FromDoubles(x + 0.5, y + 0.5); };
  hux::Vector2D bush, open;
  for (int i = 0; bush == open && i < 60 * 60; ++i) {
    const int x = i % 60 - 30, y = i / 60 - 30;
    const auto isFree = [&](int tile) {
      return tiles.GetTileTypeAtWorld(middleOf(tile, y).X, middleOf(tile, y).Y) == hux::VornTileType::Ground;
    };
    if (!tiles.GetBushAtWorld(middleOf(x, y).X, middleOf(x, y).Y) || !isFree(x + 2)) continue;
    bush = middleOf(x, y);
    open = middleOf(x + 2, y);
  }
  ASSERT_NE(bush, open);
  const auto [door, room] = FindDoorAndRoom(tiles);
  const hux::Vector2D street = door - hux::Vector2D::Tiles(0, 2);
  ASSERT_TRUE(PlayUntil(30, [&] { return match.GetCurrentFrame() > match.GetGameConfig().CountDownFrames; }));
  const struct {
    const char* Enemy;
    hux::Vector2D Own, Its;
    bool IsStealthed, IsSeen;
  } cases[] = {
      {"in the open", open, open, false, true},         {"in a bush", open, bush, false, false},
      {"invisible in a bush", open, bush, true, false}, {"in the same bush", bush, bush, false, true},
      {"invisible", open, open, true, false},           {"visible again", open, open, false, true},
      {"in its door", street, door, false, true},       {"in the same house", room, room, false, true},
      {"out of the house", room, street, false, false}, {"in a house", street, room, false, false}};
  const Node* leaves = nullptr;
  for (const auto* sprite : Node::FindComponents<SpriteRenderer>()) {
    const Node& node = sprite->Owner();
    if (node.Name == "Bush" &&
        glm::distance(Vector2(node.Position()), utils::MathUtil::ToVector2(bush)) < 0.5f)
      leaves = &node;
  }
  ASSERT_TRUE(leaves);
  vexmoorcore::LootState sword(room, Loot::Sword, 1);
  const int swordId = host.CreateLoot(sword, 0, 0, true)->GetId();
  for (const auto& one : cases) {
    PlayUntil(2, [&] {
      vexmoorcore::VornPlayerState& its = enemy.GetCurrentState();
      self.Position = one.Own;
      its.Position = one.Its;
      self.Health = its.Health = host.GetConfig().MaxHealth;
      self.PrimaryWeapon = its.PrimaryWeapon = Loot::Sword;  // who has one leaves the other
      its.SecondaryWeapon = Loot::Hypervision;
      its.SecondaryWeaponAmmo = 3;
      its.ActiveGear.clear();
      its.AddActiveGear(enemy.GetId(), Loot::Speed, 300);
      if (one.IsStealthed) its.AddActiveGear(enemy.GetId(), Loot::Stealth, 300);
      const int frame = host.GetFrameCounter();
      enemy.AddInput({.Frame = static_cast<std::int16_t>(frame),
                      .AttackJoystickStrength = 20,
                      .SecondaryAttackButton = true},
                     false, frame);
      return false;
    });
    SCOPED_TRACE(one.Enemy);
    EXPECT_EQ(visual.IsDrawn(), one.IsSeen);
    EXPECT_EQ(leaves->Get<SpriteRenderer>()->Alpha() < 1, one.Own == bush) << "one sees out of a bush";
    EXPECT_EQ(Effects().GetPool(gameplay::EffectKind::GearInHand)->GetAllActiveVisualizers().size(),
              one.IsSeen ? 1 : 0)
        << "what it holds";
    EXPECT_EQ(countImages() > 0, one.IsSeen) << "after-images";
    for (const auto* loot : Node::FindComponents<gameplay::LootVisualizer>()) {
      if (loot->Loot() && loot->Loot()->GetId() == swordId) {
        EXPECT_EQ(loot->RarityGlow->Owner().IsActive(), one.Own == room) << "what lies in the house";
      }
    }
    EXPECT_EQ(Effects().GetPool(gameplay::EffectKind::StealthEffects)->GetAllActiveVisualizers().size(),
              one.IsStealthed && one.Its == open ? 1 : 0)
        << "the smoke of who vanishes in view";
    EXPECT_LT(glm::distance(own.Position(), utils::MathUtil::ToVector3(self.Position)), 0.01f)
        << "the own animal steps aside for nobody";
    const auto* const bar = Entities().HpInWorldPooler->Find(gameplay::VisualizerKey(&visual));
    if (!one.IsSeen || !bar) continue;
    const Vector3 apart = bar->Owner().LocalPosition() -
                          Entities().GetHpInWorld(GameController::LocalPlayerId)->Owner().LocalPosition();
    EXPECT_NEAR(gameplay::PlayerUiHealth::GetLift(Vector2(apart), bar->shieldContainer->IsActiveSelf()), 0, 2)
        << "bars over each other";
  }

  // Leaves give away who strikes out of a bush, but for those who are seen there.
  for (const bool isFoundOut : {false, true}) {
    bool isSeen = false, doLeavesFly = false, strikes = false;
    PlayUntil(4, [&] {
      vexmoorcore::VornPlayerState& its = enemy.GetCurrentState();
      const int frame = host.GetFrameCounter();
      self.Position = open;
      its.Position = bush;
      self.Health = its.Health = host.GetConfig().MaxHealth;
      self.ActiveGear.clear();
      its.ActiveGear.clear();
      if (isFoundOut) self.AddActiveGear(GameController::LocalPlayerId, Loot::Hypervision, 300);
      enemy.AddInput({.Frame = static_cast<std::int16_t>(frame), .PrimaryAttackButton = frame % 30 < 15},
                     false, frame);
      strikes = strikes || its.AttackCounter > 0;
      isSeen = visual.IsDrawn();
      doLeavesFly = !Effects().GetPool(gameplay::EffectKind::BrushAttack)->GetAllActiveVisualizers().empty();
      return false;
    });
    EXPECT_TRUE(strikes);
    EXPECT_EQ(isSeen, isFoundOut);
    EXPECT_EQ(doLeavesFly, !isFoundOut);
  }
}

// It lasts as long as in the match, whatever is out of sight or in other hands meanwhile.
TEST_F(PracticeMatches, ShowWhatPlayersHoldAndSuffer) {
  using Loot = vexmoorcore::VornLootType;
  Engine::Draw = nullptr;  // nobody aims unseen
  Enter(3);
  const GameController& match = *GameController::Get();
  const vexmoorcore::VornInput aiming{
      .AttackJoystickStrength = 20, .AttackJoystickRotation = 16, .SecondaryAttackButton = true};
  vexmoorcore::VornInput held;
  gameplay::MatchControls::Autopilot = [&](auto&, vexmoorcore::VornInput& input) {
    const auto frame = std::exchange(input, held).Frame;
    input.Frame = frame;
  };
  const vexmoorcore::VornSession& host = *Node::FindComponent<PracticeMatch>()->GetHostSession();
  auto& self = host.GetPlayer(GameController::LocalPlayerId)->GetCurrentState();
  vexmoorcore::VornPlayer* const enemy = &FindEnemy(host);
  double away = 1.5;
  const auto within = [&](int seconds, const auto& isDone) {
    return PlayUntil(seconds, [&] {
      enemy->GetCurrentState().Position = self.Position + hux::Vector2D::FromDoubles(away, 0);
      self.Health = enemy->GetCurrentState().Health = host.GetConfig().MaxHealth;
      return isDone();
    });
  };
  ASSERT_TRUE(
      within(30, [&] { return match.GetCurrentFrame() > match.GetGameConfig().CountDownFrames + 30; }));
  gameplay::PlayerVisualizer& visual = *Entities().GetPlayerVisualizer(enemy->GetId());
  const auto hasRing = [&] { return visual.RingAroundPlayer->IsEnabled(); };
  EXPECT_TRUE(within(3, [&] { return visual.IsDrawn() && !hasRing(); })) << "the mark stands for the ring";

  enemy->GetCurrentState().AddActiveGear(0, Loot::SyrupGun, 300);
  enemy->GetCurrentState().AddActiveGear(enemy->GetId(), Loot::Speed, 300);
  const auto isStuck = [&] { return visual.FxSprite->IsEnabled(); };
  EXPECT_TRUE(within(2, isStuck));
  away = 40;
  EXPECT_TRUE(within(2, [&] { return !visual.IsDrawn() && !isStuck(); }));
  away = 6;
  EXPECT_TRUE(within(2, [&] { return hasRing() && isStuck(); })) << "back in view";
  const auto* const trails = Effects().GetPool(gameplay::EffectKind::SpeedEffects);
  EXPECT_TRUE(within(1, [&] { return !trails->GetAllActiveVisualizers().empty(); }));
  EXPECT_TRUE(within(15, [&] { return trails->GetAllActiveVisualizers().empty() && !isStuck(); }));

  const auto take = [&](int item) {
    self.SecondaryWeapon = item;
    self.SecondaryWeaponAmmo = 3;
  };
  const auto circles = [&] { return Effects().CirclePooler->GetAllActiveVisualizers().size(); };
  held = aiming;
  take(Loot::Bomb);
  EXPECT_TRUE(within(2, [&] { return circles() == 3; })) << "reach, place and way of the throw";
  take(Loot::HealingTotem);
  EXPECT_TRUE(within(2, [&] { return circles() == 1; })) << "where it will stand";
  const auto* const inHand = Effects().GetPool(gameplay::EffectKind::GearInHand);
  take(Loot::Hypervision);
  EXPECT_TRUE(within(2, [&] { return inHand->GetAllActiveVisualizers().size() == 1; }));
  held = {};
  EXPECT_TRUE(within(2, [&] { return inHand->GetAllActiveVisualizers().empty() && circles() == 0; }));

  // The cone stays from the aim to the blow, whatever time the input takes.
  const gameplay::PlayerVisualizer& own = *Entities().GetPlayerVisualizer(GameController::LocalPlayerId);
  take(Loot::Bow);
  self.PrimaryWeapon = Loot::Greatsword;
  for (const bool isGear : {false, true}) {
    within(3, [] { return false; });  // until it is ready
    held = aiming;
    held.PrimaryAttackButton = !isGear;
    held.SecondaryAttackButton = isGear;
    within(1, [] { return false; });
    EXPECT_TRUE(own.AttackDirection->IsEnabled());
    held = {};
    int gaps = 0;
    EXPECT_TRUE(within(2, [&] {
      if (own.Current.IsAttackInStrike) return true;
      gaps += !own.AttackDirection->IsEnabled();
      return false;
    }));
    EXPECT_EQ(gaps, 0) << (isGear ? "gear" : "weapon");
  }

  // What is thrown leaves the hand, and then the weapon comes back into it.
  const auto isHandFull = [&] { return own.PlayerMesh->WeaponRenderer->IsEnabled(); };
  take(Loot::Bomb);
  within(3, [] { return false; });
  held = aiming;
  within(1, [] { return false; });
  EXPECT_TRUE(isHandFull());
  held = {};
  EXPECT_TRUE(within(1, [&] { return !isHandFull(); }));
  EXPECT_TRUE(within(1, isHandFull));

  self.KnockbackCounter = 8;
  self.KnockbackCancelledAttack = true;
  EXPECT_TRUE(within(1, [&] { return own.RingAroundPlayer->Tint.g == 0; })) << "red: its blow was broken off";

  enemy->GetCurrentState().PrimaryWeapon = Loot::Spear;
  const auto& weapon = visual.PlayerMesh->WeaponRenderer;
  EXPECT_TRUE(within(2, [&] { return visual.IsDrawn() && weapon->IsEnabled(); }));
  Events().HandleServerEvent(vexmoorcore::VornPlayerKilledEvent{
      .VictimId = enemy->GetId(), .DeathPosition = enemy->GetCurrentState().Position});
  EXPECT_FALSE(weapon->IsEnabled()) << "it lies on the ground";
  enemy->GetCurrentState().Health = 0;
  float shown = 1;
  int returns = 0;
  PlayUntil(1, [&] {
    const auto* const bar = Entities().HpInWorldPooler->Find(gameplay::VisualizerKey(&visual));
    const float before = std::exchange(shown, bar ? bar->Group->Alpha : 0);
    returns += shown > before;
    return false;
  });
  EXPECT_EQ(returns, 0) << "the bar of who has fallen, over the body";
}

// In no language do letters shrink below the height that a phone at arm's length needs.
TEST_F(PracticeMatches, WriteNothingTooSmallToRead) {
  constexpr float Readable = 28;
  Enter(3);
  const auto labels = Node::FindByName("Display")->GetAllBelow<RichLabel>(true);
  for (const Language& language : Localisation::Languages()) {
    if (!language.IsEnabled) continue;
    Localisation::SetLanguage(language.Name);
    for (RichLabel* label : labels) {
      EXPECT_GE(label->FontSize, Readable) << label->Owner().Name;
      const Localize* localize = label->Owner().Get<Localize>();
      if (!localize || localize->Term().empty()) continue;
      const float size = std::exchange(label->FontSize, Readable);
      const float smallest = std::exchange(label->MinFontSize, 0);
      label->Text = Localisation::Translate(localize->Term());
      const Vector2 needed = label->TextSize(), room = label->Owner().Size();
      EXPECT_TRUE(needed.x <= room.x + 1 && needed.y <= room.y + 1) << language.Name << ": " << label->Text;
      label->FontSize = size;
      label->MinFontSize = smallest;
    }
  }
  const gameplay::MatchHud& hud = *Displays().Hud;
  for (const gameplay::Counter* counter : {&hud.Teams, &hud.Kills, &hud.Keys}) {
    counter->Text->Text = "15";
    EXPECT_LE(counter->Text->TextSize().y, counter->Text->Owner().Size().y) << "in two lines";
  }
}

TEST_F(PracticeMatches, TheDisplayFollowsRemoteValues) {
  Provide("scenes/nothing.json", R"({"Objects": []})");
  for (const bool isOn : {false, true}) {
    // The match before is left.
    Scenes::Load("nothing", LoadMode::Single);
    TickFor(1);
    Provide(
        "remoteValues.json",
        fmt::format(R"({{"allow_leave_game": {0}, "allow_leave_game_in_party": {0}, "show_level_in_game": {0},
                             "show_locked_ability_button": {0}, "use_loot_rarity_particles": {0}}})",
                    isOn));
    model::VexRemoteConfig::Forget();
    Enter(3, "Farm_team");
    GameController::Get()->GetLocalMainPlayer()->Info.Level = 0;
    PlayUntil(10, [] { return false; });
    vexmoorcore::VornSession& host = *Node::FindComponent<PracticeMatch>()->GetHostSession();
    const hux::Vector2D here = host.GetPlayer(GameController::LocalPlayerId)->GetCurrentState().Position;
    for (const vexmoorcore::LootConfig& item : host.GetConfig().Loots) {
      if (item.GetGlobalStatSafeDefaultZero(vexmoorcore::ItemStateType::Rarity) < 1) continue;
      vexmoorcore::LootState loot(here + hux::Vector2D::Tiles(0, 4), item.Id, 1);
      host.CreateLoot(loot, 0, 0, true);
    }
    PlayUntil(2, [] { return false; });
    const auto sparkles = [](const gameplay::LootVisualizer* loot) {
      return std::ranges::any_of(loot->RarityParticles,
                                 [](const auto& one) { return one && one->Owner().IsActive(); });
    };
    EXPECT_EQ(std::ranges::any_of(Node::FindComponents<gameplay::LootVisualizer>(), sparkles), isOn)
        << "rare things sparkle";
    const gameplay::MatchHud& hud = *Displays().Hud;
    EXPECT_EQ(hud.LeaveButton->IsActiveSelf(), isOn);
    EXPECT_EQ(hud.AnimalAbility.Element->IsActiveSelf(), isOn);
    EXPECT_EQ(Node::FindByName("Mate1/Rank")->IsActiveSelf(), isOn);
  }
}

// What a player in the middle of it hears, as a file to listen to.
TEST_F(PracticeMatches, AFightOfTwelveNeverReachesFullScale) {
  setenv("ALSOFT_DRIVERS", "null", 1);
  ASSERT_TRUE(Audio::OpenForMixing());
  const Handle<PracticeMatch> match =
      &PracticeMatch::Begin({.Level = "Farm_team",
                             .GameMode = vexmoorcore::VornConfig::GameModeVornTeam,
                             .Seed = 11,
                             .IsWatched = true});
  ASSERT_TRUE(PlayUntil(120, [&] { return match->IsReady(); }));
  Scenes::Load("ingame", LoadMode::Single);
  std::vector<float> heard;
  PlayUntil(75, [&] {
    const std::vector<float> frame = Audio::Mix(1.0 / 30);
    heard.insert(heard.end(), frame.begin(), frame.end());
    tests::KeepFighting(*match->GetHostSession());
    return false;
  });
  Audio::Close();
  tests::SaveWave(testing::TempDir() + "vexmoor-fight.wav", heard, Audio::MixRate);
  float loudest = 0;
  double power = 0;
  for (const float sample : heard) {
    loudest = std::max(loudest, std::abs(sample));
    power += double(sample) * sample;
  }
  RecordProperty("Peak", std::to_string(loudest));
  EXPECT_LT(loudest, 1);
  EXPECT_GT(std::sqrt(power / double(heard.size())), 0.01) << "silence proves nothing";
}

TEST_F(PracticeMatches, SoundAndShineWhereSomethingHappens) {
  ASSERT_NO_FATAL_FAILURE(EnterWithSoundAndNobodyMoving());
  GameController& match = *GameController::Get();
  vexmoorcore::VornSession& host = *Node::FindComponent<PracticeMatch>()->GetHostSession();
  vexmoorcore::VornPlayerState& self = host.GetPlayer(GameController::LocalPlayerId)->GetCurrentState();
  const vexmoorcore::LevelConfig& level = host.GetLevelConfig();
  const hux::Vector2D pad = level.KeyShrineConfigs.front().InteractionPoints.front();
  const hux::Vector2D street = pad - hux::Vector2D::Tiles(0, 4);
  // One that leads up the screen.
  hux::Vector2D backDoor;
  for (const hux::HouseTileGroup& house : level.LevelTiles.HouseTileGroup.GetAllGroups()) {
    for (const hux::HuxTileGroup& door : house.GetDoorGroups()) {
      const hux::Vector2D place = *door.GetAverageCoordinate(true) + hux::Vector2D::FromDoubles(0.5, 0.5);
      const hux::Vector2D below = place - hux::Vector2D::Tiles(0, 1);
      if (level.LevelTiles.GetHouseAtWorld(below.X, below.Y)) backDoor = place;
    }
  }
  // As if long ago: nobody is there.
  const auto openOtherDoors = [&] {
    for (const hux::HouseTileGroup& house : level.LevelTiles.HouseTileGroup.GetAllGroups()) {
      const int kept =
          house.GetDoorIndex(level.LevelTiles.ShiftToUnsignedX(hux::FixedMath::ToInt(backDoor.X)),
                             level.LevelTiles.ShiftToUnsignedY(hux::FixedMath::ToInt(backDoor.Y)));
      for (int door = 0; door < static_cast<int>(house.GetDoorGroups().size()); ++door)
        if (door != kept) host.GetHouseEntity(&house)->GetCurrentState().SetDoorOpen(door);
    }
  };
  const auto countLights = [] {
    std::ptrdiff_t lights = 0;
    for (const auto* booth : Node::FindComponents<gameplay::KeyShrineVisualizer>())
      lights +=
          std::ranges::count_if(booth->IndividualLights, [](const auto& one) { return one->IsEnabled(); });
    return lights;
  };
  PlayUntil(12, [] {
    Audio::Mix(1.0 / 30);
    return false;
  });

  using Sounds = gameplay::VornAudioMapper;
  const auto all = match.AudioMapper;
  const struct {
    const char* Name;
    gameplay::RandomAudio Sounds::*Sound;
    hux::Vector2D From, To;
    int Keys = 0, Loot = 0;
  } cases[] = {{"a pad without keys", &Sounds::KeyShrineInsufficientTickets, street, pad},
               {"a back door", &Sounds::DoorOpen, backDoor + hux::Vector2D::Tiles(0, 4), backDoor},
               {"a pad with keys", &Sounds::ShrinePlate, street, pad, host.GetGameModeConfig().KeysRequired},
               {"loot", &Sounds::LootDrop, street, street, 0, 8}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.Name);
    const auto only = std::make_shared<Sounds>();
    (*only).*one.Sound = (*all).*one.Sound;
    match.AudioMapper = only;
    const auto hear = [&](const hux::Vector2D& place) {
      float peak = 0;
      PlayUntil(3, [&] {
        self.Position = place;
        self.EventKeys = one.Keys;
        for (const float sample : Audio::Mix(1.0 / 30)) peak = std::max(peak, std::abs(sample));
        return false;
      });
      return peak;
    };
    hear(one.From);
    for (AudioSource* const source : Node::FindComponents<AudioSource>()) source->Mute |= source->IsPlaying();
    if (one.Sound == &Sounds::DoorOpen) openOtherDoors();
    EXPECT_LT(hear(one.From), 0.1);
    EXPECT_EQ(countLights(), 0);
    for (int i = 0; i < one.Loot; ++i) {
      vexmoorcore::LootState loot(one.From + hux::Vector2D::Tiles(i % 4, 2 + i / 4),
                                  vexmoorcore::VornLootType::Sword, 1);
      host.CreateLoot(loot, 0, 0, true);
    }
    const float peak = hear(one.To);
    EXPECT_GT(peak, 0.15);
    EXPECT_LT(peak, 0.5);
    EXPECT_EQ(countLights() > 0, one.Keys > 0);
  }
  Audio::Close();

  // Enemies have paid, with keys that nobody here knows of.
  const auto& booth = *Node::FindComponents<gameplay::KeyShrineVisualizer>().back();
  const float closed = booth.Door->Owner().LocalPosition().y;
  static_cast<vexmoorcore::VornKeyShrine*>(booth.GetShrine())->OnLootDropped();
  TickFor(0.4);
  EXPECT_GT(booth.Door->Owner().LocalPosition().y, closed) << "its hatch opens";
}

// An enemy falls silent as it hides, and the rules forget a slime within three frames.
TEST_F(PracticeMatches, LetHidingBeHeardAndSlimesMeltToTheEnd) {
  ASSERT_NO_FATAL_FAILURE(EnterWithSoundAndNobodyMoving());
  GameController& match = *GameController::Get();
  vexmoorcore::VornSession& host = *Node::FindComponent<PracticeMatch>()->GetHostSession();
  const hux::Vector2D street =
      host.GetLevelConfig().KeyShrineConfigs.front().InteractionPoints.front() - hux::Vector2D::Tiles(0, 4);
  vexmoorcore::VornPlayer& enemy = *host.GetPlayer(FindEnemy(host).GetId());
  const auto only = std::make_shared<gameplay::VornAudioMapper>();
  only->OnUse = match.AudioMapper->OnUse;
  match.AudioMapper = only;
  const auto hear = [&](int seconds) {
    int frames = 0;
    PlayUntil(seconds, [&] {
      host.GetPlayer(GameController::LocalPlayerId)->GetCurrentState().Position = street;
      enemy.GetCurrentState().Position = street + hux::Vector2D::Tiles(2, 0);
      const std::vector<float> heard = Audio::Mix(1.0 / 30);
      frames += std::ranges::any_of(heard, [](float sample) { return std::abs(sample) > 0.01f; });
      return false;
    });
    return frames;
  };
  hear(12);
  for (AudioSource* const source : Node::FindComponents<AudioSource>()) source->Mute |= source->IsPlaying();
  ASSERT_EQ(hear(1), 0);
  enemy.GetCurrentState().AddActiveGear(enemy.GetId(), vexmoorcore::VornLootType::Stealth, 300);
  EXPECT_GT(hear(2), 15);
  Audio::Close();

  vexmoorcore::VornMob& slime = *host.CreateMob(vexmoorcore::VornMobType::Small, street, street, 0);
  const auto findVisual = [&] {
    return Entities().MobVisualizerPooler->Find(gameplay::VisualizerKey::OfId(slime.GetId()));
  };
  ASSERT_TRUE(PlayUntil(2, findVisual));
  const gameplay::MobVisualizer& visual = *findVisual();
  slime.Damage(slime.GetCurrentState(), 10'000, enemy.GetId(), vexmoorcore::VornLootType::Sword, street, {},
               0);
  ASSERT_TRUE(PlayUntil(1, [&] { return visual.Anim->StateOf() == "Death"; }));
  const auto bursts = [&] {
    return !Effects().GetPool(gameplay::EffectKind::DamageEffect1)->GetAllActiveVisualizers().empty();
  };
  TickFor(0.6);
  EXPECT_TRUE(visual.Graphic->IsActive());
  EXPECT_FALSE(bursts());
  TickFor(0.4);
  EXPECT_FALSE(visual.Graphic->IsActive());
  EXPECT_TRUE(bursts()) << "it goes without a trace";
}

TEST_F(PracticeMatches, TellDevelopersWhatTheirStatesCost) {
  Enter(3);
  GameController& match = *GameController::Get();
  const auto& metric = match.Owner().Add<gameplay::VornStateChangeMetric>();
  PlayUntil(20, [] { return false; });
  EXPECT_GT(metric.StateChanges, 30);
  const auto position =
      std::ranges::find(metric.GetCosts(), "Position", &gameplay::VornStateChangeMetric::Cost::Field);
  ASSERT_NE(position, metric.GetCosts().end());
  EXPECT_GT(position->Bits, position->Changes) << "it moves by more than a bit";

  vexmoorcore::VornPlayerState before, after;
  after.Health = before.Health + 1;
  EXPECT_EQ(gameplay::VornStateChangeMetric::GetStateDeltaString(&after, &before), "Health\n");

  // For the rest of the frame in which the connection ends there is still somebody to ask.
  network::GameServerModule& server = *network::GameServerModule::Get();
  std::string latency;
  server.OnDisconnectedFromServer.Add([&] { latency = match.LatencyLabelText(); });
  server.Disconnect();
  PlayUntil(1, [&] { return !latency.empty(); });
  EXPECT_THAT(latency, testing::HasSubstr("UDP in: N/A"));
}

// Longer with VEXMOOR_MATCHES=COUNT, in all landscapes, which tells what the program holds after them.
TEST_F(PracticeMatches, LeftAtAnyMomentNothingStays) {
  constexpr int moments[] = {1, 25, 3, 12};
  constexpr const char* levels[] = {"Farm_solo", "Canyon_team", "Farm_team", "Canyon_solo"};
  const char* const more = std::getenv("VEXMOOR_MATCHES");
  std::size_t objects = 0;
  for (int i = 0; i < (more ? std::atoi(more) : 4); ++i) {
    const int seconds = i < 4 ? moments[i] : i * 37 % 100;
    more ? Enter(i, levels[i % 4]) : Enter(5);
    PlayUntil(seconds, [] { return false; });
    Provide("scenes/nothing.json", R"({"Objects": [{"Name": "Nothing"}]})");
    Scenes::Load("nothing", LoadMode::Single);
    TickFor(1);
    EXPECT_EQ(GameController::Get(), nullptr);
    if (objects != 0) {
      EXPECT_EQ(Object::Count(), objects) << "after " << seconds << " s";
    }
    objects = Object::Count();
    if (!more || (i + 1) % 10 != 0) continue;
    const struct mallinfo2 held = mallinfo2();
    printf("%d matches: %.1f MB, %zu objects\n", i + 1, double(held.uordblks + held.hblkhd) / 1e6, objects);
  }
}

}  // namespace
}  // namespace nimbrel::vexmoor::practice
