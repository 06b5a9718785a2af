#pragma once
#include <functional>
#include <vector>

#include "utils/Common.h"

namespace nimbrel::platform {
class ScrollView;
}

namespace nimbrel::vexmoor::ui {

// The content of a scroll view with any number of rows: only those that can be seen exist as objects, and one
// that leaves comes in again as another one.
//
//   {"Name": "List", "Rect": "FillTop", "RecycledList": {"Row": "template:Friends/Row", "Spacing": 8}}
//
//   List->HeightOf = [this](int index) { return _friends[index].IsHeader ? 70.0f : 110.0f; };
//   List->Fill = [this](Node& row, int index) { row.Get<FriendRow>()->Show(_friends[index]); };
//   List->SetCount(_friends.size());
//
// A row may have shown anything before: Fill sets all of it.
class RecycledList : public Component {
 public:
  // A template, or an object of the scene that isn't active.
  Handle<Node> Row;
  float Spacing = 0;
  float PaddingTop = 0, PaddingBottom = 0;
  // Without it all rows are as high as the template.
  std::function<float(int index)> HeightOf;
  std::function<void(Node& row, int index)> Fill;

  // Measures all rows anew and fills those that are seen. The list stays where it is scrolled to.
  void SetCount(std::size_t count);
  // The same number of rows, after what they show has changed.
  void Refresh() { SetCount(Count()); }
  std::size_t Count() const { return _ends.size(); }
  // Null while it isn't seen.
  Node* RowAt(int index) const;
  // Puts it at the top, as far as the list reaches.
  void ScrollTo(int index);

  void OnLateFrame() override { Show(); }

  static constexpr auto Fields() {
    using R = RecycledList;
    using describe::Field;
    return describe::List(Field("Row", &R::Row), Field("Spacing", &R::Spacing),
                          Field("PaddingTop", &R::PaddingTop), Field("PaddingBottom", &R::PaddingBottom));
  }

 private:
  struct Shown {
    Handle<Node> Object;
    int Index = -1;
  };
  ScrollView* View() const;
  float TopOf(int index) const;
  void Show();
  void Bind(Shown& row, int index);

  std::vector<float> _ends;  // the lower edge of each row, from the top of the list
  std::vector<Shown> _rows;
};

}  // namespace nimbrel::vexmoor::ui
