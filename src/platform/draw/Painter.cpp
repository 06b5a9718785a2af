/*
 * Turns calls for rectangles, letters, pictures and meshes into the passes, draws, vertices,
 * values and matrices of a draw list. A pass has to be begun before anything is drawn, since each
 * new draw is counted in the last pass. Quads are tested against the clip edges, then join the
 * last draw or open a new one, and are cut if an edge crosses them; a mesh gets a draw of its own.
 * Tint and alpha go into a colour when it is packed, so Use and Fade have to come before the shape
 * they are meant for.
 */
#include "platform/draw/Painter.h"

#include <algorithm>
#include <cmath>

#include "platform/draw/Mesh.h"
#include "platform/objects/Node.h"
#include "platform/picture/Sprite.h"

namespace nimbrel::platform {

// ---------------------------------------------------------------- the frame

void Painter::Begin(std::shared_ptr<RenderTexture> target, bool clearsColor, bool clearsDepth,
                    const Color& background) {
  // Set even when the pass before goes on, so that the next quad doesn't join a draw from before
  // this call.
  _isNew = true;
  const bool goesOn =
      !_list.Passes.empty() && !clearsColor && !clearsDepth && _list.Passes.back().Target == target;
  if (goesOn) return;
  // The pass begins at the number of draws so far and counts none yet. Its draws lie side by side
  // in the list, because new ones are put at the end and counted in the last pass.
  _list.Passes.push_back({std::move(target), clearsColor, clearsDepth, background,
                          static_cast<std::uint32_t>(_list.Draws.size()), 0});
}

void Painter::Look(const Matrix& toClip, const platform::Camera* camera) {
  _isNew = true;
  _camera = camera;
  // Clip edges, fades and the place of the view before don't carry over.
  _state = State();
  _toClip = static_cast<std::uint32_t>(_list.Matrices.size());
  _list.Matrices.push_back(toClip);
}

// ---------------------------------------------------------------- groups

void Painter::Clip(Vector2 min, Vector2 max) {
  // A rectangle takes four of the 16 edges, so four rectangles can be in force at once and a
  // further one is left out.
  if (_state.Edges + 4 > static_cast<int>(_edges.size())) return;
  const Vector2 corners[] = {min, {max.x, min.y}, max, {min.x, max.y}};
  const Vector2 middle(_state.ToWorld * Color((min + max) * 0.5f, 0, 1));
  for (int i = 0; i < 4; ++i) {
    // The edges are kept in the world, where the corners of quads are compared with them. A later
    // change of ToWorld doesn't move them.
    const Vector2 from(_state.ToWorld * Color(corners[i], 0, 1));
    const Vector2 along = Vector2(_state.ToWorld * Color(corners[(i + 1) % 4], 0, 1)) - from;
    Vector2 normal(-along.y, along.x);
    // Turned or mirrored, the inside is still where the middle is.
    if (glm::dot(normal, middle - from) < 0) normal = -normal;
    // The offset makes At zero on the line itself. For the left edge at x = 2 of a rectangle one
    // unit high, the normal is (1, 0) and the offset -2, so a point at x = 5 gives 3, which is
    // inside. The normal is as long as the edge; that changes neither the sign nor the ratio used
    // for cutting.
    _edges[_state.Edges++] = {normal, -glm::dot(normal, from)};
  }
}

// True when all the points lie on or beyond one and the same edge. Points beyond different edges
// give false, so false doesn't prove that something can be seen.
bool Painter::IsOutside(const Vector3* points, int count) const {
  for (int i = 0; i < _state.Edges; ++i) {
    if (std::all_of(points, points + count, [&](const Vector3& point) { return _edges[i].At(point) <= 0; }))
      return true;
  }
  return false;
}

// ---------------------------------------------------------------- materials

void Painter::Use(std::shared_ptr<const platform::Material> material, const PropertyBlock* values) {
  static const Property color("_Color");
  _values.clear();
  _tint = Color(1);
  if (!material || !material->Shader) {
    // The block's colour wins over the material's, and white stays when neither has one. The tint
    // ends up in the vertices and not in the values, so quads of different tints can still share a
    // draw.
    const PropertyBlock* const own = values && values->Has(color) ? values : material.get();
    if (own && own->Has(color)) _tint = own->GetVector(color);
    _material = nullptr;
    return;
  }
  _material = std::move(material);
  const auto add = [&](const PropertyBlock& block) {
    for (const auto& entry : block.Entries()) {
      const auto isSame = [&](const DrawList::Value& value) { return value.Name == entry.Name; };
      if (std::none_of(_values.begin(), _values.end(), isSame))
        _values.push_back({entry.Name, entry.Value, entry.Texture});
    }
  };
  // The block has to go first: add skips a name that is already there, so in the other order the
  // material would win.
  if (values) add(*values);
  add(*_material);
}

const std::shared_ptr<const Texture>& Painter::White() {
  // Made at the first call and never deleted, so it can still be used while other statics are
  // destroyed at exit.
  static const std::shared_ptr<const Texture>& white = *new std::shared_ptr<const Texture>(
      std::make_shared<Texture>(platform::Picture(4, 4, {255, 255, 255, 255})));
  return white;
}

// Sees to it that the last draw is one that the next quad belongs to. Joining needs the same
// material, equal values in the same order and images that don't conflict; a draw with a mesh is
// not joined.
void Painter::Open(const std::shared_ptr<const Texture>& image) {
  const auto isSame = [](const DrawList::Value& a, const DrawList::Value& b) {
    return a.Name == b.Name && a.Number == b.Number && a.Texture == b.Texture;
  };
  if (!_isNew && !_list.Draws.empty()) {
    DrawList::Draw& last = _list.Draws.back();
    const auto lastValues = _list.Values.begin() + last.FirstValue;
    // A missing image fits any other, so letters and pictures can share a draw, which takes the
    // first image that comes along. The images A, none, A make one draw; A, none, B make two.
    if (!last.Mesh && last.Material == _material.get() &&
        (!image || !last.Image || last.Image == image.get()) &&
        std::equal(_values.begin(), _values.end(), lastValues, lastValues + last.ValueCount, isSame)) {
      if (image && !last.Image) {
        last.Image = image.get();
        _list.Kept.push_back(image);
      }
      return;
    }
  }
  _isNew = false;
  // Draws hold bare pointers. Kept shares the ownership, so that the caller may let go of its own
  // before the list is used.
  if (image) _list.Kept.push_back(image);
  if (_material) _list.Kept.push_back(_material);
  // Vertices come in fours, so a draw begins at their count divided by 4: after 12 vertices its
  // first quad is number 3.
  _list.Draws.push_back({_material.get(), image.get(), nullptr,
                         static_cast<std::uint32_t>(_list.Vertices.size() / 4), 0,
                         static_cast<std::uint32_t>(_list.Values.size()),
                         static_cast<std::uint32_t>(_values.size()), _toClip, 0});
  // Copied, because the next Use clears _values. FirstValue was taken before this, while the size
  // was still the place of the first one.
  _list.Values.insert(_list.Values.end(), _values.begin(), _values.end());
  ++_list.Passes.back().DrawCount;
}

// ---------------------------------------------------------------- quads

std::uint32_t Painter::Pack(const Color& own, bool addsLight) const {
  const Color color = own * _tint;
  const float alpha = glm::clamp(color.a * _state.Alpha, 0.0f, 1.0f) * 255;
  const auto part = [&](float channel) {
    // The channels are multiplied by alpha here: full red at alpha 0.5 gives 127.5, and both the
    // red and the alpha byte become 128.
    return static_cast<std::uint32_t>(glm::clamp(channel, 0.0f, 1.0f) * alpha + 0.5f);
  };
  const std::uint32_t packed = part(color.r) | part(color.g) << 8 | part(color.b) << 16;
  // With addsLight the alpha byte stays 0, but the channels are already scaled, so a fade weakens
  // the light too.
  return addsLight ? packed : packed | static_cast<std::uint32_t>(alpha + 0.5f) << 24;
}

// The letter bytes are taken from the first vertex unmixed; Letter gives all four corners the same
// ones.
static DrawList::Vertex Between(const DrawList::Vertex& a, const DrawList::Vertex& b, float t) {
  DrawList::Vertex between = a;
  between.Position = glm::mix(a.Position, b.Position, t);
  between.Uv = glm::mix(a.Uv, b.Uv, t);
  const auto mix = [&](int from, int to) { return static_cast<int>(std::lround(from + (to - from) * t)); };
  between.PlaceX = static_cast<std::uint16_t>(mix(a.PlaceX, b.PlaceX));
  between.PlaceY = static_cast<std::uint16_t>(mix(a.PlaceY, b.PlaceY));
  between.Color = 0;
  // Each byte is mixed by itself, as a mix of the whole number would carry from one channel into
  // the next. From 200 to 100 at 0.25 gives 175.
  for (int shift = 0; shift < 32; shift += 8) {
    const int channel = mix(a.Color >> shift & 255, b.Color >> shift & 255);
    between.Color |= static_cast<std::uint32_t>(channel) << shift;
  }
  return between;
}

// Cuts the shape along one edge after another, each round reading polygon and writing cut. Open
// has to come first, because the quads are counted in the last draw.
void Painter::PushClipped(const std::array<Vertex, 4>& corners) {
  // A convex shape gains at most one corner from each edge, so four and one for each of the edges
  // are enough.
  std::array<Vertex, 4 + std::tuple_size_v<decltype(_edges)>> polygon, cut;
  std::copy(corners.begin(), corners.end(), polygon.begin());
  std::size_t count = 4;
  for (int edge = 0; edge < _state.Edges; ++edge) {
    std::size_t left = 0;
    for (std::size_t i = 0; i < count; ++i) {
      const Vertex &from = polygon[i], &to = polygon[(i + 1) % count];
      const float a = _edges[edge].At(from.Position), b = _edges[edge].At(to.Position);
      if (a >= 0) cut[left++] = from;
      // At changes evenly along a side, so the crossing lies at a / (a - b): with a = 3 and b = -1
      // that is three quarters of the way. Only one of the two is negative, so the divisor can't
      // be 0.
      if ((a >= 0) != (b >= 0)) cut[left++] = Between(from, to, a / (a - b));
    }
    std::swap(polygon, cut);
    count = left;
    // Nothing with an area is left. The draw that Quad opened stays in the list, even with a count
    // of 0.
    if (count < 3) return;
  }
  // A fan around corner 0, two triangles to a quad. Five corners give 0 1 2 3 and 0 3 4 4, where
  // the repeated corner makes a quad of the single triangle.
  for (std::size_t i = 1; i + 1 < count; i += 2) {
    const Vertex& last = polygon[std::min(i + 2, count - 1)];
    _list.Vertices.insert(_list.Vertices.end(), {polygon[0], polygon[i], polygon[i + 1], last});
    ++_list.Draws.back().Count;
  }
}

// A quad wholly beyond one edge is dropped before Open, so it leaves no draw behind. The corners
// have to follow the outline, since cutting takes neighbours as the ends of a side.
void Painter::Quad(const std::array<Vertex, 4>& corners, const std::shared_ptr<const Texture>& texture) {
  bool isWhole = true;
  for (int i = 0; i < _state.Edges; ++i) {
    int inside = 0;
    for (const Vertex& corner : corners) inside += _edges[i].At(corner.Position) >= 0;
    if (inside == 0) return;
    isWhole = isWhole && inside == 4;
  }
  Open(texture);
  if (!isWhole) return PushClipped(corners);
  _list.Vertices.insert(_list.Vertices.end(), corners.begin(), corners.end());
  ++_list.Draws.back().Count;
}

namespace {

// An upright rectangle of the object's own plane, and the part that it shows.
struct Piece {
  Vector2 Min, Max, UvMin, UvMax;
  // Shares of the whole shape, which CornersOf clamps to 0..1. Letter puts the atlas place of the
  // shape in front here instead.
  Vector2 PlaceMin{0}, PlaceMax{1};
};

// Goes lower left, lower right, upper right, upper left. The sides are the matrix's x and y axes
// times the size, which holds for a matrix without perspective.
std::array<DrawList::Vertex, 4> CornersOf(const Piece& piece, const Matrix& toWorld, std::uint32_t color) {
  const Vector3 origin(toWorld * Color(piece.Min, 0, 1));
  const Vector3 right = Vector3(toWorld[0]) * (piece.Max.x - piece.Min.x);
  const Vector3 up = Vector3(toWorld[1]) * (piece.Max.y - piece.Min.y);
  const auto place = [](float value) {
    // Spreads 0..1 over 16 bits and rounds: 0.5 becomes 32768.
    return static_cast<std::uint16_t>(glm::clamp(value, 0.0f, 1.0f) * 65535 + 0.5f);
  };
  const std::uint16_t left = place(piece.PlaceMin.x), low = place(piece.PlaceMin.y);
  const std::uint16_t far = place(piece.PlaceMax.x), high = place(piece.PlaceMax.y);
  return {{{origin, piece.UvMin, color, left, low, 0, 0},
           {origin + right, {piece.UvMax.x, piece.UvMin.y}, color, far, low, 0, 0},
           {origin + right + up, piece.UvMax, color, far, high, 0, 0},
           {origin + up, {piece.UvMin.x, piece.UvMax.y}, color, left, high, 0, 0}}};
}

}  // namespace

void Painter::Rectangle(Vector2 min, Vector2 max, const Color& color) {
  Rectangle(min, max, nullptr, Vector2(0), Vector2(1), color);
}

void Painter::Rectangle(Vector2 min, Vector2 max, const std::shared_ptr<const Texture>& texture,
                        Vector2 uvMin, Vector2 uvMax, const Color& color) {
  // White instead of null, because null is what letters pass.
  Quad(CornersOf({min, max, uvMin, uvMax}, _state.ToWorld, Pack(color)), texture ? texture : White());
}

void Painter::Picture(Vector2 min, Vector2 max, const platform::Sprite& sprite, const Color& color) {
  Quad(CornersOf({min, max, sprite.UvMin(), sprite.UvMax()}, _state.ToWorld, Pack(color)), sprite.Texture);
}

void Painter::Letter(Vector2 min, Vector2 max, Vector2 uvMin, Vector2 uvMax, const Color& color,
                     const LetterEdge& edge) {
  const Piece piece{min, max, uvMin, uvMax, uvMin + edge.FrontUv, uvMax + edge.FrontUv};
  auto corners = CornersOf(piece, _state.ToWorld, Pack(color));
  // Doesn't clamp, so Edge, Softness and FrontEdge have to be within 0..1 already. FrontAlpha is
  // clamped below, after the groups' fade.
  const auto byte = [](float share) { return static_cast<std::uint8_t>(share * 255 + 0.5f); };
  for (Vertex& corner : corners) {
    corner.Edge = byte(edge.Edge);
    corner.Softness = byte(edge.Softness);
    corner.FrontEdge = byte(edge.FrontEdge);
    corner.FrontAlpha = byte(glm::clamp(edge.FrontAlpha * _state.Alpha, 0.0f, 1.0f));
  }
  Quad(corners, nullptr);
}

void Painter::SlicedPicture(Vector2 min, Vector2 max, const platform::Sprite& sprite, float scale,
                            const Color& color) {
  const Vector2 size = max - min;
  // Borders that don't fit shrink together.
  const Vector2 borders = (sprite.BorderMin + sprite.BorderMax) * scale;
  // Borders of 30 in a width of 20 give 20 / 30. Both directions take the smaller share, so the
  // corners keep their proportions.
  const float shrink =
      std::min({1.0f, borders.x > 0 ? size.x / borders.x : 1, borders.y > 0 ? size.y / borders.y : 1});
  const Vector2 from = sprite.BorderMin * scale * shrink, to = size - sprite.BorderMax * scale * shrink;
  // The cuts in the shape, matched by index with those in the sheet below. Shrunken borders still
  // show all their texels, only smaller.
  const Vector2 at[] = {min, min + from, min + to, max};
  const Vector2 texel[] = {sprite.Min, sprite.Min + sprite.BorderMin,
                           sprite.Min + sprite.Size - sprite.BorderMax, sprite.Min + sprite.Size};
  const Vector2 sheet = sprite.Texture->Size();
  const std::uint32_t packed = Pack(color);
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      const Vector2 low(at[column].x, at[row].y), high(at[column + 1].x, at[row + 1].y);
      // A missing border, or a middle that the borders have used up, leaves an empty row or
      // column. Skipping it also keeps a size of 0 out of the divisions below.
      if (low.x >= high.x || low.y >= high.y) continue;
      const Piece piece{low,
                        high,
                        Vector2(texel[column].x, texel[row].y) / sheet,
                        Vector2(texel[column + 1].x, texel[row + 1].y) / sheet,
                        (low - min) / size,
                        (high - min) / size};
      Quad(CornersOf(piece, _state.ToWorld, packed), sprite.Texture);
    }
  }
}

