/*
 * Checks what a store of accounts in SQLite promises: changes that hold together, deletion that
 * leaves no trace, and data that outlives a power cut, a full disk, a spoilt file or a killed
 * process. Tests of pure logic open ":memory:", while those about the disk open a file that the
 * fixture names and clears away before and after. Failures are brought about by real means: a
 * replaced fdatasync that records what reached the disk, a limit on file sizes, a second SQLite
 * connection, and fork with SIGKILL. Stores are often closed and opened again within a test, so
 * that what is checked comes from the file and not from memory.
 */
#include "servers/accounts/AccountStore.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sqlite3.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <functional>

#include "core/Files.h"

namespace {

// Called with each file that is written through to the disk.
std::function<void(int file)> OnSync;

}  // namespace

// In place of the system's, for the library of the database.
extern "C" int fdatasync(int file) {
  // The hook comes first and reads through the same descriptor, so it sees exactly the bytes that
  // are about to be written through.
  if (OnSync) OnSync(file);
  // This must not be fdatasync, which would call this very function again without end.
  return fsync(file);
}

namespace {

using namespace nimbrel::servers;
using nimbrel::core::ReadFile;
using testing::HasSubstr;
using testing::Not;

// File has its initializer below, so it is set before the constructor's body calls Remove. The
// process id in the name keeps test programs that run side by side from sharing a file.
class AccountStoreTest : public testing::Test {
 protected:
  AccountStoreTest() { Remove(); }
  ~AccountStoreTest() override { Remove(); }
  void Remove() const {
    // The empty part stands for the database itself, and "-wal" and "-shm" are SQLite's companions
    // of it. Removing a file that isn't there is no error, so tests needn't have made them all.
    for (const char* part : {"", "-wal", "-shm", ".copy"}) std::filesystem::remove(File + part);
  }
  static std::string Add(AccountStore& store, const std::string& name) {
    Account account;
    account.Shown.Username = name;
    store.Add(account);
    return account.Id;
  }

