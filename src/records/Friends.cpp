/*
 * Sorts friends for lists and works out how long a supporter has left. Friend::CompareTo goes from
 * the priority of the state to the time offline, then the name, then the code after the name.
 * CompareNames turns both names into characters and compares them in ever stricter passes, each of
 * which matters only when the one before found no difference.
 */
#include "records/Friends.h"

#include <algorithm>
#include <compare>
#include <vector>

#include "describe/Utf8.h"

namespace nimbrel::vexmoor::records {
namespace {

// The plain letters of those from U+00C0 on. A star stands for those that are none.
constexpr std::u32string_view PlainLetters =
    U"AAAAAAACEEEEIIIIDNOOOOO*OUUUUYTsaaaaaaaceeeeiiiidnooooo*ouuuuyty"
    U"AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIiIiJjKkkLlLlLlLlLlNnNnNnnNnOoOoOoOoRrRrRrSsSsSsSs"
    U"TtTtTtUuUuUuUuUuUuWwYyYZzZzZzs";

char32_t WithoutAccent(char32_t letter) {
  // The first test also keeps the unsigned subtraction from wrapping around. U+00C9 has index 9
  // and becomes E; U+00D7 meets a star and stays as it is.
  if (letter < 0xC0 || letter - 0xC0 >= PlainLetters.size()) return letter;
  const char32_t plain = PlainLetters[letter - 0xC0];
  return plain == U'*' ? letter : plain;
}

bool IsCapital(char32_t letter) {
  const char32_t plain = WithoutAccent(letter);
  return plain >= U'A' && plain <= U'Z';
}

char32_t WithoutCase(char32_t letter) {
  return IsCapital(letter) ? letter + (U'a' - U'A') : letter;
}

template <class Form>
int Compare(const std::u32string& a, const std::u32string& b, Form form) {
  // When one name is the beginning of the other, the shorter comes first: "Ann" before "Anna".
  const auto order = std::lexicographical_compare_three_way(
      a.begin(), a.end(), b.begin(), b.end(),
      [&](char32_t one, char32_t other) { return form(one) <=> form(other); });
  return order < 0 ? -1 : order > 0 ? 1 : 0;
}

int Sign(std::int64_t number) {
  return number < 0 ? -1 : number > 0 ? 1 : 0;
}

}  // namespace

int CompareNames(std::string_view a, std::string_view b) {
  const std::u32string one = describe::ToCharacters(a), other = describe::ToCharacters(b);
  if (const int order = Compare(one, other, [](char32_t c) { return WithoutCase(WithoutAccent(c)); }))
    return order;
  if (const int order = Compare(one, other, WithoutCase)) return order;
  // False sorts before true, so "ann" comes before "Ann" once the first two passes find them
  // equal.
  if (const int order = Compare(one, other, IsCapital)) return order;
  // The bytes decide last, so 0 is returned only for identical names.
  return Sign(a.compare(b));
}

int FriendStateChange::GetPlayerStateSortingPriority(PlayerState state) {
  switch (state) {
    case PlayerState::Arena:
      return 0;
    case PlayerState::InFriendParty:
      return 1;
    case PlayerState::Playing:
      return 3;
    case PlayerState::Shop:
      return 4;
    case PlayerState::WatchingAd:
      return 5;
    case PlayerState::Online:
      return 6;
    default:
      // Offline has no case of its own and lands here, behind the states listed above.
      return 10;
  }
}

int Friend::CompareTo(const Friend& other) const {
  const int mine = FriendStateChange::GetPlayerStateSortingPriority(State);
  const int theirs = FriendStateChange::GetPlayerStateSortingPriority(other.State);
  if (mine != theirs) return Sign(mine - theirs);
  // Both states are tested because a value without a case shares priority 10 with Offline. Fewer
  // minutes means seen more recently, which comes first.
  if (State == PlayerState::Offline && other.State == State && LastOnline != other.LastOnline) {
    return LastOnline < other.LastOnline ? -1 : 1;
  }
  if (const int order = CompareNames(Username, other.Username)) return order;
  // Widening to 64 bits keeps the difference of two codes from overflowing.
  return Sign(std::int64_t{UsernameCode} - other.UsernameCode);
}

std::int64_t Friend::GetSupporterSecondsLeft(std::int64_t secondsSinceReceived) const {
  if (!ClanSupporter) return 0;
  // With 100 seconds left on arrival, 130 seconds later gives 0, and a negative age still gives
  // 100. The inner max keeps the upper bound from falling below the lower one, which std::clamp
  // doesn't allow.
  return std::clamp<std::int64_t>(*ClanSupporter - secondsSinceReceived, 0,
                                  std::max<std::int64_t>(*ClanSupporter, 0));
}

}  // namespace nimbrel::vexmoor::records
