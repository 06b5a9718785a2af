/*
 * Keeps the distances of all letters in one picture and finds places for new ones. Add copies a
 * letter in and widens the span of changed rows; when no place is left, it clears everything and
 * counts up the round, which makes all earlier places invalid.
 */
#include "platform/text/LetterAtlas.h"

#include <algorithm>

namespace nimbrel::platform {

LetterAtlas& LetterAtlas::Get() {
  static LetterAtlas& atlas = *new LetterAtlas;
  return atlas;
}

Shelves::Place LetterAtlas::Add(int width, int height, const std::uint8_t* texels) {
  // A free texel between neighbours: reading between texels reaches that far.
  auto place = _free.Add(width + 1, height + 1);
  if (!place) {
    ++_round;
    std::fill(_texels.begin(), _texels.end(), 0);
    // All rows count as changed, so that no old letter stays behind.
    _touchedFrom = 0;
    _touchedTo = Size;
    _free = Shelves(Room, Room);
    place = _free.Add(width + 1, height + 1);
    if (!place) return {0, 0};
  }
  // _free covers only Room, 2032 texels each way; the shift leaves Spread free on every side.
  place->X += Spread;
  place->Y += Spread;
  for (int row = 0; row < height; ++row) {
    std::copy_n(texels + std::size_t(row) * width, width,
                &_texels[std::size_t(place->Y + row) * Size + place->X]);
  }
  const bool wasClean = _touchedFrom >= _touchedTo;
  _touchedFrom = wasClean ? place->Y : std::min(_touchedFrom, place->Y);
  _touchedTo = std::max(wasClean ? 0 : _touchedTo, place->Y + height);
  ++_content;
  return *place;
}

}  // namespace nimbrel::platform
