/*
 * Works out what a player's account gains, spends and is shown: quests, shop offers and sales,
 * boxes, claims, outfits and match results. The catalogue and the rules are loaded once into
 * EconomyData and only read afterwards, while the changing state lives in the Account that is
 * passed in. Refresh turns the day over, refills the quests and rebuilds what the game displays;
 * it must have run on an account before ClaimQuest or FinishMatch, which dereference the quest
 * list it creates. Purchases and claims build a reward and hand it to Give, which credits it and
 * settles duplicates and levels. A request that can't be met throws Refusal.
 */
#include "servers/accounts/Economy.h"

#include <fmt/ranges.h>

#include <algorithm>

#include "core/Files.h"
#include "describe/Json.h"
#include "records/ConfigFiles.h"
#include "servers/accounts/Promises.h"

namespace nimbrel::servers {

using namespace vexmoor::records;
using Code = SocialServerErrorCodes;
using State = Quest::State;
using ECurrency = Product::ECurrency;

namespace {

// What a purchase at a sale names: this and the product's id.
constexpr int SaleIds = 100'000;
// Stars in one box draw, and in a daily offer that falls back to stars because no clothes are left
// to sell.
constexpr int StarsPerDraw = 5;
constexpr std::int64_t MillisecondsPerHour = 3'600'000;
constexpr std::int64_t MillisecondsPerDay = 24 * MillisecondsPerHour;

// A fresh progression stands at step 0 with one counter for each goal of that step. A definition
// without steps makes at(0) throw.
Quest::Progression Begin(const vexmoorcore::Quest::Definition& quest) {
  Quest::Progression progression(quest.questId, 0, static_cast<int>(quest.steps.at(0).goals.size()));
  progression.state = State::InProgress;
  return progression;
}

// Carries over currency and experience alone; the totals are filled in later by Give.
RewardContainer ToReward(const vexmoorcore::Quest::Reward& promised) {
  RewardContainer reward;
  reward.SoftCurrencyReward = promised.currency;
  reward.ExperienceReward = promised.experience;
  return reward;
}

// The integer division cuts the discount down, so the price is rounded up in the shop's favour: 99
// at 10 percent is 99 - 990 / 100 = 99 - 9 = 90.
int Discounted(int price, int percent) {
  return price - price * percent / 100;
}

// Keeps the order of the list. The search is linear, which suits short lists of ids.
template <class T>
void AddOnce(std::vector<T>& list, const T& element) {
  if (std::ranges::find(list, element) == list.end()) list.push_back(element);
}

}  // namespace

bool Account::Owns(int productId) const {
  return std::ranges::find(Shown.ItemsOwned, productId) != Shown.ItemsOwned.end();
}

// Reads everything the economy depends on and throws if a file can't be read or the contents don't
// fit together, so no Economy is built on half a configuration.
EconomyData EconomyData::Load(const std::string& folder,
                              std::shared_ptr<const vexmoorcore::QuestConfig> quests) {
  // Puts the file's name in front of whatever went wrong, since a parser's own message would not
  // tell which of the files it was reading. Loaders that return nothing work as well: they fill
  // data through their capture.
  const auto read = [&](const char* name, auto load) {
    try {
      return load(core::ReadFile(folder + "/" + name));
    } catch (const std::exception& error) {
      throw std::runtime_error(fmt::format("{}: {}", name, error.what()));
    }
  };
  EconomyData data;
  data.Quests = std::move(quests);
  data.Store = read("config/storeConfig.json",
                    [](const std::string& text) { return LoadStoreConfiguration(text, AnyBuild); });
  data.Awards = read("config/awards.json", LoadAwardConfiguration);
  data.Icons = read("config/playerIconConfig.json", LoadPlayerIconConfiguration);
  read("servers.json", [&](const std::string& text) {
    describe::ReadJson(describe::ParseJsonStrictly(text), data.Offerings);
  });
  read("ApplicationConfig.json", [&](const std::string& text) {
    data.ConfigVersion = describe::ParseJsonStrictly(text).value("LocalConfigVersion", "");
  });
  // Only the ids of the loot entries are kept. A missing GameConfig, Loots or Id throws and is
  // reported under this file's name.
  read("config/vornGameConfig.json", [&](const std::string& text) {
    const auto rules = describe::ParseJson(text);
    for (const auto& item : rules.at("GameConfig").at("Loots"))
      data.MatchItems.push_back(item.at("Id").get<int>());
  });
  // Must come after all the reads, because it compares the filled parts of data. The problems of
  // both checks are gathered first and thrown as one text with a line for each, so that they can
  // be mended in one go.
  auto problems = FindBrokenPromises(data);
  for (std::string& mistake : FindMistakes(folder)) problems.push_back(std::move(mistake));
  if (!problems.empty()) throw std::runtime_error(fmt::format("{}", fmt::join(problems, "\n")));
  return data;
}

// The seed fixes the whole sequence of draws: the same seed and the same calls give the same
// offers and box contents.
Economy::Economy(const core::Clock& clock, EconomyData data, std::uint32_t seed)
    : _clock(clock), _data(std::move(data)), _random(seed) {}

// --- What comes with time ---

std::int64_t Economy::Today() const {
  // Whole days since the clock's own epoch. The day numbers in accounts, offer keys and sale
  // shuffles are all this count, so they can be compared.
  return Now() / MillisecondsPerDay;
}

// A clock that was set back a little brings no day a second time. One that was far ahead must not hold up
// those to come.
bool Economy::IsNewDay(std::int64_t& day) const {
  // With day at 100, a clock showing 98 changes nothing and day 100 is not handed out again. One
  // showing 92 is more than 7 behind, so day becomes 92 and the next new day is 93. Neither case
  // reports a new day by itself.
  constexpr std::int64_t Little = 7;
  const std::int64_t today = Today();
  if (today <= day) {
    if (today < day - Little) day = today;
    return false;
  }
  // Storing the day here is what makes the answer true only once per day; callers must pass the
  // stored value itself or write it back, as RenewOffers does.
  day = today;
  return true;
}

// Rounds up to whole seconds: one millisecond before midnight gives (1 + 999) / 1000 = 1, and
// midnight itself gives the full 86400.
std::int64_t Economy::SecondsToTomorrow() const {
  // Whoever comes in the last one, too, has to notice the new day; 0 would mean that there is none.
  return (MillisecondsPerDay - Now() % MillisecondsPerDay + 999) / 1000;
}

std::int64_t Economy::SecondsToNextQuest(const Account& account) const {
  // Tomorrow brings none to those who have no place for them.
  const bool isFull = CountDailyQuests(account) >= _data.Offerings.QuestsAtATime;
  // The condition as a whole picks the 0: either there is no free place, or today's allowance
  // isn't used up and FillQuests need not wait for tomorrow.
  return isFull || account.QuestsToday < _data.Offerings.QuestsPerDay ? 0 : SecondsToTomorrow();
}

// Onboarding quests share the list but are not in dailyQuests, so they take none of the daily
// places. A completed quest that hasn't been claimed still counts. An account without a list has
// 0.
int Economy::CountDailyQuests(const Account& account) const {
  const auto& all = _data.Quests->dailyQuests;
  const auto isDaily = [&](const Quest::Progression& quest) {
    return std::ranges::find(all, quest.questId, &vexmoorcore::Quest::Definition::questId) != all.end();
  };
  const auto& quests = account.Shown.QuestProgressions;
  return quests ? static_cast<int>(std::ranges::count_if(*quests, isDaily)) : 0;
}

ProgressionPathLeague Economy::GetLeague(const Account& account) const {
  return _data.Awards->ProgressionPath.GetLeagueForProgressionRating(account.GetCrowns());
}

// The upper bound keeps a CrownBoxAt written by a clock far ahead from showing a wait longer than
// a full one; the lower bound makes a time already past read as 0.
std::int64_t Economy::MillisecondsToCrownBox(const Account& account) const {
  return std::clamp<std::int64_t>(account.CrownBoxAt - Now(), 0,
                                  _data.Offerings.CrownBoxHours * MillisecondsPerHour);
}

Account Economy::CreateAccount(const std::string& language) {
  Account account;
  AuthenticationResponse& shown = account.Shown;
  shown.ItemsOwned = _data.Store->GetAllPreOwnedItemIds();
  for (const int id : shown.ItemsOwned) {
    // Each animal owned needs a status entry, since Upgrade refuses an animal that has none.
    if (StoreConfiguration::IsAvatar(id)) shown.GachaStatus[id] = {};
  }
  Outfit outfit = Outfit::GetDefaultOutfit();
  // Outfits are stored with one place per accessory slot, the same length that ChangeOutfit
  // enforces.
  outfit.AvatarComponentList.resize(NumberOfAccessories);
  shown.Outfits = {outfit};
  shown.ActiveIcon = 1;
  shown.FreeNameChange = true;
  auto& quests = shown.QuestProgressions.emplace();
  for (const auto& quest : _data.Quests->onboardingQuests) quests.push_back(Begin(quest));

  const auto& messages = _data.Offerings.FirstMessages;
  const auto* texts = messages.Find(language);
  // An unknown language gets the English texts. If those are missing too, the inbox stays empty.
  if (!texts) texts = messages.Find("English");
  for (const Offerings::Message& text : texts ? *texts : std::vector<Offerings::Message>()) {
    DirectMessage& message = account.Inbox.emplace_back();
    // The size is read after the message was appended, so the ids run first1, first2 and so on.
    // ClaimMessage finds messages by this id.
    message.id = "first" + std::to_string(account.Inbox.size());
    // Message times count from core::UnixEpoch, so that offset is taken off the clock's own count.
    message.timeStamp = Now() - core::Milliseconds(core::UnixEpoch);
    message.subject = text.Subject;
    message.body = text.Body;
    if (text.Coins > 0) message.AddCoinReward(text.Coins);
  }
  // Comes after the items and quests are in place: Refresh derives sales from what is owned, and
  // RenewOffers picks stars for owned animals and clothes for the rest.
  Refresh(account);
  RenewOffers(account);
  return account;
}

// Brings an account up to the present. Repeating it on the same day resets no counters; it fills
// free quest places and recomputes the times and sales from the current state.
void Economy::Refresh(Account& account) {
  AuthenticationResponse& shown = account.Shown;
  // Must stay ahead of FillQuests, which reads QuestsToday and would otherwise hold yesterday's
  // allowance against the player.
  if (IsNewDay(account.Day)) {
    account.QuestsToday = account.GemVideosToday = account.ReportsToday = 0;
    shown.VideosRemaining = _data.Offerings.CrownBoxVideosPerDay;
    shown.RemainingDailyRewards = DailyRewards::CreateDailyRewardsForNewDay(*_data.Awards);
  }
  constexpr int MatchesBeforeRating = 10;
  if (!shown.PromptRateApp && shown.gamesPlayed >= MatchesBeforeRating) shown.PromptRateApp = true;
  FillQuests(account);
  // Claimed by a clock that was far ahead, it would stay away until then.
  account.CrownBoxAt = std::min(account.CrownBoxAt, Now() + MillisecondsToCrownBox(account));
  auto& box = shown.DailyGachaQuest;
  // The box quest goes from InProgress to Completed in FinishMatch and to Done in ClaimCrownBox.
  // It starts over only from Done and once the wait is over, so a completed box that nobody has
  // claimed is never replaced.
  if (!box || (box->state == State::Done && MillisecondsToCrownBox(account) == 0)) {
    box = Begin(_data.Quests->dailyGachaQuest);
  }
  // Read after CrownBoxAt was limited and the quest possibly restarted, so the times shown match
  // the state shown.
  shown.SecondsToNewDailyQuest = MillisecondsToCrownBox(account) / 1000;
  shown.SecondsToNextDailyChallengeUnlock = SecondsToNextQuest(account);
  shown.MinutesBeforeNewConsecutiveLogin = static_cast<int>(SecondsToTomorrow() / 60);
  shown.ActiveSales.clear();
  shown.SpecialOffer.reset();
  // Both fields were cleared just above because the list is derived anew from what the account
  // owns; a thing bought since the last call drops out here.
  for (const Sale& sale : GetSales(account, Today())) {
    if (sale.IsSpecial) shown.SpecialOffer = sale.Model;
    if (!sale.IsSpecial) shown.ActiveSales.push_back(sale.Model);
  }
}

void Economy::FillQuests(Account& account) {
  // Whoever has never had any must not take everybody's server down.
  if (!account.Shown.QuestProgressions) account.Shown.QuestProgressions.emplace();
  auto& quests = *account.Shown.QuestProgressions;
  // Quests are handed out from this pool in rotation, with account.NextQuest as the place to go on
  // from.
  const auto& all = _data.Quests->dailyQuests;
  // Who has no friends could never finish such a quest, and would miss its place for good.
  const auto isImpossible = [&](const vexmoorcore::Quest::Definition* quest) {
    return !account.HasFriends && quest &&
           quest->steps.at(0).goals.at(0).type == vexmoorcore::Quest::Definition::GoalType::FriendGames;
  };
  // Three outcomes: a completed quest whose definition is gone is paid with the standard reward
  // and removed; a quest in progress that needs friends is removed without pay if the player has
  // none; everything else stays. Give may be called while the list is being filtered because it
  // doesn't touch the quests.
  std::erase_if(quests, [&](const Quest::Progression& quest) {
    const auto* const definition = _data.Quests->FindQuestDefinition(quest.questId);
    if (definition || quest.state != State::Completed)
      return quest.state == State::InProgress && isImpossible(definition);
    // It was taken out, and the game can't show it any more.
    Give(account, ToReward(_data.Quests->dailyQuestReward));
    return true;
  });
  // The check for an empty pool also protects the modulo below from dividing by zero. Quests
  // already held are kept even when the crowns don't unlock new ones.
  if (!_data.Awards->HasUnlockedQuests(account.GetCrowns()) || all.empty()) return;
  int open = CountDailyQuests(account);
  // One round through the pool at most, so the loop ends even when every quest is held already or
  // impossible.
  for (std::size_t tried = 0; tried < all.size() && open < _data.Offerings.QuestsAtATime &&
                              account.QuestsToday < _data.Offerings.QuestsPerDay;
       ++tried) {
    // The modulo brings back an index saved when the pool was larger: 9 in a pool of 5 takes entry
    // 4, and NextQuest becomes 10 % 5 = 0.
    const auto& next = all[static_cast<std::size_t>(account.NextQuest++) % all.size()];
    account.NextQuest %= static_cast<int>(all.size());
    if (isImpossible(&next) ||
        std::ranges::find(quests, next.questId, &Quest::Progression::questId) != quests.end()) {
      // A quest passed over uses up its turn but neither a place nor the day's allowance.
      continue;
    }
    quests.push_back(Begin(next));
    ++account.QuestsToday;
    ++open;
  }
}

// Fills the slots of the daily plan that have no offer and tells whether any was added. Offers
// already there keep their product and price for the day, and purchased ones stay in the list so
// that their slot isn't filled again.
bool Economy::RenewOffers(Account& account) {
  GachaDailyOffers& offers = account.Shown.GachaDailyOffers;
  // The key is the day number as text. An empty one counts as day 0, long past, so the first call
  // starts a fresh set.
  std::int64_t day = offers.dailyKey.empty() ? 0 : std::stoll(offers.dailyKey);
  if (IsNewDay(day)) offers.offerState = {};
  offers.dailyKey = std::to_string(day);
  // What was taken out of the catalogue since can't be had.
  offers.offerState.RemoveIf([&](const auto& offer) {
    return !offer.second.purchased && !_data.Store->All.Contains(offer.second.productId);
  });
  const auto isOffered = [&](int id) {
    return std::ranges::any_of(offers.offerState,
                               [&](const auto& offer) { return offer.second.productId == id; });
  };
  // The candidates for both kinds: owned animals that can still use stars, and visible clothes
  // that are neither owned nor on offer already. They are gathered after the old offers were
  // cleared, or isOffered would rule out yesterday's clothes.
  std::vector<int> animals, clothes;
  for (const auto& [id, animal] : _data.Store->avatars) {
    if (account.Owns(id) && NeedsStars(account, id)) animals.push_back(id);
  }
  for (const auto& [id, product] : _data.Store->Clothing) {
    if (!account.Owns(id) && !product->IsHidden() && !isOffered(id)) clothes.push_back(id);
  }
  // Takes a random candidate and strikes it off, so that two slots don't show the same thing. The
  // last one is left in, so a list that had candidates never runs empty and late slots may repeat
  // it. An empty list must not be passed, since Draw would divide by zero.
  const auto take = [&](std::vector<int>& from) {
    const auto place = from.begin() + Draw(static_cast<int>(from.size()));
    const int id = *place;
    if (from.size() > 1) from.erase(place);
    return id;
  };
  bool isNew = false;
  for (const Offerings::Offer& plan : _data.Offerings.DailyOffers) {
    if (offers.offerState.Contains(plan.Key)) continue;
    GachaDailyOffer offer;
    // A slot planned for clothes turns into stars when there are none to sell. If no animal needs
    // stars either, or a star slot finds no animal, the slot gets no offer.
    const bool isStars = plan.Stars > 0 || clothes.empty();
    if (isStars && !animals.empty()) {
      const int animal = take(animals);
      const int* price = _data.Offerings.StarPrices.Find(_data.Store->avatars.Find(animal)->GetRare());
      // Stars for an animal are a product of their own, at the animal's id plus StarsOffset;
      // BuyOffer and OpenBox take the offset off again.
      offer.productId = animal + StoreConfiguration::StarsOffset;
      offer.count = plan.Stars > 0 ? plan.Stars : StarsPerDraw;
      offer.price = offer.count * (price ? *price : 0);
    } else if (!isStars) {
      offer.productId = take(clothes);
      offer.count = 1;
      offer.price = (*_data.Store->Clothing.Find(offer.productId))->GetPrice();
    } else {
      continue;
    }
    // The discount is applied to the whole bundle, not to each star: 5 stars at 25 are 125, and 10
    // percent off leaves 125 - 12 = 113.
    offer.price = Discounted(offer.price, plan.Discount);
    offers.offerState.Add(plan.Key, offer);
    isNew = true;
  }
  return isNew;
}

// Until there are enough for all levels to come.
bool Economy::NeedsStars(const Account& account, int animal) const {
  // Adds up the star costs from the present level to the highest and compares them with the stars
  // in hand. At level 2 of 4 with costs of 10 and 20 still ahead, 29 stars are too few and 30 are
  // enough. A fully grown animal needs 0, so the answer is false.
  const ShopProduct* const product = _data.Store->avatars.Find(animal);
  if (!product) return false;
  const GachaStatus* const known = account.Shown.GachaStatus.Find(animal);
  const GachaStatus status = known ? *known : GachaStatus();
  // Rarities count from 1, the rows of the upgrade table from 0.
  const int row = product->GetRare() - 1;
  int needed = 0;
  for (int level = status.level; level < _data.Store->gachaConfig.GetMaxLevel(row); ++level)
    needed += _data.Store->gachaConfig.GetStarCostForUpgrade(row, level);
  return status.count < needed;
}

// Of what the player lacks, in an order that stays for the day whatever is bought: what the shop shows can be
// had, and every animal has its turn.
std::vector<Economy::Sale> Economy::GetSales(const Account& account, std::int64_t day) const {
  // Nothing is stored about sales: Refresh and Purchase both derive them from the day and the
  // account, so the price charged is the one shown.
  std::vector<Sale> sales;
  const auto add = [&](const ShopProduct& product, int discount, bool isSpecial) {
    SaleModel model;
    model.SaleId = SaleIds + product.itemId;
    model.ItemId = product.itemId;
    model.SalePrice = Discounted(product.GetPrice(), discount);
    // Counted from the present moment, whichever day was asked for.
    model.EndTime = SecondsToTomorrow();
    sales.push_back({model, isSpecial});
  };
  std::vector<const ShopProduct*> clothes;
  for (const auto& [id, product] : _data.Store->Clothing) clothes.push_back(product);
  // The day is the seed, and all clothes are shuffled before any are skipped. Leaving owned ones
  // out first would change the order with each purchase; this way a bought piece just makes room
  // for the next in line.
  std::shuffle(clothes.begin(), clothes.end(), std::mt19937(static_cast<std::uint32_t>(day)));
  for (const ShopProduct* product : clothes) {
    if (static_cast<int>(sales.size()) == _data.Offerings.Sales) break;
    if (!account.Owns(product->itemId) && !product->IsHidden())
      add(*product, _data.Offerings.SaleDiscount, false);
  }
  const auto& animals = _data.Store->avatars;
  for (std::size_t i = 0; i < animals.Size(); ++i) {
    // The starting place moves on by one each day and wraps around: with 4 animals, day 10 looks
    // at places 2, 3, 0 and 1 and takes the first that is visible and not owned. There is at most
    // one special sale.
    const auto& [id, animal] = *(animals.begin() + (static_cast<std::size_t>(day) + i) % animals.Size());
    if (account.Owns(id) || animal.IsHidden()) continue;
    add(animal, _data.Offerings.AnimalDiscount, true);
    break;
  }
  return sales;
}

// Gives 0 to count - 1 and moves the generator on. count must be above 0.
int Economy::Draw(int count) {
  return static_cast<int>(_random() % static_cast<std::uint32_t>(count));
}

// --- Money and things ---

CurrencyMap Economy::GetCurrencies(const Account& account) {
  return {{static_cast<int>(ECurrency::COINS), account.Shown.SoftCurrency},
          {static_cast<int>(ECurrency::GEMS), account.Shown.HardCurrency}};
}

void Economy::Pay(Account& account, ECurrency currency, int price) {
  // Any currency other than gems is taken from the coins.
  int& balance = currency == ECurrency::GEMS ? account.Shown.HardCurrency : account.Shown.SoftCurrency;
  // Checked before the balance changes, so a refusal leaves the account as it was. A negative
  // price is refused because subtracting it would add money.
  if (price < 0 || balance < price) throw Refusal(Code::PurchaseItemInsufficientSoftCurrency);
  balance -= price;
}

// The reward as the game is told of it: with the totals that follow.
RewardContainer Economy::Give(Account& account, Container reward) {
  // Every field is added to the account, so a negative coin reward is a charge; BuyOffer pays that
  // way. The container is a copy that is adjusted on the way, and the returned one says what was
  // really given.
  AuthenticationResponse& shown = account.Shown;
  // Nobody can own a thing twice: it is worth its price.
  std::erase_if(reward.Items, [&](int id) {
    const auto product = _data.Store->GetProduct(id);
    if (product && !account.Owns(id)) return false;
    if (product) reward.SoftCurrencyReward += product->GetPrice();
    return true;
  });
  shown.SoftCurrency += reward.SoftCurrencyReward;
  shown.HardCurrency += reward.HardCurrencyReward;
  // Ownership was checked before anything was added, so the same id twice in one reward gets this
  // far; AddOnce keeps it from being listed twice.
  for (const int id : reward.Items) {
    AddOnce(shown.ItemsOwned, id);
    // The lookup by itself creates an empty status for a new animal and leaves an existing one
    // alone.
    if (StoreConfiguration::IsAvatar(id)) shown.GachaStatus[id];
  }
  for (const auto& [animal, stars] : reward.gachaRewarded) {
    GachaStatus& status = shown.GachaStatus[animal];
    status.count += stars.count;
    status.level += stars.level;
  }
  shown.Experience += reward.ExperienceReward;
  // One reward can bring several levels: 260 experience at level 1, with 100 and then 150 needed,
  // leaves 160 and then 10 at level 3, and LevelReward grows by 2. At the highest level the
  // experience just keeps adding up.
  while (_data.Awards->CanLevelUp(shown.Level) &&
         shown.Experience >= _data.Awards->GetXpNeededToLevelUp(shown.Level)) {
    // The cost is looked up with the old level; the increment takes effect after that.
    shown.Experience -= _data.Awards->GetXpNeededToLevelUp(shown.Level++);
    ++reward.LevelReward;
  }
  reward.TotalExperience = shown.Experience;
  reward.TotalLevel = shown.Level;
  return reward;
}

// Coins, and one draw for each row of chances.
RewardContainer Economy::OpenBox(const Account& account, const ShopProduct& box) {
  // Only draws the contents; the account stays unchanged until the caller passes the result to
  // Give. A product without a crate yields its coins alone.
  Container reward;
  reward.SoftCurrencyReward = box.coins;
  if (!box.crate) return reward;
  // Stars have the rarity of their animal. An id the catalogue doesn't know gets 0, which matches
  // no draw because rarities start at 1.
  const auto rarityOf = [&](int id) {
    const int shown = StoreConfiguration::IsAvatarStars(id) ? id - StoreConfiguration::StarsOffset : id;
    const auto product = _data.Store->GetProduct(shown);
    return product ? product->GetRare() : 0;
  };
  for (const std::vector<int>& chances : box.crate->rarecontents_rarity) {
    // Walks along the percentages until the draw falls into one. With 70, 20, 10 a draw of 75
    // passes the first, leaving 5, and stops in the second: rarity 2. If a row adds up to less
    // than 100, the remainder ends one rarity past its last entry.
    int chance = Draw(100), rarity = 1;
    for (const int percent : chances) {
      if (chance < percent) break;
      chance -= percent;
      ++rarity;
    }
    // things holds all that this draw may give, stars the part of it that can stand in for a piece
    // the player has already. Stars for animals that need no more are left out.
    std::vector<int> things, stars;
    for (const int id : box.crate->contents) {
      const bool areStars = StoreConfiguration::IsAvatarStars(id);
      if (rarityOf(id) != rarity ||
          (areStars && !NeedsStars(account, id - StoreConfiguration::StarsOffset))) {
        continue;
      }
      things.push_back(id);
      if (areStars) stars.push_back(id);
    }
    const int* const price = _data.Offerings.StarPrices.Find(rarity);
    // All animals of this rarity are fully grown.
    if (things.empty()) {
      reward.SoftCurrencyReward += StarsPerDraw * (price ? *price : 0);
      continue;
    }
    int drawn = things[static_cast<std::size_t>(Draw(static_cast<int>(things.size())))];
    // Looks at the box so far as well, as the account doesn't have its pieces yet.
    const bool isOwned = account.Owns(drawn) || std::ranges::find(reward.Items, drawn) != reward.Items.end();
    int count = StarsPerDraw;
    // Without stars to replace it, a piece the account owns stays in the reward and Give turns it
    // into coins.
    if (isOwned && !stars.empty()) {
      // As many as the piece is worth.
      if (price && *price > 0) count = std::max(_data.Store->GetProduct(drawn)->GetPrice() / *price, 1);
      drawn = stars[static_cast<std::size_t>(Draw(static_cast<int>(stars.size())))];
    }
    if (StoreConfiguration::IsAvatarStars(drawn)) {
      // Added up, since several draws in one box can hit the same animal.
      reward.gachaRewarded[drawn - StoreConfiguration::StarsOffset].count += count;
    } else {
      reward.Items.push_back(drawn);
    }
  }
  return reward;
}

void Economy::Purchase(Account& account, int id, PurchaseItemResponse& reply) {
  // A sale id is SaleIds plus the product's id, so 101234 stands for 1234. GetSales leaves out
  // what is owned, so without this check a repeated sale purchase would be answered as an invalid
  // message.
  if (account.Owns(id - SaleIds)) throw Refusal(Code::PurchaseItemAlreadyOwned);
  // Games hear of a new day one after the other, and show the old sales until then.
  constexpr std::int64_t AfterMidnight = 2 * 60 * 1000;
  // Today's sales come first and win if both days offer the same thing. Outside the first two
  // minutes of a day both calls give the same list.
  auto sales = GetSales(account, Today());
  std::ranges::move(GetSales(account, (Now() - AfterMidnight) / MillisecondsPerDay),
                    std::back_inserter(sales));
  const auto sale =
      std::ranges::find_if(sales, [&](const Sale& offered) { return offered.Model.SaleId == id; });
  // An id that matches no sale is taken as a plain catalogue id at the full price.
  const int itemId = sale == sales.end() ? id : sale->Model.ItemId;
  const auto product = _data.Store->GetProduct(itemId);
  // Only two sorts can be bought here: animals and clothes, which stay with the player, and chests
  // or coin conversions, which are opened at once.
  const bool isKept = StoreConfiguration::IsAvatar(itemId) || _data.Store->Clothing.Contains(itemId);
  const bool isUsedUp =
      StoreConfiguration::IsLootChest(itemId) || StoreConfiguration::IsGemsToCoinsConversion(itemId);
  if (!product || product->IsHidden() || !(isKept || isUsedUp)) throw Refusal(Code::InvalidMessage);
  if (account.Owns(itemId)) throw Refusal(Code::PurchaseItemAlreadyOwned);
  if (product->lvlreq > account.Shown.Level) throw Refusal(Code::PurchaseItemNotUnlocked);
  const int price = sale == sales.end() ? product->GetPrice() : sale->Model.SalePrice;
  // The last step that can refuse. It follows all the other checks so that nobody is charged for a
  // purchase that fails.
  Pay(account, product->GetCurrency(), price);

  reply.IdBought = id;
  reply.ItemId = itemId;
  reply.Amount = 1;
  reply.CurrencySpent = {{static_cast<int>(product->GetCurrency()), price}};
  if (isKept) {
    Container item;
    item.Items = {itemId};
    Give(account, item);
  } else {
    reply.rewardContainer = Give(account, OpenBox(account, *product));
  }
  // Read after Give so that coins from an opened box are included.
  reply.CurrencyNow = GetCurrencies(account);
}

RewardContainer Economy::BuyOffer(Account& account, const std::string& key) {
  GachaDailyOffer* const offer = account.Shown.GachaDailyOffers.offerState.Find(key);
  // Nothing would come of what was taken out of the catalogue.
  if (!offer || !_data.Store->All.Contains(offer->productId)) throw Refusal(Code::InvalidMessage);
  if (std::exchange(offer->purchased, true)) throw Refusal(Code::PurchaseItemAlreadyOwned);
  if (account.Shown.SoftCurrency < offer->price) throw Refusal(Code::PurchaseItemInsufficientSoftCurrency);
  Container reward;
  if (StoreConfiguration::IsAvatarStars(offer->productId)) {
    reward.gachaRewarded[offer->productId - StoreConfiguration::StarsOffset].count = offer->count;
  } else {
    // Give would take an owned piece for a duplicate and pay its price in coins, so it must not
    // get that far.
    if (account.Owns(offer->productId)) throw Refusal(Code::PurchaseItemAlreadyOwned);
    reward.Items = {offer->productId};
  }
  // The reply has no new balance: the game adds what it is given, and so pays.
  reward.SoftCurrencyReward = -offer->price;
  return Give(account, std::move(reward));
}

void Economy::Upgrade(Account& account, int animal, int level) {
  const ShopProduct* const product = _data.Store->avatars.Find(animal);
  GachaStatus* const status = account.Shown.GachaStatus.Find(animal);
  // The level asked for must be exactly the next one, so a request that arrives twice is refused
  // the second time.
  if (!product || !status || !account.Owns(animal) || level != status->level + 1) {
    throw Refusal(Code::InvalidMessage);
  }
  const int row = product->GetRare() - 1;
  if (!_data.Store->gachaConfig.CanAffordUpgrade(row, *status, account.Shown.SoftCurrency)) {
    throw Refusal(Code::PurchaseItemInsufficientSoftCurrency);
  }
  // Both costs are those of the present level, so the level may change only after coins and stars
  // have been taken.
  Pay(account, ECurrency::COINS, _data.Store->gachaConfig.GetCoinCostForUpgrade(row, status->level));
  status->count -= _data.Store->gachaConfig.GetStarCostForUpgrade(row, status->level);
  status->level = level;
}

// --- Rewards ---

RewardContainer Economy::ClaimQuest(Account& account, int questId) {
  auto& quests = *account.Shown.QuestProgressions;
  const auto quest = std::ranges::find(quests, questId, &Quest::Progression::questId);
  if (quest == quests.end() || quest->state != State::Completed) {
    throw Refusal(Code::ClaimDailyChallengeNotCompleted);
  }
  // Removed before the reward is given, which rules out a second claim and frees a place that the
  // next Refresh can fill. The iterator is invalid from here on, hence the lookup by questId.
  quests.erase(quest);
  const auto* const definition = _data.Quests->FindQuestDefinition(questId);
  // A quest that has left the configuration still pays the standard daily reward.
  return Give(account, ToReward(definition ? definition->reward : _data.Quests->dailyQuestReward));
}

RewardContainer Economy::ClaimStep(Account& account, int league) {
  const auto& steps = _data.Awards->ProgressionPath.Steps;
  const auto step = std::ranges::find_if(
      steps, [&](const ProgressionPathStep& each) { return static_cast<int>(each.Id) == league; });
  auto& claimed = account.Shown.AlreadyClaimedProgressionPathLeagues;
  // An unknown league gets the same answer as one whose crowns haven't been reached. Each league
  // pays once, which the list of claimed ones ensures.
  if (step == steps.end() || account.GetCrowns() < step->RatingRequired) {
    throw Refusal(Code::ClaimAchievementNotCompleted);
  }
  if (std::ranges::find(claimed, league) != claimed.end()) {
    throw Refusal(Code::ClaimAchievementAlreadyClaimed);
  }
  claimed.push_back(league);
  return Give(account, step->Reward);
}

RewardContainer Economy::ClaimMessage(Account& account, const std::string& id) {
  const auto message = std::ranges::find(account.Inbox, id, &DirectMessage::id);
  // A missing message and one without an open reward are answered alike. The message stays in the
  // inbox after the claim, marked as claimed.
  if (message == account.Inbox.end() || !message->hasUnclaimedReward()) {
    throw Refusal(Code::ClaimAchievementAlreadyClaimed);
  }
  message->rewardClaimed = true;
  return Give(account, *message->reward);
}

RewardContainer Economy::ClaimCrownBox(Account& account) {
  auto& quest = account.Shown.DailyGachaQuest;
  if (!quest || quest->state != State::Completed) throw Refusal(Code::ClaimDailyChallengeNotCompleted);
  // Done and the new time belong together: Refresh waits for both before it starts the next box
  // quest.
  quest->state = State::Done;
  account.CrownBoxAt = Now() + _data.Offerings.CrownBoxHours * MillisecondsPerHour;
  const ShopProduct* const box = _data.Store->lootChests.Find(StoreConfiguration::CrownBox);
  return Give(account, box ? OpenBox(account, *box) : Container());
}

void Economy::ShortenCrownBox(Account& account) {
  constexpr int NoVideosLeft = 3;
  auto& left = account.Shown.VideosRemaining;
  const auto& quest = account.Shown.DailyGachaQuest;
  // Only a running wait can be shortened, so the box must have been claimed. An absent count is
  // treated as 0, which also guarantees a value for the decrement.
  if (!quest || quest->state != State::Done || left.value_or(0) < 1) throw Refusal(NoVideosLeft);
  --*left;
  // May land in the past; MillisecondsToCrownBox then reads 0 and the next Refresh starts the box
  // quest again.
  account.CrownBoxAt -= _data.Offerings.CrownBoxVideoHours * MillisecondsPerHour;
}

RewardContainer Economy::ClaimVideo(Account& account, RewardType type) {
  Container reward;
  int& coinVideos = account.Shown.RemainingDailyRewards.RemainingDailyCoinVideos;
  // The two limits count in opposite directions: gem videos up to the daily limit, coin videos
  // down to 0. Refresh resets both on a new day.
  if (type == RewardType::GemVideo && account.GemVideosToday < _data.Offerings.GemVideosPerDay) {
    ++account.GemVideosToday;
    reward.HardCurrencyReward = _data.Offerings.GemVideoReward;
  } else if (type == RewardType::CoinVideo && coinVideos > 0) {
    --coinVideos;
    reward.SoftCurrencyReward = _data.Awards->DailyCoinVideos.Reward;
  } else {
    throw Refusal(Code::VideoAdDailyLimitReached);
  }
  return Give(account, std::move(reward));
}

// --- Looks ---

void Economy::ChangeOutfit(Account& account, int index, const OutfitList& list) {
  auto& outfits = account.Shown.Outfits;
  // A list that is too long is refused instead of being cut off, while a short one is filled up
  // with empty places below.
  if (index < 0 || index >= static_cast<int>(outfits.size()) || list.empty() ||
      list.size() > static_cast<std::size_t>(NumberOfAccessories)) {
    throw Refusal(Code::InvalidMessage);
  }
  Outfit outfit(list);
  outfit.AvatarComponentList.resize(NumberOfAccessories);
  for (int slot = 0; slot < NumberOfAccessories; ++slot) {
    const int id = outfit.AvatarComponentList[static_cast<std::size_t>(slot)];
    // 0 means an empty place, which is allowed everywhere but in the animal's own slot.
    const bool isNothing = id == 0 && slot != static_cast<int>(AccessoriesIndecies::Avatar);
    if (!isNothing &&
        (!account.Owns(id) || static_cast<int>(StoreConfiguration::GetCategoryIndex(id)) != slot)) {
      throw Refusal(Code::InvalidMessage);
    }
  }
  // Stored only after every slot has passed, so a refusal leaves the old outfit whole.
  outfits[static_cast<std::size_t>(index)] = outfit;
}

void Economy::ChangeIcon(Account& account, int icon) {
  const auto& unlocked = account.Shown.IconsManuallyUnlocked;
  const IconOwner owner{account.Shown.Level, account.Shown.Prestige,
                        [&](int id) { return std::ranges::find(unlocked, id) != unlocked.end(); },
                        [&](int id) { return account.Owns(id); }};
  // The icon configuration decides from level, prestige, single unlocks and items owned.
  // FinishMatch adds to the single unlocks.
  const auto available = _data.Icons->GetAvailability(owner, EconomyData::AnyBuild);
  if (icon < 1 || std::ranges::find(available, icon) == available.end()) throw Refusal(Code::InvalidMessage);
  account.Shown.ActiveIcon = icon;
}

// --- Matches ---

void Economy::StartMatch(Account& account, int gameMode) {
  // Counted at the start, so matches that are never finished count towards the rating prompt and
  // the achievement for games played.
  ++account.Shown.gamesPlayed;
  ++(gameMode == 0 ? account.Shown.soloGamesPlayed : account.Shown.teamGamesPlayed);
  ++account.Shown.RemainingDailyRewards.GamesPlayedToday;
}

std::vector<GotAchievementCompletedResponse> Economy::FinishMatch(Account& account,
                                                                  const MatchResult& result) {
  AuthenticationResponse& shown = account.Shown;
  int& crowns = shown.progressionPerAnimal[result.Avatar];
  const int most = std::min(_data.Awards->MaxProgressionPerAnimal, AwardConfiguration::HighestCrowns);
  // Crowns never fall: a loss counts as 0, and the cap limits only the gain. With a cap of 100, 95
  // plus 10 becomes 100, while an animal already at 120 stays there.
  crowns = std::max(crowns, std::min(crowns + std::max(result.Crowns, 0), most));

  // What was claimed or given up since the match began stays so.
  const auto advance = [](Quest::Progression& quest, const Quest::Progression& played) {
    // The match worked on its own copy of the quest. It is taken over only while the account's
    // quest is still in progress at the same step, so a stale copy can't undo a completed or
    // claimed one.
    if (quest.state != State::InProgress || quest.stepIndex != played.stepIndex) return;
    quest = played;
    quest.nimbrel = false;
  };
  for (const Quest::Progression& played : result.Quests.Quests) {
    const auto quest =
        std::ranges::find(*shown.QuestProgressions, played.questId, &Quest::Progression::questId);
    // A quest that was claimed or removed in the meantime is no longer in the list, and its copy
    // is dropped.
    if (quest != shown.QuestProgressions->end()) advance(*quest, played);
  }
  if (shown.DailyGachaQuest && result.Quests.CrownBoxQuest) {
    advance(*shown.DailyGachaQuest, *result.Quests.CrownBoxQuest);
  };

  // Placement counts from 0, so 0 is the win.
  account.MatchesWon += result.Placement == 0;
  const bool ownsAllAnimals = std::ranges::all_of(
      _data.Store->avatars, [&](const auto& animal) { return account.Owns(animal.first); });
  // The awards file has their texts and icons.
  const struct {
    int Achievement, Step;
    bool IsReached;
  } achievements[] = {{1, 1, shown.gamesPlayed >= 100},
                      {2, 1, account.MatchesWon >= 1},
                      {2, 2, account.MatchesWon >= 50},
                      {3, 1, ownsAllAnimals}};
  std::vector<GotAchievementCompletedResponse> news;
  for (const auto& [achievement, step, isReached] : achievements) {
    // One number for achievement and step, such as 202 for the second step of achievement 2. Steps
    // have to stay below 100 to keep the keys apart. Achieved stores these numbers, so changing
    // the formula would make old achievements count as new.
    const int key = 100 * achievement + step;
    if (!isReached || std::ranges::find(account.Achieved, key) != account.Achieved.end()) continue;
    account.Achieved.push_back(key);
    const AchievementConfig* const config = _data.Awards->GetAchievement(achievement);
    if (!config || step > config->GetNumberOfSteps()) continue;
    // Steps are numbered from 1 here but fetched from 0. An icon of 0 or less means that the step
    // unlocks none.
    if (const int icon = config->GetStep(step - 1)->PlayerIcon; icon > 0) {
      AddOnce(shown.IconsManuallyUnlocked, icon);
    }
    auto& told = news.emplace_back();
    told.AchievementId = achievement;
    told.AchievementType = 1;
    told.LayerIndex = step;
  }
  return news;
}

}  // namespace nimbrel::servers
