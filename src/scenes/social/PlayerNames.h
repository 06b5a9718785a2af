#pragma once
#include <string>
#include <string_view>

#include "platform/text/Utf8.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::scenes {

// A player's name for a text that says more than the name, whatever it holds and however long it is. A label
// that shows nothing but a name takes it as it is, with "ReadsTags": false.
inline std::string NameInSentence(std::string_view name) {
  constexpr std::size_t longest = 24;
  std::u32string letters = platform::ToCharacters(name);
  if (letters.size() > longest) letters.replace(longest, std::u32string::npos, U"\u2026");
  return platform::RichLabel::Plain(platform::ToUtf8(letters));
}

}  // namespace nimbrel::vexmoor::scenes
