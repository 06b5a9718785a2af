#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/picture/Texture.h"

namespace nimbrel::platform {

class Sprite;

// A texture of pictures that lie in files. They are kept only until the graphics processor has them, and read
// again should it lose them.
class PictureSheet final : public Texture {
 public:
  PictureSheet(int width, int height) : _width(width), _height(height) {}
  int Width() const override { return _width; }
  int Height() const override { return _height; }

  // Null when it is gone.
  using Reader = std::function<std::shared_ptr<Picture>()>;
  // One that Resources knows by this path.
  static Reader FromFile(const std::string& path);

  // Without a reader the picture stays in memory. Around it the edge is repeated, so that neighbours don't
  // shine through when it is drawn small.
  void Add(int x, int y, int margin, const Picture& picture, Reader readAgain);
  // Tells what has come since the last time, or everything.
  void HandOver(bool everything, const std::function<void(int x, int y, const Picture& part)>& take) const;

  // As Sprite::Make does it.
  static std::shared_ptr<Sprite> MakeSprite(const Picture& picture, Reader readAgain);

 private:
  struct Part {
    int X, Y, Margin;
    Reader ReadAgain;
    Picture Texels;  // as they are drawn; empty once they are handed over
  };
  int _width, _height;
  mutable std::vector<Part> _parts;
};

}  // namespace nimbrel::platform
