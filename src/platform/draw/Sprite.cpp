#include "platform/draw/Sprite.h"

#include "platform/draw/Shelves.h"

namespace nimbrel::platform {
namespace {

constexpr int pageSize = 2048;
constexpr int largest = 640;
// Around each picture its edge is repeated, so that neighbours don't shine through when it is drawn small.
constexpr int margin = 4;

struct Page {
  std::weak_ptr<Texture> Shared;
  Shelves Free{pageSize, pageSize};
};
Page& page = *new Page;

Picture WithMargin(const Picture& picture) {
  Picture wide(picture.Width + 2 * margin, picture.Height + 2 * margin);
  for (int y = 0; y < wide.Height; ++y) {
    for (int x = 0; x < wide.Width; ++x) {
      wide.At(x, y) = picture.At(std::clamp(x - margin, 0, picture.Width - 1),
                                 std::clamp(y - margin, 0, picture.Height - 1));
    }
  }
  return wide;
}

}  // namespace

std::shared_ptr<Sprite> Sprite::Make(Picture picture) {
  if (picture.Width > largest || picture.Height > largest || picture.Texels.empty()) {
    auto own = std::make_shared<platform::Texture>(std::move(picture));
    own->HasMipmaps = true;
    return std::make_shared<Sprite>(std::move(own));
  }
  std::shared_ptr<platform::Texture> shared = page.Shared.lock();
  if (!shared) page.Free = Shelves(pageSize, pageSize);
  auto place = page.Free.Add(picture.Width + 2 * margin, picture.Height + 2 * margin);
  if (!shared || !place) {
    shared = std::make_shared<platform::Texture>(pageSize, pageSize);
    shared->HasMipmaps = true;
    page.Shared = shared;
    page.Free = Shelves(pageSize, pageSize);
    place = page.Free.Add(picture.Width + 2 * margin, picture.Height + 2 * margin);
  }
  shared->Put(place->X, place->Y, WithMargin(picture));
  auto sprite = std::make_shared<Sprite>();
  sprite->Texture = shared;
  sprite->Min = Vector2(place->X + margin, place->Y + margin);
  sprite->Size = Vector2(picture.Width, picture.Height);
  return sprite;
}

}  // namespace nimbrel::platform
