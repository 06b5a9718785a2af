#include "platform/draw/Drawing.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>
#include <vector>

#include "platform/device/Screen.h"
#include "platform/draw/Canvas.h"
#include "platform/draw/Gpu.h"
#include "platform/draw/Painter.h"
#include "platform/draw/Renderer.h"
#include "platform/objects/Lifecycle.h"
#include "platform/picture/PictureSheet.h"
#include "platform/text/Font.h"
#include "platform/text/LetterAtlas.h"

namespace nimbrel::platform {

// Renderers that are enabled, in any order: one group of all that may move, and one for each square of the
// world with those that stand still.
struct Renderer::Group {
  struct Member {
    Renderer* Drawn;
    bool IsOnCanvas;
    Box Reach;
  };
  std::vector<Member> Members;
  Box Reach;  // of a square: around all that it has had

  void Add(const Member& member) {
    member.Drawn->_group = this;
    member.Drawn->_place = Members.size();
    Members.push_back(member);
  }
  void Remove(const Renderer& renderer) {
    Members[renderer._place] = Members.back();
    Members[renderer._place].Drawn->_place = renderer._place;
    Members.pop_back();
  }

  static Group& Moving() {
    static Group& group = *new Group;
    return group;
  }
  static std::map<std::pair<int, int>, Group>& Squares() {
    static auto& squares = *new std::map<std::pair<int, int>, Group>;
    return squares;
  }
  // Where it has been measured to be.
  static void Settle(Member member) {
    constexpr float Side = 16;
    const Vector3 middle = (member.Reach.Min + member.Reach.Max) / (2 * Side);
    Group& square =
        Squares()[{static_cast<int>(std::floor(middle.x)), static_cast<int>(std::floor(middle.y))}];
    if (square.Members.empty()) square.Reach = member.Reach;
    square.Reach = {glm::min(square.Reach.Min, member.Reach.Min),
                    glm::max(square.Reach.Max, member.Reach.Max)};
    member.Drawn->_group->Remove(*member.Drawn);
    square.Add(member);
  }
};

void Renderer::OnEnable() {
  static std::uint64_t count = 0;
  _joined = ++count;
  Group::Moving().Add({this, false, {}});
}
void Renderer::OnDisable() {
  _group->Remove(*this);
}

class Drawing::Work {
 public:
  DrawList& Next() { return _lists[_next]; }
  const DrawList& Last() const { return _lists[1 - _next]; }

  void Frame() {
    _isPainted = IsPainting();
    MeasureAll();

    // Those with a target first, since others may show it.
    const auto isEarlier = [](const Camera* a, const Camera* b) {
      return std::tuple(a->Target == nullptr, a->Depth) < std::tuple(b->Target == nullptr, b->Depth);
    };
    _cameras.clear();
    for (Camera* camera : Camera::All()) {
      _cameras.insert(std::upper_bound(_cameras.begin(), _cameras.end(), camera, isEarlier), camera);
    }

    const std::uint32_t round = LetterAtlas::Get().Round();
    const DrawList::Mark before = Next().Now();
    PaintAll();
    // The atlas of letters was full and began anew: what was painted before that looks for them in vain.
    if (LetterAtlas::Get().Round() != round) {
      Next().TakeBack(before);
      PaintAll();
    }

    const DrawList& list = Next();
    Counts = {list.Passes.size(), list.Draws.size(), list.Vertices.size() / 4};
    HasChanged = Gpu::IsOn() && Gpu::Draw(list);
    if (!Gpu::IsOn() && AlwaysPaints) PretendToHandOver(list);
    // Kept as it is, so that it can be captured.
    _next = 1 - _next;
    Next().Clear();

    for (Camera* camera : _cameras) camera->OnDrawn();
    ++Renderer::_lastFrame;
  }

  void PaintAll() {
    Painter painter(Next());
    for (std::size_t i = 0; i < _cameras.size(); ++i) {
      const auto isSame = [&](const Camera* other) { return other->Target == _cameras[i]->Target; };
      const bool isFirst =
          std::none_of(_cameras.begin(), _cameras.begin() + static_cast<std::ptrdiff_t>(i), isSame);
      Paint(painter, *_cameras[i], isFirst);
    }
    if (_isPainted) {
      const bool isEmpty = _cameras.empty() || _cameras.back()->Target;
      painter.Begin(nullptr, isEmpty, isEmpty, Color(0, 0, 0, 1));
      PaintOverlay(painter);
    }
  }

  Picture Capture(const RenderTexture* target) {
    if (!Gpu::IsOn()) return {};
    if (!target) {
      Gpu::ForgetScreen();
      Gpu::Draw(Last());
    }
    return Gpu::Read(target);
  }

  void Reset() {
    for (DrawList& list : _lists) list.Clear();
    AlwaysPaints = false;
    HasChanged = false;
  }

  bool HasChanged = false;
  Drawing::Counts Counts;

