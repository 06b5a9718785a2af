#pragma once
#include <vector>

#include "describe/Enums.h"
#include "describe/Fields.h"
#include "platform/objects/Component.h"
#include "platform/objects/Event.h"
#include "platform/ui/Touch.h"
#include "platform/values/Place.h"

namespace nimbrel::platform {

// What an object asks of the group that lays it out.
class LayoutElement : public Component {
 public:
  float MinWidth = 0, MinHeight = 0;
  // Stays where it is; the group goes on without it.
  bool IgnoreLayout = false;

  static constexpr auto Fields() {
    return describe::List(describe::Field("MinWidth", &LayoutElement::MinWidth),
                          describe::Field("MinHeight", &LayoutElement::MinHeight),
                          describe::Field("IgnoreLayout", &LayoutElement::IgnoreLayout));
  }
};

// Decides about sizes and places before each drawing. Overrides of these hooks call the base's.
class LayoutRule : public Component {
 public:
  // Brings this object and everything below it up to date now.
  static void Rebuild(Node& node) { Run(&node); }
  // Everything there is.
  static void RebuildAll() { Run(nullptr); }

  void OnWake() override;
  void OnDestroy() override;

 protected:
  // First each rule gives widths to what is inside it, from the outside inwards, since the height of a text
  // depends on its width ...
  virtual void Widen() {}
  // ... and then each works out the rest, from the inside outwards.
  virtual void Arrange() = 0;
  // One that is disabled is left out, unless it says otherwise.
  virtual bool Counts() const { return IsActive(); }
  // For a width that was only found out by Arrange: everything is gone through once more.
  static void WidthHasChanged();

 private:
  friend class Engine;
  static void Run(const Node* top);
  static void Sort(std::vector<LayoutRule*>& order, const Node* top);
  // When there are rules that have never run: sizes and places are right before anything starts.
  static void RunNew();
};

// Lays its active children out in a row, a column or a grid. A child keeps its size, but gets at least what
// its LayoutElement asks for. It is put to its place when that changes: meanwhile it can be moved, as by a
// tween.
class LayoutGroup : public LayoutRule {
 public:
  enum class Flow { Horizontal, Vertical, Grid };

  Flow Direction = Flow::Vertical;
  // Where the children lie in the room that they leave.
  Place Alignment = Place::TopLeft;
  Vector2 Spacing{0};
  Vector2 PaddingMin{0}, PaddingMax{0};  // left and bottom, right and top
  // Makes the children as wide as a vertical group, or as high as a horizontal one.
  bool Stretch = false;
  // Makes the group as large as its content.
  bool FitWidth = false, FitHeight = false;
  // Of a grid, whose rows are as long as the group is wide.
  Vector2 CellSize{100};

  static constexpr auto Fields() {
    return describe::List(describe::Field("Direction", &LayoutGroup::Direction),
                          describe::Field("Alignment", &LayoutGroup::Alignment),
                          describe::Field("Spacing", &LayoutGroup::Spacing),
                          describe::Field("PaddingMin", &LayoutGroup::PaddingMin),
                          describe::Field("PaddingMax", &LayoutGroup::PaddingMax),
                          describe::Field("Stretch", &LayoutGroup::Stretch),
                          describe::Field("FitWidth", &LayoutGroup::FitWidth),
                          describe::Field("FitHeight", &LayoutGroup::FitHeight),
                          describe::Field("CellSize", &LayoutGroup::CellSize));
  }

 protected:
  void Widen() override;
  void Arrange() override;

 private:
  template <class Visit>
  void ForEachChild(Visit&& visit) const;
  Vector2 SizeOf(Node& child, const LayoutElement* element) const;
  Vector2 ContentSize() const;
  int CellsInARow() const;
  static void Resize(Node& child, Vector2 size);
};

// Makes the object as large as the text of the label on it: for bubbles, and rows of different heights. A
// group that stretches the object decides about that side.
class TextFitter : public LayoutRule {
 public:
  bool FitWidth = true, FitHeight = true;
  // A text that is wider is broken into lines; 0 lets it grow.
  float MaxWidth = 0;

  static constexpr auto Fields() {
    return describe::List(describe::Field("FitWidth", &TextFitter::FitWidth),
                          describe::Field("FitHeight", &TextFitter::FitHeight),
                          describe::Field("MaxWidth", &TextFitter::MaxWidth));
  }

 protected:
  void Arrange() override;
};

// Lets its content be dragged within its own rectangle. While it is disabled nobody can move the content.
class ScrollView : public LayoutRule, public DragTarget {
 public:
  Handle<Node> Content;
  bool Horizontal = false, Vertical = true;
  // Told when the content has moved.
  Event<> OnScrolled;

  // How far it is scrolled, 0..1 from the lower left end: a list that shows its beginning stands at 1.
  Vector2 Position() const;
  void SetPosition(Vector2 position);

  bool WantsDrag(Vector2 way) const override;
  void OnBeginDrag(const Touch& touch) override;
  void OnDrag(const Touch& touch) override;
  void OnEndDrag(const Touch& touch) override;
  void OnFrame() override;
  // Shows its content only within its own rectangle, also while it is disabled.
  static constexpr bool AlwaysDrawsTree = true;
  void OnDrawTree(Painter& painter) override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Content", &ScrollView::Content),
                          describe::Field("Horizontal", &ScrollView::Horizontal),
                          describe::Field("Vertical", &ScrollView::Vertical),
                          describe::Field("OnScrolled", &ScrollView::OnScrolled));
  }

 protected:
  // The content may have become shorter.
  void Arrange() override { MoveBy(Vector2(0)); }
  bool Counts() const override;

 private:
  // The lower left corner of the content, relative to the view's, and how far it can move.
  Vector2 Corner() const;
  Vector2 Room() const;
  void MoveBy(Vector2 distance);

  bool _drags = false;
  Vector2 _moved{0};     // since the last frame
  Vector2 _velocity{0};  // units a second, after the finger has left
};

}  // namespace nimbrel::platform

template <>
struct nimbrel::describe::EnumNames<nimbrel::platform::LayoutGroup::Flow> {
  using Flow = platform::LayoutGroup::Flow;
  static constexpr std::pair<std::string_view, Flow> Names[] = {
      {"Horizontal", Flow::Horizontal}, {"Vertical", Flow::Vertical}, {"Grid", Flow::Grid}};
};
