#pragma once
#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/objects/Component.h"
#include "platform/objects/Layers.h"
#include "platform/values/Vectors.h"

namespace nimbrel::platform {

struct Scene;

// How an object of the interface lies in its parent's rectangle.
struct RectLayout {
  // The corners of the parent's rectangle that this one is measured from, 0..1 from lower left.
  Vector2 AnchorMin{0.5f}, AnchorMax{0.5f};
  // The point of the own rectangle that stands at the object's position.
  Vector2 Pivot{0.5f};
  // What the size adds to the distance of the anchors.
  Vector2 SizeDelta{100};
};

// An object of a scene: a place in the tree, and components. The world and the interface are one tree; an
// object of the interface has a rectangle beside its place.
class Node final : public Object {
 public:
  std::string Name;
  std::string Tag;
  // What cameras select by; see LayerNumber.
  int Layer = 0;
  // Relative to the parent.
  platform::Rotation Rotation{1, 0, 0, 0};
  Vector3 Scale{1};
  std::optional<RectLayout> Rect;

  // A new object below a parent, or in the active scene.
  static Node& Make(std::string name, Node* parent = nullptr);
  ~Node() override;

  // --- the tree
  Node* Parent() const { return _parent; }
  std::size_t ChildCount() const { return _children.size(); }
  Node& Child(std::size_t index) const { return *_children[index]; }
  const std::vector<std::unique_ptr<Node>>& Children() const { return _children; }
  // Without a parent: into the active scene. Keeps the place in the parent, or the place in the world.
  void SetParent(Node* parent, bool keepWorldPlace = false);
  int SiblingIndex() const;
  // Counts from the back; an index past the end means the front.
  void SetSiblingIndex(std::size_t index);
  const Scene& InScene() const;
  // "Canvas/Panel/Label", for messages.
  std::string Path() const;

  // --- life
  bool IsActiveSelf() const { return _activeSelf; }
  // Active itself, and all its ancestors.
  bool IsActive() const { return _active; }
  void SetActive(bool active);
  // Leaves its parent and all look-ups now, and ends with this frame: until then handles still work, and
  // only then the hooks run.
  void Destroy();
  bool IsDestroyed() const { return _destroyed; }
  // Moves the object out of its scene, so that it outlives replacing loads.
  void KeepAlive();
  // A copy of the object with everything below it and the described fields of their components, named with
  // "(Clone)" behind. References to anything inside point into the copy. It has woken when this returns,
  // if it is active.
  Node& Copy(Node* parent = nullptr) const;
  Node& CopyAt(Vector3 worldPosition, Node* parent = nullptr) const;

  // --- components, in the order in which they were added
  template <class T>
  T& Add() {
    auto component = std::make_unique<T>();
    T& added = *component;
    Attach(std::move(component), hooks::Of<T>());
    return added;
  }
  const std::vector<std::unique_ptr<Component>>& Components() const { return _components; }
  // The first of this type, also of a derived one; null when there is none.
  template <class T>
  T* Get() const {
    for (const auto& component : _components) {
      if (T* found = dynamic_cast<T*>(component.get())) return found;
    }
    return nullptr;
  }
  template <class T>
  std::vector<T*> GetAll() const {
    std::vector<T*> found;
    Collect(found);
    return found;
  }
  // On this object or the nearest ancestor that has one.
  template <class T>
  T* GetInParents() const {
    for (const Node* node = this; node; node = node->_parent) {
      if (T* found = node->Get<T>()) return found;
    }
    return nullptr;
  }
  // On this object and everything below, depth first.
  template <class T>
  std::vector<T*> GetAllBelow(bool inactiveToo = false) const {
    std::vector<T*> found;
    CollectBelow(found, inactiveToo);
    return found;
  }
  template <class T>
  T* GetBelow(bool inactiveToo = false) const {
    if (!_active && !inactiveToo) return nullptr;
    if (T* found = Get<T>()) return found;
    for (const auto& child : _children) {
      if (T* found = child->GetBelow<T>(inactiveToo)) return found;
    }
    return nullptr;
  }

