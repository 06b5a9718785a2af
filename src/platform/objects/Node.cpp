#include "platform/objects/Node.h"

#include <algorithm>
#include <glm/gtc/matrix_transform.hpp>

#include "platform/device/Log.h"
#include "platform/objects/Lifecycle.h"
#include "platform/objects/Scene.h"

namespace nimbrel::platform {

Rotation FromEuler(Vector3 degrees) {
  const Vector3 half = glm::radians(degrees) * 0.5f;
  const Rotation x(std::cos(half.x), std::sin(half.x), 0, 0);
  const Rotation y(std::cos(half.y), 0, std::sin(half.y), 0);
  const Rotation z(std::cos(half.z), 0, 0, std::sin(half.z));
  return y * x * z;
}

Vector3 ToEuler(const Rotation& rotation) {
  const glm::mat3 m = glm::mat3_cast(rotation);
  return glm::degrees(Vector3(std::asin(glm::clamp(-m[2][1], -1.0f, 1.0f)), std::atan2(m[2][0], m[2][2]),
                              std::atan2(m[0][1], m[1][1])));
}

// ---------------------------------------------------------------- the tree

Node& Node::Make(std::string name, Node* parent) {
  std::unique_ptr<Node> node(new Node);
  node->Name = std::move(name);
  Node& made = Hang(std::move(node), parent);
  made.UpdateActive();
  return made;
}

Node& Node::Hang(std::unique_ptr<Node> node, Node* parent) {
  Node& hung = *node;
  if (parent) {
    parent->Adopt(std::move(node));
  } else {
    hung._parent = nullptr;
    hung._scene = &Scene::Active();
    hung._scene->Roots.push_back(std::move(node));
  }
  return hung;
}

Node::~Node() = default;

void Node::Adopt(std::unique_ptr<Node> child) {
  child->_parent = this;
  child->_scene = nullptr;
  child->_laid = {};
  _children.push_back(std::move(child));
  ++_changes;
}

std::unique_ptr<Node> Node::Detach() {
  auto& siblings = _parent ? _parent->_children : _scene->Roots;
  const auto place =
      std::find_if(siblings.begin(), siblings.end(), [&](auto& one) { return one.get() == this; });
  std::unique_ptr<Node> self = std::move(*place);
  siblings.erase(place);
  if (_parent) ++_parent->_changes;
  return self;
}

void Node::SetParent(Node* parent, bool keepWorldPlace) {
  if (_destroyed || (parent && parent == _parent)) return;
  for (const Node* above = parent; above; above = above->_parent) {
    if (above == this) {
      Log::Error("{0} can't be put below itself", Path());
      return;
    }
  }
  const Vector3 position = Position(), scale = WorldScale();
  const platform::Rotation rotation = WorldRotation();
  Hang(Detach(), parent);
  if (keepWorldPlace) SetWorldPlace(position, rotation, scale);
  UpdateActive();
}

void Node::KeepAlive() {
  if (_destroyed) return;
  const Vector3 position = Position(), scale = WorldScale();
  const platform::Rotation rotation = WorldRotation();
  std::unique_ptr<Node> self = Detach();
  _parent = nullptr;
  _scene = &Scene::Kept();
  _scene->Roots.push_back(std::move(self));
  SetWorldPlace(position, rotation, scale);
  UpdateActive();
}

int Node::SiblingIndex() const {
  const auto& siblings = _parent ? _parent->_children : InScene().Roots;
  const auto place =
      std::find_if(siblings.begin(), siblings.end(), [&](auto& one) { return one.get() == this; });
  return place == siblings.end() ? -1 : static_cast<int>(place - siblings.begin());
}

void Node::SetSiblingIndex(std::size_t index) {
  if (_destroyed) return;
  auto& siblings = _parent ? _parent->_children : _scene->Roots;
  if (siblings[std::min(index, siblings.size() - 1)].get() == this) return;
  std::unique_ptr<Node> self = Detach();
  siblings.insert(siblings.begin() + std::min(index, siblings.size()), std::move(self));
}

const Node& Node::Top() const {
  const Node* top = this;
  while (top->_parent) top = top->_parent;
  return *top;
}

const Scene& Node::InScene() const {
  const Scene* const scene = Top()._scene;
  return scene ? *scene : Scene::Kept();
}

std::string Node::Path() const {
  return _parent ? _parent->Path() + "/" + Name : Name;
}

Node* Node::Find(std::string_view path) const {
  const std::size_t slash = path.find('/');
  const std::string_view name = path.substr(0, slash);
  for (const auto& child : _children) {
    if (child->Name != name) continue;
    if (slash == std::string_view::npos) return child.get();
    if (Node* found = child->Find(path.substr(slash + 1))) return found;
  }
  return nullptr;
}

const std::vector<Node*>& Node::Roots() {
  static std::vector<Node*>& roots = *new std::vector<Node*>;
  roots.clear();
  const auto add = [&](const Scene& scene) {
    for (const auto& root : scene.Roots) roots.push_back(root.get());
  };
  for (const auto& scene : Scene::Loaded()) add(*scene);
  add(Scene::Kept());
  return roots;
}

namespace {

template <class Test>
Node* FindActive(Node& node, const Test& test) {
  if (!node.IsActive()) return nullptr;
  if (test(node)) return &node;
  for (const auto& child : node.Children()) {
    if (Node* found = FindActive(*child, test)) return found;
  }
  return nullptr;
}

}  // namespace

Node* Node::FindByName(std::string_view path) {
  const std::size_t slash = path.find('/');
  const std::string_view name = path.substr(0, slash);
  Node* wanted = nullptr;
  const auto leadsThere = [&](Node& node) {
    if (node.Name == name)
      wanted = slash == std::string_view::npos ? &node : node.Find(path.substr(slash + 1));
    return wanted != nullptr;
  };
  for (Node* root : Roots()) {
    if (FindActive(*root, leadsThere)) return wanted;
  }
  return nullptr;
}

Node* Node::FindByTag(std::string_view tag) {
  for (Node* root : Roots()) {
    if (Node* found = FindActive(*root, [&](const Node& node) { return node.Tag == tag; })) return found;
  }
  return nullptr;
}

// ---------------------------------------------------------------- place

Vector3 Node::AnchorPoint() const {
  if (!Rect || !_parent || !_parent->Rect) return Vector3(0);
  const Vector2 between = glm::mix(Rect->AnchorMin, Rect->AnchorMax, Rect->Pivot);
  return Vector3((between - _parent->Rect->Pivot) * _parent->Size(), 0);
}

Vector3 Node::LocalPosition() const {
  return Rect ? _position + AnchorPoint() : _position;
}

void Node::SetLocalPosition(Vector3 position) {
  _position = Rect ? position - AnchorPoint() : position;
}

Vector2 Node::Size() const {
  if (!Rect) return Vector2(0);
  const Vector2 stretch = Rect->AnchorMax - Rect->AnchorMin;
  // Most rectangles have a size of their own and need not ask upwards.
  if (stretch == Vector2(0) || !_parent) return Rect->SizeDelta;
  return Rect->SizeDelta + stretch * _parent->Size();
}

void Node::SetSize(Vector2 size) {
  if (Rect) Rect->SizeDelta += size - Size();
}

void Node::SetOffsets(Vector2 min, Vector2 max) {
  if (!Rect) return;
  Rect->SizeDelta = max - min;
  _position = Vector3(glm::mix(min, max, Rect->Pivot), _position.z);
}

std::array<Vector3, 4> Node::Corners() const {
  const Vector2 min = RectMin(), max = min + Size();
  const Matrix toWorld = WorldMatrix();
  const auto at = [&](float x, float y) { return Vector3(toWorld * Color(x, y, 0, 1)); };
  return {at(min.x, min.y), at(max.x, min.y), at(max.x, max.y), at(min.x, max.y)};
}

Matrix Node::LocalMatrix() const {
  Matrix matrix = glm::mat4_cast(Rotation);
  matrix[0] *= Scale.x;
  matrix[1] *= Scale.y;
  matrix[2] *= Scale.z;
  matrix[3] = glm::vec4(LocalPosition(), 1);
  return matrix;
}

Matrix Node::WorldMatrix() const {
  if (!_parent) return LocalMatrix();
  Matrix matrix = _parent->WorldMatrix();
  matrix[3] = matrix * glm::vec4(LocalPosition(), 1);
  // Few things are turned, and that takes longest.
  if (Rotation != platform::Rotation(1, 0, 0, 0)) matrix = matrix * glm::mat4_cast(Rotation);
  matrix[0] *= Scale.x;
  matrix[1] *= Scale.y;
  matrix[2] *= Scale.z;
  return matrix;
}

Rotation Node::WorldRotation() const {
  return _parent ? _parent->WorldRotation() * Rotation : Rotation;
}

void Node::SetWorldRotation(const platform::Rotation& rotation) {
  Rotation = _parent ? glm::inverse(_parent->WorldRotation()) * rotation : rotation;
}

Vector3 Node::WorldScale() const {
  return _parent ? _parent->WorldScale() * Scale : Scale;
}

void Node::SetWorldPlace(Vector3 position, const platform::Rotation& rotation, Vector3 scale) {
  const Vector3 above = _parent ? _parent->WorldScale() : Vector3(1);
  // Below something without a size the own one can't be kept.
  for (int axis = 0; axis < 3; ++axis) {
    if (above[axis] != 0) Scale[axis] = scale[axis] / above[axis];
  }
  SetWorldRotation(rotation);
  SetPosition(position);
}

Vector3 Node::ToWorld(Vector3 local) const {
  for (const Node* node = this; node; node = node->_parent) {
    local = node->Rotation * (local * node->Scale) + node->LocalPosition();
  }
  return local;
}

Vector3 Node::ToLocal(Vector3 world) const {
  const Vector3 there = (_parent ? _parent->ToLocal(world) : world) - LocalPosition();
  const Vector3 turned = glm::inverse(Rotation) * there;
  // Something scaled to nothing has no inside: every point of it is its middle.
  return {Scale.x == 0 ? 0 : turned.x / Scale.x, Scale.y == 0 ? 0 : turned.y / Scale.y,
          Scale.z == 0 ? 0 : turned.z / Scale.z};
}

Vector3 Node::Position() const {
  const Vector3 position = LocalPosition();
  return _parent ? _parent->ToWorld(position) : position;
}

void Node::SetPosition(Vector3 world) {
  SetLocalPosition(_parent ? _parent->ToLocal(world) : world);
}

// ---------------------------------------------------------------- layers

static std::vector<std::string>& layers = *new std::vector<std::string>{"Default"};

int LayerNumber(std::string_view name) {
  const auto found = std::find(layers.begin(), layers.end(), name);
  if (found != layers.end()) return static_cast<int>(found - layers.begin());
  if (layers.size() == 32) {
    Log::Error("No room for the layer {0}: there are 32 already", name);
    return 0;
  }
  layers.emplace_back(name);
  return static_cast<int>(layers.size()) - 1;
}

std::string_view LayerName(int number) {
  return number >= 0 && number < static_cast<int>(layers.size()) ? std::string_view(layers[number])
                                                                 : std::string_view();
}

}  // namespace nimbrel::platform
