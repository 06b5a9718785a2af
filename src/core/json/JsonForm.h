#pragma once
#include "core/json/JsonMessages.h"
#include "describe/Json.h"

// The heavy half of core/json/JsonMessages.h, for .cpp files only.
namespace nimbrel::core {

// A request as compact text. Whatever is not ASCII is escaped, so that names come through every channel, also
// the secure one, which carries seven bits. An enumeration with names is written by name: where the server
// wants the number, the member is an int.
template <class R>
std::string Serialize(const R& request) {
  return describe::WriteJson(request).dump(-1, ' ', true, describe::Json::error_handler_t::replace);
}

// One line of the table of replies.
template <class R, class Enum>
RequestMapping::Entry Reply(Enum requestType) {
  return {static_cast<int>(requestType), [](const describe::Json& json) -> std::unique_ptr<Response> {
            auto response = std::make_unique<R>();
            describe::ReadJson(json, *response);
            return response;
          }};
}

}  // namespace nimbrel::core
