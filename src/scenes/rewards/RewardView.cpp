/*
 * Fills the views of the reward screen and decides what a tap does in each. Set puts an entry on
 * show; NextItem hands the tap on to ItemReward once the view has nothing left to show. So a box
 * opens first, a running bar is completed first, and the summary leaves the screen instead of
 * going on. The views have to stand below an ItemReward, which Screen finds among their parents.
 * SummaryView takes its entries from ItemReward's static list and not from the argument of Set.
 */
#include "scenes/rewards/RewardView.h"

#include <fmt/format.h>

#include <cctype>
#include <cmath>

#include "config/Config.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/MeshToImage.h"
#include "model/Storage.h"
#include "platform/device/Resources.h"
#include "platform/objects/Routine.h"
#include "platform/objects/Time.h"
#include "scenes/common/Products.h"
#include "scenes/common/Upgrades.h"
#include "scenes/common/Wardrobe.h"
#include "scenes/rewards/ItemReward.h"
#include "scenes/rewards/WonAnimal.h"
#include "ui/MenuSound.h"
#include "utils/Sequencer.h"

namespace nimbrel::vexmoor::scenes {

using config::Config;
using model::Storage;
using records::StoreConfiguration;

ItemReward& RewardView::Screen() const {
  return *Owner().GetInParents<ItemReward>();
}

// Picture, name and quantity are each optional, so a view can do without them.
void RewardView::Set(const ItemInfo& item) {
  if (_icon) _icon->Sprite = Products::GetIcon(item.Id, Products::IconSize::Big);
  if (_name) _name->Text = Products::GetFullName(item.Id);
  if (_quantity) {
    _quantity->Text = fmt::format("x{}", item.Quantity);
    _quantity->SetEnabled(item.Quantity > 1);
  }
  Owner().SetActive(true);
}

void RewardView::Hide() {
  Owner().SetActive(false);
}

void RewardView::NextItem() {
  Screen().ShowNext();
}

void RewardView::PreviousItem() {
  Screen().ShowPrevious();
}

void RewardView::CallSequencers(std::string_view tag) {
  for (utils::Sequencer* const sequencer : Owner().GetAllBelow<utils::Sequencer>()) {
    if (sequencer->SequenceTag == tag) sequencer->Play();
  }
}

void AvatarView::Set(const ItemInfo& item) {
  RewardView::Set(item);
  _meshToImage->SetupRenderImage(gameplay::CharacterParts(item.Id));
  _meshToImage->PlayAnimation("MenuCheer");
}

// --- the box

void ChestView::CallChestSequencer(std::string_view tag) {
  // Completes what is under way before the next tag plays, so that a nudge doesn't run on into the
  // opening.
  if (_chestSequenceManager) _chestSequenceManager->CompleteSequencers();
  CallSequencers(tag);
}

// Resets the flag and the timer too, so that the same view can show a closed box again. The base
// Set isn't called: there are two pictures here instead of one.
void ChestView::Set(const ItemInfo& item) {
  Owner().SetActive(true);
  _item = item;
  _isOpen = false;
  _timer = 0;
  _chestClosed->Sprite = Products::GetIcon(item.Id, Products::ClosedChest);
  _chestOpen->Sprite = Products::GetIcon(item.Id, Products::OpenChest);
  _chestClosed->Owner().SetActive(true);
  _chestOpen->Owner().SetActive(false);
  if (_tapToOpen) _tapToOpen->SetActive(false);
  CallChestSequencer("spawn");
}

void ChestView::NextItem() {
  // The first tap opens the box, a later one goes on.
  if (_isOpen) return RewardView::NextItem();
  _isOpen = true;
  // From here the timer counts towards _advanceDelay and no longer towards a nudge.
  _timer = 0;
  _chestClosed->Owner().SetActive(false);
  _chestOpen->Owner().SetActive(true);
  if (_tapToOpen) _tapToOpen->SetActive(false);
  CallChestSequencer("open");
  Screen().Celebrate(_item);
  ui::PlayMenuSound(*this, "chest-open");
}

void ChestView::OnFrame() {
  // It also stands behind its content, and has nothing more to do there.
  if (!Screen().IsCurrent(*this)) return;
  _timer += Time::Frame();
  if (_isOpen) {
    if (_timer >= _advanceDelay) RewardView::NextItem();
  } else if (_timer >= _nudgeTime) {
    // Keeps the overshoot, so that nudges don't drift: with 3 seconds between them, a timer at
    // 3.02 goes on from 0.02.
    _timer -= _nudgeTime;
    if (_tapToOpen) _tapToOpen->SetActive(true);
    CallChestSequencer("nudge");
    ui::PlayMenuSound(*this, "chest-shake");
  }
}

// --- clothes

void ItemView::Set(const ItemInfo& item) {
  _id = item.Id;
  RewardView::Set(item);
  const auto slot = StoreConfiguration::GetCategoryIndex(item.Id);
  const bool isWearable = slot != records::AccessoriesIndecies::Invalid;
  // The slot is tested first, so the outfit isn't asked about an invalid one. What can't be worn
  // gets neither the button nor the mark.
  const bool isWorn =
      isWearable && Storage::Instance().PlayerAccount->GetSelectedOutfit().GetAccessory(slot) == item.Id;
  if (_equipButton) _equipButton->SetActive(isWearable && !isWorn);
  if (_worn) _worn->SetActive(isWorn);
}

void ItemView::Equip() {
  Wardrobe::WearItem(_id);
  if (_equipButton) _equipButton->SetActive(false);
  if (_worn) _worn->SetActive(true);
  ui::PlayMenuSound(*this, "upgrade");
}

// --- stars

void StarView::Set(const ItemInfo& item) {
  RewardView::Set(item);
  // The base hides a quantity of 1; stars show "x1" as well.
  if (_quantity) _quantity->SetEnabled(true);
  // The entry has the id of the stars, but picture, product and progress go by the animal. The
  // icon that the base Set chose is replaced.
  const int animal = Products::WithoutStars(item.Id);
  if (_icon) _icon->Sprite = Products::GetIcon(animal, Products::IconSize::Big);
  const auto store = Config::Instance()->StoreConfiguration;
  const bool hasBar = _progressBar && store->GetProduct(animal);
  if (_progressBar) _progressBar->Owner().SetActive(hasBar);
  if (_progressText) _progressText->Owner().SetActive(hasBar);
  if (_ready) _ready->SetActive(false);
  // Without a bar there is nothing to wait for, and a tap goes straight on.
  if (!hasBar) return;
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  const UpgradeProgress progress =
      GetUpgradeProgress(*store, animal, account.Gacha.Find(animal), account.SoftCurrency);
  // The account has them already.
  const int from = std::max(progress.Stars - item.Quantity, 0);
  // Kept for ShowEnd, which may run long after this, at the end of the fill or at a tap.
  _endText = progress.StarsText();
  // Stars may come before their animal.
  _isFull = account.Owns(animal) && !progress.IsMax() && progress.Fill() >= 1;
  if (_progressText) _progressText->Text = progress.StarsText(from);
  _progressBar->Set(progress.GetFill(from));
  // Both callbacks use this view, so they are tied to its life: the fill may outlast it.
  _progressBar->DoFill(progress.Fill(), WhileAlive(*this, [this] { ShowEnd(); }),
                       WhileAlive(*this, [this, progress, from](float, float time) {
                         // With 12 stars in the account, 5 of them new, the count runs from 7 to
                         // 12. At a time of 0.5 it is 9.5 and shows as 10.
                         const float now =
                             static_cast<float>(from) + static_cast<float>(progress.Stars - from) * time;
                         if (_progressText)
                           _progressText->Text = progress.StarsText(static_cast<int>(std::ceil(now)));
                       }));
  ui::PlayMenuSound(*this, "bar-fill");
}

void StarView::ShowEnd() {
  if (_progressText) _progressText->Text = _endText;
  if (_ready) _ready->SetActive(_isFull);
}

// While the bar is active, a tap finishes it and stays here; the next one goes on.
void StarView::NextItem() {
  if (!_progressBar || !_progressBar->IsActive()) return RewardView::NextItem();
  _progressBar->CompleteRoutine();
  // Writes the end state here too, whether or not completing the bar has called back. Doing it
  // twice does no harm, as the same values are set.
  ShowEnd();
}

// --- the end

void RewardSummary::Set(const ItemInfo& item) {
  RewardView::Set(item);
  const auto graphics = Resources::Load<gameplay::VornShopGraphicsMapper>("Mappers/Shop");
  // Rarities are turned into an index from 0: rarity 1 takes image 0.
  if (_card && graphics)
    _card->Sprite = graphics->GetBackgroundImageByRarityIndex(Products::GetRarity(item.Id) - 1);
  if (StoreConfiguration::IsAvatar(item.Id)) ShowWonAnimal(*_icon, *_animal, item.Id);
}

void SummaryView::Set(const ItemInfo&) {
  // Clears cells left from an earlier showing, which would shift the child indices that
  // RevealCells goes by. It also switches the object off, hence the next line.
  Hide();
  Owner().SetActive(true);
  const ItemInfos& items = ItemReward::GetAllRewards();
  for (const ItemInfo& item : items) {
    // GetSummaryTimes leaves out boxes too. Both have to skip the same entries, or times and cells
    // no longer match.
    if (GetRewardKind(item.Id) == RewardKind::Chest) continue;
    Node& cell = _cell->Owner().Copy(_cells.Get());
    cell.Get<RewardSummary>()->Set(item);
    // Stays at zero size until RevealCells gives it its turn.
    cell.Scale = Vector3(0);
  }
  Run(RevealCells(GetSummaryTimes(items, _revealInterval)));
}

Routine SummaryView::RevealCells(std::vector<float> times) {
  // Runs on across all cells, as the times count from the opening. After one long frame several
  // cells can come at once: 1 second covers both 0.25 and 0.75.
  float passed = 0;
  for (std::size_t i = 0; i < times.size(); ++i) {
    while (passed < times[i]) {
      co_await NextFrame();
      passed += Time::Frame();
    }
    Node& cell = _cells->Child(i);
    cell.Scale = Vector3(1);
    cell.Get<RewardSummary>()->Reveal();
    ui::PlayMenuSound(*this, "coin");
  }
  // An empty list gets here at once, so the summary can still be left.
  _sequenceFinished = true;
  if (_done) _done->SetActive(true);
}

void SummaryView::Hide() {
  // Has to come before the cells are destroyed, or a running RevealCells would reach for children
  // that are gone.
  StopRoutines();
  _sequenceFinished = false;
  if (_done) _done->SetActive(false);
  while (_cells->ChildCount() > 0) _cells->Child(0).Destroy();
  RewardView::Hide();
}

void SummaryView::NextItem() {
  // Taps before the last cell has come are ignored.
  if (_sequenceFinished) Screen().Exit();
}

}  // namespace nimbrel::vexmoor::scenes
