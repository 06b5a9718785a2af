/*
 * Packs pictures into textures and hands their texels over part by part. MakeSprite puts a small
 * picture on a sheet that many sprites share and gives a large one a sheet of its own. Add keeps
 * the texels; HandOver passes them on and drops those that a reader can bring back. The shared
 * sheet is held only weakly here, so it goes when the last of its holders does.
 */
#include "platform/picture/PictureSheet.h"

#include <algorithm>

#include "platform/device/Resources.h"
#include "platform/picture/Shelves.h"
#include "platform/picture/Sprite.h"

namespace nimbrel::platform {
namespace {

constexpr int pageSize = 2048;
constexpr int largest = 640;
constexpr int margin = 4;

struct Page {
  std::weak_ptr<PictureSheet> Shared;
  Shelves Free{pageSize, pageSize};
};
// Never deleted, so that it still exists while other statics are destroyed at exit.
Page& page = *new Page;

// As it is drawn, which a texture of its own does to it.
Picture WithMargin(const Picture& picture, int margin) {
  Picture wide(picture.Width + 2 * margin, picture.Height + 2 * margin);
  for (int y = 0; y < wide.Height; ++y) {
    for (int x = 0; x < wide.Width; ++x) {
      wide.At(x, y) = picture.At(std::clamp(x - margin, 0, picture.Width - 1),
                                 std::clamp(y - margin, 0, picture.Height - 1));
    }
  }
  return Texture(std::move(wide)).Texels();
}

}  // namespace

PictureSheet::Reader PictureSheet::FromFile(const std::string& path) {
  return [path] { return Resources::Take<Picture>(path); };
}

void PictureSheet::Add(int x, int y, int margin, const Picture& picture, Reader readAgain) {
  if (picture.Texels.empty()) return;
  _parts.push_back({x, y, margin, std::move(readAgain), WithMargin(picture, margin)});
  Touch(y, y + picture.Height);
}

void PictureSheet::HandOver(bool everything,
                            const std::function<void(int x, int y, const Picture& part)>& take) const {
  for (Part& part : _parts) {
    if (part.Texels.Texels.empty()) {
      if (!everything) continue;
      // Only parts with a reader are ever emptied, so there is one to call here.
      const auto picture = part.ReadAgain();
      if (!picture) continue;
      part.Texels = WithMargin(*picture, part.Margin);
    }
    take(part.X, part.Y, part.Texels);
    if (part.ReadAgain) part.Texels = {};
  }
}

std::shared_ptr<Sprite> PictureSheet::MakeSprite(const Picture& picture, Reader readAgain) {
  const int width = picture.Width, height = picture.Height;
  if (width > largest || height > largest || picture.Texels.empty()) {
    auto own = std::make_shared<PictureSheet>(width, height);
    own->Add(0, 0, 0, picture, std::move(readAgain));
    own->HasMipmaps = true;
    return std::make_shared<Sprite>(std::move(own));
  }
  std::shared_ptr<PictureSheet> shared = page.Shared.lock();
  if (!shared) page.Free = Shelves(pageSize, pageSize);
  auto place = page.Free.Add(width + 2 * margin, height + 2 * margin);
  // A full sheet is left to its sprites and a new one takes over. A place found before belongs to
  // the old sheet, so it is asked for again; at most 648 texels each way, it fits an empty page.
  if (!shared || !place) {
    shared = std::make_shared<PictureSheet>(pageSize, pageSize);
    shared->HasMipmaps = true;
    page.Shared = shared;
    page.Free = Shelves(pageSize, pageSize);
    place = page.Free.Add(width + 2 * margin, height + 2 * margin);
  }
  shared->Add(place->X, place->Y, margin, picture, std::move(readAgain));
  auto sprite = std::make_shared<Sprite>();
  sprite->Texture = shared;
  // The sprite leaves out the margin: a picture of 100 by 50 takes up 108 by 58, and at place 0, 0
  // its Min is 4, 4.
  sprite->Min = Vector2(place->X + margin, place->Y + margin);
  sprite->Size = Vector2(width, height);
  return sprite;
}

std::shared_ptr<Sprite> Sprite::Make(Picture picture) {
  return PictureSheet::MakeSprite(picture, nullptr);
}

}  // namespace nimbrel::platform