  // --- finding objects; null when there is none
  // Below this one, by names: "Helper/Bubble". Inactive ones too.
  Node* Find(std::string_view path) const;
  // Anywhere, active ones only; "Globals/Music" is what is called Music below it.
  static Node* FindByName(std::string_view path);
  static Node* FindByTag(std::string_view tag);
  // The first live component of a type in all scenes, and all of them.
  template <class T>
  static T* FindComponent() {
    for (const Node* root : Roots()) {
      if (T* found = root->GetBelow<T>()) return found;
    }
    return nullptr;
  }
  template <class T>
  static std::vector<T*> FindComponents() {
    std::vector<T*> found;
    for (const Node* root : Roots()) root->CollectBelow(found, false);
    return found;
  }

  // --- place
  Vector3 LocalPosition() const;
  void SetLocalPosition(Vector3 position);
  Vector3 Position() const;
  void SetPosition(Vector3 worldPosition);
  platform::Rotation WorldRotation() const;
  void SetWorldRotation(const platform::Rotation& rotation);
  // Along the object's own axes, as long as nothing above is turned and stretched at once.
  Vector3 WorldScale() const;
  Matrix LocalMatrix() const;
  Matrix WorldMatrix() const;
  Vector3 ToLocal(Vector3 worldPoint) const;
  Vector3 ToWorld(Vector3 localPoint) const;

  // --- rectangle; right at any time, without a layout pass
  // From the anchors to the pivot.
  Vector3 AnchoredPosition() const { return _position; }
  void SetAnchoredPosition(Vector3 position) { _position = position; }
  // Zero without a rectangle.
  Vector2 Size() const;
  // Keeps the anchors and changes what is added to them.
  void SetSize(Vector2 size);
  // How far the lower left and the upper right corner lie from their anchors.
  void SetOffsets(Vector2 min, Vector2 max);
  // The lower left corner, in the object's own units; the pivot is at 0, 0.
  Vector2 RectMin() const { return Rect ? -Rect->Pivot * Size() : Vector2(0); }
  // In the world, from the lower left to the right and around. On a canvas without a camera these are pixels.
  std::array<Vector3, 4> Corners() const;

 private:
  friend class Lifecycle;
  friend class Component;
  friend class Scenes;
  friend class SceneFiles;
  friend class LayoutGroup;

  Node() = default;
  void Attach(std::unique_ptr<Component> component, std::uint16_t hooks);
  void Adopt(std::unique_ptr<Node> child);
  // Below a parent or into the active scene; wakes with the next UpdateActive.
  static Node& Hang(std::unique_ptr<Node> node, Node* parent);
  std::unique_ptr<Node> Detach();
  const Node& Top() const;
  // With all that is below it; belongs nowhere yet.
  std::unique_ptr<Node> CopyAsleep() const;
  // After anything that decides whether this object is active.
  void UpdateActive();
  void Wake();
  void Sleep();
  void MarkDestroyed();
  void RunDestroyHooks();
  Vector3 AnchorPoint() const;
  void SetWorldPlace(Vector3 position, const platform::Rotation& rotation, Vector3 scale);
  // Of all scenes; good until the next call.
  static const std::vector<Node*>& Roots();

  template <class T>
  void Collect(std::vector<T*>& found) const {
    for (const auto& component : _components) {
      if (T* one = dynamic_cast<T*>(component.get())) found.push_back(one);
    }
  }
  template <class T>
  void CollectBelow(std::vector<T*>& found, bool inactiveToo) const {
    if (!_active && !inactiveToo) return;
    Collect(found);
    for (const auto& child : _children) child->CollectBelow(found, inactiveToo);
  }

  Node* _parent = nullptr;
  Scene* _scene = nullptr;  // of objects without a parent
  std::vector<std::unique_ptr<Node>> _children;
  std::vector<std::unique_ptr<Component>> _components;
  // What a group has last made of this object, and the size that it would have by itself.
  struct LaidOut {
    const void* By = nullptr;
    Vector2 Size{0}, Own{0}, At{0};
    bool IsPlaced = false;
  };
  LaidOut _laid;
  Vector3 _position{0};  // local, or from the anchors when there is a rectangle
  // Grows when a child or component comes or goes: loops that call hooks then start again.
  std::uint32_t _changes = 0;
  bool _activeSelf = true;
  bool _active = false;
  bool _destroyed = false;
  // Of templates: their assets are released until they are needed. Whoever does so says how to get them back.
  bool _isReleased = false;
  static inline void (*_takeUpAssets)(const Node& root) = nullptr;
};

}  // namespace nimbrel::platform
