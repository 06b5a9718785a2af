#include "scenes/customize/CustomizeSceneGacha.h"

#include <algorithm>

#include "config/Config.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "model/Storage.h"
#include "network/SocialServer.h"
#include "platform/ui/Localisation.h"
#include "records/servers/AccountMessages.h"
#include "records/servers/ShopMessages.h"
#include "scenes/common/Products.h"
#include "scenes/common/Wardrobe.h"
#include "ui/MenuSound.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

using config::Config;
using model::Storage;

static bool IsUpgrade(const core::Response& reply) {
  return reply.RequestType == static_cast<int>(records::VexRequestTypes::Normal::UpgradeGacha);
}

void CustomizeSceneGacha::OnStart() {
  BaseScene::OnStart();
  network::SocialServer::Instance().OnSignedIn.Add(*this, [this] { EndWait(); });
  _scene->OnAnimalRefreshedEvent.Add(*this, [this] { UpdateAvatar(); });
  // Quests and offers may bring coins meanwhile.
  model::PlayerProperties::On(model::PlayerProperty::Coins).Add(*this, [this](auto...) { UpdateAvatar(); });
  UpdateAvatar();
}

void CustomizeSceneGacha::UpdateAvatar() {
  _animal = _scene->GetPreviewOutfit().Avatar();
  if (_animal == 0) return;  // the wardrobe hasn't started yet
  const auto config = Config::Instance();
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  _progress = GetUpgradeProgress(*config->StoreConfiguration, _animal, account.Gacha.Find(_animal),
                                 account.SoftCurrency);
  const auto& animals = config->VornGameConfig->AnimalConfig;
  const auto* animal = animals.GetAnimal(_animal);
  if (!animal) animal = animals.GetDefaultAnimal();

  _animalName->Text = Products::GetName(_animal);
  _animalCrowns->Text = std::to_string(account.GetProgressionForAnimal(_animal));
  _animalLevel->Text = std::to_string(_progress.Level + 1);
  _upgradePriceLabel->Text = _progress.PriceText();
  _starsLabel->Text = _progress.StarsText();
  _starBar->Set(_progress.Fill());
  const int lastLevel = config->StoreConfiguration->gachaConfig.GetMaxLevel(0);
  if (animal) {
    for (const auto& stat : _stats) stat->Refresh(*animal, std::min(_progress.Level, lastLevel), lastLevel);
    _abilityLevel = animals.RequiredLevelForAbility;
    UpdateAbility(*animal, _progress.Level);
  }

  const bool isOwned = account.Owns(_animal);
  GachaUpgradePanel->SetActive(isOwned && !_progress.IsMax());
  GachaMaxLevelPanel->SetActive(isOwned && _progress.IsMax());
  _notOwnedPanel->SetActive(!isOwned);
  _upgradeButton->Owner().Get<Image>()->Sprite = _progress.CanUpgrade() ? _canUpgrade : _cannotUpgrade;
  SetUpgradeState(false);
}

void CustomizeSceneGacha::UpdateAbility(const vexmoorcore::AnimalConfig::Animal& animal, int level) {
  const auto* const graphics =
      _spriteMapper->HasGraphics(animal.Ability) ? _spriteMapper->GetGraphics(animal.Ability) : nullptr;
  if (graphics && graphics->ButtonIcon) _animalAbilityIcon->Sprite = graphics->ButtonIcon;
  _animalAbilityName->Text =
      Localisation::ShapeRightToLeft(Localisation::Translate("ITEMS/" + std::to_string(animal.Ability)));
  _animalAbilityLevelRequirement->Text = std::to_string(_abilityLevel + 1);
  _abilityLockedFrame->SetActive(level < _abilityLevel);
}

void CustomizeSceneGacha::SetUpgradeState(bool shouldConfirmBeActive) {
  _upgradeButton->Owner().SetActive(!shouldConfirmBeActive);
  _confirmation->SetActive(shouldConfirmBeActive);
  for (const auto& stat : _stats) stat->ShowUpgrade(shouldConfirmBeActive);
  const int level = _progress.Level + (shouldConfirmBeActive ? 1 : 0);
  _abilityLockedFrame->SetActive(level < _abilityLevel);
  _abilityUnlock->SetActive(shouldConfirmBeActive && level == _abilityLevel);
}

void CustomizeSceneGacha::SetUpgradeConfirmation() {
  if (_progress.CanUpgrade()) {
    ui::PlayMenuSound(*this, "click");
    return SetUpgradeState(true);
  }
  ui::PlayMenuSound(*this, "refused");
  const Handle<Node>& bubble = _progress.CanAffordStars ? _notEnoughCoinsBubble : _notEnoughStarsBubble;
  for (const auto& each : {_notEnoughCoinsBubble, _notEnoughStarsBubble}) each->SetActive(false);
  bubble->SetActive(true);
}

void CustomizeSceneGacha::UpgradeActiveAnimal() {
  if (!_wait.Begin()) return;
  _upgradeConfirmationButton->SetIsInteractable(false);
  network::SocialServer::Instance().SendRequest(records::UpgradeGachaRequest(_animal, _progress.Level + 1));
}

void CustomizeSceneGacha::EndWait() {
  _wait.End();
  _upgradeConfirmationButton->SetIsInteractable(true);
}

void CustomizeSceneGacha::OnFrame() {
  if (!_wait.HasGivenUp()) return;
  EndWait();
  UpdateAvatar();
}

void CustomizeSceneGacha::SuccessCallback(const core::Response& reply) {
  // An upgrade whose answer was lost comes with the account.
  if (dynamic_cast<const records::AuthenticationResponse*>(&reply)) return _scene->OnAnimalUpgraded();
  if (!IsUpgrade(reply)) return;
  EndWait();
  _scene->OnAnimalUpgraded();
  _scene->PlayAnimation("MenuCheer");
  _burst->Emit(60);
  ui::PlayMenuSound(*this, "upgrade");
  Tween::Punch(*_animalLevel->Owner().Parent(), TweenPart::Scale, Vector3(0.5f, 0.5f, 0), 0.6f, 4, 0.6f);
}

void CustomizeSceneGacha::ErrorCallback(const core::Response& reply) {
  if (!IsUpgrade(reply)) return;
  EndWait();
  ui::PlayMenuSound(*this, "refused");
  UpdateAvatar();
}

}  // namespace nimbrel::vexmoor::scenes
