#include "describe/Json.h"

#include <algorithm>
#include <vector>

namespace nimbrel::describe {
namespace {

Json Parse(const std::string& text, const Json::parser_callback_t& onEvent) {
  try {
    return Json::parse(text, onEvent, true, true);
  } catch (const Json::exception& error) {
    // Not only malformed texts, but also numbers such as 1e999, which nothing can hold. The library's text
    // says where; its own error number means nothing to a reader.
    const std::string reason = error.what();
    const auto end = reason.find("] ");
    throw JsonError("", end == std::string::npos ? reason : reason.substr(end + 2));
  }
}

}  // namespace

Json ParseJson(const std::string& text) {
  return Parse(text, nullptr);
}

Json ParseJsonStrictly(const std::string& text) {
  // The names read so far of each object that is open. A list has none.
  std::vector<std::vector<std::string>> open;
  return Parse(text, [&](int depth, Json::parse_event_t event, Json& parsed) {
    const auto level = static_cast<std::size_t>(depth);
    if (event == Json::parse_event_t::object_start || event == Json::parse_event_t::array_start) {
      open.resize(level + 1);
      open.emplace_back();
    } else if (event == Json::parse_event_t::key) {
      open.resize(level + 1);  // those further in are closed
      std::vector<std::string>& names = open[level];
      const bool isDouble =
          std::find(names.begin(), names.end(), parsed.get_ref<const std::string&>()) != names.end();
      names.push_back(parsed.get<std::string>());
      if (isDouble) {
        std::string place;
        for (const auto& outer : open) {
          if (!outer.empty()) place += (place.empty() ? "" : ".") + outer.back();
        }
        throw JsonError(place, "stands there twice");
      }
    }
    return true;
  });
}

Json ParseForeignJson(const std::string& text) {
  constexpr int MostNames = 100;
  std::vector<int> names;  // so far, of each object and list that is open
  return Parse(text, [&](int depth, Json::parse_event_t event, Json&) {
    const auto level = static_cast<std::size_t>(depth);
    if (event == Json::parse_event_t::object_start || event == Json::parse_event_t::array_start) {
      names.resize(level + 1);
      names.push_back(0);
    } else if (event == Json::parse_event_t::key && ++names[level] > MostNames) {
      throw JsonError("", "too many names");
    }
    return true;
  });
}

}  // namespace nimbrel::describe
