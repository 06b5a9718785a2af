/*
 * Records a match, plays it again from its encoded replay and compares state hashes along the way.
 * Further tests feed the decoders cut or absurd data and pin the readable form of the input log.
 * For a replay to come out alike, both matches must go through the same steps in the same order,
 * which is why they share Begin and Run.
 */
#include "engine/vexmoorcore/session/VornReplay.h"

#include <gtest/gtest.h>

#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "support/TestRules.h"

namespace {

using namespace nimbrel::vexmoorcore;

// Two players who run about and strike, three bots, and mobs that get in their way.
class Match {
 public:
  Match() {
    for (int i = 0; i < 5; ++i) {
      VornPlayerInfo info;
      info.Name = "Player " + std::to_string(i);
      info.Team = i % 3;
      info.SpawnPosition = Vector2D::Tiles(3 * i - 6, 3);
      Session->CreatePlayer({info});
    }
    Begin();
    for (int i = 2; i < 5; ++i) Session->GetPlayer(i)->SetControlledByBot();
  }
  // Setup puts the recorded players into the session, so it has to come before Begin, just as the
  // other constructor creates its players first.
  explicit Match(const VornReplay& replay) {
    replay.Setup(*Session);
    Begin();
  }

  void Run(int frames) {
    for (; frames > 0 && Session->ShouldUpdateSession(); --frames) {
      const int frame = Session->GetFrameCounter();
      // Only the live match gets scripted input. In a replay the recording supplies it, and adding
      // more would mix the two.
      for (int i = 0; i < 2 && !Session->InReplay(); ++i) {
        VornInput input;
        input.Frame = static_cast<std::int16_t>(frame);
        input.JoystickStrength = 7;
        input.JoystickRotation = static_cast<std::uint8_t>((frame / 20 * 13 + i * 17) % 64);
        input.PrimaryAttackButton = (frame + i * 5) % 25 < 12;
        Session->GetPlayer(i)->AddInput(input, false, frame);
      }
      // Two searches are answered per frame on this same thread. With worker threads, the frame in
      // which a path arrives could differ between match and replay.
      Session->GetPathRequests().Answer(2);
      Session->FixedUpdate(0, false);
      Session->FlushAllEvents();
      Session->ClearAllServerEvents();
    }
  }

 private:
  void Begin() {
    Session->SetupWorld();
    Session->SetupServerSidedEntities();
  }

  std::shared_ptr<const VornConfig> _rules = nimbrel::tests::TestRules([](VornConfig& rules) {
    rules.CountDownFrames = 0;
    rules.MobInitialGroupsToSpawn = 2;
    rules.MobSpawnPoints = {{4, 4, 0, Vector2D::Tiles(0, 3)}, {4, 4, 0, Vector2D::Tiles(0, -3)}};
    rules.Init(true);
  });
  const QuestConfig _quests;

 public:
  // Must stay below the rules and quests, as fields are initialised in the order of their
  // declaration and the session is created from both.
  std::unique_ptr<VornSession> Session =
      VornSession::CreateSession(5, true, *_rules, &_rules->Levels[0], 1, _quests);
};

TEST(Replay, ComesOutLikeTheMatch) {
  Match match;
  std::vector<std::uint64_t> hashes;
  for (int i = 0; i < 20; ++i) {
    match.Run(60);
    // A hash every 60 frames narrows a difference down to the second in which it arose, instead of
    // just showing it at the end.
    hashes.push_back(match.Session->GetStateHash(false));
  }
  const VornReplay recorded = VornReplay::Generate(*match.Session);
  // The two spawn points begin with four mobs each. More than eight draws mean that others
  // followed, so that part of the recording is tested as well.
  EXPECT_GT(recorded.MobDraws.size(), 8U) << "some mobs have died";

  Match again(VornReplay::Decode(recorded.Encode()));
  for (std::size_t i = 0; i < hashes.size(); ++i) {
    again.Run(60);
    ASSERT_EQ(again.Session->GetStateHash(false), hashes[i])
        << "by frame " << again.Session->GetFrameCounter();
  }
}

TEST(Replay, TakesAnyBytes) {
  const VornReplay empty;
  EXPECT_TRUE(VornReplay::DecodePlayerInfo(empty.EncodePlayerInfo()).empty());
  std::vector<std::uint8_t> cutReplay = empty.Encode();
  cutReplay[12] = 200;  // announces mob draws that aren't there
  EXPECT_THROW(VornReplay::Decode(cutReplay), StreamError);
  for (const int count : {0, -5}) {
    HuxBitStream log;
    // A count of zero or less yields an empty log. Two billion inputs that the stream doesn't hold
    // must end in a StreamError further down.
    log.WriteInt32(count);
    log.ResetBitIndex();
    EXPECT_TRUE(VornInputLog::Decode(log).Inputs.empty());
  }
  HuxBitStream cut;
  cut.WriteInt32(2'000'000'000);
  cut.ResetBitIndex();
  EXPECT_THROW(VornInputLog::Decode(cut), StreamError);
}

TEST(Replay, ListsWhatAPlayerDid) {
  // Each line starts with the input's index, and a line break stands between entries but not after
  // the last.
  const VornInputLog log{{VornInput(), VornInput{.JoystickRotation = 5, .PrimaryAttackButton = true}}};
  EXPECT_EQ(log.ToVerboseDebugString(),
            "{0,j:0,p:false,s:false,a:false,m:false,c:false}\n"
            "{1,j:5,p:true,s:false,a:false,m:false,c:false}");
}

}  // namespace
