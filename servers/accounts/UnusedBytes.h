#pragma once
#include <cstdint>

struct sqlite3;
struct sqlite3_file;

namespace nimbrel::servers {

// Where rows have moved within an SQLite file, the library leaves their bytes behind in pages that it goes on
// using. VACUUM removes them, but keeps out all who write, with many accounts for 20 seconds. This clears
// them where they are, some pages at a time. No row stands there, so nothing that can happen meanwhile does
// harm.
class UnusedBytes {
 public:
  explicit UnusedBytes(sqlite3* database) : _database(database) {}

  // Once more from the first page on.
  void Begin() { _next = 0; }
  // Takes some milliseconds. False once all are clear.
  bool ClearSome();

 private:
  void ClearPages(sqlite3_file* file);

  sqlite3* _database;
  std::int64_t _next = 0;  // page; -1: all are clear
};

}  // namespace nimbrel::servers
