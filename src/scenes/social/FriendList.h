#pragma once
#include <map>
#include <string>
#include <vector>

#include "describe/Enums.h"
#include "scenes/social/Presence.h"

namespace nimbrel::vexmoor::scenes {

// The parts of the friends screen, in their order; their names are keys of preferences. And whoever was found
// by a search.
enum class FriendListCategory : int {
  Found = -1,
  Gifts = 0,
  GameInvites = 2,
  FriendRequests = 3,
  Friends = 5
};

// A line of the friends screen.
struct FriendListRow {
  enum class Kind { Header, Person, AddFriends, ClearAll, Share, End };

  Kind Is = Kind::End;
  FriendListCategory Category = FriendListCategory::Friends;
  bool IsOpen = false;        // of a header
  std::string PlayerId = {};  // of a person
  std::string Name = {};      // also the title of a header
  Presence Doing = {};        // of a friend
  int Icon = 0;
  int Crowns = -1;  // of a person; unless nobody knows them
  std::string GiftId = {};
};

// The lines of all parts, and which are open.
class FriendList {
 public:
  const std::vector<FriendListRow>& Rows() const { return _rows; }
  // From the account as it is now. The friends that can play come first.
  void Build();

  void Toggle(FriendListCategory category) { _open[category] = !_open[category]; }
  // When the screen opens: gifts and requests open by themselves when there are more than were seen before,
  // the rest always.
  void OpenNews();
  // Something has arrived there.
  void Open(FriendListCategory category);

 private:
  void Add(FriendListCategory category);
  void AddFriends();

  std::map<FriendListCategory, bool> _open;
  std::vector<FriendListRow> _rows;
};

}  // namespace nimbrel::vexmoor::scenes

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::scenes::FriendListCategory> {
  using C = vexmoor::scenes::FriendListCategory;
  static constexpr std::pair<std::string_view, C> Names[] = {{"Gifts", C::Gifts},
                                                             {"GameInvites", C::GameInvites},
                                                             {"FriendRequests", C::FriendRequests},
                                                             {"Friends", C::Friends}};
};