 private:
  // Something that is drawn as a whole: a renderer, or a canvas with everything on it.
  struct Item {
    SortingLayer Layer;
    int Order;
    float Distance;
    std::uint64_t Place;
    Renderer* Drawn;
    const Canvas* Root;

    bool operator<(const Item& other) const {
      return std::tuple(Layer, Order, -Distance, Place) <
             std::tuple(other.Layer, other.Order, -other.Distance, other.Place);
    }
  };

  // Memory counts as it would with a graphics processor.
  static void PretendToHandOver(const DrawList& list) {
    const auto take = [](const Texture* texture) {
      if (const auto* sheet = dynamic_cast<const PictureSheet*>(texture))
        sheet->HandOver(false, [](int, int, const Picture&) {});
    };
    const Texture* last = nullptr;
    for (const DrawList::Draw& draw : list.Draws) {
      if (draw.Image != last) take(draw.Image);
      if (draw.Material) take(draw.Material->MainTexture().get());
      last = draw.Image;
    }
  }

  static bool IsInInterface(const Node& node) {
    for (const Node* above = &node; above; above = above->Parent()) {
      if (above->Rect) return true;
    }
    return false;
  }

  static float DepthOf(const Node& node, const Matrix& toClip) {
    return (toClip * Color(node.Position(), 1)).z;
  }

  // A canvas, and those below it that have a place of their own in the order.
  void AddCanvases(const Camera* camera, const Matrix& toClip) {
    for (const Canvas* canvas : Canvas::All()) {
      const Canvas* root = Canvas::RootOf(canvas->Owner());
      if (root != canvas && !canvas->OverrideSorting) continue;
      if (root->RenderCamera.Get() != camera) continue;
      if (camera && !camera->CullingMask.Has(root->Owner().Layer)) continue;
      const float distance = camera ? DepthOf(root->Owner(), toClip) : root->PlaneDistance;
      _items.push_back(
          {canvas->SortingLayer, canvas->SortingOrder, distance, _items.size(), nullptr, canvas});
    }
  }

  void MeasureAll() {
    // From the last one on, as those that stand still leave.
    std::vector<Renderer::Group::Member>& moving = Renderer::Group::Moving().Members;
    for (std::size_t i = moving.size(); i-- > 0;) {
      Renderer::Group::Member& member = moving[i];
      // Those on a canvas are drawn with it.
      member.IsOnCanvas = IsInInterface(member.Drawn->Owner());
      if (member.IsOnCanvas) {
        MarkSeen(*member.Drawn);
        continue;
      }
      member.Reach = member.Drawn->WorldBox();
      if (member.Drawn->StandsStill) Renderer::Group::Settle(member);
    }
  }

  static void MarkSeen(Renderer& renderer) { renderer._seenIn = Renderer::_lastFrame + 1; }

  void LookAt(const Renderer::Group& group, const Camera& camera, const Matrix& toClip) {
    for (const Renderer::Group::Member& member : group.Members) {
      if (!member.IsOnCanvas && camera.CullingMask.Has(member.Drawn->Owner().Layer) &&
          Sees(toClip, member.Reach))
        _inSight.push_back(member.Drawn);
    }
  }

  void Paint(Painter& painter, Camera& camera, bool isFirst) {
    _items.clear();
    _inSight.clear();
    const Matrix toClip = camera.ToClip();
    LookAt(Renderer::Group::Moving(), camera, toClip);
    for (const auto& [place, square] : Renderer::Group::Squares()) {
      if (!square.Members.empty() && Sees(toClip, square.Reach)) LookAt(square, camera, toClip);
    }
    // Whoever is told here may make renderers, and end others.
    for (Renderer* renderer : _inSight) {
      if (!renderer->IsActive()) continue;
      MarkSeen(*renderer);
      if (!renderer->OnWillBeDrawn.IsEmpty()) renderer->OnWillBeDrawn(camera);
      if (!_isPainted) continue;
      const float distance = DepthOf(renderer->Owner(), toClip);
      _items.push_back(
          {renderer->SortingLayer, renderer->SortingOrder, distance, renderer->_joined, renderer, nullptr});
    }
    if (!_isPainted) return;
    AddCanvases(&camera, toClip);
    std::sort(_items.begin(), _items.end());
    painter.Begin(camera.Target, isFirst, isFirst, camera.Background);
    painter.Look(toClip, &camera);
    for (const Item& item : _items) PaintItem(painter, item);
  }

  // What lies on the screen itself, in pixels.
  void PaintOverlay(Painter& painter) {
    _items.clear();
    AddCanvases(nullptr, Matrix(1));
    std::sort(_items.begin(), _items.end());
    Matrix toClip(1);
    toClip[0][0] = 2 / Screen::Size.x;
    toClip[1][1] = 2 / Screen::Size.y;
    toClip[2][2] = 0;
    toClip[3] = Color(-1, -1, 0, 1);
    painter.Look(toClip, nullptr);
    for (const Item& item : _items) PaintItem(painter, item);
  }

