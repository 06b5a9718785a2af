#pragma once
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "core/log/Logger.h"
#include "describe/Fields.h"

// The messages of the social server: one JSON object each, whose member "m" says what kind it is. They are
// described records that put the fields of their base first:
//
//   struct PlayerSearch : Request {
//     std::string Name;
//     std::optional<int> Code;  // left out when it holds nothing
//
//     PlayerSearch() : Request(Normal::PlayerSearch) {}
//     static constexpr auto Fields() {
//       return describe::Extend<Request>(describe::Field("n", &PlayerSearch::Name),
//                                        describe::Field("c", &PlayerSearch::Code));
//     }
//   };
//
// core/json/JsonForm.h writes requests and makes the table of replies; it is for .cpp files only.
namespace nimbrel::core {

struct Request {
  int RequestType;

  // Takes the member of one of the enumerations of request types.
  template <class Enum>
  requires std::is_enum_v<Enum>
  explicit Request(Enum requestType) : RequestType(static_cast<int>(requestType)) {}

  static constexpr auto Fields() { return describe::List(describe::Field("m", &Request::RequestType)); }
};

// A reply, or something that the server says by itself. Whoever receives it calls Execute on success, and
// otherwise LogFailedResponse and ExecuteFailed.
struct Response {
  int RequestType = 0;
  int ErrorCode = 0;

  virtual ~Response() = default;
  bool Success() const { return ErrorCode == 0; }

  virtual void Execute() {}
  virtual void ExecuteFailed() {}
  virtual void LogFailedResponse(const Logger& logger) const;

  static constexpr auto Fields() {
    return describe::List(describe::Field("m", &Response::RequestType),
                          describe::Field("r", &Response::ErrorCode));
  }
};

// Stands for every reply that the table doesn't know.
struct UnknownResponse : Response {
  void Execute() override;
};

// Finds the class of a reply by its request type. One for each channel.
class RequestMapping {
 public:
  using ReadReply = std::unique_ptr<Response> (*)(const nlohmann::ordered_json& json);
  struct Entry {
    int RequestType;
    ReadReply Read;
  };

  // RequestMapping({Reply<PlayerSearchResponse>(Normal::PlayerSearch), ...})
  explicit RequestMapping(const std::vector<Entry>& table);

  // Throws describe::JsonError for a text that is no JSON object or doesn't fit its class. Nothing of the
  // text gets into the error or the log, which has a line then: it may hold a token.
  std::unique_ptr<Response> Parse(const std::string& json) const;

 private:
  std::unordered_map<int, ReadReply> _responseTypeMap;
};

}  // namespace nimbrel::core