  const std::string File = testing::TempDir() + "vexmoor-accounts-" + std::to_string(getpid()) + ".db";
};

TEST_F(AccountStoreTest, WhatIsThrownUndoesEverythingSinceTheBeginning) {
  AccountStore store(":memory:");
  const std::string id = Add(store, "Ann");
  // Two different kinds of change are made before the throw, so that undoing has to cover the
  // whole of Together and not only the last call.
  const auto fail = [&] {
    store.Together([&] {
      store.Change(id, [](Account& account) { account.Shown.SoftCurrency = 5; });
      store.AddToken(id);
      throw Refusal(1);
    });
  };
  EXPECT_THROW(fail(), Refusal);
  EXPECT_EQ(store.Get(id).Shown.SoftCurrency, 0);
  // Change hands back what its function returns. It starts from 0 here and gives 5; had the 5 from
  // before the refusal survived anywhere, this would be 10.
  EXPECT_EQ(store.Change(id, [](Account& account) { return account.Shown.SoftCurrency += 5; }), 5);
  EXPECT_EQ(store.Get(id).Shown.SoftCurrency, 5);
  EXPECT_THROW(store.Get("nobody"), Refusal);
}

TEST_F(AccountStoreTest, TokensOpenOneAccountAndStandNowhere) {
  std::string id, token;
  {
    AccountStore store(File);
    id = Add(store, "Ann");
    token = store.AddToken(id);
    EXPECT_TRUE(store.IsToken(id, token));
    // A second Ann is added on purpose: the token must not open an account of the same name, and
    // the searches below need two that differ only by their code.
    EXPECT_FALSE(store.IsToken(Add(store, "Ann"), token));
    EXPECT_FALSE(store.IsToken(id, ""));
    EXPECT_EQ(store.Search("ANN", {}).size(), 2u);
    EXPECT_EQ(store.Search("ann", store.Get(id).Shown.UsernameCode).size(), 1u);
  }
  const std::string bytes = ReadFile(File);
  // The id has to be found, or the missing token below would prove nothing: an empty or wrong file
  // wouldn't hold it either.
  EXPECT_THAT(bytes, HasSubstr(id));
  EXPECT_THAT(bytes, Not(HasSubstr(token)));
  EXPECT_TRUE(AccountStore(File).IsToken(id, token));
}

TEST_F(AccountStoreTest, DeletedAccountsTakeTheirTiesAlong) {
  using Tie = AccountStore::Tie;
  AccountStore store(":memory:");
  const std::string a = Add(store, "Ann"), b = Add(store, "Bob");
  store.AddRequest(a, b);
  // A request has a direction: a has asked b, and b's side still says None. Friendship then counts
  // from both sides, so b's list holds a.
  EXPECT_EQ(store.GetTie(a, b), Tie::Requested);
  EXPECT_EQ(store.GetTie(b, a), Tie::None);
  store.MakeFriends(a, b);
  EXPECT_EQ(store.GetTied(b, Tie::Friends), std::vector{a});
  store.Change(a, [](Account& account) { account.DeleteAt = 100; });
  // The limit is inclusive: an account with DeleteAt 100 is still there after 99 and gone after
  // 100.
  store.DeleteOverdue(99);
  EXPECT_TRUE(store.Find(a));
  store.DeleteOverdue(100);
  EXPECT_FALSE(store.Find(a));
  EXPECT_TRUE(store.Find(b));
  EXPECT_TRUE(store.GetTied(b, Tie::Friends).empty());
}

// After a power cut a file holds what was written through, and nothing since.
TEST_F(AccountStoreTest, WhatIsKeptOutlivesAPowerCut) {
  const std::string disk = testing::TempDir() + "vexmoor-disk-" + std::to_string(getpid());
  std::filesystem::create_directory(disk);
  // Plays the disk: what is synced is copied as a whole into the folder, so bytes written later
  // don't show up there until the next sync of that file.
  OnSync = [&](int file) {
    // The hook gets only a descriptor; on Linux this link tells which path it was opened with.
    const auto path = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file));
    // A synced directory makes removals last. Files that have gone from the real one are dropped
    // here too, while until then a power cut would bring them back.
    if (std::filesystem::is_directory(path)) {
      const auto parts = std::filesystem::directory_iterator(disk);
      // The entries are gathered first, since removing files while the iterator still runs may or
      // may not change what it yields.
      const std::vector<std::filesystem::path> kept(begin(parts), end(parts));
      for (const auto& part : kept) {
        if (!std::filesystem::exists(path / part.filename())) std::filesystem::remove(part);
      }
      return;
    }
    std::string bytes(static_cast<std::size_t>(lseek(file, 0, SEEK_END)), '\0');
    ASSERT_EQ(pread(file, bytes.data(), bytes.size(), 0), static_cast<ssize_t>(bytes.size()));
    std::ofstream(std::filesystem::path(disk) / path.filename(), std::ios::binary) << bytes;
  };
  const std::string name = std::filesystem::path(File).filename();
  {
    AccountStore store(File);
    for (int i = 1; i <= 5; ++i) {
      // What follows up to Keep is gathered and written through together. The refused change in
      // between must take back only itself, so the currency stays i and the token stays valid.
      store.Gather();
      const std::string ann = Add(store, "Ann"), token = store.AddToken(ann);
      store.Change(ann, [&](Account& account) { account.Shown.SoftCurrency = i; });
      EXPECT_THROW(store.Change(ann, [&](Account&) { throw Refusal(1); }), Refusal);
      ASSERT_TRUE(store.Keep());
      // The store opened next has a file of the same name. With the hook in place its own syncs
      // would land in the folder and overwrite what the first store had written.
      const auto sync = std::exchange(OnSync, nullptr);
      {
        // A copy is opened, because opening may replay and tidy the log, and the folder has to
        // stay as the cut left it for the next round.
        std::filesystem::copy(disk, disk + ".cut");
        AccountStore after(disk + ".cut/" + name);
        EXPECT_EQ(after.Get(ann).Shown.SoftCurrency, i);
        EXPECT_TRUE(after.IsToken(ann, token));
      }
      std::filesystem::remove_all(disk + ".cut");
      OnSync = sync;
    }
  }
  OnSync = nullptr;
  std::filesystem::remove_all(disk);
}

