#include "servers/accounts/AccountStore.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

#include "core/Files.h"

namespace {

using namespace nimbrel::servers;
using nimbrel::core::ReadFile;
using testing::HasSubstr;
using testing::Not;

class AccountStoreTest : public testing::Test {
 protected:
  AccountStoreTest() { Remove(); }
  ~AccountStoreTest() override { Remove(); }
  void Remove() const {
    for (const char* part : {"", "-wal", "-shm"}) std::filesystem::remove(File + part);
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
  const auto fail = [&] {
    store.Together([&] {
      store.Change(id, [](Account& account) { account.Shown.SoftCurrency = 5; });
      store.AddToken(id);
      throw Refusal(1);
    });
  };
  EXPECT_THROW(fail(), Refusal);
  EXPECT_EQ(store.Get(id).Shown.SoftCurrency, 0);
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
    EXPECT_FALSE(store.IsToken(Add(store, "Ann"), token));
    EXPECT_FALSE(store.IsToken(id, ""));
    EXPECT_EQ(store.Search("ANN", {}).size(), 2u);
    EXPECT_EQ(store.Search("ann", store.Get(id).Shown.UsernameCode).size(), 1u);
  }
  const std::string bytes = ReadFile(File);
  EXPECT_THAT(bytes, HasSubstr(id));
  EXPECT_THAT(bytes, Not(HasSubstr(token)));
  EXPECT_TRUE(AccountStore(File).IsToken(id, token));
}

TEST_F(AccountStoreTest, DeletedAccountsTakeTheirTiesAlong) {
  using Tie = AccountStore::Tie;
  AccountStore store(":memory:");
  const std::string a = Add(store, "Ann"), b = Add(store, "Bob");
  store.AddRequest(a, b);
  EXPECT_EQ(store.GetTie(a, b), Tie::Requested);
  EXPECT_EQ(store.GetTie(b, a), Tie::None);
  store.MakeFriends(a, b);
  EXPECT_EQ(store.GetTied(b, Tie::Friends), std::vector{a});
  store.Change(a, [](Account& account) { account.DeleteAt = 100; });
  store.DeleteOverdue(99);
  EXPECT_TRUE(store.Find(a));
  store.DeleteOverdue(100);
  EXPECT_FALSE(store.Find(a));
  EXPECT_TRUE(store.Find(b));
  EXPECT_TRUE(store.GetTied(b, Tie::Friends).empty());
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
    const pid_t child = fork();
    if (child == 0) {
      AccountStore store(File);
      while (true) {
        store.Together([&] {
          store.Change(a, [](Account& account) { --account.Shown.SoftCurrency; });
          store.Change(b, [](Account& account) { ++account.Shown.SoftCurrency; });
        });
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
    ASSERT_GE(inB, moved + 7 * round) << "what was done stays done";
    moved = inB;
  }
}

}  // namespace
