/*
 * Runs the wardrobe screen around one preview outfit, which is a copy of what the player wears.
 * Taps on cells change only that copy, so things that aren't owned can be tried on too. Labels,
 * picture and listeners are brought up to date after each tap. WearChosen is where the copy
 * reaches the account, on pause and on destruction, after Wardrobe has put back what the player
 * doesn't own.
 */
#include "scenes/customize/CustomizeScene.h"

#include "config/Config.h"
#include "gameplay/avatar/MeshToImage.h"
#include "model/Animals.h"
#include "model/Storage.h"
#include "platform/motion/Tween.h"
#include "scenes/common/Wardrobe.h"
#include "ui/MenuSound.h"

namespace nimbrel::vexmoor::scenes {

using config::Config;
using model::Storage;

void CustomizeScene::OnStart() {
  BaseScene::OnStart();
  // The preview must be filled before the list is made, since the labels of the cells are read
  // from it.
  _previewOutfit = Storage::Instance().PlayerAccount->GetSelectedOutfit();
  // The order of the tabs must follow the numbers of the slots, because the index is cast
  // directly.
  _tab->OnSelectTabIndex = [this](int index) { ListSlot(static_cast<Slot>(index)); };
  ListSlot(Slot::Avatar);
  UpdatePlayerPreview();
  PlayAnimation("MenuIdle");
}

void CustomizeScene::WearChosen() {
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  // A preview without any parts was not filled in, and mustn't replace what is worn.
  if (!_previewOutfit.AvatarComponentList.empty()) {
    // The flag is cleared as it is handed over, so closing the screen after a pause doesn't report
    // the same upgrade twice.
    Wardrobe::Wear(Wardrobe::KeepOwned(_previewOutfit, Storage::Instance().PlayerAccount->GetSelectedOutfit(),
                                       [&](int id) { return account.Owns(id); }),
                   std::exchange(_didUpgradeAnimal, false));
  }
}

void CustomizeScene::OnPause(bool paused) {
  if (paused) WearChosen();
}

void CustomizeScene::OnDestroy() {
  // The choice is worn first, while the scene is still whole.
  WearChosen();
  BaseScene::OnDestroy();
}

void CustomizeScene::ListSlot(Slot slot) {
  _lastSelectedTab = slot;
  _header->SetTerm(GetLocalizedHeaderTermForCategory(slot));
  // The cells of the last slot are destroyed before the list lets go of them, or they would stay
  // in the container beside the new ones.
  for (const auto& cell : _cells) {
    if (cell) cell->Owner().Destroy();
  }
  _cells.clear();
  for (const WardrobeEntry& entry : GetWardrobeEntries(*Config::Instance()->StoreConfiguration,
                                                       Storage::Instance().PlayerAccount->ItemsOwned, slot)) {
    Node& made = itemTemplate->Owner().Copy(itemContainer.Get());
    CustomizeCell& cell = *made.Get<CustomizeCell>();
    cell.Setup(entry, slot);
    cell.OnActivateCell = [this](int productId) { OnSelectCustomizationItem(productId); };
    // One after the other, as if they were dealt.
    made.Scale = Vector3(0);
    // The number of cells made so far sets the delay: none for the first, 0.02 seconds for the
    // second, 0.18 for the tenth.
    Tween::To(made, &Node::Scale, Vector3(1), 0.25f)
        .SetEase(Ease::OutBack)
        .SetDelay(0.02f * static_cast<float>(_cells.size()));
    _cells.push_back(&cell);
  }
  // There is always the cell that takes things off.
  _noneOwned->SetActive(_cells.size() == 1);
  // New cells don't know yet whether they are chosen, and this also decides whether they show a
  // level bar.
  UpdateEquippedLabels();
  // The layout is brought up to date before scrolling, so that the position refers to the new
  // cells.
  LayoutRule::Rebuild(*itemContainer);
  _scroll->SetPosition(Vector2(0, 1));
}

// A second tap on something that is worn takes it off, unless it is the animal.
void CustomizeScene::OnSelectCustomizationItem(int productId) {
  const bool isWorn = _previewOutfit.GetAccessory(_lastSelectedTab) == productId;
  const bool isAnimal = _lastSelectedTab == Slot::Avatar;
  // With hat 12 on, a tap on it stores 0, and the mark moves to the cell with id 0. An animal that
  // is tapped again is simply stored again.
  _previewOutfit.SetAccessory(_lastSelectedTab, isWorn && !isAnimal ? 0 : productId);
  if (isAnimal) model::Animals::SetAnimalSeen(productId);
  ui::PlayMenuSound(*this, "click");
  UpdateEquippedLabels();
  UpdatePlayerPreview();
  Node& shown = playerPreview->Owner();
  // Quick taps would otherwise start the next punch from a scale that is still squeezed.
  Tween::KillAllOf(shown);
  shown.Scale = Vector3(1);
  Tween::Punch(shown, TweenPart::Scale, Vector3(0.08f, -0.06f, 0), 0.4f, 4, 0.6f);
  PlayAnimation(isAnimal ? "MenuJump" : "MenuIdle");
}

void CustomizeScene::UpdatePlayerPreview() {
  playerPreview->SetupRenderImage(_previewOutfit);
  // The event comes after the picture is set up, and listeners can read the new outfit through
  // GetPreviewOutfit.
  OnAnimalRefreshedEvent();
}

void CustomizeScene::UpdateEquippedLabels() {
  const int worn = _previewOutfit.GetAccessory(_lastSelectedTab);
  // The mark follows what is tried on, not what the account wears.
  for (const auto& cell : _cells) cell->SetEquippedLabel(cell->GetProductId() == worn);
}

void CustomizeScene::PlayAnimation(std::string_view state) {
  playerPreview->PlayAnimation(state);
}

void CustomizeScene::OnAnimalUpgraded() {
  // Nothing is sent yet: the flag waits for WearChosen, which tells the party even when the outfit
  // is the same.
  _didUpgradeAnimal = true;
  UpdateEquippedLabels();
  OnAnimalRefreshedEvent();
}

}  // namespace nimbrel::vexmoor::scenes