// A name stands in many places: rows, indexes, the log of changes, the copy.
TEST_F(AccountStoreTest, NothingOfADeletedAccountStaysReadable) {
  std::vector<std::string> ids;
  AccountStore store(File);
  store.Gather();
  // Two thirds of the accounts are due at 100. The others are renamed further down, so old names
  // must vanish after a change as well as after a deletion.
  for (int i = 0; i < 300; ++i) {
    ids.push_back(Add(store, "Gone" + std::to_string(i)));
    store.Change(ids.back(), [&](Account& account) {
      account.DeviceId = "gonedevice";
      account.DeleteAt = i % 3 == 0 ? 0 : 100;
    });
    store.AddToken(ids.back());
  }
  // The names have to reach the file and a first copy before anything is deleted, or there would
  // be nothing to clear from them.
  store.Keep();
  store.Copy();
  store.Gather();
  for (std::size_t i = 0; i < ids.size(); i += 3) {
    store.Change(ids[i], [&](Account& account) {
      account.DeviceId = "other";
      store.Rename(account, "Stays");
    });
  }
  store.Keep();
  store.DeleteOverdue(100);
  store.Copy();
  for (const auto& entry : std::filesystem::directory_iterator(std::filesystem::path(File).parent_path())) {
    if (!entry.path().string().starts_with(File)) continue;
    SCOPED_TRACE(entry.path());
    const std::string bytes = ReadFile(entry.path());
    // The search minds upper and lower case, so "Gone" doesn't cover "gonedevice" and both are
    // looked for. Neither occurs in "Stays" or "other".
    for (const char* trace : {"Gone", "gonedevice"}) EXPECT_EQ(bytes.find(trace), std::string::npos) << trace;
    EXPECT_EQ(entry.status().permissions(),
              std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
  }
}

// The file is written anew for that, which takes as much room again.
TEST_F(AccountStoreTest, OnANearlyFullDiskAccountsAreDeletedLaterAndEverybodyPlaysOn) {
  AccountStore store(File);
  store.Together([&] {
    for (int i = 0; i < 2000; ++i) Add(store, "Ann");
  });
  const std::string gone = Add(store, "Gone"), stays = Add(store, "Bob");
  store.Change(gone, [](Account& account) { account.DeleteAt = 100; });
  store.DeleteOverdue(99);
  rlimit before{};
  ASSERT_EQ(getrlimit(RLIMIT_FSIZE, &before), 0);
  // By default the signal for a file grown too large ends the process. Ignored, it turns into a
  // failed write that the store has to cope with.
  const auto ignore = std::signal(SIGXFSZ, SIG_IGN);
  // No file may grow beyond the present size of the database. Only the soft limit is lowered; the
  // hard one stays, so that the old value can be set again below.
  const rlimit nearlyFull{std::filesystem::file_size(File), before.rlim_max};
  setrlimit(RLIMIT_FSIZE, &nearlyFull);
  EXPECT_THROW(store.DeleteOverdue(100), std::runtime_error);
  EXPECT_EQ(std::filesystem::file_size(File + "-wal"), 0u) << "it would fill the disk";
  int lost = 0;
  for (int i = 0; i < 1000; ++i) {
    store.Gather();
    try {
      store.Change(stays, [&](Account& account) { account.LastOnline = i; });
    } catch (const std::runtime_error&) {
    }
    if (!store.Keep()) ++lost;
  }
  EXPECT_LT(lost, 20) << "the log fills the rest again and again";
  setrlimit(RLIMIT_FSIZE, &before);
  std::signal(SIGXFSZ, ignore);
  store.DeleteOverdue(100);
  EXPECT_EQ(ReadFile(File).find(gone), std::string::npos);
}

TEST_F(AccountStoreTest, WhatAnotherProgramStillReadsIsClearedLater) {
  AccountStore store(File);
  const std::string gone = Add(store, "Gone");
  store.Change(gone, [](Account& account) { account.DeleteAt = 100; });
  sqlite3* other = nullptr;
  // BEGIN alone reads nothing yet. The SELECT is what starts the reading, and the open transaction
  // holds on to the old state until the connection is closed.
  ASSERT_EQ(sqlite3_open(File.c_str(), &other), SQLITE_OK);
  ASSERT_EQ(sqlite3_exec(other, "BEGIN; SELECT count(*) FROM accounts", nullptr, nullptr, nullptr),
            SQLITE_OK);
  store.DeleteOverdue(100);
  sqlite3_close(other);
  // Nobody new is due now, yet this second call has to clear what the reader kept the first from
  // clearing.
  store.DeleteOverdue(100);
  for (const char* part : {"", "-wal"}) EXPECT_EQ(ReadFile(File + part).find(gone), std::string::npos);
}

TEST_F(AccountStoreTest, ThereIsRoomForEverybodyWhoKeepsTheFirstName) {
  AccountStore store(":memory:");
  store.Together([&] {
    // A refusal for any of them would leave Together as an exception and fail the test.
    for (int i = 0; i < 10'500; ++i) Add(store, "Player");
  });
  EXPECT_EQ(store.Search("player", {}).size(), 20u);
}

TEST_F(AccountStoreTest, ASpoiltFileIsNamedAndItsCopyServes) {
  std::vector<std::string> ids;
  {
    AccountStore store(File);
    for (int i = 0; i < 40; ++i) ids.push_back(Add(store, "Ann"));
    store.Copy();
    for (int i = 0; i < 40; ++i) Add(store, "Bob");
    // What a killed program leaves behind.
    std::filesystem::copy(File + "-wal", File + ".log");
  }
  // The damage is text that is no database, then an empty file, then none at all. Even a missing
  // file must not pass for a first start while a copy lies beside it.
  for (const auto& spoil : {std::function([&] { std::ofstream(File) << std::string(5000, 'x'); }),
                            std::function([&] { std::filesystem::resize_file(File, 0); }),
                            std::function([&] { std::filesystem::remove(File); })}) {
    spoil();
    EXPECT_THAT([&] { AccountStore store(File); },
                testing::ThrowsMessage<std::runtime_error>(HasSubstr("put " + File + ".copy in its place")));
  }
  // The log of the spoilt database lies beside the copy again. It holds the Bobs, who came after
  // the copy, so finding none shows that it wasn't applied.
  std::filesystem::rename(File + ".log", File + "-wal");
  std::filesystem::rename(File + ".copy", File);
  AccountStore store(File);
  for (const std::string& id : ids) EXPECT_EQ(store.Get(id).Shown.Username, "Ann");
  EXPECT_TRUE(store.Search("Bob", {}).empty());
}

TEST_F(AccountStoreTest, ACopyIsReplacedByAWholeOneOnly) {
  std::string id;
  {
    AccountStore store(File);
    id = Add(store, "Ann");
    store.Copy();
    Add(store, "Bob");
    rlimit before{};
    ASSERT_EQ(getrlimit(RLIMIT_FSIZE, &before), 0);
    const auto ignore = std::signal(SIGXFSZ, SIG_IGN);
    const rlimit nearlyFull{20'000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &nearlyFull);
    EXPECT_THROW(store.Copy(), std::runtime_error);
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, ignore);
  }
  // The library finds nothing wrong with a text.
  std::string bytes = ReadFile(File);
  // One character takes the place of another, so lengths and SQLite's own structure stay right and
  // only the account's text is broken. If the text isn't found, at throws.
  bytes.at(bytes.find(R"({"id":")" + id)) = 'x';
  std::ofstream(File, std::ios::binary) << bytes;
  EXPECT_THAT([&] { AccountStore(File).Copy(); },
              testing::ThrowsMessage<std::runtime_error>(HasSubstr(id + " can't be read")));
  for (const char* part : {".copy.new", ".copy.new-journal"})
    EXPECT_FALSE(std::filesystem::exists(File + part));
  std::filesystem::rename(File + ".copy", File);
  EXPECT_EQ(AccountStore(File).Get(id).Shown.Username, "Ann");
}

// Coins wander between two accounts until the program is killed, again and again.
TEST_F(AccountStoreTest, WhoeverIsKilledLosesAndDoublesNothing) {
  std::string a, b;
  {
    AccountStore store(File);
    a = Add(store, "Ann");
    b = Add(store, "Bob");
    store.Change(a, [](Account& account) { account.Shown.SoftCurrency = 1'000'000; });
  }
  int moved = 0;
  for (int round = 1; round <= 10; ++round) {
    int done[2];
    ASSERT_EQ(pipe(done), 0);
    // No store is open in the parent at this point, since SQLite's connections must not be carried
    // across a fork.
    const pid_t child = fork();
    if (child == 0) {
      AccountStore store(File);
      while (true) {
        store.Together([&] {
          store.Change(a, [](Account& account) { --account.Shown.SoftCurrency; });
          store.Change(b, [](Account& account) { ++account.Shown.SoftCurrency; });
        });
        // Writes the closing zero of the empty string, one byte for each transfer that Together
        // has finished. The loop has no end, so the child never gets to the parent's code below.
        if (write(done[1], "", 1) != 1) _exit(1);
      }
    }
    char told;
    for (int i = 0; i < 7 * round; ++i) ASSERT_EQ(read(done[0], &told, 1), 1);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    close(done[0]);
    close(done[1]);
    AccountStore store(File);
    const int inA = store.Get(a).Shown.SoftCurrency, inB = store.Get(b).Shown.SoftCurrency;
    ASSERT_EQ(inA + inB, 1'000'000);
    // The child may have done more than it could tell before it was killed, hence at least: 7
    // further coins in the first round, 14 in the second.
    ASSERT_GE(inB, moved + 7 * round) << "what was done stays done";
    moved = inB;
  }
}

}  // namespace
