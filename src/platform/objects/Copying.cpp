// Copies of objects, with all that is below them.
#include "platform/device/Log.h"
#include "platform/objects/ComponentTypes.h"
#include "platform/objects/Node.h"

namespace nimbrel::platform {

std::unique_ptr<Node> Node::CopyAsleep() const {
  if (const Node& top = Top(); top._isReleased) _takeUpAssets(top);
  Copies copies;
  struct Pair {
    const ComponentType* Type;
    const Component* From;
    Component* To;
  };
  std::vector<Pair> pairs;
  const auto copy = [&](const auto& self, const Node& from) -> std::unique_ptr<Node> {
    std::unique_ptr<Node> node(new Node);
    copies.Add(from, *node);
    node->Name = from.Name;
    node->Tag = from.Tag;
    node->Layer = from.Layer;
    node->Rotation = from.Rotation;
    node->Scale = from.Scale;
    node->Rect = from.Rect;
    node->_position = from._position;
    node->_activeSelf = from._activeSelf;
    for (const auto& component : from._components) {
      const ComponentType* type = ComponentType::Of(*component);
      if (!type) {
        Log::Error("{0}: a component of an unregistered type is not copied", from.Path());
        continue;
      }
      auto made = type->Make();
      made->_enabled = component->_enabled;
      copies.Add(*component, *made);
      pairs.push_back({type, component.get(), made.get()});
      node->Attach(std::move(made), type->Hooks);
    }
    for (const auto& child : from._children) node->Adopt(self(self, *child));
    return node;
  };
  auto root = copy(copy, *this);
  // When everything is there, so that references inside can point into the copy.
  for (const Pair& pair : pairs) pair.Type->CopyFields(*pair.From, *pair.To, copies);
  return root;
}

Node& Node::Copy(Node* parent) const {
  Node& copy = Hang(CopyAsleep(), parent);
  copy.Name += "(Clone)";
  copy.UpdateActive();
  return copy;
}

Node& Node::CopyAt(Vector3 worldPosition, Node* parent) const {
  Node& copy = Hang(CopyAsleep(), parent);
  copy.Name += "(Clone)";
  copy.SetPosition(worldPosition);
  copy.UpdateActive();
  return copy;
}

}  // namespace nimbrel::platform
