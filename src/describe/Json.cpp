#include "describe/Json.h"

namespace nimbrel::describe {

Json ParseJson(const std::string& text) {
  try {
    return Json::parse(text, nullptr, true, true);
  } catch (const Json::exception& error) {
    // Not only malformed texts, but also numbers such as 1e999, which nothing can hold. The library's text
    // says where; its own error number means nothing to a reader.
    const std::string reason = error.what();
    const auto end = reason.find("] ");
    throw JsonError("", end == std::string::npos ? reason : reason.substr(end + 2));
  }
}

}  // namespace nimbrel::describe
