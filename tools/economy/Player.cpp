/*
 * Simulates a player's account over many days with the servers' own economy and notes what each
 * match made new. PlayDay plays the day's matches; PlayMatch draws a recorded match at random,
 * reports it to the economy, claims rewards, spends them and compares what the player has before
 * and after. The clock is set by hand, so that days pass at once. The same seed leads to the same
 * draws.
 */
#include "Player.h"

#include <fmt/format.h>

#include <algorithm>

namespace nimbrel::economy {

using namespace vexmoor::records;
using State = Quest::State;

namespace {

// Spent in menus, in minutes.
constexpr double MenuMinutes = 0.7;  // between two matches

core::Ticks Minutes(double minutes) {
  return std::chrono::duration_cast<core::Ticks>(std::chrono::duration<double>(minutes * 60));
}

}  // namespace

// The economy takes the clock and the account comes from the economy, so the header must declare
// them in this order. The seed also shifts the first day: seeds 0 to 364 begin on different days
// of a year, and 365 on the same one as 0.
Player::Player(const servers::EconomyData& data, const Matches& matches, int matchesPerDay,
               std::uint32_t seed)
    : _data(data),
      _matches(matches),
      _matchesPerDay(matchesPerDay),
      _clock(core::Time(std::chrono::hours(24 * 365 * 2000L + 24L * (seed % 365)))),
      _random(seed),
      _economy(_clock, data, seed),
      _account(_economy.CreateAccount("English")) {}

void Player::PlayDay() {
  const core::Time evening = _clock.Now();
  _economy.Refresh(_account);
  _economy.RenewOffers(_account);
  for (int match = 0; match < _matchesPerDay; ++match) PlayMatch();
  ++_day;
  // Counted from the start of the evening, so that the time spent on matches doesn't push the next
  // day later.
  _clock.Set(evening + std::chrono::hours(24));
}

void Player::PlayMatch() {
  const auto before = GetThings();
  // The match is added to _played only at the end, so the first one, with a size of 0, is solo and
  // the second is for teams.
  const bool isSolo = _played.size() % 2 == 0;
  const auto& matches = isSolo ? _matches.Solo : _matches.Team;
  const Matches::Played& played = matches[_random() % matches.size()];
  _clock.Advance(Minutes(_matches.Minutes + MenuMinutes));

  _economy.StartMatch(_account, isSolo ? vexmoorcore::VornConfig::GameModeVornSolo
                                       : vexmoorcore::VornConfig::GameModeVornTeam);
  servers::MatchResult result;
  result.Placement = played.IsWon ? 0 : 1;
  result.Avatar = ChooseAnimal();
  // The crowns of a match are the progress it made with the crown box quest.
  result.Crowns = played.Progress.at(_data.Quests->dailyGachaQuest.questId);
  result.Quests.Quests = *_account.Shown.QuestProgressions;
  result.Quests.CrownBoxQuest = _account.Shown.DailyGachaQuest;
  // Quests move on before the match is reported, as FinishMatch gets their new progress with the
  // result.
  for (auto& quest : result.Quests.Quests) Advance(quest, played);
  if (result.Quests.CrownBoxQuest) Advance(*result.Quests.CrownBoxQuest, played);
  _economy.FinishMatch(_account, result);
  _economy.Refresh(_account);
  // Claiming comes before spending, so that rewards can be spent right after the match that earned
  // them.
  Claim();
  Spend();

  Match& match = _played.emplace_back();
  match.Day = _day;
  match.Coins = _coins;
  match.Gems = _gems;
  for (const std::string& thing : GetThings()) {
    if (std::ranges::find(before, thing) == before.end()) match.News.push_back(thing);
  }
}

// Adds what the recorded match brought. Quests that are completed already or have no definition
// stay as they are. The crown box quest is looked up apart from the others.
void Player::Advance(vexmoorcore::Quest::Progression& quest, const Matches::Played& played) const {
  const auto* const definition = quest.questId == _data.Quests->dailyGachaQuest.questId
                                     ? &_data.Quests->dailyGachaQuest
                                     : _data.Quests->FindQuestDefinition(quest.questId);
  if (quest.state != State::InProgress || !definition) return;
  auto& goal = quest.goalProgress.at(0);
  goal.progress += played.Progress.at(quest.questId);
  // Bots leave the shrines that want keys to people, who look for one.
  if (definition->steps[0].goals[0].type == Matches::Definition::GoalType::OpenShop) {
    // Adds one in every third match: with 2, 5 or 8 matches behind, which is the third, sixth and
    // ninth.
    goal.progress += _played.size() % 3 == 2;
  }
  goal.completed = goal.progress >= definition->steps[0].goals[0].amount;
  if (goal.completed) quest.state = State::Completed;
}

// A favourite, until it has all its crowns.
int Player::ChooseAnimal() const {
  // Of the animals owned and still short of the maximum, the one with the most crowns wins, and
  // the first one on a tie. Starting from -1 lets an animal without crowns be chosen too. With 40,
  // 90 and a full one, it is that with 90. If none is left, 1000 stays.
  int best = 1000, most = -1;
  for (const auto& [id, animal] : _data.Store->avatars) {
    const int* const crowns = _account.Shown.progressionPerAnimal.Find(id);
    const int has = crowns ? *crowns : 0;
    if (!_account.Owns(id) || has >= _data.Awards->MaxProgressionPerAnimal || has <= most) continue;
    best = id;
    most = has;
  }
  return best;
}

void Player::Claim() {
  // Adds up everything earned, apart from the account's balance, which falls with purchases.
  const auto count = [&](const RewardContainer& reward) {
    _coins += reward.SoftCurrencyReward;
    _gems += reward.HardCurrencyReward;
  };
  // Goes through its own copy, as claiming may change the account's list. The inbox below is
  // handled the same way.
  const auto quests = *_account.Shown.QuestProgressions;
  for (const auto& quest : quests) {
    if (quest.state == State::Completed) count(_economy.ClaimQuest(_account, quest.questId));
  }
  if (const auto& box = _account.Shown.DailyGachaQuest;
      box && box->state == State::Completed && _data.Awards->HasUnlockedQuests(_account.GetCrowns())) {
    count(_economy.ClaimCrownBox(_account));
  }
  for (const ProgressionPathStep& step : _data.Awards->ProgressionPath.Steps) {
    const auto& claimed = _account.Shown.AlreadyClaimedProgressionPathLeagues;
    const int league = static_cast<int>(step.Id);
    // Skips steps that unlock by themselves, those not reached yet and those claimed before.
    if (step.AutoUnlocked || _account.GetCrowns() < step.RatingRequired ||
        std::ranges::find(claimed, league) != claimed.end()) {
      continue;
    }
    count(_economy.ClaimStep(_account, league));
  }
  const auto inbox = _account.Inbox;
  for (const DirectMessage& message : inbox) {
    if (message.hasUnclaimedReward()) count(_economy.ClaimMessage(_account, message.id));
  }
  _economy.Refresh(_account);
}

// The day's animal first. Stars, levels and clothes may take a third of the coins, so that the next animal
// comes nearer. Gems go into the cheapest chest.
void Player::Spend() {
  // A reference, so that each condition below sees the balance as it is after the purchases before
  // it.
  AuthenticationResponse& shown = _account.Shown;
  PurchaseItemResponse reply;
  // Only this offer may take all the coins.
  if (shown.SpecialOffer && shown.SpecialOffer->SalePrice <= shown.SoftCurrency) {
    _economy.Purchase(_account, shown.SpecialOffer->SaleId, reply);
    _economy.Refresh(_account);
  }
  for (const auto& [key, offer] : describe::OrderedMap(shown.GachaDailyOffers.offerState)) {
    // The third is taken anew from what is left: with 900 coins the limit is 300, and once 300 are
    // spent it is 200.
    if (!offer.purchased && offer.price <= shown.SoftCurrency / 3 && !_account.Owns(offer.productId)) {
      _economy.BuyOffer(_account, key);
    }
  }
  for (const auto& [id, animal] : _data.Store->avatars) {
    const GachaStatus* const status = shown.GachaStatus.Find(id);
    // Upgrades one level at a time for as long as the next one is affordable. It ends because the
    // price and the balance are read again each time, so an upgrade has to show in the account.
    while (status && _account.Owns(id) &&
           _data.Store->gachaConfig.CanAffordUpgrade(animal.GetRare() - 1, *status, shown.SoftCurrency / 3)) {
      _economy.Upgrade(_account, id, status->level + 1);
    }
  }
  // A copy, since buying may change the list of sales.
  for (const SaleModel& sale : std::vector(shown.ActiveSales)) {
    if (sale.SalePrice <= shown.SoftCurrency / 3 && !_account.Owns(sale.ItemId)) {
      _economy.Purchase(_account, sale.SaleId, reply);
    }
  }
  // 0 means that no chest is found yet. The crown box is left out, and on equal prices the first
  // chest stays.
  int cheapest = 0;
  for (const auto& [id, chest] : _data.Store->lootChests) {
    if (id != StoreConfiguration::CrownBox &&
        (cheapest == 0 || chest.GetPrice() < _data.Store->lootChests.Find(cheapest)->GetPrice())) {
      cheapest = id;
    }
  }
  // Buys until the gems no longer suffice. This needs a price above 0 and a balance that falls
  // with each purchase.
  while (cheapest > 0 && _data.Store->lootChests.Find(cheapest)->GetPrice() <= shown.HardCurrency) {
    _economy.Purchase(_account, cheapest, reply);
  }
}

// PlayMatch compares these texts before and after a match, so anything that should count as new
// has to change its text or add one.
std::vector<std::string> Player::GetThings() const {
  std::vector<std::string> things;
  for (const ProgressionPathStep& step : _data.Awards->ProgressionPath.Steps) {
    if (_account.GetCrowns() >= step.RatingRequired) {
      things.push_back(fmt::format("league {}", describe::EnumName(step.Id)));
    }
  }
  for (const int id : _account.Shown.ItemsOwned) things.push_back(NameOf(id));
  for (const auto& [id, status] : _account.Shown.GachaStatus) {
    // The stored level counts from 0, so a stored 1 reads as 2. The lowest level is left out, as
    // the animal itself is already news.
    if (_account.Owns(id) && status.level > 0)
      things.push_back(fmt::format("{} {}", NameOf(id), status.level + 1));
  }
  const auto& unlocked = _account.Shown.IconsManuallyUnlocked;
  const IconOwner owner{_account.Shown.Level, 0,
                        [&](int id) { return std::ranges::find(unlocked, id) != unlocked.end(); },
                        [&](int id) { return _account.Owns(id); }};
  for (const int icon : _data.Icons->GetAvailability(owner, servers::EconomyData::AnyBuild)) {
    if (icon > 0) things.push_back(fmt::format("icon {}", _data.Icons->PlayerIcons.Find(icon)->Name));
  }
  return things;
}

// Falls back to the number when the store doesn't know the product.
std::string Player::NameOf(int product) const {
  const auto found = _data.Store->GetProduct(product);
  return found ? found->GetEnglishName() : std::to_string(product);
}

int Player::GetLongestWait() const {
  int wait = 0, longest = 0;
  for (const Match& match : _played) {
    // A match with news sets the count back to 0. Empty, empty, news, empty gives 1, 2, 0, 1, so
    // the longest wait is 2.
    wait = match.News.empty() ? wait + 1 : 0;
    longest = std::max(longest, wait);
  }
  return longest;
}

}  // namespace nimbrel::economy
