#include "core/net/ReliableUdpManager.h"

#include <algorithm>
#include <exception>
#include <utility>

namespace nimbrel::core {
namespace {

std::size_t SizeOf(const std::vector<Bytes>& datagrams) {
  std::size_t size = 0;
  for (const Bytes& datagram : datagrams) size += sizeof(Bytes) + datagram.size();
  return size;
}

}  // namespace

void ReliableUdpManager::Setup(WriteDatagram write, ApplyMessage apply) {
  _write = std::move(write);
  _apply = std::move(apply);
}

void ReliableUdpManager::SkipReceived(std::int64_t number) {
  const std::lock_guard lock(_lock);
  _lastStrictApplied = number;
}

void ReliableUdpManager::SendSynMessage() {
  _isKnocking = true;
  SendMessageWhole(*ConstructSynMessage());
}

void ReliableUdpManager::Send(const IUdpMessage& message, bool inSegments) {
  const UdpSequenceType type = message.GetSequenceType();
  const bool isStrict = type == UdpSequenceType::StrictlyOrderedSequenceNumber;
  Datagrams datagrams;
  std::shared_ptr<const Datagrams> kept;
  std::int64_t number = 0;
  {
    const std::lock_guard lock(_lock);
    std::int64_t* last = isStrict                                       ? &_lastStrictSent
                         : type == UdpSequenceType::OnlyCareAboutLatest ? &_lastLatestSent
                                                                        : nullptr;
    if (last) number = *last + 1;
    datagrams.swap(_spare);
    Encode(message, number, inSegments, datagrams);
    // The number counts only once the message is written: one that never leaves would hold back everything
    // behind it for ever.
    if (last) *last = number;
    if (isStrict) {
      const auto step = message.IsSynMessage()      ? Handshake::Syn
                        : message.IsSynAckMessage() ? Handshake::SynAck
                                                    : Handshake::None;
      _pendingBytes += SizeOf(datagrams);
      kept = std::make_shared<const Datagrams>(std::exchange(datagrams, {}));
      _pending.push_back({number, step, _clock.Now(), kept});
    }
  }
  _logger.Trace("GS UDP W:\t{0}, number {1}", message.GetMessageDescription(), number);
  for (const Bytes& datagram : kept ? *kept : datagrams) _write(datagram);
  if (kept) return;
  const std::lock_guard lock(_lock);
  _spare.swap(datagrams);
}

void ReliableUdpManager::Encode(const IUdpMessage& message, std::int64_t number, bool inSegments,
                                Datagrams& datagrams) {
  datagrams.resize(1);
  message.Write(number, datagrams[0]);
  if (!inSegments || datagrams[0].size() <= MaxDatagramByteSize) return;

  const Bytes whole = std::move(datagrams[0]);
  datagrams.clear();
  // A length that divides evenly ends with an empty slice; peers count on the number.
  const std::size_t count = whole.size() / MaxDatagramByteSize + 1;
  const std::int32_t id = ++_lastSegmentId;
  datagrams.reserve(count);
  for (std::size_t i = 0; i < count; ++i) {
    const ByteView rest = ByteView(whole).subspan(i * MaxDatagramByteSize);
    datagrams.push_back(
        message.ToByteArray(number, {id, static_cast<std::int32_t>(i), static_cast<std::int32_t>(count),
                                     rest.first(std::min(rest.size(), MaxDatagramByteSize))}));
  }
}

void ReliableUdpManager::OnReceiveDatagram(ByteView datagram, Time receivedAt) {
  UdpHeader header;
  try {
    header = ReadHeader(datagram);
  } catch (const std::exception& error) {
    _logger.Debug("Dropped a datagram of {0} bytes: {1}", datagram.size(), error.what());
    return;
  }
  if (header.SequenceType == UdpSequenceType::Ack) return OnAck(header.AckSequenceNumber);
  if (_isKnocking) return;

  MessageReceived message{receivedAt, {}};
  if (header.Segment.Id == 0) {
    message.Bytes.assign(datagram.begin(), datagram.end());
  } else {
    // A slice of a message that has been received is not kept; acknowledging it again ends the resends.
    bool known = false;
    if (header.SequenceType == UdpSequenceType::StrictlyOrderedSequenceNumber) {
      const std::lock_guard lock(_lock);
      known = AlreadyReceived(header.SequenceNumber);
    }
    if (!known) {
      std::optional<Bytes> whole = AddSegment(header.Segment);
      if (!whole) return;
      message.Bytes = std::move(*whole);
    }
  }

  switch (header.SequenceType) {
    case UdpSequenceType::StrictlyOrderedSequenceNumber:
      return OnStrictlyOrdered(header, std::move(message));
    case UdpSequenceType::OnlyCareAboutLatest: {
      const std::lock_guard lock(_lock);
      if (header.SequenceNumber <= _lastLatestApplied) return;
      _lastLatestApplied = header.SequenceNumber;
      break;
    }
    default:
      break;
  }
  _logger.Trace(" I: \t{0}", header.Description);
  _apply(std::move(message));
}

std::optional<Bytes> ReliableUdpManager::AddSegment(const UdpSegment& segment) {
  const std::lock_guard lock(_lock);
  if (segment.TotalCount < 1 || segment.TotalCount > MaxSegments || segment.Index < 0 ||
      segment.Index >= segment.TotalCount) {
    _logger.Debug("Dropped segment {0} of {1}", segment.Index, segment.TotalCount);
    return std::nullopt;
  }
  const auto [found, isNew] = _partial.try_emplace(segment.Id);
  PartialMessage& partial = found->second;
  if (isNew) {
    partial.Slices.resize(static_cast<std::size_t>(segment.TotalCount));
    partial.Missing = segment.TotalCount;
  }
  const auto index = static_cast<std::size_t>(segment.Index);
  if (partial.Slices.size() != static_cast<std::size_t>(segment.TotalCount) || partial.Slices[index]) {
    _logger.Trace("Got duplicate udp segment index {0}", segment.Index);
    return std::nullopt;
  }
  partial.Slices[index].emplace(segment.Bytes.begin(), segment.Bytes.end());
  partial.Size += segment.Bytes.size();
  _partialBytes += segment.Bytes.size();

  if (--partial.Missing > 0) {
    while (_partial.size() > MaxMessagesInParts || _partialBytes > MaxBytesInParts) {
      DropPartial(_partial.begin());
    }
    return std::nullopt;
  }
  Bytes whole;
  whole.reserve(partial.Size);
  for (const auto& slice : partial.Slices) whole.insert(whole.end(), slice->begin(), slice->end());
  DropPartial(found);
  return whole;
}

void ReliableUdpManager::DropPartial(std::map<std::int32_t, PartialMessage>::iterator partial) {
  _partialBytes -= partial->second.Size;
  _partial.erase(partial);
}

void ReliableUdpManager::OnAck(std::int64_t number) {
  auto step = Handshake::None;
  {
    const std::lock_guard lock(_lock);
    const auto found = std::ranges::lower_bound(_pending, number, {}, &PendingMessage::Number);
    if (found == _pending.end() || found->Number != number) return;
    step = found->Step;
    _pendingBytes -= SizeOf(*found->Sent);
    _pending.erase(found);
  }
  if (step == Handshake::Syn) SendMessageWhole(*ConstructSynAckMessage());
  if (step == Handshake::SynAck) {
    _twoWayCommunication = true;
    _isKnocking = false;
  }
}

bool ReliableUdpManager::AlreadyReceived(std::int64_t number) const {
  return number <= _lastStrictApplied || _early.contains(number);
}

void ReliableUdpManager::OnStrictlyOrdered(const UdpHeader& header, MessageReceived message) {
  const std::int64_t number = header.SequenceNumber;
  {
    const std::lock_guard lock(_lock);
    const char* const fate = AlreadyReceived(number)            ? "Already Acked"
                             : number == _lastStrictApplied + 1 ? "Applied"
                                                                : "Queued";
    _logger.Trace(" I: \t{0}\t{1}\t{2}\t{3}", number, _lastStrictApplied, fate, header.Description);
    if (!AlreadyReceived(number)) {
      const bool isFull =
          _early.size() >= MaxEarlyMessages || _earlyBytes + message.Bytes.size() > MaxEarlyBytes;
      if (isFull && number != _lastStrictApplied + 1) return;
      _earlyBytes += message.Bytes.size();
      _early.emplace(number, std::move(message));
    }
  }
  // Also what came before: its acknowledgement may have been lost.
  _write(ConstructAckMessage(number));

  while (std::optional<MessageReceived> next = TakeNextInOrder()) _apply(std::move(*next));
}

std::optional<MessageReceived> ReliableUdpManager::TakeNextInOrder() {
  const std::lock_guard lock(_lock);
  const auto next = _early.begin();
  if (next == _early.end() || next->first != _lastStrictApplied + 1) return std::nullopt;
  _lastStrictApplied = next->first;
  std::optional message(std::move(next->second));
  _earlyBytes -= message->Bytes.size();
  _early.erase(next);
  return message;
}

void ReliableUdpManager::ResendMessagesTimedOutInQueue() {
  const Time now = _clock.Now();
  const std::chrono::milliseconds timeout(_resendTimeout);
  {
    const std::lock_guard lock(_lock);
    for (PendingMessage& pending : _pending) {
      if (now - pending.LastSent < timeout) continue;
      pending.LastSent = now;
      _due.push_back(pending.Sent);
    }
  }
  for (const auto& datagrams : _due) {
    for (const Bytes& datagram : *datagrams) _write(datagram);
  }
  _due.clear();
}

void ReliableUdpManager::Close() {
  const std::lock_guard lock(_lock);
  _pending.clear();
  _early.clear();
  _partial.clear();
  _spare = {};
  _pendingBytes = _earlyBytes = _partialBytes = 0;
}

std::size_t ReliableUdpManager::CountWaiting() const {
  const std::lock_guard lock(_lock);
  return _pending.size() + _early.size() + _partial.size();
}

std::size_t ReliableUdpManager::CountWaitingBytes() const {
  const std::lock_guard lock(_lock);
  return _pendingBytes + _earlyBytes + _early.size() * sizeof(MessageReceived) + _partialBytes;
}

}  // namespace nimbrel::core
