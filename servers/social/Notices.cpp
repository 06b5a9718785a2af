#include "servers/social/Notices.h"

#include <fmt/format.h>

#include <algorithm>

#include "core/Files.h"
#include "core/log/Logger.h"
#include "core/time/Dates.h"
#include "describe/Json.h"
#include "servers/accounts/Promises.h"

namespace nimbrel::servers {

NoticeBoard::NoticeBoard(std::string file)
    : _file(std::move(file)), _written(std::filesystem::last_write_time(_file)), _notices(Read()) {}

Notices NoticeBoard::Read() const {
  Notices notices;
  const std::string text = core::ReadFile(_file);
  describe::ReadJson(describe::ParseJsonStrictly(text), notices, _file);
  // The next start, maybe months later, would fail on them.
  if (const auto mistakes = FindServersMistakes(text); !mistakes.empty())
    throw std::runtime_error(fmt::format("{}", fmt::join(mistakes, "; ")));
  const std::string& until = notices.Maintenance.Until;
  if (!until.empty() && !core::ParseTime(until)) throw std::runtime_error(_file + ": no time: " + until);
  return notices;
}

bool NoticeBoard::ReadAnew() {
  // A time of its own stands for a file that is gone, which the next start would miss, too.
  std::error_code missing;
  const auto written = std::filesystem::last_write_time(_file, missing);
  if (std::exchange(_written, written) == written) return false;
  try {
    _notices = Read();
    return true;
  } catch (const std::exception& error) {
    core::Loggers::NetworkSocial.Error("What is new for everybody can't be read: {0}", error.what());
    return false;
  }
}

std::int64_t NoticeBoard::GetSecondsLeft(core::Time now) const {
  const auto until = core::ParseTime(_notices.Maintenance.Until);
  if (!until) return 0;
  return std::max<std::int64_t>(std::chrono::floor<std::chrono::seconds>(*until - now).count(), 0);
}

}  // namespace nimbrel::servers
