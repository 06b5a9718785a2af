#pragma once
#include <functional>

#include "scenes/customize/WardrobeList.h"
#include "ui/AccountBars.h"

namespace nimbrel::vexmoor::scenes {

// An animal or a piece of clothing in the wardrobe, or the way to take it off.
class CustomizeCell : public Component {
 public:
  Handle<Image> Icon, backgroundImage, overlayImage;
  Handle<Label> _label;
  Handle<Node> equipped, _locked;
  // Hasn't been looked at since it was won.
  Handle<Node> _notification;
  // An animal's way to its next level. Not shown on the one that is worn: the panel beside it says more.
  Handle<Node> GachaUpgradeContainer;
  Handle<ui::ProgressBarRect> GachaBar;
  Handle<Label> GachaBarOwnedRequiredLabel, GachaBarLevel;

  std::function<void(int productId)> OnActivateCell;

  void Setup(const WardrobeEntry& entry, records::AccessoriesIndecies slot);
  void Select();
  void SetEquippedLabel(bool active);
  int GetProductId() const { return _entry.ProductId; }

  static constexpr auto Fields() {
    using C = CustomizeCell;
    using describe::Field;
    return describe::List(
        Field("Icon", &C::Icon), Field("backgroundImage", &C::backgroundImage),
        Field("overlayImage", &C::overlayImage), Field("_label", &C::_label), Field("equipped", &C::equipped),
        Field("_locked", &C::_locked), Field("_notification", &C::_notification),
        Field("GachaUpgradeContainer", &C::GachaUpgradeContainer), Field("GachaBar", &C::GachaBar),
        Field("GachaBarOwnedRequiredLabel", &C::GachaBarOwnedRequiredLabel),
        Field("GachaBarLevel", &C::GachaBarLevel));
  }
  static constexpr auto Operations() { return std::tuple(Operation("Select", &CustomizeCell::Select)); }

 private:
  WardrobeEntry _entry;
};

}  // namespace nimbrel::vexmoor::scenes