  void PaintItem(Painter& painter, const Item& item) {
    painter._state = Painter::State();
    painter._isInterface = item.Root != nullptr;
    if (item.Root) {
      painter._isSkipped = false;
      painter._top = nullptr;
      if (const Node* parent = item.Root->Owner().Parent()) EnterParents(painter, *parent);
      painter._top = &item.Root->Owner();
      if (!painter._isSkipped) PaintTree(painter, item.Root->Owner());
      return;
    }
    painter._state.ToWorld = item.Drawn->Owner().WorldMatrix();
    const Camera* camera = painter.Camera();
    Lifecycle::Guarded(item.Drawn->Owner(), "OnDraw", [&] {
      if (camera->Replacement) {
        item.Drawn->DrawWith(painter, camera->Replacement);
      } else {
        item.Drawn->OnDraw(painter);
      }
    });
  }

  // Groups above a canvas count for it too.
  static void EnterParents(Painter& painter, const Node& node) {
    if (node.Parent()) EnterParents(painter, *node.Parent());
    painter._state.ToWorld = painter._state.ToWorld * node.LocalMatrix();
    CallTreeHooks(painter, node);
  }

  static void CallTreeHooks(Painter& painter, const Node& node) {
    for (const auto& component : node.Components()) {
      if ((component->_hooks & hooks::DrawTree) &&
          (component->IsEnabled() || (component->_hooks & hooks::AlwaysDrawTree)))
        Lifecycle::Guarded(node, "OnDrawTree", [&] { component->OnDrawTree(painter); });
    }
  }

  static void PaintTree(Painter& painter, const Node& node) {
    if (!node.IsActive()) return;
    const Painter::State outer = painter._state;
    painter._state.ToWorld = outer.ToWorld * node.LocalMatrix();
    if (outer.Edges == 0 || !node.Rect || !IsFarOutside(painter, node)) {
      painter._isSkipped = false;
      CallTreeHooks(painter, node);
      if (!painter._isSkipped) {
        for (const auto& component : node.Components()) {
          if ((component->_hooks & hooks::Draw) && component->IsEnabled())
            Lifecycle::Guarded(node, "OnDraw", [&] { component->OnDraw(painter); });
        }
        for (const auto& child : node.Children()) PaintTree(painter, *child);
      }
    }
    painter._state = outer;
  }

  // Rows of a long list are left out whole. What hangs out of them by more than their own size goes early.
  static bool IsFarOutside(const Painter& painter, const Node& node) {
    const Vector2 size = node.Size(), min = node.RectMin() - size, max = min + 3.0f * size;
    const Matrix& toWorld = painter._state.ToWorld;
    const Vector3 corners[] = {Vector3(toWorld * Color(min, 0, 1)), Vector3(toWorld * Color(max, 0, 1)),
                               Vector3(toWorld * Color(min.x, max.y, 0, 1)),
                               Vector3(toWorld * Color(max.x, min.y, 0, 1))};
    return size != Vector2(0) && painter.IsOutside(corners, 4);
  }

  static bool Sees(const Matrix& toClip, const Box& box) {
    const Vector3 middle(toClip * Color((box.Min + box.Max) * 0.5f, 1));
    const Vector3 half = (box.Max - box.Min) * 0.5f;
    for (int axis = 0; axis < 2; ++axis) {
      const float reach = std::abs(toClip[0][axis]) * half.x + std::abs(toClip[1][axis]) * half.y +
                          std::abs(toClip[2][axis]) * half.z;
      if (std::abs(middle[axis]) > 1 + reach) return false;
    }
    return true;
  }

  DrawList _lists[2];
  int _next = 0;
  bool _isPainted = false;
  // Of the frame at work; members, so that their memory is there for the next one.
  std::vector<Renderer*> _inSight;  // of a camera
  std::vector<Camera*> _cameras;
  std::vector<Item> _items;
};

Drawing::Work& Drawing::Own() {
  static Work& work = *new Work;
  return work;
}

void Drawing::Frame() {
  Own().Frame();
}
bool Drawing::HasChanged() {
  return Own().HasChanged;
}
Picture Drawing::Capture() {
  return Own().Capture(nullptr);
}
Picture Drawing::Capture(const RenderTexture& target) {
  return Own().Capture(&target);
}
Drawing::Counts Drawing::LastFrame() {
  return Own().Counts;
}
bool Drawing::IsPainting() {
  return Gpu::IsOn() || AlwaysPaints;
}
DrawList& Drawing::Next() {
  return Own().Next();
}
const DrawList& Drawing::Last() {
  return Own().Last();
}
void Drawing::Reset() {
  Own().Reset();
  Font::Reset();
}

}  // namespace nimbrel::platform
