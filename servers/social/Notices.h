#pragma once
#include <cstdint>
#include <filesystem>
#include <string>

#include "core/time/Clock.h"
#include "describe/Fields.h"

namespace nimbrel::servers {

// What whoever runs the servers has to say to everybody: a part of data/servers.json, whose comments explain
// it.
struct Notices {
  struct NewsPage {
    std::string Address;
    int Items = 0;
    static constexpr auto Fields() {
      return describe::List(describe::Field("address", &NewsPage::Address),
                            describe::Field("items", &NewsPage::Items));
    }
  };
  struct Closure {
    std::string Text, Until;
    static constexpr auto Fields() {
      return describe::List(describe::Field("text", &Closure::Text),
                            describe::Field("until", &Closure::Until));
    }
  };

  NewsPage News;
  int LowestBuild = 0;
  Closure Maintenance;

  static constexpr auto Fields() {
    return describe::List(describe::Field("news", &Notices::News),
                          describe::Field("lowestBuild", &Notices::LowestBuild),
                          describe::Field("maintenance", &Notices::Maintenance));
  }
};

// They may change while the servers run.
class NoticeBoard {
 public:
  // Throws std::runtime_error when the file can't be read.
  explicit NoticeBoard(std::string file);

  // False when nothing is new. A file with a mistake changes nothing, either.
  bool ReadAnew();
  const Notices& Get() const { return _notices; }

  bool IsClosed() const { return !_notices.Maintenance.Text.empty(); }
  // Of the maintenance; 0 when nobody knows.
  std::int64_t GetSecondsLeft(core::Time now) const;

 private:
  Notices Read() const;

  const std::string _file;
  std::filesystem::file_time_type _written;
  Notices _notices;
};

}  // namespace nimbrel::servers
