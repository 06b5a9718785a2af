/*
 * Keeps the texels of a picture multiplied by their alpha and notes which rows have changed. The
 * constructor, Set and Put convert with Multiplied; Set and Put then call Touch, which widens the
 * span of waiting rows and gives the content a new number.
 */
#include "platform/picture/Texture.h"

#include <algorithm>

namespace nimbrel::platform {

static Texel Multiplied(Texel texel) {
  // Adding 127 rounds to the nearest: 200 at alpha 128 gives 25727 / 255, so 100.
  const auto part = [&](int channel) { return static_cast<std::uint8_t>((channel * texel.A + 127) / 255); };
  return {part(texel.R), part(texel.G), part(texel.B), texel.A};
}

Texture::Texture(Picture picture) : _texels(std::move(picture)) {
  for (Texel& texel : _texels.Texels) texel = Multiplied(texel);
}

void Texture::Touch(int fromRow, int toRow) {
  // An empty span means that nothing waits. Otherwise the two are joined with all between: 2 to 3
  // and 10 to 12 become 2 to 12.
  if (_touchedFrom >= _touchedTo) {
    _touchedFrom = fromRow;
    _touchedTo = toRow;
  } else {
    _touchedFrom = std::min(_touchedFrom, fromRow);
    _touchedTo = std::max(_touchedTo, toRow);
  }
  _content = UniqueNumber();
}

void Texture::Set(int x, int y, const Color& color) {
  if (x < 0 || y < 0 || x >= _texels.Width || y >= _texels.Height) return;
  _texels.At(x, y) = Multiplied(Texel::Of(color));
  Touch(y, y + 1);
}

void Texture::Put(int x, int y, const Picture& picture) {
  // Cuts off what lies outside: at x = -3 the first three columns are skipped.
  const int fromX = std::max(0, -x), toX = std::min(picture.Width, _texels.Width - x);
  const int fromY = std::max(0, -y), toY = std::min(picture.Height, _texels.Height - y);
  if (fromX >= toX || fromY >= toY) return;
  for (int row = fromY; row < toY; ++row) {
    std::transform(&picture.At(fromX, row), &picture.At(fromX, row) + (toX - fromX),
                   &_texels.At(x + fromX, y + row), Multiplied);
  }
  Touch(y + fromY, y + toY);
}

RenderTexture::RenderTexture(int width, int height, bool hasDepth, Channels channels)
    : _width(std::max(width, 1)), _height(std::max(height, 1)), _hasDepth(hasDepth), _channels(channels) {}

}  // namespace nimbrel::platform
