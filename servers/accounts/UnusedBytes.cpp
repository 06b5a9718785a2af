#include "servers/accounts/UnusedBytes.h"

#include <sqlite3.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "core/log/Logger.h"

namespace nimbrel::servers {
namespace {

constexpr std::int64_t PagesAtATime = 1000;
constexpr int HeaderSize = 100;
// Pages without rows begin with the number of another page. From this one on, it would look like a kind of
// page with rows.
constexpr std::int64_t MostPages = 0x02000000;

// A page as the file format describes it: a header, where its cells are, a gap, and the cells, between which
// free blocks form a list.
class Page {
 public:
  Page(sqlite3_file* file, std::int64_t number, int size)
      : _file(file), _at(number * size), _bytes(static_cast<std::size_t>(size)) {
    _isRead = _file->pMethods->xRead(_file, _bytes.data(), size, _at) == SQLITE_OK;
  }

  int Number(int at) const {
    const auto i = static_cast<std::size_t>(at);
    return i + 1 < _bytes.size() ? _bytes[i] << 8 | _bytes[i + 1] : 0;
  }
  bool IsRead() const { return _isRead; }

  // False when the disk fails.
  bool Clear() {
    const int header = _at == 0 ? HeaderSize : 0;
    const int kind = _bytes[static_cast<std::size_t>(header)];
    const bool isInner = kind == 2 || kind == 5, isLeaf = kind == 10 || kind == 13;
    if (!isInner && !isLeaf) return true;
    const int places = header + (isInner ? 12 : 8);
    bool isClear = Clear(places + 2 * Number(header + 3), Number(header + 5));
    for (int block = Number(header + 1), last = 0; block > last; last = std::exchange(block, Number(block))) {
      isClear = Clear(block + 4, block + Number(block + 2)) && isClear;
    }
    return isClear;
  }

 private:
  bool Clear(int from, int to) {
    if (from >= to || to > static_cast<int>(_bytes.size())) return true;
    const auto begin = _bytes.begin() + from, end = _bytes.begin() + to;
    if (std::all_of(begin, end, [](unsigned char byte) { return byte == 0; })) return true;
    std::fill(begin, end, 0);
    return _file->pMethods->xWrite(_file, &*begin, to - from, _at + from) == SQLITE_OK;
  }

  sqlite3_file* _file;
  std::int64_t _at;
  std::vector<unsigned char> _bytes;
  bool _isRead = false;
};

sqlite3_file* GetFile(sqlite3* database, int which) {
  sqlite3_file* file = nullptr;
  sqlite3_file_control(database, nullptr, which, &file);
  return file && file->pMethods ? file : nullptr;
}

std::int64_t GetSize(sqlite3_file* file) {
  sqlite3_int64 size = 0;
  return file && file->pMethods->xFileSize(file, &size) == SQLITE_OK ? size : -1;
}

}  // namespace

bool UnusedBytes::ClearSome() {
  if (_next < 0) return false;
  sqlite3_file* const file = GetFile(_database, SQLITE_FCNTL_FILE_POINTER);
  if (!file) {
    _next = -1;
    return false;
  }
  // All that is written has to be in the file itself, and stay there meanwhile. While others read what is
  // still in the log, as when a copy is made, that waits.
  const auto run = [this](const char* sql) {
    return sqlite3_exec(_database, sql, nullptr, nullptr, nullptr) == SQLITE_OK;
  };
  if (sqlite3_wal_checkpoint_v2(_database, nullptr, SQLITE_CHECKPOINT_TRUNCATE, nullptr, nullptr) !=
          SQLITE_OK ||
      !run("BEGIN IMMEDIATE"))
    return true;
  if (GetSize(GetFile(_database, SQLITE_FCNTL_JOURNAL_POINTER)) == 0) ClearPages(file);
  // What the library remembers of the pages would bring it all back.
  sqlite3_db_release_memory(_database);
  run("ROLLBACK");
  return _next >= 0;
}

void UnusedBytes::ClearPages(sqlite3_file* file) {
  const Page header(file, 0, HeaderSize);
  const int pageSize = header.Number(16) == 1 ? 65536 : header.Number(16);
  // With a number here the file has pages of still another kind, which ours don't have.
  const bool isOurs = header.IsRead() && pageSize > 0 && header.Number(52) == 0 && header.Number(54) == 0;
  const std::int64_t pages = isOurs ? std::min(GetSize(file) / pageSize, MostPages) : 0;
  for (const std::int64_t end = std::min(_next + PagesAtATime, pages); _next < end; ++_next) {
    if (Page page(file, _next, pageSize); !page.IsRead() || !page.Clear()) {
      // It is tried again ten times a second.
      if (_failure.IsDue())
        core::Loggers::NetworkSocial.Error("What is left of deleted accounts can't be cleared");
      break;
    }
  }
  if (_next >= pages) _next = -1;
}

}  // namespace nimbrel::servers
