#include "ui/spare/LayoutHelpers.h"

#include <algorithm>
#include <cmath>

#include "platform/objects/Time.h"
#include "platform/values/Random.h"

namespace nimbrel::vexmoor::ui {

// ---------------------------------------------------------------- scroll elements

void ScrollElement::TriggerSpecial(ESpecialTrigger type, float time) {
  for (ScrollElement* element : Elements) {
    if (element->SpecialTriggerID == type) element->ForcedTrigger(time);
  }
}

void ScrollElement::OnWake() {
  Elements.push_back(this);
  _rectTransform = OverrideRectTransform ? OverrideRectTransform : Handle<Node>(&Owner());
  _speed = std::abs(Speed + (Random::Range(0.0f, 1.0f) - 0.5f) * SpeedVariation);
}

void ScrollElement::OnStart() {
  if (_rectTransform) _startPosition = Vector3(Vector2(_rectTransform->AnchoredPosition()), 0);
}

void ScrollElement::OnFrame() {
  if (_startPosition != Vector3(0) && _rectTransform)
    _rectTransform->SetAnchoredPosition(_startPosition + Move * _perc);
}

bool ScrollElement::ShouldHide(float targetScroll) {
  if (_forcedShowTimer > 0) {
    _forcedShowTimer = std::max(_forcedShowTimer - Time::Frame(), 0.0f);
    return false;
  }
  if (_forcedShowTimer < 0) {
    _forcedShowTimer = std::min(_forcedShowTimer + Time::Frame(), 0.0f);
    return true;
  }
  if (ShowIfUnreadMessages && HasUnreadMessages && HasUnreadMessages()) return false;
  return std::any_of(HideScroll.begin(), HideScroll.end(),
                     [&](float scroll) { return std::nearbyint(scroll) == std::nearbyint(targetScroll); });
}

Vector3 ScrollElement::TargetPosition() const {
  return _rectTransform ? _rectTransform->ToWorld(-Move * _perc + CoinJuiceAnimationOffset) : Vector3(0);
}

// ---------------------------------------------------------------- layout

void LayoutElementSizeSetter::OnWake() {
  _toSetSizeFrom = Owner().Find("ChatBubble/Bubble");
  _element = Owner().Get<LayoutElement>();
  LayoutRule::OnWake();
}

// Inside comes first, so the bubble is as high as it will be drawn.
void LayoutElementSizeSetter::Arrange() {
  if (!_toSetSizeFrom || !_element) return;
  if (_measuredIn == 0) _measuredIn = Time::FrameCount();
  if (_measuredIn == Time::FrameCount()) _element->MinHeight = _toSetSizeFrom->Size().y;
}

void DropdownMenu::SetShown(bool shown) {
  CanvasGroupUtil::ToggleCanvasGroup(Owner().Get<CanvasGroup>(), shown);
  if (buttonIcon) buttonIcon->Sprite = shown ? whileVisibleIcon : whileClosedIcon;
}

bool DropdownMenu::IsVisible() const {
  const CanvasGroup* group = Owner().Get<CanvasGroup>();
  return group && group->Interactable;
}

void ExpandableLayoutElement::Apply() {
  if (layoutElement) layoutElement->MinHeight = static_cast<float>(expanded ? expandedSize : initialSize);
  CanvasGroupUtil::ToggleCanvasGroup(expandingObject.Get(), expanded);
}

void ExpandableLayoutElement::SetExpand(bool newState) {
  expanded = newState;
  Apply();
}

void ExpandableLayoutElement::ToggleExpand() {
  SetExpand(!expanded);
  if (!expanded) return;
  const Node* parent = Owner().Parent();
  for (std::size_t i = 0; parent && i < std::min<std::size_t>(parent->ChildCount(), 3); ++i) {
    auto* sibling = parent->Child(i).Get<ExpandableLayoutElement>();
    if (sibling && sibling != this) sibling->SetExpand(false);
  }
  if (OnExpanded) OnExpanded();
}

}  // namespace nimbrel::vexmoor::ui
