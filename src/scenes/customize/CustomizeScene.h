#pragma once
#include "navigation/BaseScene.h"
#include "platform/ui/Layout.h"
#include "platform/ui/Localisation.h"
#include "scenes/customize/CustomizeCell.h"
#include "ui/Tabs.h"

namespace nimbrel::vexmoor::gameplay {
class MeshToImage;
}

namespace nimbrel::vexmoor::scenes {

// The wardrobe: the player tries on animals and clothes. What is chosen and owned is worn when the screen
// closes, or the app goes to the background, from where it may not come back.
class CustomizeScene : public navigation::BaseScene {
 public:
  using Slot = records::AccessoriesIndecies;

  Handle<ui::Tabs> _tab;
  Handle<Node> itemContainer;
  Handle<ScrollView> _scroll;
  Handle<Localize> _header;
  Handle<Node> _noneOwned;  // says where clothes come from
  Handle<CustomizeCell> itemTemplate;
  Handle<gameplay::MeshToImage> playerPreview;

  // What is tried on has changed, or the account has.
  Event<> OnAnimalRefreshedEvent;

  const records::Outfit& GetPreviewOutfit() const { return _previewOutfit; }
  // An animal has a new level: the party must hear of it, and the list shows it.
  void OnAnimalUpgraded();
  void PlayAnimation(std::string_view state);
  // The animal waves when it is touched.
  void GreetPlayer() { PlayAnimation("MenuWave"); }

  void OnStart() override;
  void OnPause(bool paused) override;
  void OnDestroy() override;

  static constexpr auto Fields() {
    using S = CustomizeScene;
    using describe::Field;
    return describe::List(Field("_tab", &S::_tab), Field("itemContainer", &S::itemContainer),
                          Field("_scroll", &S::_scroll), Field("_header", &S::_header),
                          Field("_noneOwned", &S::_noneOwned), Field("itemTemplate", &S::itemTemplate),
                          Field("playerPreview", &S::playerPreview));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("GreetPlayer", &CustomizeScene::GreetPlayer));
  }

 private:
  void WearChosen();
  void ListSlot(Slot slot);
  void OnSelectCustomizationItem(int productId);
  void UpdatePlayerPreview();
  void UpdateEquippedLabels();

  Slot _lastSelectedTab = Slot::Avatar;
  records::Outfit _previewOutfit;
  std::vector<Handle<CustomizeCell>> _cells;
  bool _didUpgradeAnimal = false;
};

}  // namespace nimbrel::vexmoor::scenes
