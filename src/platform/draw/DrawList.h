#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "platform/draw/Material.h"

namespace nimbrel::platform {

class Mesh;

// What a frame draws, as plain data: made by a Painter, carried out by the Gpu. Only these two look inside.
struct DrawList {
  // A corner of a quad, in the world.
  struct Vertex {
    Vector3 Position;
    Vector2 Uv;
    // Red in the lowest byte, multiplied by alpha.
    std::uint32_t Color;
    // Where it lies in the quad that was asked for, 0..65535 to the right and up.
    std::uint16_t PlaceX, PlaceY;
    // Of letters, which are stored as distances from their edge: the distance that counts as the edge, and
    // the softness of the edge. An edge of 0 means an ordinary picture.
    std::uint8_t Edge, Softness;
    // Of the shape in front, which hides this: its edge and alpha. Place is then where the atlas has it.
    std::uint8_t FrontEdge = 0, FrontAlpha = 0;
  };
  static_assert(sizeof(Vertex) == 32);

  struct Value {
    Property Name;
    Color Number;
    std::shared_ptr<const platform::Texture> Texture;
  };

  // One call of the graphics processor.
  struct Draw {
    // Null draws plainly.
    const platform::Material* Material;
    // Null for quads without a picture, as letters are.
    const Texture* Image;
    // Null for quads.
    const platform::Mesh* Mesh;
    // Quads, or the rows of bone matrices that a mesh has, three for each bone.
    std::uint32_t First, Count;
    std::uint32_t FirstValue, ValueCount;
    // Of Matrices: the camera's, and the mesh's own.
    std::uint32_t ToClip, ToWorld;
  };

  // Everything that goes into one target without another one between.
  struct Pass {
    // Null for the screen.
    std::shared_ptr<RenderTexture> Target;
    bool ClearsColor, ClearsDepth;
    Color Background;
    std::uint32_t FirstDraw, DrawCount;
  };

  std::vector<Vertex> Vertices;
  std::vector<Value> Values;
  std::vector<Color> Bones;
  std::vector<Matrix> Matrices;
  std::vector<Draw> Draws;
  std::vector<Pass> Passes;
  // Of the next draw, while a Painter is at work.
  std::vector<Value> NextValues;
  // What the draws point at.
  std::vector<std::shared_ptr<const void>> Kept;

  // How much there is, so that what has come since can be taken back.
  struct Mark {
    std::size_t Vertices, Values, Bones, Matrices, Draws, Passes, Kept;
    std::uint32_t DrawsOfLastPass;
  };
  Mark Now() const {
    return {Vertices.size(), Values.size(), Bones.size(), Matrices.size(),
            Draws.size(),    Passes.size(), Kept.size(),  Passes.empty() ? 0 : Passes.back().DrawCount};
  }
  void TakeBack(const Mark& mark) {
    Vertices.resize(mark.Vertices);
    Values.erase(Values.begin() + static_cast<std::ptrdiff_t>(mark.Values), Values.end());
    Bones.resize(mark.Bones);
    Matrices.resize(mark.Matrices);
    Draws.erase(Draws.begin() + static_cast<std::ptrdiff_t>(mark.Draws), Draws.end());
    Passes.erase(Passes.begin() + static_cast<std::ptrdiff_t>(mark.Passes), Passes.end());
    Kept.resize(mark.Kept);
    if (!Passes.empty()) Passes.back().DrawCount = mark.DrawsOfLastPass;
  }

  void Clear() {
    Vertices.clear();
    Values.clear();
    NextValues.clear();
    Bones.clear();
    Matrices.clear();
    Draws.clear();
    Passes.clear();
    Kept.clear();
  }
};

}  // namespace nimbrel::platform
