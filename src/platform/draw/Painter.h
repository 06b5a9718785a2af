#pragma once
#include <array>
#include <memory>
#include <vector>

#include "platform/draw/DrawList.h"

namespace nimbrel::platform {

class Camera;
class Node;
class Sprite;

// Handed to components when the picture is made (Component::OnDraw, OnDrawTree). Places are in the units of
// the component's object, colours are ordinary ones.
class Painter {
 public:
  // --- for OnDrawTree: how the object and everything below it are drawn
  void Fade(float alpha) { _state.Alpha *= alpha; }
  // Nothing outside this rectangle is drawn.
  void Clip(Vector2 min, Vector2 max);
  // Leaves it all out.
  void Skip() { _isSkipped = true; }
  // Whether the object, or something below it, is the one at which this part of the picture begins.
  bool BeginsAt(const Node& node) const { return !_top || _top == &node; }

  // --- for OnDraw
  const Matrix& ToWorld() const { return _state.ToWorld; }
  // Null for what lies on the screen itself.
  const platform::Camera* Camera() const { return _camera; }
  // Whether the object is part of a canvas.
  bool IsInterface() const { return _isInterface; }

  // How the following is drawn. Values beat those of the material. Without a shader only "_Color" counts,
  // which tints it.
  void Use(std::shared_ptr<const Material> material, const PropertyBlock* values = nullptr);
  static const std::shared_ptr<const Texture>& White();
  void Rectangle(Vector2 min, Vector2 max, const Color& color);
  void Rectangle(Vector2 min, Vector2 max, const std::shared_ptr<const Texture>& texture, Vector2 uvMin,
                 Vector2 uvMax, const Color& color);
  void Picture(Vector2 min, Vector2 max, const platform::Sprite& sprite, const Color& color);
  // Stretches the middle and keeps the borders; `scale` is the size of a texel.
  void SlicedPicture(Vector2 min, Vector2 max, const platform::Sprite& sprite, float scale,
                     const Color& color);
  void TiledPicture(Vector2 min, Vector2 max, const platform::Sprite& sprite, float scale,
                    const Color& color);
  // The part of it that the hand of a clock has passed, 0..1.
  void RadialPicture(Vector2 min, Vector2 max, const std::shared_ptr<const Texture>& texture, Vector2 uvMin,
                     Vector2 uvMax, float share, const Color& color);
  // From the atlas of letters, see LetterAtlas::Edge; softness 0 is sharp. What is drawn around or below a
  // shape leaves out what that shape covers, so that nothing shows through when all of it fades.
  struct LetterEdge {
    float Edge, Softness = 0;
    // The edge of the shape in front, 0 for none, its alpha, and how far away the atlas has it.
    float FrontEdge = 0, FrontAlpha = 1;
    Vector2 FrontUv{0};
  };
  void Letter(Vector2 min, Vector2 max, Vector2 uvMin, Vector2 uvMax, const Color& color,
              const LetterEdge& edge);

  // Any four corners, already in the world; Color is from Pack. For letters the texture is null.
  using Vertex = DrawList::Vertex;
  void Quad(const std::array<Vertex, 4>& corners, const std::shared_ptr<const Texture>& texture);
  // Fades with the groups above. One that adds its light to what lies behind has no alpha of its own.
  std::uint32_t Pack(const Color& color, bool addsLight = false) const;

  // With the bones' places in the world; empty for a mesh that doesn't bend.
  void Model(const std::shared_ptr<const Mesh>& mesh, const Matrix& toWorld,
             const std::vector<Matrix>& bones);

 private:
  friend class Drawing;
  friend class CommandBuffer;

  struct State {
    Matrix ToWorld{1};
    float Alpha = 1;
    int Edges = 0;
  };
  // What lies on the positive side is drawn.
  struct Edge {
    Vector2 Normal;
    float Offset;
    float At(const Vector3& point) const { return glm::dot(Normal, Vector2(point)) + Offset; }
  };

  explicit Painter(DrawList& list) : _list(list), _values(list.NextValues) { _values.clear(); }
  // What follows goes into this target. Without a clear it may go on with the pass before.
  void Begin(std::shared_ptr<RenderTexture> target, bool clearsColor, bool clearsDepth,
             const Color& background);
  void Look(const Matrix& toClip, const platform::Camera* camera);
  bool IsOutside(const Vector3* points, int count) const;
  void Open(const std::shared_ptr<const Texture>& image);
  void PushClipped(const std::array<Vertex, 4>& corners);

  DrawList& _list;
  State _state;
  std::array<Edge, 16> _edges;
  const Node* _top = nullptr;
  const platform::Camera* _camera = nullptr;
  bool _isInterface = false, _isSkipped = false;
  std::uint32_t _toClip = 0;

  std::shared_ptr<const platform::Material> _material;
  std::vector<DrawList::Value>& _values;
  Color _tint{1};
  // The next quad can't join the draw before.
  bool _isNew = true;
};

}  // namespace nimbrel::platform
