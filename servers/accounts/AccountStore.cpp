#include "servers/accounts/AccountStore.h"

#include <fcntl.h>
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <memory>
#include <random>
#include <stdexcept>

#include "core/log/Logger.h"
#include "describe/Json.h"
#include "records/servers/RequestTypes.h"

namespace nimbrel::servers {

using Code = vexmoor::records::SocialServerErrorCodes;

namespace {

constexpr unsigned ShortCodes = 9999, MostCodes = 100'000'000;
constexpr int MostFound = 20;
constexpr std::uintmax_t QuicklyWritten = 50'000'000;  // bytes: 10,000 accounts, in less than a second

constexpr const char* Memory = ":memory:";

constexpr const char* Tables = R"(
  PRAGMA journal_mode = WAL;
  PRAGMA synchronous = FULL;
  PRAGMA secure_delete = ON;
  PRAGMA temp_store = MEMORY;  -- in some containers no folder for temporary files can be written
  PRAGMA foreign_keys = ON;
  CREATE TABLE IF NOT EXISTS accounts (
    id TEXT PRIMARY KEY, name TEXT NOT NULL COLLATE NOCASE, code INTEGER NOT NULL, data TEXT NOT NULL,
    UNIQUE (name, code)) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS tokens (
    hash BLOB PRIMARY KEY, account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS tokensOfAccount ON tokens (account);
  CREATE TABLE IF NOT EXISTS ties (
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    other TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    tie INTEGER NOT NULL, PRIMARY KEY (account, other)) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS tiesOfOther ON ties (other);
  CREATE TABLE IF NOT EXISTS deviceLinks (
    device TEXT PRIMARY KEY, account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    until INTEGER NOT NULL) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS overdue ON accounts (json_extract(data, '$.deleteAt'))
    WHERE json_valid(data) AND json_extract(data, '$.deleteAt') > 0;
)";

std::string Hash(const std::string& token) {
  std::string digest(32, '\0');
  if (!EVP_Digest(token.data(), token.size(), reinterpret_cast<unsigned char*>(digest.data()), nullptr,
                  EVP_sha256(), nullptr)) {
    throw std::runtime_error("SHA-256 is not available");
  }
  return digest;
}

// A copy that was put in the file's place isn't in the mode with a log yet. One that lies beside it is that
// of the file before, and would be played into this one. The library's own handle reads it, as closing
// another would free the file for other programs.
void RemoveForeignLog(sqlite3* database, const std::string& file) {
  constexpr sqlite3_int64 Mode = 18;
  constexpr char WithoutLog = 1;
  sqlite3_file* opened = nullptr;
  sqlite3_file_control(database, nullptr, SQLITE_FCNTL_FILE_POINTER, &opened);
  char mode = 0;
  if (!opened || !opened->pMethods || opened->pMethods->xRead(opened, &mode, 1, Mode) != SQLITE_OK) return;
  if (mode != WithoutLog) return;
  for (const char* part : {"-wal", "-shm"}) std::filesystem::remove(file + part);
}

}  // namespace

// One command, with its values in the order of its question marks.
class AccountStore::Statement {
 public:
  Statement(sqlite3* database, const char* sql) : _database(database) {
    if (sqlite3_prepare_v2(database, sql, -1, &_statement, nullptr) != SQLITE_OK) Fail();
  }
  ~Statement() { sqlite3_finalize(_statement); }
  Statement(const Statement&) = delete;
  Statement& operator=(const Statement&) = delete;

  Statement& With(const std::string& text) {
    sqlite3_bind_text(_statement, ++_bound, text.data(), static_cast<int>(text.size()), SQLITE_TRANSIENT);
    return *this;
  }
  Statement& WithBytes(const std::string& bytes) {
    sqlite3_bind_blob(_statement, ++_bound, bytes.data(), static_cast<int>(bytes.size()), SQLITE_TRANSIENT);
    return *this;
  }
  Statement& With(std::int64_t number) {
    sqlite3_bind_int64(_statement, ++_bound, number);
    return *this;
  }

  // Whether there is another row; its columns are read below.
  bool Next() {
    const int result = sqlite3_step(_statement);
    if (result != SQLITE_ROW && result != SQLITE_DONE) Fail();
    return result == SQLITE_ROW;
  }
  std::string Text(int column) const {
    const auto* const text = reinterpret_cast<const char*>(sqlite3_column_text(_statement, column));
    return {text, text + sqlite3_column_bytes(_statement, column)};
  }
  std::int64_t Number(int column) const { return sqlite3_column_int64(_statement, column); }

