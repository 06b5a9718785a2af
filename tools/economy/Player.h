#pragma once
#include <random>
#include <string>
#include <vector>

#include "Matches.h"
#include "servers/accounts/Economy.h"

namespace nimbrel::economy {

// Somebody of average skill, without friends and videos, by the servers' own rules: plays so many matches
// each evening, solo and team in turns, claims everything at once and buys what the day offers.
class Player {
 public:
  Player(const servers::EconomyData& data, const Matches& matches, int matchesPerDay, std::uint32_t seed);

  void PlayDay();

  // What a match made new: a league, an animal, its level, clothes, an icon. Not coins alone.
  struct Match {
    int Day = 0;
    std::vector<std::string> News;
    int Coins = 0, Gems = 0;  // earned so far, whatever was bought since
  };
  const std::vector<Match>& GetMatches() const { return _played; }
  const servers::Account& GetAccount() const { return _account; }
  // The most matches in a row without anything new.
  int GetLongestWait() const;

 private:
  void PlayMatch();
  void Advance(vexmoorcore::Quest::Progression& quest, const Matches::Played& played) const;
  int ChooseAnimal() const;
  void Claim();
  void Spend();
  // What the player has by now that is worth telling.
  std::vector<std::string> GetThings() const;
  std::string NameOf(int product) const;

  const servers::EconomyData& _data;
  const Matches& _matches;
  const int _matchesPerDay;
  core::ManualClock _clock;
  std::mt19937 _random;
  servers::Economy _economy;
  servers::Account _account;
  int _day = 0, _coins = 0, _gems = 0;
  std::vector<Match> _played;
};

}  // namespace nimbrel::economy
