/*
 * Keeps the inbox as shared messages and builds the ones that the app writes itself. Create only
 * fills in a message with a new id and the current time; putting it into the inbox is up to the
 * caller. Message times are UTC milliseconds since the epoch, by the device's clock, and both
 * sorting and ages rest on them.
 */
#include "model/DirectMessagesState.h"

#include <fmt/format.h>

#include <algorithm>
#include <random>
#include <tuple>

#include "platform/device/Device.h"
#include "platform/device/Log.h"

namespace nimbrel::vexmoor::model {

using platform::Log;

namespace {

std::string NewId() {
  std::random_device random;
  // The mask cuts the random number to its field, and the marks set the fixed bits of a version 4
  // GUID: 0xFFFF becomes 0x4FFF in the third group and 0xBFFF in the fourth.
  const auto digits = [&](unsigned mask, unsigned marks = 0) { return (random() & mask) | marks; };
  // A GUID of the random kind.
  return fmt::format("{:08x}-{:04x}-{:04x}-{:04x}-{:08x}{:04x}", digits(0xFFFFFFFF), digits(0xFFFF),
                     digits(0x0FFF, 0x4000), digits(0x3FFF, 0x8000), digits(0xFFFFFFFF), digits(0xFFFF));
}

// As messages are dated.
std::int64_t Now() {
  return std::chrono::floor<std::chrono::milliseconds>(platform::Device::UtcNow().time_since_epoch()).count();
}

}  // namespace

records::DirectMessage DirectMessagesState::Create(std::string subject, std::string body,
                                                   std::string highlight,
                                                   std::optional<records::RewardContainer> reward) {
  records::DirectMessage message;
  message.id = NewId();
  message.timeStamp = Now();
  message.subject = std::move(subject);
  message.body = std::move(body);
  message.highlight = std::move(highlight);
  message.reward = std::move(reward);
  return message;
}

// Makes new objects for all messages. A pointer from before stays valid for its holder, but Delete
// no longer knows it.
void DirectMessagesState::Set(std::vector<records::DirectMessage> messages) {
  Messages.clear();
  for (auto& message : messages) {
    Messages.push_back(std::make_shared<records::DirectMessage>(std::move(message)));
  }
}

DirectMessagePtr DirectMessagesState::TryFind(const std::string& id) const {
  if (id.empty()) {
    Log::Info("Tried to find a direct message with an empty id");
    return nullptr;
  }
  const auto found =
      std::find_if(Messages.begin(), Messages.end(), [&](const auto& one) { return one->Equals(id); });
  return found == Messages.end() ? nullptr : *found;
}

bool DirectMessagesState::Delete(const DirectMessagePtr& message) {
  // Compares pointers, not ids, and searches from the back.
  const auto last = std::find(Messages.rbegin(), Messages.rend(), message);
  if (!message || last == Messages.rend()) {
    Log::Info("Tried to delete {0} message.", message ? "unknown" : "a null");
    return false;
  }
  // base() of a reverse iterator points one element further on, hence the next: for the middle one
  // of three, last.base() is index 2 and std::next(last).base() is index 1.
  Messages.erase(std::next(last).base());
  return true;
}

void DirectMessagesState::SortMessages() {
  std::stable_sort(Messages.begin(), Messages.end(), [](const auto& a, const auto& b) {
    // False sorts before true, so unread ones lead. The negated time puts the newest first: -2000
    // comes before -1000. Messages with equal times keep their order.
    return std::tuple(a->read, -a->timeStamp) < std::tuple(b->read, -b->timeStamp);
  });
}

// A reward that wasn't taken yet would be forgotten otherwise.
int DirectMessagesState::GetUnreadMessages() const {
  return static_cast<int>(std::count_if(Messages.begin(), Messages.end(), [](const auto& one) {
    return !one->read || one->hasUnclaimedReward();
  }));
}

// Negative for a message dated ahead of the device's clock: 5000 ms ahead gives -5.
std::int64_t DirectMessagesState::GetSecondsAgo(const records::DirectMessage& message) {
  return (Now() - message.timeStamp) / 1000;
}

}  // namespace nimbrel::vexmoor::model
