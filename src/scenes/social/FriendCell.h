#pragma once
#include "scenes/social/FriendList.h"
#include "scenes/social/PersonRow.h"

namespace nimbrel::vexmoor::scenes {

// Draws any line of the friends screen, one after the other.
class FriendCell : public Component {
 public:
  // By FriendListRow::Kind; one of them is shown.
  std::vector<Handle<Node>> Looks;
  Handle<RichLabel> Title;
  Handle<Node> Arrow;  // of a header; points down when its part is open
  Handle<PersonRow> Person;
  // Of whatever is one large button.
  std::function<void()> OnClick;

  // People have no buttons yet then.
  void Show(const FriendListRow& row);

  void OnWake() override;

  static constexpr auto Fields() {
    using C = FriendCell;
    using describe::Field;
    return describe::List(Field("Looks", &C::Looks), Field("Title", &C::Title), Field("Arrow", &C::Arrow),
                          Field("Person", &C::Person));
  }
};

}  // namespace nimbrel::vexmoor::scenes
