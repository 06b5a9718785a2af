/*
 * Checks how match events are written to a bit stream for one receiver and read back. Receiver
 * supplies the id, team, positions and results that EncodeAllEvents asks for while it decides what
 * goes into the block. Block turns the written stream into text, so that the expected bits can
 * stand in the tables. An event belongs to either the reliable or the unreliable block, and a
 * stream is rewound with ResetBitIndex between writing and reading.
 */
#include "engine/vexmoorcore/events/VornEvent.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>

#include "vexmoorcore/Bits.h"

namespace nimbrel::vexmoorcore {
namespace {

struct Receiver : EventReceiver {
  int Id = 3;
  int Team = 2;
  std::map<int, Vector2D> Positions;
  Result Results;

  int GetId() const override { return Id; }
  int GetTeam() const override { return Team; }
  // Null means that the player's place is unknown. Otherwise the pointer leads into the map and
  // holds as long as that entry stays.
  const Vector2D* GetPositionOf(int playerId) const override {
    const auto found = Positions.find(playerId);
    return found == Positions.end() ? nullptr : &found->second;
  }
  Result GetResult(int) const override { return Results; }
};

std::string Block(const std::vector<VornEvent>& events, const Receiver& receiver, bool reliable) {
  HuxBitStream stream;
  EncodeAllEvents(stream, events, receiver, reliable);
  return Bits(stream);
}

// A block without events still takes four bits. The text gives the number of bits, then the bytes
// in hex.
constexpr auto NoEvents = "4 04";

TEST(VornEvent, TravelsBitForBit) {
  Receiver receiver;
  receiver.Results = {{12, 4, 3, 1}, {20, 6, 3, 2}, {50, 20, 30}, 1000, 1, 4, 5};
  Receiver stranger;
  // For another team the same game over takes 30 bits instead of 133, because the results stay
  // out.
  stranger.Team = 5;
  ShrineActivatedEvent shrines;
  for (const int id : {4, 31}) shrines.PotentialShrines.push_back(id);
  ShrineLootDropEvent loot{2, {}};
  for (const int id : {400, 401}) loot.LootSpawnedIds.push_back(id);

  // For is a reference, so the receivers have to outlive the table.
  struct Case {
    VornEvent Event;
    const char* Bits;
    const Receiver& For;
  };
  const Case cases[] = {
      {VornPlayerKilledEvent{7, -1, 12, 4, Raw(-229376, 131072), {}, VornLootType::Storm},
       "174 4c3c340200c8ff0f002000000000000000000070dd01", receiver},
      {VornPlayerReviveEvent{3, 9}, "21 ac7512", receiver},
      {ChainLightningEvent{3, 900}, "30 ecd07508", receiver},
      {PickupEvent{3, VornLootType::Sword, 98304, -131072}, "96 eceafd42008001000000feff", receiver},
      {GearBlinkEvent{3, VornLootType::BlinkAbility1, Raw(98304, -131072), Raw(0, 1)},
       "77 ecebe200802900001018", receiver},
      {shrines, "23 9c8c7c", receiver},
      {VornPlayerRespawnEvent{7, 12, 4, 1300, Raw(-229376, 131072)}, "104 9ce246ba280080fcff00000200",
       receiver},
      {QuestEvent{3, 101, 1, 2, 40}, "144 9cd665000000010000000200000028000000", receiver},
      {GearEvent{3, VornLootType::HealingPulseAbility1}, "26 9cd1df01", receiver},
      {RegenHealthEvent{3}, "16 9cd5", receiver},
      {loot, "50 9c47919c202702", receiver},
      // A receiver's own results, and none for other teams. The gain of 4 for kills is cut to what fits.
      {GameOverEvent{2, 1, -1, 4}, "133 ec11a294e1d0b84d5af4d5c2a3a92ff809", receiver},
      {GameOverEvent{2, 1, -1, 4}, "30 ec11a200", stranger},
  };
  for (const Case& row : cases) {
    SCOPED_TRACE(row.Bits);
    const bool reliable = IsReliable(row.Event);
    EXPECT_EQ(Block({row.Event}, row.For, reliable), row.Bits);
    EXPECT_EQ(Block({row.Event}, row.For, !reliable), NoEvents) << "nothing for the other block";

    // What is read and written again gives the same bits. Only a game over is filled in anew.
    HuxBitStream stream;
    EncodeAllEvents(stream, std::span(&row.Event, 1), row.For, reliable);
    const std::vector<std::uint8_t> bytes = stream.ToByteArray();
    // Reading has to start at the first bit again, not where writing ended.
    stream.ResetBitIndex();
    std::vector<VornEvent> events;
    DecodeAllEvents(stream, events);
    // The later checks need exactly one event, so a failure here ends the test.
    ASSERT_EQ(events.size(), 1u);
    EXPECT_EQ(Block(events, row.For, reliable), row.Bits);

    // No shorter piece may pass as a whole block, not even an empty one. An event of 21 bits fills
    // 3 bytes, so sizes 0, 1 and 2 are tried. A failed read must also leave the list at its one
    // event.
    for (std::size_t size = 0; size < bytes.size(); ++size) {
      HuxBitStream cut({bytes.data(), size});
      EXPECT_THROW(DecodeAllEvents(cut, events), StreamError);
      EXPECT_EQ(events.size(), 1u);
    }
  }
}

TEST(VornEvent, GameOverBringsOwnResults) {
  Receiver receiver;
  receiver.Results = {{12, 4, 3, 1}, {20, 6, 3, 2}, {50, 20, 30}, 1000, 1, 4, 5};
  HuxBitStream stream;
  const VornEvent sent = GameOverEvent{2, 1, 7, 4};
  EncodeAllEvents(stream, std::span(&sent, 1), receiver, true);
  stream.ResetBitIndex();
  std::vector<VornEvent> events;
  DecodeAllEvents(stream, events);
  const auto& event = std::get<GameOverEvent>(events.at(0));
  EXPECT_EQ(event.WinningTeam, 7);
  EXPECT_EQ(event.MainPlayerScore->Kills, 4);
  EXPECT_EQ(event.TeamScore->HeartsDamaged, 20);
  EXPECT_EQ(event.MainPlayerExperienceGains->GetTotalExperienceRewarded(), 100);
  EXPECT_EQ(event.MainPlayerProgressionPathRatingKillsGains, 3);
  // The total is 1000 + 1 + 4 + 5, with the full 4 for kills, although that part alone arrives as
  // 3. Adding up the received parts would give one too few.
  EXPECT_EQ(event.MainPlayerProgressionPathRatingTotal, 1010);
}

TEST(VornEvent, ReachesThoseWhomItConcerns) {
  constexpr Fixed Tile = FixedMath::One;
  struct Case {
    VornEvent Event;
    Vector2D User;
    bool Sent;
  };
  // The limits themselves still count: 24 tiles across and 15 up or down. One raw unit more is too
  // far.
  const Case cases[] = {
      {RegenHealthEvent{8}, {24 * Tile, -15 * Tile}, true},
      {RegenHealthEvent{8}, {24 * Tile + 1, 0 * Tile}, false},
      {GearEvent{8, VornLootType::HealingPulse}, {0 * Tile, 15 * Tile + 1}, false},
      {GearEvent{9, VornLootType::HealingPulse}, {0 * Tile, 90 * Tile}, true},  // nobody has this id
      {QuestEvent{8, 1}, {}, false},
      {WeaponHitEvent{3, VornLootType::Sword}, {}, false},
  };
  for (const Case& row : cases) {
    Receiver receiver;
    // The receiver has id 3 and stands at the origin, so User is also the distance to player 8.
    receiver.Positions = {{3, {}}, {8, row.User}};
    EXPECT_EQ(Block({row.Event}, receiver, false) != NoEvents, row.Sent) << &row - cases;
  }
}

TEST(VornEvent, UnknownKindsEndTheBlockWhenTheyHaveABody) {
  const auto decode = [](int type) {
    HuxBitStream stream;
    // A block made by hand: a count of 2, the kind in question without a body, then a complete
    // RegenHealthEvent of player 3.
    stream.WriteInt(2, 3, false);
    stream.WriteInt(type, 3, false);
    stream.WriteInt(RegenHealthEvent::Type, 3, false);
    stream.WriteInt(3, 3, false);
    stream.ResetBitIndex();
    std::vector<VornEvent> events;
    DecodeAllEvents(stream, events);
    EXPECT_TRUE(std::holds_alternative<std::monostate>(events.at(0)));
    return events.size();
  };
  // These two kinds have no body, so the reader keeps an empty entry and still finds the event
  // behind it.
  EXPECT_EQ(decode(ShrineEvent::Type), 2u);
  EXPECT_EQ(decode(WeaponHitEvent::Type), 2u);
  // Here the reader can't tell where the next event would begin, so it stops after the empty entry
  // in spite of the count of 2.
  EXPECT_EQ(decode(1), 1u);
  EXPECT_EQ(decode(16), 1u);
}

TEST(VornEvent, FullBlockStaysReadable) {
  const std::vector<VornEvent> sent(130, VornPlayerReviveEvent{1, 2});
  HuxBitStream stream;
  EncodeAllEvents(stream, sent, Receiver(), true);
  stream.ResetBitIndex();
  std::vector<VornEvent> events;
  DecodeAllEvents(stream, events);
  // Three of the 130 events are left out, and the rest still decodes without a StreamError.
  EXPECT_EQ(events.size(), 127u);
}

}  // namespace
}  // namespace nimbrel::vexmoorcore
