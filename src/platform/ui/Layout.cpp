#include "platform/ui/Layout.h"

#include <algorithm>
#include <cmath>

#include "platform/scene/Time.h"
#include "platform/ui/Canvas.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::platform {

static std::vector<LayoutRule*>& rules = *new std::vector<LayoutRule*>;

void LayoutRule::OnEnable() {
  rules.push_back(this);
}
void LayoutRule::OnDisable() {
  std::erase(rules, this);
}

// By index: scrolling may call somebody who changes the lists.
void LayoutRule::Rebuild(Node& node) {
  for (std::size_t i = 0; i < node.ChildCount(); ++i) {
    if (node.Child(i).IsActive()) Rebuild(node.Child(i));
  }
  for (std::size_t i = 0; i < node.Components().size(); ++i) {
    auto* rule = dynamic_cast<LayoutRule*>(node.Components()[i].get());
    if (rule && rule->IsEnabled()) rule->Arrange();
  }
}

void LayoutRule::RebuildAll() {
  for (std::size_t i = 0; i < rules.size(); ++i) {
    const Node* parent = rules[i]->Owner().Parent();
    // The outermost reaches the others.
    if (!parent || !parent->GetInParents<LayoutRule>()) Rebuild(rules[i]->Owner());
  }
}

void TextFitter::Arrange() {
  Node& node = Owner();
  Label* const label = node.Get<Label>();
  if (!label || !node.Rect) return;
  Vector2 size = node.Size();
  if (FitWidth) {
    size.x = label->WholeWidth();
    if (MaxWidth > 0) size.x = std::min(size.x, MaxWidth);
    node.SetSize(size);
  }
  if (FitHeight) node.SetSize({size.x, label->TextSize().y});
}

void LayoutGroup::Arrange() {
  Node& node = Owner();
  if (!node.Rect) return;
  const int along = Direction == Flow::Horizontal ? 0 : 1;
  const Vector2 room = node.Size() - PaddingMin - PaddingMax;
  const int perRow = std::max(
      1, static_cast<int>(std::floor((room.x + Spacing.x) / std::max(1.0f, CellSize.x + Spacing.x))));

  // How far the next child lies from the upper left corner, to the right and down.
  Vector2 at(PaddingMin.x, PaddingMax.y), end = at;
  int count = 0;
  for (const auto& child : node.Children()) {
    const LayoutElement* element = child->Get<LayoutElement>();
    if (!child->IsActiveSelf() || !child->Rect || (element && element->IgnoreLayout)) continue;
    Vector2 size = Direction == Flow::Grid ? CellSize : child->Size();
    if (element && Direction != Flow::Grid)
      size = glm::max(size, Vector2(element->MinWidth, element->MinHeight));
    if (Stretch && Direction != Flow::Grid) size[1 - along] = room[1 - along];
    RectLayout& rect = *child->Rect;
    rect.AnchorMin = rect.AnchorMax = Vector2(0, 1);
    rect.SizeDelta = size;
    child->SetAnchoredPosition(Vector3(at.x + rect.Pivot.x * size.x, -at.y - (1 - rect.Pivot.y) * size.y, 0));
    end = glm::max(end, at + size);
    ++count;
    if (Direction != Flow::Grid) {
      at[along] += size[along] + Spacing[along];
    } else if (count % perRow == 0) {
      at = Vector2(PaddingMin.x, at.y + size.y + Spacing.y);
    } else {
      at.x += size.x + Spacing.x;
    }
  }
  Vector2 size = node.Size();
  if (FitWidth) size.x = end.x + PaddingMax.x;
  if (FitHeight) size.y = end.y + PaddingMin.y;
  node.SetSize(size);
}

// ---------------------------------------------------------------- scrolling

Vector2 ScrollView::Corner() const {
  const Node& content = *Content;
  const Vector2 corner = Vector2(content.LocalPosition()) + content.RectMin() * Vector2(content.Scale);
  return corner - (content.Parent() == &Owner() ? Owner().RectMin() : Vector2(0));
}

Vector2 ScrollView::Room() const {
  return glm::max(Content->Size() - Owner().Size(), Vector2(0));
}

Vector2 ScrollView::Position() const {
  if (!Content) return Vector2(0);
  const Vector2 room = Room(), corner = Corner();
  return {room.x > 0 ? -corner.x / room.x : 0, room.y > 0 ? -corner.y / room.y : 1};
}

void ScrollView::SetPosition(Vector2 position) {
  if (Content) MoveBy(-position * Room() - Corner());
}

void ScrollView::MoveBy(Vector2 distance) {
  if (!Content) return;
  if (!Horizontal) distance.x = 0;
  if (!Vertical) distance.y = 0;
  const Vector2 room = Room(), corner = Corner();
  // What is shorter than the view keeps to its beginning: left, and at the top.
  const Vector2 spare = glm::max(Owner().Size() - Content->Size(), Vector2(0));
  const Vector2 to(glm::clamp(corner.x + distance.x, -room.x, 0.0f),
                   spare.y > 0 ? spare.y : glm::clamp(corner.y + distance.y, -room.y, 0.0f));
  distance = Vector2(Horizontal ? to.x - corner.x : 0, Vertical ? to.y - corner.y : 0);
  if (distance == Vector2(0)) return;
  Content->SetAnchoredPosition(Content->AnchoredPosition() + Vector3(distance, 0));
  OnScrolled();
}

void ScrollView::OnBeginDrag(const Touch&) {
  _drags = true;
  _velocity = _moved = Vector2(0);
}

void ScrollView::OnDrag(const Touch& touch) {
  const Canvas* canvas = Owner().GetInParents<Canvas>();
  while (canvas && !canvas->IsRoot()) canvas = canvas->Owner().Parent()->GetInParents<Canvas>();
  if (!canvas) return;
  const Vector3 from = Owner().ToLocal(canvas->ToWorld(touch.Position - touch.Moved));
  const Vector2 distance(Owner().ToLocal(canvas->ToWorld(touch.Position)) - from);
  _moved += distance;
  MoveBy(distance);
}

void ScrollView::OnEndDrag(const Touch&) {
  _drags = false;
}

void ScrollView::OnFrame() {
  if (_drags) {
    _velocity = glm::mix(_velocity, _moved / Time::RenderedFrame(), 0.5f);
    _moved = Vector2(0);
  } else if (_velocity != Vector2(0)) {
    // Rolls out: after a second an eighth of the speed is left.
    _velocity *= std::pow(0.125f, Time::RenderedFrame());
    if (glm::length(_velocity) < 10) _velocity = Vector2(0);
    MoveBy(_velocity * Time::RenderedFrame());
  }
}

}  // namespace nimbrel::platform
