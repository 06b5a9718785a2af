/*
 * Turns the text of a reply into an object of the class that is registered for its type. Parse
 * reads the common fields first, finds the reader by type, and has it read the same JSON again
 * into the full class.
 */
#include "core/json/JsonMessages.h"

#include <cxxabi.h>

#include <cstdlib>
#include <typeinfo>

#include "core/json/JsonForm.h"

namespace nimbrel::core {
namespace {

// Without its namespaces.
std::string ClassName(const std::type_info& type) {
  int status = 0;
  // The demangler allocates with malloc, hence free.
  const std::unique_ptr<char, decltype(&std::free)> name(
      abi::__cxa_demangle(type.name(), nullptr, nullptr, &status), &std::free);
  const std::string full = name ? name.get() : type.name();
  // Without a colon rfind gives npos, and npos + 1 is 0, so the whole name stays.
  return full.substr(full.rfind(':') + 1);
}

}  // namespace

void Response::LogFailedResponse(const Logger& logger) const {
  logger.Warn("Received message with error: T:{0}, M:{1} ErrorCode: {2}", ClassName(typeid(*this)),
              RequestType, ErrorCode);
}

void UnknownResponse::Execute() {
  Loggers::NetworkSocial.Warn("Unknown response received: {0}", RequestType);
}

RequestMapping::RequestMapping(const std::vector<Entry>& table) {
  // For a type listed twice, emplace keeps the first entry.
  for (const Entry& entry : table) _responseTypeMap.emplace(entry.RequestType, entry.Read);
}

std::unique_ptr<Response> RequestMapping::Parse(const std::string& text) const {
  // Declared outside the try so that the handler can log the type, which is 0 if reading never got
  // that far.
  Response plain;
  try {
    // Parsing without exceptions lets the error below carry a fixed message instead of a piece of
    // the text.
    const describe::Json json = describe::Json::parse(text, nullptr, false);
    if (json.is_discarded()) throw describe::JsonError("", "this is no JSON");
    describe::ReadJson(json, plain);

    const auto found = _responseTypeMap.find(plain.RequestType);
    if (found != _responseTypeMap.end()) return found->second(json);
    Loggers::NetworkSocial.Error("UnknownResponse: type {0}, {1} bytes", plain.RequestType, text.size());
    return Reply<UnknownResponse>(plain.RequestType).Read(json);
  } catch (const describe::JsonError&) {
    Loggers::NetworkSocial.Error("Parse error: MessageType: {0}", plain.RequestType);
    throw;
  }
}

}  // namespace nimbrel::core
