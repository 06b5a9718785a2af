#pragma once
#include <functional>
#include <vector>

#include "platform/draw/Canvas.h"
#include "platform/ui/Graphics.h"
#include "platform/ui/Layout.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::ui {

struct CanvasGroupUtil {
  static void ToggleCanvasGroup(CanvasGroup* group, bool active) {
    if (group) group->SetShown(active);
  }
};

// An element that stands shifted by an authored offset. Whoever scrolls the elements asks each whether it
// should hide; a timer can force the answer for a while.
class ScrollElement : public Component {
 public:
  enum class ESpecialTrigger {
    NONE,
    PLAYERINFO,
    COINS,
    GEMS,
    SKULLS,
    MAIL,
    FRIENDS,
    CONTROLS,
    UPBUTTONS,
    EXPORTER,
    ONBOARDINGUP,
    ONBOARDINGDOWN,
    ONBOARDINGPU,
    BUYBUTTON,
    POSTGAMEMUL,
    ITEMNAME,
    NOTIFICATION,
    DAILYLOGIN,
    FINDINGGAME,
    INFOBUTTON
  };

  static inline std::vector<ScrollElement*> Elements;
  // Whether the chat has messages that nobody has read. Set by the chat.
  static inline std::function<bool()> HasUnreadMessages;

  Vector3 Move{0};
  std::vector<float> HideScroll;
  bool ShowIfUnreadMessages = false;
  float Speed = 1.5f, SpeedVariation = 0.5f;
  Vector3 CoinJuiceAnimationOffset{0};
  Handle<Node> OverrideRectTransform;
  ESpecialTrigger SpecialTriggerID = ESpecialTrigger::NONE;

  // Seconds to be shown, or hidden when negative; for all elements with this trigger.
  static void TriggerSpecial(ESpecialTrigger type, float time);
  void ForcedTrigger(float time) { _forcedShowTimer = time; }
  // Counts the timer down, so it is asked once a frame.
  bool ShouldHide(float targetScroll);
  Vector3 TargetPosition() const;

  void OnWake() override;
  void OnStart() override;
  void OnFrame() override;
  void OnDestroy() override { std::erase(Elements, this); }

  static constexpr auto Fields() {
    using E = ScrollElement;
    using describe::Field;
    return describe::List(Field("Move", &E::Move), Field("HideScroll", &E::HideScroll),
                          Field("ShowIfUnreadMessages", &E::ShowIfUnreadMessages), Field("Speed", &E::Speed),
                          Field("SpeedVariation", &E::SpeedVariation),
                          Field("CoinJuiceAnimationOffset", &E::CoinJuiceAnimationOffset),
                          Field("OverrideRectTransform", &E::OverrideRectTransform),
                          Field("SpecialTriggerID", &E::SpecialTriggerID));
  }

 private:
  float _perc = 1;
  float _speed = 0;
  float _forcedShowTimer = 0;
  Vector3 _startPosition{0};
  Handle<Node> _rectTransform;
};

// Gives a chat cell the height of its bubble once that has been laid out.
class LayoutElementSizeSetter : public LayoutRule {
 public:
  void SetRefresh() { _measuredIn = 0; }

  void OnWake() override;

 protected:
  void Arrange() override;

 private:
  Handle<Node> _toSetSizeFrom;
  Handle<LayoutElement> _element;
  std::int64_t _measuredIn = 0;  // the frame
};

// A menu that a button opens and closes, with an icon for each.
class DropdownMenu : public Component {
 public:
  // On the button that opens the menu.
  Handle<Image> buttonIcon;
  std::shared_ptr<Sprite> whileVisibleIcon, whileClosedIcon;

  void Show() { SetShown(true); }
  void Hide() { SetShown(false); }
  bool IsVisible() const;

  static constexpr auto Fields() {
    using M = DropdownMenu;
    using describe::Field;
    return describe::List(Field("buttonIcon", &M::buttonIcon),
                          Field("whileVisibleIcon", &M::whileVisibleIcon),
                          Field("whileClosedIcon", &M::whileClosedIcon));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("Show", &DropdownMenu::Show), Operation("Hide", &DropdownMenu::Hide));
  }

 private:
  void SetShown(bool shown);
};

// One of the three sections of a list of which only one is open.
class ExpandableLayoutElement : public Component {
 public:
  Handle<LayoutElement> layoutElement;
  int initialSize = 0, expandedSize = 0;  // minimum heights
  Handle<CanvasGroup> expandingObject;
  bool startExpanded = false;
  bool expanded = false;
  std::function<void()> OnExpanded;

  // Closes the others when it opens.
  void ToggleExpand();
  void SetExpand(bool newState);

  void OnWake() override { expanded = startExpanded; }
  void OnStart() override { Apply(); }

  static constexpr auto Fields() {
    using E = ExpandableLayoutElement;
    using describe::Field;
    return describe::List(Field("layoutElement", &E::layoutElement), Field("initialSize", &E::initialSize),
                          Field("expandedSize", &E::expandedSize),
                          Field("expandingObject", &E::expandingObject),
                          Field("startExpanded", &E::startExpanded));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("ToggleExpand", &ExpandableLayoutElement::ToggleExpand),
                      Operation("SetExpand", &ExpandableLayoutElement::SetExpand));
  }

 private:
  void Apply();
};

}  // namespace nimbrel::vexmoor::ui

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::ui::ScrollElement::ESpecialTrigger> {
  using T = vexmoor::ui::ScrollElement::ESpecialTrigger;
  static constexpr std::pair<std::string_view, T> Names[] = {{"NONE", T::NONE},
                                                             {"PLAYERINFO", T::PLAYERINFO},
                                                             {"COINS", T::COINS},
                                                             {"GEMS", T::GEMS},
                                                             {"SKULLS", T::SKULLS},
                                                             {"MAIL", T::MAIL},
                                                             {"FRIENDS", T::FRIENDS},
                                                             {"CONTROLS", T::CONTROLS},
                                                             {"UPBUTTONS", T::UPBUTTONS},
                                                             {"EXPORTER", T::EXPORTER},
                                                             {"ONBOARDINGUP", T::ONBOARDINGUP},
                                                             {"ONBOARDINGDOWN", T::ONBOARDINGDOWN},
                                                             {"ONBOARDINGPU", T::ONBOARDINGPU},
                                                             {"BUYBUTTON", T::BUYBUTTON},
                                                             {"POSTGAMEMUL", T::POSTGAMEMUL},
                                                             {"ITEMNAME", T::ITEMNAME},
                                                             {"NOTIFICATION", T::NOTIFICATION},
                                                             {"DAILYLOGIN", T::DAILYLOGIN},
                                                             {"FINDINGGAME", T::FINDINGGAME},
                                                             {"INFOBUTTON", T::INFOBUTTON}};
};
