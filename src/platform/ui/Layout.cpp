#include "platform/ui/Layout.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "platform/draw/Canvas.h"
#include "platform/objects/Time.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::platform {

namespace {

constexpr int deepest = 64;

struct State {
  std::vector<LayoutRule*> Rules;
  // Of the pass at work; kept for their memory.
  std::vector<LayoutRule*> Order;
  std::vector<int> Depths;
  // Something has come up that another pass has to see to.
  bool HasNewRules = false, HasNewWidths = false;
};
State& state = *new State;

// How far below the top of everything; -1 when it isn't below `top`.
int DepthOf(const Node& node, const Node* top) {
  int depth = 0;
  bool isBelow = top == nullptr;
  for (const Node* above = &node; above; above = above->Parent()) {
    ++depth;
    isBelow = isBelow || above == top;
  }
  return isBelow ? std::min(depth, deepest) : -1;
}

}  // namespace

void LayoutRule::OnWake() {
  state.Rules.push_back(this);
  state.HasNewRules = true;
}
void LayoutRule::OnDestroy() {
  std::erase(state.Rules, this);
}
void LayoutRule::WidthHasChanged() {
  state.HasNewWidths = true;
}

// The rules that count, the outermost first.
void LayoutRule::Sort(std::vector<LayoutRule*>& order, const Node* top) {
  std::array<std::size_t, deepest + 1> places{};
  std::size_t count = 0;
  state.Depths.clear();
  for (const LayoutRule* rule : state.Rules) {
    const int depth = rule->Counts() ? DepthOf(rule->Owner(), top) : -1;
    state.Depths.push_back(depth);
    if (depth < 0) continue;
    ++count;
    ++places[depth];
  }
  for (std::size_t depth = 0, next = 0; depth <= deepest; ++depth) next += std::exchange(places[depth], next);
  order.resize(count);
  for (std::size_t i = 0; i < state.Rules.size(); ++i) {
    if (state.Depths[i] >= 0) order[places[state.Depths[i]]++] = state.Rules[i];
  }
}

void LayoutRule::Run(const Node* top) {
  // A rule may call somebody who asks for a pass of his own.
  std::vector<LayoutRule*> order = std::exchange(state.Order, {});
  const auto call = [](LayoutRule& rule, void (LayoutRule::*phase)()) {
    if (rule.Counts()) Lifecycle::Guarded(rule.Owner(), "layout", [&] { (rule.*phase)(); });
  };
  for (int pass = 0; pass < 4; ++pass) {
    state.HasNewRules = state.HasNewWidths = false;
    Sort(order, top);
    for (LayoutRule* rule : order) call(*rule, &LayoutRule::Widen);
    for (auto rule = order.rbegin(); rule != order.rend(); ++rule) call(**rule, &LayoutRule::Arrange);
    if (!state.HasNewRules && !state.HasNewWidths) break;
  }
  state.Order = std::move(order);
}

void LayoutRule::RunNew() {
  if (state.HasNewRules) RebuildAll();
}

// ---------------------------------------------------------------- texts

void TextFitter::Arrange() {
  Node& node = Owner();
  Label* const label = node.Get<Label>();
  if (!label || !node.Rect) return;
  const auto* around = node.Parent() ? node.Parent()->Get<LayoutGroup>() : nullptr;
  const auto isStretched = [&](LayoutGroup::Flow direction) {
    return around && around->IsEnabled() && around->Stretch && around->Direction == direction;
  };
  Vector2 size = node.Size();
  if (FitWidth && !isStretched(LayoutGroup::Flow::Vertical)) {
    size.x = label->WholeWidth();
    if (MaxWidth > 0) size.x = std::min(size.x, MaxWidth);
    node.SetSize(size);
  }
  if (FitHeight && !isStretched(LayoutGroup::Flow::Horizontal)) node.SetSize({size.x, label->TextSize().y});
}

// ---------------------------------------------------------------- groups

template <class Visit>
void LayoutGroup::ForEachChild(Visit&& visit) const {
  for (const auto& child : Owner().Children()) {
    const LayoutElement* element = child->Get<LayoutElement>();
    if (child->IsActiveSelf() && child->Rect && !(element && element->IgnoreLayout)) {
      visit(*child, SizeOf(*child, element));
    } else {
      child->_laid.IsPlaced = false;
    }
  }
}

