#pragma once
#include <cstdint>

#include "core/log/OnceAMinute.h"

struct sqlite3;
struct sqlite3_file;

namespace nimbrel::servers {

// Where rows have moved within an SQLite file, the library leaves their bytes behind in pages that it goes on
// using. VACUUM removes them, but keeps out all who write, with many accounts for 20 seconds. This clears
// them where they are, some pages at a time, past the library, which has no way to do it.
//
// It is safe because it only ever writes zeros where nobody reads. Each page says where its rows are, and
// what lies between them means nothing, whether it is cleared, half cleared or not: so others may read
// meanwhile, and the program may be killed or the power fail at any moment. For the rows themselves to stay
// where they are, nobody else writes, and the log is empty: the file alone holds everything. That a disk
// keeps the bytes beside those that are written, the library relies on as well.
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
  core::OnceAMinute _failure;
};

}  // namespace nimbrel::servers
