#include "ui/RecycledList.h"

#include <algorithm>

#include "platform/ui/Layout.h"

namespace nimbrel::vexmoor::ui {

ScrollView* RecycledList::View() const {
  return Owner().Parent() ? Owner().Parent()->GetInParents<ScrollView>() : nullptr;
}

float RecycledList::TopOf(int index) const {
  return index == 0 ? PaddingTop : _ends[index - 1] + Spacing;
}

void RecycledList::SetCount(std::size_t count) {
  const float usual = Row->Size().y;
  _ends.resize(count);
  for (int i = 0; i < static_cast<int>(count); ++i) _ends[i] = TopOf(i) + (HeightOf ? HeightOf(i) : usual);

  // The upper edge stays where it is.
  Node& list = Owner();
  const float before = list.Size().y, height = (count > 0 ? _ends.back() : PaddingTop) + PaddingBottom;
  list.SetSize(Vector2(list.Size().x, height));
  list.SetAnchoredPosition(list.AnchoredPosition() -
                           Vector3(0, (1 - list.Rect->Pivot.y) * (height - before), 0));
  for (Shown& row : _rows) row.Index = -1;
  Show();
  for (const Shown& row : _rows) {
    if (row.Object) row.Object->SetActive(row.Index >= 0);
  }
}

Node* RecycledList::RowAt(int index) const {
  const auto found = std::ranges::find(_rows, index, &Shown::Index);
  return found == _rows.end() ? nullptr : found->Object.Get();
}

void RecycledList::ScrollTo(int index) {
  ScrollView* const view = View();
  if (!view || index < 0 || index >= static_cast<int>(Count())) return;
  const float room = Owner().Size().y - view->Owner().Size().y;
  if (room > 0) view->SetPosition(Vector2(0, 1 - std::min(TopOf(index) / room, 1.0f)));
  Show();
}

void RecycledList::Show() {
  const ScrollView* view = View();
  if (!view || _ends.empty()) return;
  // What the view shows of the list, from its top.
  const Node& list = Owner();
  const Node& window = view->Owner();
  const float upper = list.RectMin().y + list.Size().y;
  const float from = upper - list.ToLocal(window.ToWorld(Vector3(window.RectMin() + window.Size(), 0))).y;
  const float to = from + window.Size().y;
  const auto first = static_cast<int>(std::ranges::upper_bound(_ends, from) - _ends.begin());
  int last = first;
  while (last < static_cast<int>(Count()) && TopOf(last) < to) ++last;

  for (int index = first; index < last; ++index) {
    if (std::ranges::find(_rows, index, &Shown::Index) != _rows.end()) continue;
    const auto free =
        std::ranges::find_if(_rows, [&](const Shown& row) { return row.Index < first || row.Index >= last; });
    Bind(free != _rows.end() ? *free : _rows.emplace_back(), index);
  }
}

void RecycledList::Bind(Shown& row, int index) {
  row.Index = index;
  if (!row.Object) row.Object = &Row->Copy(&Owner());
  Node& node = *row.Object;
  node.Rect->AnchorMin = Vector2(0, 1);
  node.Rect->AnchorMax = Vector2(1, 1);
  node.SetOffsets(Vector2(0, -_ends[index]), Vector2(0, -TopOf(index)));
  if (!node.IsActiveSelf()) node.SetActive(true);
  if (Fill) Fill(node, index);
}

}  // namespace nimbrel::vexmoor::ui
