/*
 * Drives the reliable layer over UDP without a network or real time. A Side holds a manager with
 * its own manual clock, keeps the datagrams it wants to send in Written and the texts it hands on
 * in Applied. The tests feed datagrams in by hand, in whatever order and number they like, and
 * read numbers and acknowledgements back out of Written. Because time moves just when a test
 * advances the clock, resending can be checked to the tick.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "support/PlainUdpProtocol.h"

namespace {
using namespace nimbrel::core;
using namespace std::chrono_literals;
using nimbrel::tests::PlainReliableUdp;
using nimbrel::tests::PlainUdpMessage;
using testing::ElementsAre;
using testing::IsEmpty;
using enum UdpSequenceType;

// One side of a connection, and what it wrote and applied.
struct Side {
  // Declared before Manager, which is constructed with it.
  ManualClock Clock;
  PlainReliableUdp Manager{Clock, Loggers::NetworkUdp};
  std::vector<Bytes> Written;
  std::vector<std::string> Applied;

  Side() {
    Manager.Setup(
        [this](ByteView datagram) { Written.emplace_back(datagram.begin(), datagram.end()); },
        [this](const MessageReceived& message) { Applied.push_back(PlainUdpMessage::TextOf(message)); });
  }
  void Send(UdpSequenceType type, std::string text) {
    Manager.SendMessage(PlainUdpMessage(type, std::move(text)));
  }
  // The text is the number itself, so Applied shows which messages got through and in what order.
  void Receive(UdpSequenceType type, std::int64_t number) {
    Bytes datagram;
    PlainUdpMessage(type, std::to_string(number)).Write(number, datagram);
    Receive(datagram);
  }
  void Receive(const Bytes& datagram) { Manager.OnReceiveDatagram(datagram, Clock.Now()); }
  void Acknowledge(std::int64_t number) { Receive(PlainUdpMessage::Write(Ack, 0, number, {})); }
  // The numbers acknowledged so far.
  std::vector<std::int64_t> Acks() const {
    std::vector<std::int64_t> acks;
    for (const Bytes& datagram : Written) {
      const UdpHeader header = PlainUdpMessage::Read(datagram);
      // Other datagrams may lie between the acknowledgements, so they are picked out by type.
      if (header.SequenceType == Ack) acks.push_back(header.AckSequenceNumber);
    }
    return acks;
  }
  std::vector<std::int64_t> Numbers() const {
    std::vector<std::int64_t> numbers;
    for (const Bytes& datagram : Written) numbers.push_back(PlainUdpMessage::Read(datagram).SequenceNumber);
    return numbers;
  }
};

TEST(ReliableUdp, AppliesOnceAndInOrderAndAcknowledgesEachArrival) {
  // In strict order a message waits until those before it are there: of 5, 4, 5, 2, 3, 1 nothing
  // is applied until 1 comes, then all five. Repeated ones are acknowledged again, since the first
  // acknowledgement may have been lost. Numbers below 1 are acknowledged but not applied. With
  // OnlyCareAboutLatest, 1 after 2 is dropped, and so is the second 2.
  const struct {
    UdpSequenceType Type;
    std::vector<std::int64_t> Arrivals;
    std::vector<std::string> Applied;
    bool Acknowledged;
  } cases[] = {
      {StrictlyOrderedSequenceNumber, {1, 3, 2, 3}, {"1", "2", "3"}, true},
      {StrictlyOrderedSequenceNumber, {1, 1}, {"1"}, true},
      {StrictlyOrderedSequenceNumber, {5, 4, 5, 2, 3, 1}, {"1", "2", "3", "4", "5"}, true},
      {StrictlyOrderedSequenceNumber, {2, 0, -7}, {}, true},
      {OnlyCareAboutLatest, {2, 1, 2, 5}, {"2", "5"}, false},
      {NoAck, {0, 0}, {"0", "0"}, false},
  };
  for (const auto& row : cases) {
    Side side;
    for (const auto number : row.Arrivals) side.Receive(row.Type, number);
    EXPECT_EQ(side.Applied, row.Applied);
    EXPECT_EQ(side.Acks(), row.Acknowledged ? row.Arrivals : std::vector<std::int64_t>());
  }
}

TEST(ReliableUdp, NumbersEachTypeFromOneAndResendsUntilAcknowledged) {
  Side side;
  for (const auto type : {StrictlyOrderedSequenceNumber, NoAck, OnlyCareAboutLatest,
                          StrictlyOrderedSequenceNumber, OnlyCareAboutLatest}) {
    side.Send(type, "x");
  }
  // Strict and latest count separately, each from 1, and NoAck stays at 0: strict 1, none 0,
  // latest 1, strict 2, latest 2.
  EXPECT_THAT(side.Numbers(), ElementsAre(1, 0, 1, 2, 2));

  const auto resent = [&](Ticks after) {
    side.Written.clear();
    side.Clock.Advance(after);
    side.Manager.ResendMessagesTimedOutInQueue();
    return side.Numbers();
  };
  // Without a ping the wait is 500 ms, and a tick less is not enough. Just the two strict messages
  // are kept for resending.
  EXPECT_THAT(resent(500ms - Ticks(1)), IsEmpty());
  EXPECT_THAT(resent(Ticks(1)), ElementsAre(1, 2));
  EXPECT_THAT(resent(499ms), IsEmpty());
  // Nothing was sent under number 3, so this must not disturb what waits.
  side.Acknowledge(3);
  side.Acknowledge(1);
  EXPECT_THAT(resent(1ms), ElementsAre(2));
  side.Manager.SetPing(60);
  // A ping of 60 shortens the wait to 240 ms, counted from the last resend.
  EXPECT_THAT(resent(239ms), IsEmpty());
  EXPECT_THAT(resent(1ms), ElementsAre(2));
  side.Acknowledge(2);
  EXPECT_EQ(side.Manager.CountWaiting(), 0u);
}

TEST(ReliableUdp, AMessageThatCannotBeWrittenTakesNoNumber) {
  struct Broken final : IUdpMessage {
    UdpSequenceType GetSequenceType() const override { return StrictlyOrderedSequenceNumber; }
    std::string_view GetMessageDescription() const override { return "BROKEN"; }
    bool IsSynMessage() const override { return false; }
    bool IsSynAckMessage() const override { return false; }
    // Throws in the middle of sending. Had the number been taken already, the peer would wait for
    // 1 for ever and apply nothing after it.
    void Write(std::int64_t, Bytes&) const override { throw std::runtime_error("no such member"); }
    Bytes ToByteArray(std::int64_t, const UdpSegment&) const override { return {}; }
  };
  Side side;
  EXPECT_THROW(side.Manager.SendMessage(Broken()), std::runtime_error);
  side.Send(StrictlyOrderedSequenceNumber, "x");
  EXPECT_THAT(side.Numbers(), ElementsAre(1));
}

TEST(ReliableUdp, ShakesHandsOnce) {
  Side side;
  side.Manager.SendSynMessage();
  // The first acknowledgement of the syn brings out number 2, the second one must not bring out
  // another. Both sides count as heard once 2 is acknowledged.
  side.Acknowledge(1);
  side.Acknowledge(1);
  EXPECT_THAT(side.Numbers(), ElementsAre(1, 2));
  EXPECT_FALSE(side.Manager.HasTwoWayCommunication());
  side.Acknowledge(2);
  EXPECT_TRUE(side.Manager.HasTwoWayCommunication());
}

TEST(ReliableUdp, PutsSegmentsTogetherInAnyOrder) {
  // Header and text come to 950 bytes, exactly twice 475. The split then ends with an empty third
  // segment, which the receiver has to count like the others.
  const std::string text(950 - PlainUdpMessage::HeaderSize, 'x');
  Side from, to;
  from.Send(StrictlyOrderedSequenceNumber, text);
  ASSERT_EQ(from.Written.size(), 3u);
  std::vector<std::size_t> sizes;
  for (const Bytes& datagram : from.Written)
    sizes.push_back(PlainUdpMessage::Read(datagram).Segment.Bytes.size());
  EXPECT_THAT(sizes, ElementsAre(475, 475, 0));

  to.Receive(from.Written[2]);
  to.Receive(from.Written[0]);
  // A segment that comes twice must not count as two, or the message would seem complete with a
  // hole in it.
  to.Receive(from.Written[0]);
  EXPECT_THAT(to.Acks(), IsEmpty());
  to.Receive(from.Written[1]);
  EXPECT_THAT(to.Applied, ElementsAre(text));
  EXPECT_THAT(to.Acks(), ElementsAre(1));
  EXPECT_EQ(to.Manager.CountWaiting(), 0u);
  // A straggler of a finished message is acknowledged again, but must not open a new collection
  // that could never be completed.
  to.Receive(from.Written[0]);
  EXPECT_THAT(to.Applied, ElementsAre(text));
  EXPECT_THAT(to.Acks(), ElementsAre(1, 1));
  EXPECT_EQ(to.Manager.CountWaiting(), 0u);
}

TEST(ReliableUdp, KeepsOnlySoMuchForAPeer) {
  Side side;
  // The slices are zeros. By default they are as long as a header, so that the joined bytes are
  // long enough to be read as a message.
  const auto segment = [&](std::int32_t id, std::int32_t index, std::int32_t count,
                           std::size_t size = PlainUdpMessage::HeaderSize) {
    const Bytes slice(size);
    side.Receive(PlainUdpMessage::Write(NoAck, 0, 0, {id, index, count, slice}));
  };
  // No segments, far too many, an index below 0 and an index equal to the count: none of them may
  // reserve anything.
  segment(1, 0, 0);
  segment(1, 0, std::numeric_limits<std::int32_t>::max());
  segment(1, -1, 3);
  segment(1, 3, 3);
  EXPECT_EQ(side.Manager.CountWaiting(), 0u);
  segment(1, 0, 3);
  // The count differs from the 3 announced before. The segment is dropped and the first slice
  // stays, so the next two complete the message.
  segment(1, 4, 5);  // not the same message any more
  segment(1, 1, 3);
  segment(1, 2, 3);
  EXPECT_EQ(side.Applied.size(), 1u);

  for (std::int32_t id = 1; id < 1000; ++id) segment(id, 0, 2);
  EXPECT_EQ(side.Manager.CountWaiting(), ReliableUdpManager::MaxMessagesInParts);
  // Large slices reach the limit on bytes before the one on the number of messages.
  for (std::int32_t id = 1000; id < 2000; ++id) segment(id, 0, 2, 60'000);
  EXPECT_LE(side.Manager.CountWaiting(), ReliableUdpManager::MaxBytesInParts / 60'000);
  side.Manager.Close();

  // Number 1 never comes, so all of these are early. Those beyond the limit are not acknowledged
  // either, as an acknowledgement would stop the peer from sending them again.
  for (std::int64_t number = 2; number < 5000; ++number) side.Receive(StrictlyOrderedSequenceNumber, number);
  EXPECT_EQ(side.Manager.CountWaiting(), ReliableUdpManager::MaxEarlyMessages);
  EXPECT_EQ(side.Acks().size(), ReliableUdpManager::MaxEarlyMessages);
}

}  // namespace
