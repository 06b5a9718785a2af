#pragma once
#include <cstdint>
#include <memory>
#include <string>

#include "platform/picture/GpuNames.h"
#include "platform/picture/Picture.h"

namespace nimbrel::platform {

// How it is read between its texels, and beyond its edges.
enum class Filter { Bilinear, Point };
enum class Wrap { Clamp, Repeat };

// A picture that can be drawn. Its colours are multiplied by their alpha, so that edges blend cleanly;
// whoever writes texels uses Set, which does that.
class Texture {
 public:
  std::string Name;
  platform::Filter Filter = Filter::Bilinear;
  platform::Wrap Wrap = Wrap::Clamp;
  // Also holds itself in smaller sizes, for pictures that are often drawn smaller than they are.
  bool HasMipmaps = false;

  Texture() = default;
  Texture(int width, int height) : _texels(width, height) {}
  // Takes a picture with ordinary colours.
  explicit Texture(Picture picture);
  virtual ~Texture() = default;
  Texture(const Texture&) = delete;
  Texture& operator=(const Texture&) = delete;

  virtual int Width() const { return _texels.Width; }
  virtual int Height() const { return _texels.Height; }
  virtual bool IsRedOnly() const { return false; }
  Vector2 Size() const { return Vector2(Width(), Height()); }

  // Shows with the next frame. Outside the picture nothing happens.
  void Set(int x, int y, const Color& color);
  // Puts a picture into this one, its lower left corner at a place.
  void Put(int x, int y, const Picture& picture);
  const Picture& Texels() const { return _texels; }

  // Changes whenever the content does.
  std::uint64_t Content() const { return _content; }

 protected:
  friend class Gpu;
  void Touch(int fromRow, int toRow);

  Picture _texels;
  mutable std::uint64_t _content = UniqueNumber();
  // Only these rows travel to the graphics processor.
  mutable int _touchedFrom = 0, _touchedTo = 0;
  mutable GpuNames _names{GpuNames::Kind::Texture};
};

// A texture that cameras and command buffers draw into.
class RenderTexture : public Texture {
 public:
  // Masks need red alone, which takes a quarter of the memory.
  enum class Channels { All, Red };
  // With a depth buffer, models inside hide each other; flat pictures need none.
  RenderTexture(int width, int height, bool hasDepth = false, Channels channels = Channels::All);

  int Width() const override { return _width; }
  int Height() const override { return _height; }
  bool HasDepth() const { return _hasDepth; }
  bool IsRedOnly() const override { return _channels == Channels::Red; }

 private:
  friend class Gpu;
  int _width, _height;
  bool _hasDepth;
  Channels _channels;
  mutable GpuNames _targetNames{GpuNames::Kind::Target};
};

}  // namespace nimbrel::platform
