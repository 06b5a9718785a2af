#include "scenes/social/FriendList.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>

#include "config/AppSettings.h"
#include "model/Storage.h"
#include "platform/device/Preferences.h"
#include "platform/ui/Localisation.h"

namespace nimbrel::vexmoor::scenes {

using platform::Localisation;
using platform::Preferences;

namespace {

constexpr FriendListCategory Categories[] = {FriendListCategory::Gifts, FriendListCategory::GameInvites,
                                             FriendListCategory::FriendRequests, FriendListCategory::Friends};
// More of them can be answered at once.
constexpr std::size_t ManyEntries = 3;
constexpr int SystemIcon = 20;

model::FriendsState& State() {
  return *model::Storage::Instance().FriendsState;
}
const std::vector<records::GiftModel>& Gifts() {
  return model::Storage::Instance().PlayerAccount->GiftsReceived.GiftsReceived;
}

std::size_t Count(FriendListCategory category) {
  switch (category) {
    case FriendListCategory::Gifts:
      return Gifts().size();
    case FriendListCategory::GameInvites:
      return State().GetPartyInvites().size();
    case FriendListCategory::FriendRequests:
      return State().FriendRequestsFromAuthentication.size();
    default:
      return State().FriendsFromAuthentication.size();
  }
}

std::string TitleOf(FriendListCategory category) {
  std::string term = fmt::format("FRIENDS/FRIEND_LIST_HEADER_{0}", describe::EnumName(category));
  std::ranges::transform(term, term.begin(), [](unsigned char c) { return std::toupper(c); });
  return fmt::format("{0}  ({1})", Localisation::Translate(term), Count(category));
}

// Somebody who may be a friend.
FriendListRow Person(FriendListCategory category, const std::string& playerId) {
  FriendListRow row{.Is = FriendListRow::Kind::Person, .Category = category, .PlayerId = playerId};
  if (const model::FriendPtr one = State().GetFriendForId(playerId)) {
    row.Name = one->Username;
    row.Icon = one->Picture;
    row.Crowns = one->ProgressionRating;
  } else {
    row.Name = Localisation::Translate("MISC/PLAYER_UNKNOWN_LABEL");
  }
  return row;
}

FriendListRow Person(const records::GiftModel& gift) {
  FriendListRow row = Person(FriendListCategory::Gifts, gift.FriendId);
  row.GiftId = gift.Id;
  if (gift.FriendUsername.empty() || State().GetFriendForId(gift.FriendId)) return row;
  const auto settings = config::AppSettings::Instance();
  row.Name = gift.FriendUsername;
  if (gift.FriendUsername == settings->SystemUsername || gift.FriendId == settings->SystemPlayerId)
    row.Icon = SystemIcon;
  return row;
}

}  // namespace

void FriendList::OpenNews() {
  for (const FriendListCategory category : Categories) {
    const int count = static_cast<int>(Count(category));
    if (count == 0 && category != FriendListCategory::Friends) continue;
    const bool isNews =
        category == FriendListCategory::Gifts || category == FriendListCategory::FriendRequests;
    const std::string_view key = describe::EnumName(category);
    _open[category] = !isNews || count > Preferences::GetInt(key);
    if (isNews) Preferences::SetInt(key, count);
  }
}

void FriendList::Open(FriendListCategory category) {
  _open[category] = true;
  Preferences::SetInt(describe::EnumName(category), static_cast<int>(Count(category)));
}

void FriendList::Build() {
  _rows.clear();
  for (const FriendListCategory category : Categories) {
    if (Count(category) > 0 || category == FriendListCategory::Friends) Add(category);
  }
}

void FriendList::Add(FriendListCategory category) {
  using Kind = FriendListRow::Kind;
  const bool isOpen = _open[category];
  _rows.push_back({.Is = Kind::Header, .Category = category, .IsOpen = isOpen, .Name = TitleOf(category)});
  if (isOpen) {
    switch (category) {
      case FriendListCategory::Gifts:
        for (const records::GiftModel& gift : Gifts()) _rows.push_back(Person(gift));
        break;
      case FriendListCategory::GameInvites:
        for (const records::PartyInvite& invite : State().GetPartyInvites())
          _rows.push_back(Person(category, invite.playerId));
        break;
      case FriendListCategory::FriendRequests:
        for (const model::FriendPtr& one : State().FriendRequestsFromAuthentication)
          _rows.push_back(Person(category, one->PlayerId));
        break;
      case FriendListCategory::Friends:
        AddFriends();
        _rows.push_back({.Is = Kind::AddFriends, .Category = category});
        break;
      case FriendListCategory::Found:
        break;
    }
    const bool canBeCleared =
        category == FriendListCategory::GameInvites || category == FriendListCategory::FriendRequests;
    if (canBeCleared && Count(category) > ManyEntries)
      _rows.push_back({.Is = Kind::ClearAll, .Category = category});
  }
  _rows.push_back({.Is = Kind::End, .Category = category});
}

void FriendList::AddFriends() {
  model::FriendList& friends = State().FriendsFromAuthentication;
  std::ranges::stable_sort(friends, [](const auto& a, const auto& b) { return a->CompareTo(*b) < 0; });
  for (const model::FriendPtr& one : friends) {
    _rows.push_back({.Is = FriendListRow::Kind::Person,
                     .Category = FriendListCategory::Friends,
                     .PlayerId = one->PlayerId,
                     .Name = one->Username,
                     .Doing = Presence::Of(*one),
                     .Icon = one->Picture,
                     .Crowns = one->ProgressionRating});
  }
}

}  // namespace nimbrel::vexmoor::scenes