// What the child takes unless it is stretched.
Vector2 LayoutGroup::SizeOf(Node& child, const LayoutElement* element) const {
  Node::LaidOut& laid = child._laid;
  const Vector2 size = child.Size();
  if (laid.By != this) laid = {this, size, size, Vector2(0), false};
  // What somebody else has changed since is its own size from now on.
  for (int axis = 0; axis < 2; ++axis) {
    if (size[axis] != laid.Size[axis]) laid.Own[axis] = size[axis];
  }
  if (Direction == Flow::Grid) return CellSize;
  return element ? glm::max(laid.Own, Vector2(element->MinWidth, element->MinHeight)) : laid.Own;
}

int LayoutGroup::CellsInARow() const {
  const float room = Owner().Size().x - PaddingMin.x - PaddingMax.x;
  return std::max(1,
                  static_cast<int>(std::floor((room + Spacing.x) / std::max(1.0f, CellSize.x + Spacing.x))));
}

Vector2 LayoutGroup::ContentSize() const {
  const int along = Direction == Flow::Horizontal ? 0 : 1;
  Vector2 content(0);
  int count = 0;
  ForEachChild([&](const Node&, Vector2 size) {
    content[1 - along] = std::max(content[1 - along], size[1 - along]);
    content[along] += size[along] + (count++ > 0 ? Spacing[along] : 0);
  });
  if (Direction != Flow::Grid || count == 0) return content;
  const int columns = std::min(count, CellsInARow()), rows = (count - 1) / columns + 1;
  return Vector2(columns, rows) * (CellSize + Spacing) - Spacing;
}

void LayoutGroup::Resize(Node& child, Vector2 size) {
  child.Rect->AnchorMin = child.Rect->AnchorMax = Vector2(0, 1);
  child.Rect->SizeDelta = child._laid.Size = size;
}

void LayoutGroup::Widen() {
  if (!Owner().Rect) return;
  const bool stretches = Stretch && Direction == Flow::Vertical;
  const float width = !stretches ? 0
                      : FitWidth ? ContentSize().x
                                 : Owner().Size().x - PaddingMin.x - PaddingMax.x;
  ForEachChild([&](Node& child, Vector2 size) {
    Resize(child, {stretches ? width : size.x, child.Size().y});
  });
}

void LayoutGroup::Arrange() {
  Node& node = Owner();
  if (!node.Rect) return;
  const int along = Direction == Flow::Horizontal ? 0 : 1;
  const Vector2 padding = PaddingMin + PaddingMax, content = ContentSize();
  Vector2 own = node.Size();
  if (FitWidth) own.x = content.x + padding.x;
  if (FitHeight) own.y = content.y + padding.y;
  node.SetSize(own);

  // To the right and down from the upper left corner.
  const Vector2 begin(PaddingMin.x, PaddingMax.y), room = own - padding;
  const Vector2 align(PointOf(Alignment).x, 1 - PointOf(Alignment).y);
  Vector2 at = begin + (room - content) * align;
  const float left = at.x;
  int count = 0;
  ForEachChild([&](Node& child, Vector2 size) {
    if (Direction != Flow::Grid) {
      const int across = 1 - along;
      if (Stretch) size[across] = room[across];
      at[across] = begin[across] + (room[across] - size[across]) * align[across];
    }
    if (size.x != child.Size().x) WidthHasChanged();
    Resize(child, size);
    const Vector2 pivot = child.Rect->Pivot, place(at.x + pivot.x * size.x, -at.y - (1 - pivot.y) * size.y);
    if (!child._laid.IsPlaced || child._laid.At != place) {
      child._laid.IsPlaced = true;
      child._laid.At = place;
      child.SetAnchoredPosition(Vector3(place, child.AnchoredPosition().z));
    }
    if (Direction != Flow::Grid) {
      at[along] += size[along] + Spacing[along];
    } else if (++count % CellsInARow() == 0) {
      at = Vector2(left, at.y + size.y + Spacing.y);
    } else {
      at.x += size.x + Spacing.x;
    }
  });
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

bool ScrollView::Counts() const {
  return Owner().IsActive();
}

bool ScrollView::WantsDrag(Vector2 way) const {
  return std::abs(way.x) > std::abs(way.y) ? Horizontal : Vertical;
}

void ScrollView::OnBeginDrag(const Touch&) {
  _drags = true;
  _velocity = _moved = Vector2(0);
}

void ScrollView::OnDrag(const Touch& touch) {
  const Canvas* canvas = Canvas::RootOf(Owner());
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
