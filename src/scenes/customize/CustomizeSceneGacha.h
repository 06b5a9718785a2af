#pragma once
#include "platform/draw/Particles.h"
#include "scenes/common/WaitForReply.h"
#include "scenes/customize/CustomizeScene.h"
#include "scenes/customize/StatBar.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::gameplay {
class VornSpriteMapper;
}

namespace nimbrel::vexmoor::scenes {

// Beside the wardrobe: how strong the animal is, and its next level. The first tap on the button shows what
// the level brings, the second one buys it.
class CustomizeSceneGacha : public navigation::BaseScene {
 public:
  Handle<CustomizeScene> _scene;
  Handle<Label> _animalName, _animalCrowns, _animalLevel, _upgradePriceLabel, _starsLabel;
  std::vector<Handle<StatBar>> _stats;
  Handle<ui::ProgressBarRect> _starBar;
  Handle<Image> _animalAbilityIcon;
  Handle<Label> _animalAbilityName, _animalAbilityLevelRequirement;
  Handle<Node> _abilityLockedFrame, _abilityUnlock;  // the latter: this very level unlocks it
  Handle<ui::VornButton> _upgradeButton, _upgradeConfirmationButton;
  Handle<Node> GachaUpgradePanel, GachaMaxLevelPanel, _notOwnedPanel, _confirmation;
  Handle<Node> _notEnoughCoinsBubble, _notEnoughStarsBubble;
  Handle<ParticleSystem> _burst;
  std::shared_ptr<gameplay::VornSpriteMapper> _spriteMapper;
  std::shared_ptr<Sprite> _canUpgrade, _cannotUpgrade;  // the button's looks

  void SetUpgradeConfirmation();
  void UpgradeActiveAnimal();
  void ResetUpgradeButton() { SetUpgradeState(false); }

  void OnStart() override;
  void OnFrame() override;
  void SuccessCallback(const core::Response& reply) override;
  void ErrorCallback(const core::Response& reply) override;

  static constexpr auto Fields() {
    using S = CustomizeSceneGacha;
    using describe::Field;
    return describe::List(
        Field("_scene", &S::_scene), Field("_animalName", &S::_animalName),
        Field("_animalCrowns", &S::_animalCrowns), Field("_animalLevel", &S::_animalLevel),
        Field("_upgradePriceLabel", &S::_upgradePriceLabel), Field("_starsLabel", &S::_starsLabel),
        Field("_stats", &S::_stats), Field("_starBar", &S::_starBar),
        Field("_animalAbilityIcon", &S::_animalAbilityIcon),
        Field("_animalAbilityName", &S::_animalAbilityName),
        Field("_animalAbilityLevelRequirement", &S::_animalAbilityLevelRequirement),
        Field("_abilityLockedFrame", &S::_abilityLockedFrame), Field("_abilityUnlock", &S::_abilityUnlock),
        Field("_upgradeButton", &S::_upgradeButton),
        Field("_upgradeConfirmationButton", &S::_upgradeConfirmationButton),
        Field("GachaUpgradePanel", &S::GachaUpgradePanel),
        Field("GachaMaxLevelPanel", &S::GachaMaxLevelPanel), Field("_notOwnedPanel", &S::_notOwnedPanel),
        Field("_confirmation", &S::_confirmation), Field("_notEnoughCoinsBubble", &S::_notEnoughCoinsBubble),
        Field("_notEnoughStarsBubble", &S::_notEnoughStarsBubble), Field("_burst", &S::_burst),
        Field("_spriteMapper", &S::_spriteMapper), Field("_canUpgrade", &S::_canUpgrade),
        Field("_cannotUpgrade", &S::_cannotUpgrade));
  }
  static constexpr auto Operations() {
    using S = CustomizeSceneGacha;
    return std::tuple(Operation("SetUpgradeConfirmation", &S::SetUpgradeConfirmation),
                      Operation("UpgradeActiveAnimal", &S::UpgradeActiveAnimal),
                      Operation("ResetUpgradeButton", &S::ResetUpgradeButton));
  }

 private:
  void EndWait();
  void UpdateAvatar();
  void UpdateAbility(const vexmoorcore::AnimalConfig::Animal& animal, int level);
  void SetUpgradeState(bool shouldConfirmBeActive);

  UpgradeProgress _progress;
  int _animal = 0;
  int _abilityLevel = 0;  // that the animal needs for it
  WaitForReply _wait;
};

}  // namespace nimbrel::vexmoor::scenes
