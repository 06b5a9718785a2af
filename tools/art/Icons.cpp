/*
 * Turns models of items, prizes, animals and clothes into icons, and draws badges, frames and
 * numerals of its own. A model goes through Portrait, and the picture is then reduced, shadowed or
 * laid over another one before it is saved. Where several names share one picture, it is saved
 * once and SaveSame refers to it, so the saving has to come first. The helpers in between build
 * motifs around the origin, which On puts on a round field. No Draw function refers to a picture
 * that another one saved, so their order is free.
 */
#include "tools/art/Icons.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <string>

#include "tools/art/Animals.h"
#include "tools/art/Clothes.h"
#include "tools/art/Items.h"
#include "tools/art/Pictures.h"
#include "tools/art/Weapons.h"

namespace nimbrel::art {
namespace {

// The part of the shop, such as Hat or Other, is added directly, and then Atlas/.
constexpr const char* store = "ui/store/storeIcon";

// The id decides how much is saved. 9520 gets its picture and no more, 8002 a line as well, and
// 9001 also a pile, which has a line of its own. 8000 and 12000 themselves lie outside the range.
void SaveItem(int id, const Thing& look, Vector3 turn) {
  // Fists, what animals can do and what harms aren't things. Weapons and runes lie there one by one.
  const bool isThing = id > 8000 && id < 12000 && id / 100 != 95,
             hasPile = isThing && id >= 9000 && id < 11000;
  const std::string name = std::to_string(id);
  // On the ground a line in the colour of the rarity goes around it.
  const auto save = [&](const std::string& to, const Picture& picture) {
    Save("items/" + to, picture);
    if (isThing) Save("items/lines/" + to, Reduced(Grown(picture, 8), 2));
  };
  save(name, Portrait(look, {.Size = 128, .Turn = turn}));
  if (!hasPile) return;
  // Two of them, one behind the other.
  const Picture one = Portrait(look, {.Size = 90, .Turn = turn, .Line = 0.038f});
  Picture pile(128, 128);
  // The upper right one goes first, so that the lower left one covers it. At a width of 90 it
  // starts at 38, and the two overlap by 52 texels.
  Lay(pile, one, 128 - one.Width, 128 - one.Height);
  Lay(pile, one, 0, 0);
  save(name + "-many", pile);
}

// The name without more is what lists show, "small" the same, and "big" what fills a card.
void SaveProduct(const std::string& atlas, const std::string& id, const Picture& large) {
  const std::string name = atlas + "Atlas/" + id;
  // Has to be saved before the next line refers to it.
  Save(name, Reduced(large, 2));
  SaveSame(name + "small", name);
  Save(name + "big", large);
}

// A round field in two colours with a rim, to put something on.
Picture Field(int size, const char* low, const char* high, const char* rim) {
  const float s = float(size), r = s / 2;
  Sketch sketch(size, size);
  // Three discs, each covering the middle of the one before. On 128 texels their radii are 63, 60
  // and 53.8, which leaves a dark line of 3 and a rim of about 6.
  sketch.Fill(Circle({r, r}, r - 1), Hex("#2A1650"));
  sketch.Fill(Circle({r, r}, r - 4), Hex(rim));
  sketch.Fill(Circle({r, r}, r * 0.84f), Hex(low), Hex(high), s * 0.1f, s * 0.9f);
  return sketch.Done();
}

Picture On(Picture field, const Thing& thing, Vector3 turn, float share = 0.78f) {
  // Rounded down to an even number, so that the same rest stays on both sides: 128 * 0.78 gives
  // 99, then 98, and a rest of 15.
  const int size = static_cast<int>(float(field.Width) * share) / 2 * 2;
  const int rest = (field.Width - size) / 2;
  Lay(field, Portrait(thing, {.Size = size, .Turn = turn, .Line = 0.03f}), rest, rest);
  return field;
}

// The colours run from y -0.4 to 0.4, so a shape should fill about this height to show both of
// them.
Thing Sign(const Shape& shape, const char* low, const char* high, float deep = 0.1f) {
  return {{Plate(shape, 0, deep, deep * 0.7f), Fade(low, high, -0.4f, 0.4f), 0.6f}};
}

Thing Paw(const char* low, const char* high) {
  // Melt lets the three circles of the pad flow into one, while Both leaves the toes apart from
  // it.
  return Sign(Both(Both(Melt(Circle({0, -0.16f}, 0.2f),
                             Both(Circle({-0.13f, -0.22f}, 0.11f), Circle({0.13f, -0.22f}, 0.11f)), 0.1f),
                        Both(Circle({-0.29f, 0.03f}, 0.1f), Circle({0.29f, 0.03f}, 0.1f))),
                   Both(Circle({-0.12f, 0.21f}, 0.11f), Circle({0.12f, 0.21f}, 0.11f))),
              low, high);
}

Thing Mushroom() {
  const Coat cap = [](Vector3 at) {
    // Spots are found by x and y alone, as if pressed on from the front. Without the test of z
    // they would show on the back too.
    for (const Vector2 spot :
         {Vector2(-0.16f, 0.2f), Vector2(0.14f, 0.26f), Vector2(0.02f, 0.06f), Vector2(0.3f, 0.08f)}) {
      if (glm::distance(Vector2(at), spot) < 0.065f && at.z > 0) return Hex("#FFF6E8");
    }
    return Hex("#F0434F");
  };
  // The second shape keeps what lies above y -0.02 and so cuts the ball to a cap. The stem starts
  // at y 0, a little inside it, which leaves no gap.
  return {
      {Overlap(Ball({0, 0, 0}, {0.44f, 0.42f, 0.4f}), [](Vector3 at) { return -0.02f - at.y; }), cap, 0.5f},
      {Rope({{0, 0, 0, 0.15f}, {0, -0.34f, 0, 0.19f}}), Fade("#E9CFA0", "#FFF3DC", -0.4f, 0), 0.1f}};
}

Thing Flower() {
  const Shape petals = [](Vector2 at) {
    // The radius swings six times on the way around: 0.44 at the tip of a petal, 0.24 between two.
    return glm::length(at) - 0.34f - 0.1f * std::cos(6 * std::atan2(at.y, at.x));
  };
  return {{Plate(petals, 0, 0.08f, 0.06f), Fade("#FF6FA3", "#FFB3CF", -0.4f, 0.4f), 0.3f},
          {Ball({0, 0, 0.06f}, {0.16f, 0.16f, 0.1f}), Plain("#FFC83D"), 0.4f}};
}

Thing Leafy() {
  // Two circles of 0.48 with their middles 0.44 apart have a pointed leaf in common, 0.52 wide and
  // about 0.85 high.
  const Shape leaf = Overlap(Circle({-0.22f, 0}, 0.48f), Circle({0.22f, 0}, 0.48f));
  return Put(
      Thing{{Plate(leaf, 0, 0.07f, 0.05f), Fade("#2F9E3C", "#8BE35A", -0.4f, 0.4f), 0.4f},
            {Plate(Stroke({0, -0.5f}, {0, 0.3f}, 0.04f), 0.06f, 0.03f, 0.015f), Plain("#D9FFB0"), 0.2f}},
      Vector3(0), {0, 0, -35});
}

Thing Laurels() {
  Thing thing;
  for (int i = 0; i < 6; ++i) {
    // Goes from 3.6 down to 1.5 radians in six steps. The first leaf of a side lies low and
    // outside, 0.36 from the middle at y -0.16, and the last near the top at y 0.42.
    const float turn = 3.6f - 0.42f * float(i);
    for (const float side : {-1.0f, 1.0f}) {
      const Vector3 at(side * -0.4f * std::cos(turn), 0.02f + 0.4f * std::sin(turn) * -1 * -1, 0);
      const Shape leaf = Overlap(Circle({-0.1f, 0}, 0.18f), Circle({0.1f, 0}, 0.18f));
      // side mirrors the tilt as well as the place. Along the right branch it goes from about -37
      // to 35 degrees, so the leaves follow the bend.
      thing =
          thing + Put(Thing{{Plate(leaf, 0, 0.04f, 0.03f), Fade("#E08A1C", "#FFE27A", -0.15f, 0.15f), 0.6f}},
                      at, {0, 0, side * (-20 + glm::degrees(turn - 3.1f) * -0.6f)});
    }
  }
  return thing + Put(Sign(Star({0, 0}, 5, 0.4f, 0.22f, 0.05f), "#FF9F1C", "#FFE14D"), {0, 0, 0.02f},
                     Vector3(0), 0.56f);
}

// The digits 1 and 0.
Thing Hundred() {
  const Shape one =
      Both(Stroke({-0.34f, -0.2f}, {-0.34f, 0.22f}, 0.12f), Stroke({-0.34f, 0.22f}, {-0.45f, 0.12f}, 0.1f));
  const auto zero = [](float x) -> Shape {
    return [=](Vector2 at) {
      // Stretching x by 1.5 makes a narrow oval, which reaches 0.21 up but 0.14 to the side. abs
      // then turns the filled oval into a line along its edge.
      return std::abs(glm::length((at - Vector2(x, 0)) * Vector2(1.5f, 1)) - 0.21f) * 0.8f - 0.055f;
    };
  };
  return Sign(Both(one, Both(zero(-0.06f), zero(0.32f))), "#E3D8FF", "#FFFFFF", 0.08f);
}

struct Metal {
  const char *Low, *High, *Rim, *Dark;
};
// Wood, bronze, silver, gold, diamond, elite.
constexpr Metal metals[] = {
    {"#8C5A34", "#C9894F", "#E3B27A", "#5B3420"}, {"#A8562A", "#E8935A", "#FFC08F", "#6B2F1C"},
    {"#7F8DB0", "#C3D0E8", "#F1F5FF", "#4A5578"}, {"#E88A12", "#FFCF3F", "#FFF0A8", "#9C4F0B"},
    {"#1D9BD8", "#7FE8FF", "#E0FBFF", "#155A9C"}, {"#7A35D6", "#C77BFF", "#FFD24A", "#3F1A80"}};

Shape ShieldShape() {
  return [](Vector2 at) {
    // abs(x) folds the plane, so one circle draws both flanks. It reaches x 0.36, where the box
    // ends too, and meets the middle at y 0.16 - 0.59 = -0.43, which is the point below.
    return Overlap(Circle({-0.3f, 0.16f}, 0.66f),
                   RoundBox({-1, -1}, {0.36f, 0.36f}, 0.08f))({std::abs(at.x), at.y});
  };
}

// A shield of the league's metal with so many stars; better ones have wings, a stone or a crown.
Thing Badge(int metal, int stars) {
  const Metal& look = metals[metal];
  const Shape shield = ShieldShape();
  // The full shield in the rim's colour lies behind; the face, 0.06 smaller all around, sits
  // further forward and leaves the rim visible.
  Thing thing = {
      {Plate(shield, 0, 0.07f, 0.04f), Plain(look.Rim), 0.8f},
      {Plate(Grow(shield, -0.06f), 0.05f, 0.045f, 0.03f), Fade(look.Low, look.High, -0.35f, 0.35f), 0.7f}};
  if (metal >= 3) {
    // One wing of three feathers, mirrored for the other side. Its z is negative, so that it comes
    // out from behind the shield.
    const Solid wing = Mirror(Both(Both(Limb({0.3f, 0.2f, -0.05f}, {0.66f, 0.4f, -0.08f}, 0.09f, 0.045f),
                                        Limb({0.3f, 0.08f, -0.05f}, {0.62f, 0.22f, -0.08f}, 0.085f, 0.04f)),
                                   Limb({0.28f, -0.04f, -0.05f}, {0.54f, 0.05f, -0.08f}, 0.08f, 0.035f)),
                              0.001f);
    thing.push_back({wing, Fade(look.High, "#FFFFFF", 0, 0.4f), 0.5f});
  }
  if (metal == 4)
    thing.push_back({Put(Ball({0, 0, 0}, {0.1f, 0.12f, 0.07f}), {0, 0.35f, 0.06f}), Plain("#FFFFFF"), 1});
  if (metal == 5) {
    const Shape crown = Polygon({{-0.26f, 0.3f},
                                 {0.26f, 0.3f},
                                 {0.32f, 0.56f},
                                 {0.14f, 0.43f},
                                 {0, 0.62f},
                                 {-0.14f, 0.43f},
                                 {-0.32f, 0.56f}},
                                0.03f);
    thing.push_back({Plate(crown, 0.08f, 0.06f, 0.035f), Fade("#F39A1B", "#FFE27A", 0.28f, 0.6f), 0.9f});
    // Leaves before the stars are added, so metal 5 looks the same for any number of them.
    return thing + Put(Paw("#FFE27A", "#FFF6C9"), {0, -0.05f, 0.1f}, Vector3(0), 0.62f);
  }
  for (int i = 0; i < stars; ++i) {
    // The row is centred on x 0: two stars stand at -0.095 and 0.095, three at -0.19, 0 and 0.19,
    // with the middle one raised to 0.08. With no stars the loop does nothing.
    const float x = 0.19f * (float(i) - float(stars - 1) / 2), y = stars == 3 && i != 1 ? -0.02f
                                                                   : stars == 3         ? 0.08f
                                                                                        : 0.03f;
    thing.push_back(
        {Plate(Star({x, y}, 5, 0.115f, 0.06f, 0.012f), 0.1f, 0.035f, 0.02f), Plain("#FFFFFF"), 0.5f});
  }
  return thing;
}

// Around a player's name.
Picture Frame(int metal) {
  const Metal& look = metals[metal];
  Sketch sketch(96, 96);
  const Shape outer = RoundBox({3, 3}, {93, 93}, 22), inner = RoundBox({13, 13}, {83, 83}, 13);
  sketch.Fill(Without(outer, inner), Hex("#2A1650"));
  // Taking 3 off the outside and 3 off the hole leaves dark lines on both sides of a band of 4,
  // which lies from 6 to 10 at the left edge.
  sketch.Fill(Without(Grow(outer, -3), Grow(inner, 3)), Hex(look.Low), Hex(look.High), 0, 90);
  // A shape without itself moved down by 3 keeps its upper edge, as if light fell on it.
  sketch.Fill(Without(Grow(outer, -3), Move(Grow(outer, -3), {0, -3})), Hex(look.Rim));
  return sketch.Done();
}

// The same around a round picture.
Picture Ring(int metal) {
  const Metal& look = metals[metal];
  Sketch sketch(128, 128);
  const auto circle = [](float radius) { return Circle({64, 64}, radius); };
  // Inside a radius of 49 nothing is drawn, so that the round picture shows through.
  sketch.Fill(Without(circle(63), circle(49)), Hex("#2A1650"));
  sketch.Fill(Without(circle(60), circle(52)), Hex(look.Low), Hex(look.High), 0, 128);
  // The hole needn't be cut out here: this crescent is at most 3 thick and so stays within the
  // band between 60 and 52.
  sketch.Fill(Without(circle(60), Move(circle(60), {0, -3})), Hex(look.Rim));
  return sketch.Done();
}

}  // namespace

void DrawItems() {
  for (const Held& held : Weapons()) SaveItem(held.Id, held.Look, held.Turn);
  // Gear has its model in two parts, and an icon needs both of them.
  for (const Held& held : Gear()) SaveItem(held.Id, held.Look + held.More, held.Turn);
  for (const Item& item : Items()) SaveItem(item.Id, item.Look, item.Turn);
}

void DrawPrizes() {
  const std::string other = std::string(store) + "Other";
  for (const Prize& prize : Prizes()) {
    const std::string name = prize.Name;
    const Picture large = Portrait(prize.Look, {.Size = 256, .Turn = prize.Turn});
    // The closed state also stands for the product. A name 6001Closed gives 6001 and 6001small at
    // half size and 6001big at full size; other states are saved under their own names alone.
    if (name.starts_with("60")) {
      Save(other + "Atlas/" + name, large);
      if (name.ends_with("Closed")) {
        const std::string id = name.substr(0, 4);
        Save(other + "Atlas/" + id, Reduced(large, 2));
        SaveSame(other + "Atlas/" + id + "small", other + "Atlas/" + id);
        SaveSame(other + "Atlas/" + id + "big", other + "Atlas/" + name);
      }
      continue;
    }
    Save("ui/" + name, Reduced(large, 2));
    // One picture may serve several ids, as coins does for 901 and 12001, so the search goes on
    // after a hit. 901 has to stay ahead of 12001, which borrows its big picture.
    constexpr std::pair<const char*, const char*> products[] = {
        {"coins", "901"},  {"gems", "902"},    {"crown", "903"}, {"xp", "910"},
        {"star", "10000"}, {"coins", "12001"}, {"bag", "12002"}, {"cart", "12003"}};
    for (const auto& [picture, id] : products) {
      if (name != picture) continue;
      const std::string product = other + "Atlas/" + id;
      SaveSame(product, "ui/" + name);
      SaveSame(product + "small", "ui/" + name);
      if (std::string(id) == "12001") {
        SaveSame(product + "big", other + "Atlas/901big");
      } else {
        Save(product + "big", large);
      }
    }
  }
}

void DrawProducts() {
  // The index makes the id and picks both name and Animal, so animalNames has to follow the order
  // of that enum.
  for (std::size_t i = 0; i < std::size(animalNames); ++i) {
    const std::string id = std::to_string(1000 + i), atlas = std::string(store) + "AvatarAtlas/" + id,
                      face = std::string("faces/") + animalNames[i];
    const Picture head = Reduced(Portrait(HeadOf(Animal(i)), {.Size = 256, .Turn = {6, -14, 0}}), 2);
    Save(face, head);
    SaveSame(atlas, face);
    SaveSame(atlas + "small", face);
    Save(atlas + "big", Portrait(FigureOf(Animal(i)), {.Size = 256, .Turn = {8, -20, 0}}));
    // Made from the reduced head, so it has the same size as the picture it replaces.
    Save(atlas + "_notowned", Shadowed(head, Hex("#4B3A78")));
    // Stars that raise its level show whose they are.
    Picture star = Portrait({{Plate(Star({0, 0}, 5, 0.4f, 0.22f, 0.07f), 0, 0.11f, 0.09f),
                              Fade("#FF9F1C", "#FFE14D", -0.35f, 0.35f), 0.5f}},
                            {.Size = 128});
    // (128 - 70) / 2 is 29, which centres the head from left to right; 26 sets it 3 texels below
    // the middle.
    Lay(star, Portrait(HeadOf(Animal(i)), {.Size = 70, .Turn = {6, -10, 0}, .Line = 0.035f}), 29, 26);
    Save("ui/store/powerupiconsAtlas/" + std::to_string(10000 + i), star);
  }
  for (const Garment& garment : Clothes()) {
    const std::string folder = FolderOf(garment.Id);
    // Whatever folder isn't named here counts as Feet, so a new kind of garment needs its own
    // case.
    const std::string slot = folder == "hats"      ? "Hat"
                             : folder == "glasses" ? "Glasses"
                             : folder == "chest"   ? "Chest"
                                                   : "Feet";
    const Picture large = IconOf(garment, 256);
    SaveProduct(store + slot, std::to_string(garment.Id), large);
    // One of each kind, as a shadow, stands for none.
    if (garment.Id == 2002 || garment.Id == 3001 || garment.Id == 4001 || garment.Id == 5003)
      Save(std::string(store) + slot + "Atlas/empty", Shadowed(Reduced(large, 2), Hex("#4B3A7899")));
  }
}

void DrawBadges() {
  const auto icon = [](int id, const Picture& picture) {
    Save("ui/playerinfo/playericons/" + std::to_string(id), picture);
  };
  // Flat signs are shown straight from the front, heads turned a little to the side.
  const Vector3 front(0), aside(6, -14, 0);
  const auto face = [&](Animal animal, const char* low, const char* high, const char* rim) {
    return On(Field(128, low, high, rim), HeadOf(animal), aside, 0.86f);
  };
  // The number becomes the name of the file, so the icons keep theirs when others are added.
  icon(1, face(Animal::Fox, "#2F7D8C", "#7FE0D0", "#FFFFFF"));
  icon(2, face(Animal::Rabbit, "#D9487D", "#FFA9C6", "#FFFFFF"));
  icon(3, On(Field(128, "#6F3ECC", "#B98BFF", "#FFFFFF"), Paw("#E3D8FF", "#FFFFFF"), front));
  icon(4, On(Field(128, "#FFB84A", "#FFE9A0", "#FFFFFF"),
             Sign(Heart({0, 0}, 0.84f), "#E8274F", "#FF7A8F", 0.16f), front));
  icon(5, On(Field(128, "#1D74D8", "#7CCBFF", "#FFFFFF"),
             Sign(Star({0, 0}, 5, 0.42f, 0.23f, 0.06f), "#FF9F1C", "#FFE14D"), front));
  icon(6, On(Field(128, "#F2A65A", "#FFE3B0", "#FFFFFF"), Leafy(), front));
  icon(7, On(Field(128, "#2F9E6B", "#9CF0B4", "#FFFFFF"), Flower(), front));
  icon(8, On(Field(128, "#3F8C4A", "#B5E87A", "#FFFFFF"), Mushroom(), front));
  // Gives icons 9 to 12, from bronze to diamond with one star, each with a rim in the light colour
  // of its metal.
  for (int i = 0; i < 4; ++i)
    icon(9 + i, On(Field(128, "#3A2E6B", "#7A68B8", metals[1 + i].High), Badge(1 + i, 1), front, 0.8f));
  icon(13, face(Animal::Cat, "#E8843A", "#FFD08A", "#FFC83D"));
  icon(14, face(Animal::Raccoon, "#2F9E6B", "#9CF0B4", "#FFC83D"));
  icon(15, face(Animal::Deer, "#3F6FD8", "#9CC4FF", "#FFC83D"));
  icon(16, face(Animal::Owl, "#1F8C9C", "#8FF0E0", "#FFC83D"));
  icon(17, On(Field(128, "#C2304F", "#FF8A8F", "#FFC83D"), Hundred(), front, 0.8f));
  icon(18, On(Field(128, "#5A2299", "#A868F0", "#FFC83D"), Laurels(), front, 0.84f));
  icon(19, On(Field(128, "#1D74D8", "#7CCBFF", "#FFC83D"), Paw("#FF9F1C", "#FFE98A"), front));
  // The game's own letter.
  const Shape letter =
      Both(Stroke({-0.3f, 0.32f}, {0, -0.32f}, 0.2f), Stroke({0.3f, 0.32f}, {0, -0.32f}, 0.2f));
  icon(20, On(Field(128, "#5A2299", "#B07BFF", "#FFC83D"), Sign(letter, "#FFD24A", "#FFFFFF", 0.12f), front,
              0.7f));

  // For levels: what lies on the island.
  struct Find {
    int Icon, Id;
    const char *Low, *High;
  };
  constexpr Find finds[] = {{21, 10004, "#6F3ECC", "#B98BFF"}, {22, 10000, "#2F7D8C", "#7FE0D0"},
                            {23, 9001, "#F2A65A", "#FFE3B0"},  {24, 8002, "#C2304F", "#FF8A8F"},
                            {25, 9004, "#2F9E6B", "#9CF0B4"},  {26, 8006, "#1D74D8", "#7CCBFF"},
                            {27, 8009, "#E8843A", "#FFD08A"},  {28, 9000, "#3F8C4A", "#B5E87A"},
                            {29, 9003, "#D9487D", "#FFA9C6"},  {30, 8007, "#1F8C9C", "#8FF0E0"},
                            {31, 9010, "#5A2299", "#B07BFF"},  {32, 11000, "#FFB84A", "#FFE9A0"}};
  // Goes through all three lists for each find and makes a portrait on a match alone. An id that
  // is in none of them leaves its icon undrawn, without a message.
  for (const Find& find : finds) {
    const auto draw = [&](int id, const Thing& look, Vector3 turn) {
      if (id == find.Id) icon(find.Icon, On(Field(128, find.Low, find.High, "#F1F5FF"), look, turn, 0.74f));
    };
    for (const Held& held : Weapons()) draw(held.Id, held.Look, held.Turn);
    for (const Held& held : Gear()) draw(held.Id, held.Look + held.More, held.Turn);
    for (const Item& item : Items()) draw(item.Id, item.Look, item.Turn);
  }
  icon(33, face(Animal::Bear, "#3F6FD8", "#9CC4FF", "#FFC83D"));
  icon(34, face(Animal::Frog, "#D9487D", "#FFA9C6", "#FFC83D"));
  icon(35, face(Animal::Badger, "#E8843A", "#FFD08A", "#FFC83D"));
  icon(36, face(Animal::Hedgehog, "#2F9E6B", "#9CF0B4", "#FFC83D"));

  for (int league = 0; league < 16; ++league) {
    // Three leagues share a metal and differ in their stars: league 7 is metal 2 with 2 stars.
    // League 15 is the only one of metal 5.
    const int metal = league / 3, stars = league % 3 + 1;
    const std::string name = "ui/crownpath/badge-" + std::to_string(league), frame = "ui/crownpath/frame-",
                      ring = "ui/crownpath/ring-";
    Save(name, Portrait(Badge(metal, stars), {.Size = 128}));
    // Frame and ring depend on the metal alone, so the first league of three draws them and the
    // next two refer to it: 7 uses frame-6. Counting upwards makes sure that it is there.
    if (league % 3) {
      SaveSame(frame + std::to_string(league), frame + std::to_string(league / 3 * 3));
      SaveSame(ring + std::to_string(league), ring + std::to_string(league / 3 * 3));
    } else {
      // 34 texels from each side take in the whole rounded corner, whose curve ends at 3 + 22 =
      // 25.
      Save(frame + std::to_string(league), Frame(metal), Border(34, 34, 34, 34));
      Save(ring + std::to_string(league), Ring(metal));
    }
  }
  // Leagues by rating: the shield alone, and its number beside it.
  for (int metal = 0; metal < 6; ++metal)
    Save("ui/league/shield-" + std::to_string(metal), Portrait(Badge(metal, 0), {.Size = 128}));
  for (int number = 1; number <= 5; ++number) {
    const auto post = [](float x) { return Stroke({x, 14}, {x, 50}, 9); };
    const auto five = [](float x) {
      // Two strokes that meet at the foot and spread by 13 to either side. For 4 it stands at 41,
      // so that its left arm, at 28, keeps clear of the post at 13.
      return Both(Stroke({x - 13, 50}, {x, 15}, 9), Stroke({x + 13, 50}, {x, 15}, 9));
    };
    const Shape shape = number == 1   ? Shape(post(32))
                        : number == 2 ? Both(post(23), post(41))
                        : number == 3 ? Both(post(14), Both(post(32), post(50)))
                        : number == 4 ? Both(post(13), five(41))
                                      : five(32);
    // The dark shape is 4 larger and filled first, so an outline of it stays around the white one.
    Save("ui/league/numeral-" + std::to_string(number),
         Sketch(64, 64).Fill(Grow(shape, 4), Hex("#2A1650")).Fill(shape, Color(1)).Done());
  }
}

}  // namespace nimbrel::art