void Painter::TiledPicture(Vector2 min, Vector2 max, const platform::Sprite& sprite, float scale,
                           const Color& color) {
  const Vector2 size = max - min;
  // Not without end, whatever the numbers say.
  const Vector2 tile = glm::max(sprite.Size * scale, glm::max(size / 200.0f, Vector2(0.001f)));
  const std::uint32_t packed = Pack(color);
  const Vector2 uvMin = sprite.UvMin(), uvSize = sprite.UvMax() - uvMin;
  for (float y = 0; y < size.y; y += tile.y) {
    for (float x = 0; x < size.x; x += tile.x) {
      // The last tile is cut to the room left, and its part of the sprite by the same share. A
      // width of 2.5 with tiles of 1 ends in a half tile that shows half the sprite.
      const Vector2 at(x, y), part = glm::min(tile, size - at);
      const Piece piece{min + at,  min + at + part,   uvMin, uvMin + uvSize * part / tile,
                        at / size, (at + part) / size};
      Quad(CornersOf(piece, _state.ToWorld, packed), sprite.Texture);
    }
  }
}

void Painter::RadialPicture(Vector2 min, Vector2 max, const std::shared_ptr<const Texture>& texture,
                            Vector2 uvMin, Vector2 uvMax, float share, const Color& color) {
  const std::uint32_t packed = Pack(color);
  const auto at = [&](Vector2 place) -> Vertex {
    return {Vector3(_state.ToWorld * platform::Color(glm::mix(min, max, place), 0, 1)),
            glm::mix(uvMin, uvMax, place),
            packed,
            static_cast<std::uint16_t>(place.x * 65535 + 0.5f),
            static_cast<std::uint16_t>(place.y * 65535 + 0.5f),
            0,
            0};
  };
  // Where the hand meets the edge.
  const auto edgeAt = [&](float turn) {
    // Turn 0 points up and goes clockwise, hence the sine for x. Dividing by the larger part
    // stretches the hand to the edge: an eighth of a turn lands on the corner (1, 1).
    const Vector2 hand(std::sin(turn * 6.2831853f), std::cos(turn * 6.2831853f));
    return at(0.5f + 0.5f * hand / std::max(std::abs(hand.x), std::abs(hand.y)));
  };
  // A quarter at a time, around its corner.
  for (float from = 0; from < share; from += 0.25f) {
    const float to = std::min(share, from + 0.25f);
    Quad({at(Vector2(0.5f)), edgeAt(from), edgeAt(std::min(from + 0.125f, to)), edgeAt(to)},
         texture ? texture : White());
  }
}