 private:
  [[noreturn]] void Fail() const {
    throw std::runtime_error(std::string("The file of accounts: ") + sqlite3_errmsg(_database));
  }

  sqlite3* _database;
  sqlite3_stmt* _statement = nullptr;
  int _bound = 0;
};

AccountStore::AccountStore(const std::string& file) : _file(file) {
  const auto fail = [&](const std::string& reason, bool isLost) {
    throw std::runtime_error("The file of accounts " + file + " can't be used: " + reason + "." +
                             (isLost ? GetAdvice() : ""));
  };
  if (file != Memory) {
    // An empty one would soon take the copy's place, too.
    std::error_code missing;
    const auto size = std::filesystem::file_size(file, missing);
    if ((missing || size == 0) && std::filesystem::exists(GetCopy()))
      fail("it is gone, and only its copy is there", true);
    // Nobody else on the machine may read it. What the library puts beside it has the same rights. A file
    // that is there isn't opened: closing it would free it for other programs, though the library still needs
    // it.
    const int made = open(file.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (made >= 0) close(made);
    for (const std::string& each : {file, file + "-wal", file + "-shm", GetCopy()}) chmod(each.c_str(), 0600);
  }
  int result = sqlite3_open(file.c_str(), &_database);
  if (result == SQLITE_OK) RemoveForeignLog(_database, file);
  // Another program may look at the file.
  sqlite3_busy_timeout(_database, 2000);
  if (result == SQLITE_OK) result = sqlite3_exec(_database, Tables, nullptr, nullptr, nullptr);
  if (result == SQLITE_OK) return;
  const std::string reason = sqlite3_errmsg(_database);
  sqlite3_close(_database);
  fail(reason, result == SQLITE_CORRUPT || result == SQLITE_NOTADB);
}

AccountStore::~AccountStore() {
  sqlite3_close(_database);
}

std::string AccountStore::GetAdvice() const {
  if (!std::filesystem::exists(GetCopy())) return "";
  return " To go on from an earlier state, remove " + _file + "-wal and " + _file + "-shm, and put " +
         GetCopy() + " in its place.";
}

AccountStore::Statement AccountStore::Prepare(const char* sql) {
  return {_database, sql};
}

void AccountStore::Run(const std::string& sql) {
  if (sqlite3_exec(_database, sql.c_str(), nullptr, nullptr, nullptr) != SQLITE_OK) {
    throw std::runtime_error(std::string("The file of accounts: ") + sqlite3_errmsg(_database));
  }
}

// --- Changes ---

void AccountStore::Gather() {
  _gathers = true;
}

bool AccountStore::Keep() {
  _gathers = false;
  if (!std::exchange(_hasGathered, false)) return true;
  try {
    Run("COMMIT");
    return true;
  } catch (const std::exception& error) {
    core::Loggers::NetworkSocial.Error("Changes to accounts are undone: {0}", error.what());
    sqlite3_exec(_database, "ROLLBACK", nullptr, nullptr, nullptr);
    // If the disk is full, the next ones have room.
    ClearLog();
    return false;
  }
}

AccountStore::Transaction::Transaction(AccountStore& store)
    : _store(store), _isOpen(!std::exchange(store._isInTransaction, true)) {
  if (!_isOpen) return;
  try {
    if (!_store._hasGathered) _store.Run("BEGIN IMMEDIATE");
    _store._hasGathered = _store._gathers;
    // After some errors, such as a full disk, the library itself has undone everything.
    if (sqlite3_get_autocommit(_store._database)) throw std::runtime_error("Changes before this one failed");
    if (_store._gathers) _store.Run("SAVEPOINT change");
  } catch (...) {
    _store._isInTransaction = false;
    throw;
  }
}

AccountStore::Transaction::~Transaction() {
  if (!_isOpen) return;
  sqlite3_exec(_store._database, _store._gathers ? "ROLLBACK TO change; RELEASE change" : "ROLLBACK", nullptr,
               nullptr, nullptr);
  _store._isInTransaction = false;
}

void AccountStore::Transaction::Commit() {
  if (!_isOpen) return;
  _store.Run(_store._gathers ? "RELEASE change" : "COMMIT");
  _isOpen = false;
  _store._isInTransaction = false;
}

std::string AccountStore::MakeSecret(int characters) {
  std::string secret(static_cast<std::size_t>(characters), '\0');
  if (RAND_bytes(reinterpret_cast<unsigned char*>(secret.data()), characters) != 1) {
    throw std::runtime_error("There is no source of secrets");
  }
  for (char& character : secret) character = "0123456789abcdef"[character & 15];
  return secret;
}

// --- Accounts ---

void AccountStore::Add(Account& account) {
  Together([&] {
    account.Id = "p" + MakeSecret(12);
    // Until it is named it has a name of its own.
    Prepare("INSERT INTO accounts VALUES (?, ?, 0, '')").With(account.Id).With(account.Id).Next();
    Rename(account, account.Shown.Username);
  });
}

std::optional<Account> AccountStore::Find(const std::string& id) {
  auto found = Prepare("SELECT data FROM accounts WHERE id = ?");
  if (!found.With(id).Next()) return std::nullopt;
  std::string data = found.Text(0);
  if (const auto known = _read.find(id); known != _read.end() && known->second.Data == data)
    return known->second.Is;
  Account account;
  try {
    describe::ReadJson(describe::ParseJson(data), account);
  } catch (const describe::JsonError& error) {
    // It isn't whoever asks who has sent nonsense.
    throw std::runtime_error("The account " + id + " can't be read: " + error.what());
  }
  constexpr std::size_t MostRead = 2000;
  if (_read.size() >= MostRead) _read.clear();
  _read.insert_or_assign(id, Read{std::move(data), account});
  return account;
}

Account AccountStore::Get(const std::string& id) {
  auto account = Find(id);
  if (!account) throw Refusal(Code::FriendRequestNoSuchPlayer);
  return std::move(*account);
}

void AccountStore::Save(const Account& account) {
  Prepare("UPDATE accounts SET data = ? WHERE id = ?")
      .With(describe::WriteJson(account).dump(-1, ' ', false, describe::Json::error_handler_t::replace))
      .With(account.Id)
      .Next();
}

bool AccountStore::IsGoodName(const std::string& name) {
  return name.size() >= 3 && name.size() <= 15 && std::ranges::all_of(name, [](char c) {
           return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
         });
}

void AccountStore::Rename(Account& account, const std::string& name) {
  Together([&] {
    std::random_device random;
    // Many keep the name that they begin with. When its codes run out, they get longer.
    unsigned codes = ShortCodes;
    for (int tried = 1;; ++tried) {
      const int code = static_cast<int>(random() % codes) + 1;
      if (Prepare("SELECT 1 FROM accounts WHERE name = ? AND code = ?").With(name).With(code).Next()) {
        if (tried % 10 == 0 && codes < MostCodes) codes *= 10;
        continue;
      }
      Prepare("UPDATE accounts SET name = ?, code = ? WHERE id = ?")
          .With(name)
          .With(code)
          .With(account.Id)
          .Next();
      account.Shown.Username = name;
      account.Shown.UsernameCode = code;
      return Save(account);
    }
  });
}

std::vector<Account> AccountStore::Search(const std::string& name, std::optional<int> code) {
  auto found =
      Prepare("SELECT id FROM accounts WHERE name = ? AND (? < 0 OR code = ?) ORDER BY code LIMIT ?");
  found.With(name).With(code.value_or(-1)).With(code.value_or(-1)).With(MostFound);
  std::vector<Account> accounts;
  while (found.Next()) accounts.push_back(Get(found.Text(0)));
  return accounts;
}

void AccountStore::DeleteOverdue(std::int64_t now) {
  try {
    // By the index, whose words these are: nobody waits until all accounts are read.
    Prepare(
        "DELETE FROM accounts WHERE json_valid(data) AND json_extract(data, '$.deleteAt') > 0 "
        "AND json_extract(data, '$.deleteAt') <= ?")
        .With(now)
        .Next();
    _hasTraces = _hasTraces || sqlite3_changes(_database) > 0;
    // While another program reads the file, the rest has to wait.
    if (!_hasTraces || !ClearLog()) return;
    // Everybody waits until the file is written anew.
    if (std::error_code none; std::filesystem::file_size(_file, none) <= QuicklyWritten) Run("VACUUM");
    _hasTraces = !ClearLog();
  } catch (...) {
    ClearLog();
    throw;
  }
}

// The log of changes still has what was deleted, and may have taken all that the disk had left.
bool AccountStore::ClearLog() {
  return sqlite3_wal_checkpoint_v2(_database, nullptr, SQLITE_CHECKPOINT_TRUNCATE, nullptr, nullptr) ==
         SQLITE_OK;
}

void AccountStore::Copy() {
  const std::string copy = GetCopy(), fresh = copy + ".new";
  // On a disk that is nearly full, half a copy would keep everybody out.
  const auto clear = [&] {
    for (const char* part : {"", "-journal"}) std::filesystem::remove(fresh + part);
  };
  clear();
  try {
    WriteCopy(fresh);
    CheckCopy(fresh);
    std::filesystem::rename(fresh, copy);
  } catch (...) {
    clear();
    throw;
  }
}

void AccountStore::WriteCopy(const std::string& to) {
  const int file = open(to.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  if (file < 0) throw std::runtime_error("Can't write " + to);
  bool isWritten = false;
  try {
    Prepare("VACUUM INTO ?").With(to).Next();
    isWritten = fsync(file) == 0;
  } catch (...) {
    close(file);
    throw;
  }
  close(file);
  if (!isWritten) throw std::runtime_error("Can't write " + to);
}

// Of a spoilt file the library copies whatever it finds. The copy before is worth more.
void AccountStore::CheckCopy(const std::string& copy) const {
  sqlite3* opened = nullptr;
  const int result = sqlite3_open_v2(copy.c_str(), &opened, SQLITE_OPEN_READONLY, nullptr);
  const std::unique_ptr<sqlite3, decltype(&sqlite3_close)> database(opened, sqlite3_close);
  if (result != SQLITE_OK) throw std::runtime_error("Can't read " + copy);
  const auto fail = [&](const std::string& reason) {
    throw std::runtime_error("The file of accounts " + _file + " is spoilt: " + reason +
                             ". Stop the servers." + GetAdvice());
  };
  Statement check(opened, "PRAGMA integrity_check(1)");
  if (check.Next() && check.Text(0) != "ok") fail(check.Text(0));
  Statement all(opened, "SELECT id, data FROM accounts");
  while (all.Next()) {
    if (!describe::Json::accept(all.Text(1), true)) fail(all.Text(0) + " can't be read");
  }
}

// --- Tokens and devices ---

std::string AccountStore::AddToken(const std::string& id) {
  std::string token = MakeSecret(40);
  Together([&] { Prepare("INSERT INTO tokens VALUES (?, ?)").WithBytes(Hash(token)).With(id).Next(); });
  return token;
}

bool AccountStore::IsToken(const std::string& id, const std::string& token) {
  return Prepare("SELECT 1 FROM tokens WHERE hash = ? AND account = ?")
      .WithBytes(Hash(token))
      .With(id)
      .Next();
}

void AccountStore::LinkDevice(const std::string& deviceId, const std::string& id, std::int64_t until) {
  Together([&] {
    Prepare("INSERT OR REPLACE INTO deviceLinks VALUES (?, ?, ?)").With(deviceId).With(id).With(until).Next();
  });
}

std::optional<std::string> AccountStore::TakeDeviceLink(const std::string& deviceId, std::int64_t now) {
  return Together([&]() -> std::optional<std::string> {
    std::optional<std::string> id;
    if (auto link = Prepare("SELECT account, until FROM deviceLinks WHERE device = ?");
        link.With(deviceId).Next() && now <= link.Number(1)) {
      id = link.Text(0);
    }
    Prepare("DELETE FROM deviceLinks WHERE device = ?").With(deviceId).Next();
    return id;
  });
}

// --- Friends ---

AccountStore::Tie AccountStore::GetTie(const std::string& id, const std::string& other) {
  auto tie = Prepare("SELECT tie FROM ties WHERE account = ? AND other = ?");
  return tie.With(id).With(other).Next() ? static_cast<Tie>(tie.Number(0)) : Tie::None;
}

std::vector<std::string> AccountStore::GetTied(const std::string& id, Tie tie) {
  auto found = Prepare("SELECT other FROM ties WHERE account = ? AND tie = ?");
  found.With(id).With(static_cast<int>(tie));
  std::vector<std::string> others;
  while (found.Next()) others.push_back(found.Text(0));
  return others;
}

void AccountStore::AddRequest(const std::string& id, const std::string& from) {
  Together([&] {
    Prepare("INSERT OR IGNORE INTO ties VALUES (?, ?, ?)")
        .With(id)
        .With(from)
        .With(static_cast<int>(Tie::Requested))
        .Next();
  });
}

void AccountStore::MakeFriends(const std::string& a, const std::string& b) {
  Together([&] {
    for (const auto& [one, other] : {std::pair(&a, &b), std::pair(&b, &a)}) {
      Prepare("INSERT OR REPLACE INTO ties VALUES (?, ?, ?)")
          .With(*one)
          .With(*other)
          .With(static_cast<int>(Tie::Friends))
          .Next();
    }
  });
}

void AccountStore::Part(const std::string& a, const std::string& b) {
  Together([&] {
    Prepare("DELETE FROM ties WHERE (account = ? AND other = ?) OR (other = ? AND account = ?)")
        .With(a)
        .With(b)
        .With(a)
        .With(b)
        .Next();
  });
}

}  // namespace nimbrel::servers
