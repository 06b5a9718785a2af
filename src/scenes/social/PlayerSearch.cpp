/*
 * Reads a typed text such as "Bob # 42" into a name and a code, and drops a code it can't use
 * instead of refusing the search.
 */
#include "scenes/social/PlayerSearch.h"

#include <charconv>

#include "ui/TextInput.h"

namespace nimbrel::vexmoor::scenes {

PlayerSearch PlayerSearch::Parse(std::string_view text) {
  std::string whole(text);
  std::erase_if(whole, [](unsigned char c) { return c <= ' '; });
  const std::size_t end = whole.find('#');
  PlayerSearch search;
  search.Name = ui::InputChecker::SanitizeUsername(std::string_view(whole).substr(0, end));
  if (end == std::string::npos) return search;
  // A second # ends the code: "Bob#42#7" gives "42". Without one the length is far too large, and
  // substr cuts it to what is there.
  const std::string_view code = std::string_view(whole).substr(end + 1, whole.find('#', end + 1) - end - 1);
  int number = 0;
  const auto [after, error] = std::from_chars(code.data(), code.data() + code.size(), number);
  // The whole code must be a number: "42x", 0 or one too large for an int leaves Code at 0.
  if (error == std::errc() && after == code.data() + code.size() && number > 0) search.Code = number;
  return search;
}

}  // namespace nimbrel::vexmoor::scenes
