#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "servers/accounts/Account.h"

struct sqlite3;
struct sqlite3_stmt;

namespace nimbrel::servers {

// All accounts, in one SQLite file. What is changed together is changed whole or not at all, also when the
// program is killed or the power fails meanwhile:
//
//   const auto reply = accounts.Change(
//       playerId, [&](Account& account) { return economy.ClaimQuest(account, 7); });
//
// Tokens are kept only as hashes. One thread uses it.
class AccountStore {
 public:
  // ":memory:" keeps nothing. Throws std::runtime_error when the file can't be used.
  explicit AccountStore(const std::string& file);
  ~AccountStore();

  // Each change waits for the disk. Those between the two wait once, in Keep: nobody may hear of them before.
  // False: they are undone, all of them.
  void Gather();
  bool Keep();
  AccountStore(const AccountStore&) = delete;
  AccountStore& operator=(const AccountStore&) = delete;

  // Everything that `change` does with the store becomes one change; what it throws undoes it.
  template <class Action>
  auto Together(Action&& change) {
    Transaction transaction(*this);
    if constexpr (std::is_void_v<decltype(change())>) {
      change();
      transaction.Commit();
    } else {
      auto result = change();
      transaction.Commit();
      return result;
    }
  }

  // Reads the account, lets it be changed, and keeps it. Throws a Refusal when there is none.
  template <class Action>
  auto Change(const std::string& id, Action&& change) {
    return Together([&] {
      Account account = Get(id);
      if constexpr (std::is_void_v<decltype(change(account))>) {
        change(account);
        Save(account);
      } else {
        auto result = change(account);
        Save(account);
        return result;
      }
    });
  }

  // Gives the account its id and a code that tells it from others with its name.
  void Add(Account& account);
  std::optional<Account> Find(const std::string& id);
  Account Get(const std::string& id);  // or throws a Refusal
  void Save(const Account& account);
  // 3 to 15 letters and digits, as the game lets players type them.
  static bool IsGoodName(const std::string& name);
  // A new name, and a code for it.
  void Rename(Account& account, const std::string& name);
  // Whatever case the name is written in. Without a code: everybody with that name, up to a limit.
  std::vector<Account> Search(const std::string& name, std::optional<int> code);
  // Accounts whose time to be deleted has come. Nothing of them stays readable in the file. With more than
  // 10,000 accounts a name or an id may, of about one in a thousand: rows that moved leave bytes behind.
  void DeleteOverdue(std::int64_t now);
  // Makes the copy beside the file anew, from which the servers can start when the file is spoilt. If it is
  // by now, the copy before stays. It takes long with many accounts.
  void Copy();

  // A new secret by which the player signs in. The earlier ones stay good.
  std::string AddToken(const std::string& id);
  bool IsToken(const std::string& id, const std::string& token);

  // A device that will get this account when it registers next, until then.
  void LinkDevice(const std::string& deviceId, const std::string& id, std::int64_t until);
  // The account's id, once.
  std::optional<std::string> TakeDeviceLink(const std::string& deviceId, std::int64_t now);

  enum class Tie : int { None, Requested, Friends };
  // How `other` stands to the player; Requested: `other` has asked.
  Tie GetTie(const std::string& id, const std::string& other);
  std::vector<std::string> GetTied(const std::string& id, Tie tie);
  void AddRequest(const std::string& id, const std::string& from);
  void MakeFriends(const std::string& a, const std::string& b);
  // In both directions.
  void Part(const std::string& a, const std::string& b);

  // A secret nobody can guess, in 4 bits a character.
  static std::string MakeSecret(int characters);

 private:
  class Transaction {
   public:
    explicit Transaction(AccountStore& store);
    ~Transaction();
    void Commit();

   private:
    AccountStore& _store;
    bool _isOpen;  // an outer one may be under way
  };
  class Statement;

  std::string GetCopy() const { return _file + ".copy"; }
  std::string GetAdvice() const;  // for whoever has lost the file; empty without a copy
  void WriteCopy(const std::string& to);
  void CheckCopy(const std::string& copy) const;
  bool ClearLog();
  Statement Prepare(const char* sql);
  void Run(const std::string& sql);

  // Reading the text takes much longer than finding it, and each sign-in shows a hundred friends.
  struct Read {
    std::string Data;
    Account Is;
  };

  const std::string _file;
  std::unordered_map<std::string, Read> _read;  // by their ids
  sqlite3* _database = nullptr;
  bool _hasTraces = true;  // of deleted accounts; whoever was here last may not have come to clear them
  bool _isInTransaction = false;
  bool _gathers = false;
  bool _hasGathered = false;  // something has changed since Gather
};

}  // namespace nimbrel::servers