// ---------------------------------------------------------------- models

void Painter::Model(const std::shared_ptr<const Mesh>& mesh, const Matrix& toWorld,
                    const std::vector<Matrix>& bones) {
  _list.Kept.push_back(mesh);
  if (_material) _list.Kept.push_back(_material);
  const auto firstBone = static_cast<std::uint32_t>(_list.Bones.size());
  const std::size_t count = std::min(bones.size(), Mesh::MaxBones);
  for (std::size_t i = 0; i < count; ++i) {
    // Matrices are stored by columns, so the transposed one has the rows at hand. The fourth row
    // is left out, as it is 0 0 0 1 without perspective; that makes three vectors for each bone.
    const Matrix rows = glm::transpose(bones[i]);
    _list.Bones.insert(_list.Bones.end(), {rows[0], rows[1], rows[2]});
  }
  const auto main = std::find_if(_values.begin(), _values.end(),
                                 [](auto& value) { return value.Name == Property::MainTexture; });
  // For a mesh, the first bone vector and their number stand where other draws have the first quad
  // and the count. The last number is the place that toWorld takes just below. _isNew needn't be
  // set, as Open doesn't join a draw with a mesh.
  _list.Draws.push_back({_material.get(), main == _values.end() ? nullptr : main->Texture.get(), mesh.get(),
                         firstBone, static_cast<std::uint32_t>(3 * count),
                         static_cast<std::uint32_t>(_list.Values.size()),
                         static_cast<std::uint32_t>(_values.size()), _toClip,
                         static_cast<std::uint32_t>(_list.Matrices.size())});
  _list.Matrices.push_back(toWorld);
  _list.Values.insert(_list.Values.end(), _values.begin(), _values.end());
  ++_list.Passes.back().DrawCount;
}

}  // namespace nimbrel::platform
