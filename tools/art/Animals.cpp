#include "tools/art/Animals.h"

#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <glm/geometric.hpp>
#include <nlohmann/json.hpp>

#include "tools/art/Sketch.h"
#include "tools/art/Solid.h"

namespace nimbrel::art {
namespace {

using Json = nlohmann::ordered_json;
using platform::Rotation;

struct Animal {
  const char* Name;
  enum { Pointed, Long, Round } Ears;
  const char *Fur, *Light, *Dark, *Inner, *Nose;
  float Snout;   // how far it sticks out
  float Tail;    // its thickness
  bool HasMask;  // light cheeks that meet at the nose
};

constexpr Animal animals[] = {
    {"fox", Animal::Pointed, "#FF8A2B", "#FFF4E2", "#5B2C3A", "#FFD9B8", "#3A2038", 0.2f, 0.15f, true},
    {"rabbit", Animal::Long, "#C9B6F2", "#FBF6FF", "#9C82D6", "#FFB9D0", "#F06A95", 0.1f, 0.13f, false},
    {"bear", Animal::Round, "#A9683F", "#F2CFA0", "#7A4328", "#E8A27C", "#3A2038", 0.13f, 0.09f, false}};

// ---------------------------------------------------------------- skeleton

struct Joint {
  const char* Name;
  int Parent;
  Vector3 At;
  // What it moves lies around the line from its place to this one.
  Vector3 End;
};

constexpr float headY = 0.84f;
const Joint joints[] = {{"Root", -1, {0, 0, 0}, {0, 0, 0}},
                        {"Hips", 0, {0, 0.34f, 0}, {0, 0.42f, 0}},
                        {"Spine", 1, {0, 0.52f, 0}, {0, 0.8f, 0}},
                        {"Head", 2, {0, headY, 0}, {0, headY + 0.5f, 0}},
                        {"EarLeft", 3, {0.3f, headY + 0.6f, 0}, {0.36f, headY + 1, 0}},
                        {"EarRight", 3, {-0.3f, headY + 0.6f, 0}, {-0.36f, headY + 1, 0}},
                        {"ArmLeft", 2, {0.25f, 0.72f, 0}, {0.45f, 0.45f, 0.03f}},
                        {"ArmRight", 2, {-0.25f, 0.72f, 0}, {-0.45f, 0.45f, 0.03f}},
                        {"LegLeft", 1, {0.15f, 0.3f, 0}, {0.17f, 0.06f, 0.04f}},
                        {"LegRight", 1, {-0.15f, 0.3f, 0}, {-0.17f, 0.06f, 0.04f}},
                        {"Tail", 1, {0, 0.36f, -0.22f}, {0, 0.62f, -0.55f}}};
constexpr int jointCount = std::size(joints);
enum { RootJoint, Hips, Spine, Head, EarLeft, EarRight, ArmLeft, ArmRight, LegLeft, LegRight, Tail };

float DistanceTo(const Joint& joint, Vector3 at) {
  const Vector3 along = joint.End - joint.At;
  const float share =
      glm::clamp(glm::dot(at - joint.At, along) / std::max(glm::dot(along, along), 1e-6f), 0.0f, 1.0f);
  return glm::distance(at, joint.At + along * share);
}

// The two nearest joints share a vertex, so that the body bends softly.
platform::BoneWeight WeightOf(const std::string& part, Vector3 at) {
  platform::BoneWeight weight;
  if (part == "Head" || part == "EyeLids") {
    weight.Bones[0] = Head;
    return weight;
  }
  std::vector<std::pair<float, int>> near;
  for (int i = Hips; i < jointCount; ++i) {
    const bool isEar = i == EarLeft || i == EarRight;
    if ((part == "Ears") != (isEar || (part == "Ears" && i == Head)) || (part == "Body" && i == Head))
      continue;
    float distance = DistanceTo(joints[i], at) + (part == "Ears" && i == Head ? 0.05f : 0);
    // Arms don't pull at the belly.
    if (i == ArmLeft || i == ArmRight) distance += 2 * std::max(0.27f - std::abs(at.x), 0.0f);
    near.emplace_back(1 / std::pow(distance + 0.02f, 4.0f), i);
  }
  std::sort(near.rbegin(), near.rend());
  const float sum = near[0].first + near[1].first;
  for (int i = 0; i < 2; ++i) {
    weight.Bones[i] = static_cast<std::uint16_t>(near[i].second);
    weight.Weights[i] = near[i].first / sum;
  }
  return weight;
}

// ---------------------------------------------------------------- bodies

bool IsIn(Vector2 at, Vector2 middle, Vector2 radii) {
  return glm::length((at - middle) / radii) < 1;
}

std::vector<Part> PartsOf(const Animal& animal) {
  const Color fur = Hex(animal.Fur), light = Hex(animal.Light), dark = Hex(animal.Dark);
  const Color inner = Hex(animal.Inner), nose = Hex(animal.Nose), ink = Hex("#2B1838");

  const Solid torso = Ball({0, 0.5f, 0}, {0.32f, 0.34f, 0.28f});
  const Solid limbs = Mirror(Melt(Limb({0.22f, 0.7f, 0}, {0.42f, 0.47f, 0.04f}, 0.09f, 0.115f),
                                  Melt(Limb({0.15f, 0.3f, 0}, {0.175f, 0.1f, 0.02f}, 0.12f, 0.1f),
                                       Ball({0.185f, 0.07f, 0.08f}, {0.13f, 0.08f, 0.17f}), 0.06f),
                                  0.02f));
  const Solid tail = animal.Ears == Animal::Pointed
                         ? Melt(Limb({0, 0.36f, -0.2f}, {0, 0.5f, -0.45f}, 0.07f, animal.Tail),
                                Limb({0, 0.5f, -0.45f}, {0, 0.78f, -0.55f}, animal.Tail, 0.04f), 0.05f)
                         : Ball({0, 0.4f, -0.3f}, Vector3(animal.Tail));
  const Solid body = Melt(Melt(torso, limbs, 0.09f), tail, 0.05f);
  const auto bodyColor = [=](Vector3 at) {
    const bool isFoot = at.y<0.15f, isHand = std::abs(at.x)> 0.38f && at.y < 0.52f;
    if (at.z < -0.28f) return animal.Ears == Animal::Pointed ? (at.y > 0.64f ? light : fur) : light;
    if (isFoot || isHand) return dark;
    return at.z > 0 && IsIn(Vector2(at), {0, 0.46f}, {0.2f, 0.25f}) ? light : fur;
  };

  const float y = headY;
  const Solid skull = Melt(Ball({0, y + 0.34f, 0}, {0.53f, 0.44f, 0.44f}),
                           Mirror(Ball({0.28f, y + 0.2f, 0.08f}, {0.26f, 0.22f, 0.26f}), 0.1f), 0.12f);
  const Solid head = Melt(skull, Ball({0, y + 0.19f, 0.36f}, {0.17f, 0.12f, 0.1f + animal.Snout}), 0.1f);
  const auto headColor = [=](Vector3 at) {
    const Vector2 flat(std::abs(at.x), at.y - y);
    if (at.z > 0) {
      const Vector2 eye(0.215f, 0.36f);
      if (IsIn(Vector2(at.x, flat.y), {eye.x + 0.02f, eye.y + 0.045f}, {0.03f, 0.036f}) ||
          IsIn(Vector2(at.x, flat.y), {-eye.x + 0.02f, eye.y + 0.045f}, {0.03f, 0.036f}))
        return Color(1);
      if (IsIn(flat, eye, {0.072f, 0.104f})) return ink;
      if (at.z > 0.3f && IsIn(flat, {0, 0.265f}, {0.062f, 0.042f})) return nose;
      // A smile of two bows below the nose.
      const float bow = std::abs(glm::distance(flat, Vector2(0.05f, 0.2f)) - 0.05f);
      if (bow < 0.011f && flat.y < 0.2f && at.z > 0.3f) return ink;
      if (IsIn(flat, {0.37f, 0.2f}, {0.075f, 0.05f}))
        return glm::mix(animal.HasMask ? light : fur, Hex("#FF6F8F"), 0.55f);
      if (animal.HasMask && flat.y < 0.2f + flat.x * 0.42f && at.z > -0.02f) return light;
      if (!animal.HasMask && IsIn(flat, {0, 0.19f}, {0.19f, 0.13f})) return light;
    }
    return fur;
  };

  Solid ears;
  if (animal.Ears == Animal::Pointed) {
    ears = Mirror(Flat(Limb({0.3f, y + 0.62f, 0}, {0.36f, y + 0.98f, 0}, 0.18f, 0.03f), 0.5f));
  } else if (animal.Ears == Animal::Long) {
    ears = Mirror(Flat(Limb({0.19f, y + 0.66f, 0}, {0.29f, y + 1.16f, 0}, 0.1f, 0.12f), 0.55f));
  } else {
    ears = Mirror(Flat(Ball({0.38f, y + 0.7f, 0}, {0.17f, 0.17f, 0.17f}), 0.55f));
  }
  const Solid innerEars = [=](Vector3 at) { return ears({at.x, at.y, 0}) + 0.03f; };
  const auto earColor = [=](Vector3 at) {
    if (at.z > 0 && innerEars(at) < 0) return inner;
    return animal.Ears == Animal::Pointed && at.y > y + 0.86f ? dark : fur;
  };

  const Solid lids = [=](Vector3 at) {
    const Vector2 flat(std::abs(at.x), at.y - y);
    const float eye = (glm::length((flat - Vector2(0.215f, 0.36f)) / Vector2(0.09f, 0.12f)) - 1) * 0.09f;
    return std::max({head(at) - 0.02f, eye, 0.1f - at.z, -(head(at) + 0.01f)});
  };
  const auto lidColor = [=](Vector3 at) {
    const Vector2 flat(std::abs(at.x), at.y - y);
    const float bow = std::abs(glm::distance(flat, Vector2(0.215f, 0.4f)) - 0.075f);
    return bow < 0.014f && flat.y < 0.37f                     ? ink
           : animal.HasMask && flat.y < 0.2f + flat.x * 0.42f ? light
                                                              : fur;
  };
  return {{"Body", body, bodyColor},
          {"Head", head, headColor},
          {"Ears", ears, earColor},
          {"EyeLids", lids, lidColor}};
}

// ---------------------------------------------------------------- movement

struct Pose {
  Vector3 Turn{0};  // degrees about each axis
  Vector3 Move{0};
};

struct Clip {
  const char* Name;
  float Length;
  // At a share of the length.
  Pose (*At)(int joint, float share);
};

float Wave(float share, float shift = 0) {
  return std::sin((share + shift) * 2 * 3.14159265f);
}

const Clip clips[] = {
    {"Idle", 1.6f,
     [](int joint, float t) -> Pose {
       switch (joint) {
         case Hips:
           return {{}, {0, 0.012f * Wave(t), 0}};
         case Head:
           return {{2 * Wave(t, 0.2f), 0, 1.5f * Wave(t, 0.1f)}, {}};
         case ArmLeft:
           return {{0, 0, 5 + 4 * Wave(t)}, {}};
         case ArmRight:
           return {{0, 0, -5 - 4 * Wave(t)}, {}};
         case EarLeft:
         case EarRight:
           return {{4 * Wave(t, 0.35f), 0, 0}, {}};
         case Tail:
           return {{0, 16 * Wave(t), 0}, {}};
         default:
           return {};
       }
     }},
    {"Run", 0.5f,
     [](int joint, float t) -> Pose {
       switch (joint) {
         case Hips:
           return {{10, 0, 0}, {0, 0.05f * std::abs(Wave(t)), 0}};
         case Head:
           return {{-8 + 3 * Wave(2 * t), 0, 4 * Wave(t)}, {}};
         case ArmLeft:
           return {{55 * Wave(t), 0, 10}, {}};
         case ArmRight:
           return {{-55 * Wave(t), 0, -10}, {}};
         case LegLeft:
           return {{-55 * Wave(t), 0, 0}, {}};
         case LegRight:
           return {{55 * Wave(t), 0, 0}, {}};
         case EarLeft:
         case EarRight:
           return {{-14 + 8 * Wave(2 * t, 0.2f), 0, 0}, {}};
         case Tail:
           return {{-15, 18 * Wave(t), 0}, {}};
         default:
           return {};
       }
     }},
    {"Jump", 0.9f,
     [](int joint, float t) -> Pose {
       const float up =
           std::max(std::sin((t - 0.15f) / 0.7f * 3.14159265f), 0.0f) * (t > 0.15f && t < 0.85f ? 1 : 0);
       const float low = t < 0.15f ? Wave(t / 0.3f) : t > 0.85f ? Wave((t - 0.85f) / 0.3f) : 0;
       switch (joint) {
         case RootJoint:
           return {{}, {0, 0.6f * up, 0}};
         case Hips:
           return {{14 * low, 0, 0}, {0, -0.08f * low, 0}};
         case ArmLeft:
           return {{0, 0, 95 * up - 20 * low}, {}};
         case ArmRight:
           return {{0, 0, -95 * up + 20 * low}, {}};
         case LegLeft:
           return {{-35 * up, 0, 12 * up}, {}};
         case LegRight:
           return {{20 * up, 0, -12 * up}, {}};
         case EarLeft:
         case EarRight:
           return {{-22 * up + 18 * low, 0, 0}, {}};
         default:
           return {};
       }
     }},
    {"Wave", 1.2f,
     [](int joint, float t) -> Pose {
       switch (joint) {
         case Head:
           return {{0, 0, -7 + 2 * Wave(t)}, {}};
         case ArmLeft:
           return {{0, 0, 8}, {}};
         case ArmRight:
           return {{0, 0, -130 + 22 * Wave(2 * t)}, {}};
         case Tail:
           return {{0, 24 * Wave(2 * t), 0}, {}};
         default:
           return {};
       }
     }},
    {"Cheer", 0.7f, [](int joint, float t) -> Pose {
       const float up = std::abs(Wave(t / 2));
       switch (joint) {
         case RootJoint:
           return {{}, {0, 0.16f * up, 0}};
         case Head:
           return {{-8 * up, 0, 5 * Wave(t)}, {}};
         case ArmLeft:
           return {{0, 0, 110 + 18 * Wave(t)}, {}};
         case ArmRight:
           return {{0, 0, -110 - 18 * Wave(t)}, {}};
         case LegLeft:
           return {{0, 0, 10 * up}, {}};
         case LegRight:
           return {{0, 0, -10 * up}, {}};
         case EarLeft:
         case EarRight:
           return {{-12 * up, 0, 0}, {}};
         default:
           return {};
       }
     }}};

// ---------------------------------------------------------------- files

class GlbWriter {
 public:
  Json Root = {{"asset", {{"version", "2.0"}}}, {"scene", 0}, {"scenes", Json::array({Json::object()})}};

  int AddBytes(const void* data, std::size_t size) {
    _bytes.resize((_bytes.size() + 3) / 4 * 4);
    Root["bufferViews"].push_back({{"buffer", 0}, {"byteOffset", _bytes.size()}, {"byteLength", size}});
    _bytes.append(static_cast<const char*>(data), size);
    return static_cast<int>(Root["bufferViews"].size()) - 1;
  }
  template <class T>
  int Add(const std::vector<T>& list, const char* type, int componentType, Json more = Json::object()) {
    Json accessor = {{"bufferView", AddBytes(list.data(), list.size() * sizeof(T))},
                     {"componentType", componentType},
                     {"count", list.size()},
                     {"type", type}};
    accessor.update(more);
    Root["accessors"].push_back(std::move(accessor));
    return static_cast<int>(Root["accessors"].size()) - 1;
  }
  void Save(const std::string& path) {
    _bytes.resize((_bytes.size() + 3) / 4 * 4);
    Root["buffers"] = Json::array({{{"byteLength", _bytes.size()}}});
    std::string text = Root.dump();
    text.resize((text.size() + 3) / 4 * 4, ' ');
    std::ofstream file(path, std::ios::binary);
    const auto number = [&](std::size_t value) {
      const auto small = static_cast<std::uint32_t>(value);
      file.write(reinterpret_cast<const char*>(&small), 4);
    };
    file << "glTF";
    number(2);
    number(12 + 8 + text.size() + 8 + _bytes.size());
    number(text.size());
    file << "JSON" << text;
    number(_bytes.size());
    file.write("BIN", 4);
    file << _bytes;
  }

 private:
  std::string _bytes;
};

constexpr int byteType = 5121, wordType = 5125, floatType = 5126;

void Save(const Animal& animal, const std::string& path) {
  const Sculpture sculpture(PartsOf(animal));
  const std::vector<Vector3> mins = {
      {-0.8f, -0.05f, -0.8f}, {-0.8f, 0.6f, -0.8f}, {-0.8f, 0.75f, -0.8f}, {-0.8f, 0.6f, -0.8f}};
  GlbWriter file;
  Json& root = file.Root;
  const std::string png = sculpture.Texture(mins, 256).ToPng();
  root["images"] = Json::array(
      {{{"name", "Skin"}, {"mimeType", "image/png"}, {"bufferView", file.AddBytes(png.data(), png.size())}}});
  root["textures"] = Json::array({{{"source", 0}}});
  root["materials"] =
      Json::array({{{"name", "Skin"}, {"pbrMetallicRoughness", {{"baseColorTexture", {{"index", 0}}}}}}});

  std::vector<platform::Matrix> poses;
  std::vector<int> numbers;
  for (int i = 0; i < jointCount; ++i) {
    const Joint& joint = joints[i];
    const Vector3 at = joint.Parent < 0 ? joint.At : joint.At - joints[joint.Parent].At;
    root["nodes"].push_back({{"name", joint.Name}, {"translation", {at.x, at.y, at.z}}});
    platform::Matrix pose(1);
    pose[3] = Color(-joint.At, 1);
    poses.push_back(pose);
    numbers.push_back(i);
  }
  for (int i = 1; i < jointCount; ++i) root["nodes"][joints[i].Parent]["children"].push_back(i);
  root["skins"] =
      Json::array({{{"joints", numbers}, {"inverseBindMatrices", file.Add(poses, "MAT4", floatType)}}});
  root["scenes"][0]["nodes"].push_back(0);

  for (std::size_t part = 0; part < mins.size(); ++part) {
    const auto mesh = sculpture.MeshOf(part, mins[part], part == 3 ? 0.024f : part == 0 ? 0.045f : 0.055f);
    mesh->RecalculateBounds();
    std::vector<Vector2> uvs;
    std::vector<std::array<std::uint8_t, 4>> bones;
    std::vector<std::array<float, 4>> weights;
    for (std::size_t i = 0; i < mesh->Vertices.size(); ++i) {
      const auto weight = WeightOf(mesh->Name, mesh->Vertices[i]);
      uvs.emplace_back(mesh->TextureCoordinates[i].x, 1 - mesh->TextureCoordinates[i].y);
      bones.push_back({std::uint8_t(weight.Bones[0]), std::uint8_t(weight.Bones[1]), 0, 0});
      weights.push_back(weight.Weights);
    }
    const auto& box = mesh->Bounds;
    const Json bounds = {{"min", {box.Min.x, box.Min.y, box.Min.z}},
                         {"max", {box.Max.x, box.Max.y, box.Max.z}}};
    const Json attributes = {{"POSITION", file.Add(mesh->Vertices, "VEC3", floatType, bounds)},
                             {"NORMAL", file.Add(mesh->Normals, "VEC3", floatType)},
                             {"TEXCOORD_0", file.Add(uvs, "VEC2", floatType)},
                             {"JOINTS_0", file.Add(bones, "VEC4", byteType)},
                             {"WEIGHTS_0", file.Add(weights, "VEC4", floatType)}};
    const int triangles = file.Add(mesh->Triangles, "SCALAR", wordType);
    root["meshes"].push_back(
        {{"name", mesh->Name},
         {"primitives",
          Json::array({{{"attributes", attributes}, {"indices", triangles}, {"material", 0}}})}});
    root["scenes"][0]["nodes"].push_back(root["nodes"].size());
    root["nodes"].push_back({{"name", mesh->Name}, {"mesh", part}, {"skin", 0}});
  }

  for (const Clip& clip : clips) {
    const int frames = static_cast<int>(std::lround(clip.Length * 20));
    std::vector<float> times;
    for (int i = 0; i <= frames; ++i) times.push_back(clip.Length * float(i) / float(frames));
    const int input = file.Add(times, "SCALAR", floatType,
                               {{"min", Json::array({0})}, {"max", Json::array({clip.Length})}});
    Json animation = {{"name", clip.Name}, {"channels", Json::array()}, {"samplers", Json::array()}};
    const auto channel = [&](int joint, const char* what, int output) {
      animation["channels"].push_back(
          {{"sampler", animation["samplers"].size()}, {"target", {{"node", joint}, {"path", what}}}});
      animation["samplers"].push_back({{"input", input}, {"output", output}});
    };
    for (int joint = 0; joint < jointCount; ++joint) {
      std::vector<Color> turns;
      std::vector<Vector3> moves;
      const int parent = joints[joint].Parent;
      const Vector3 rest = parent < 0 ? joints[joint].At : joints[joint].At - joints[parent].At;
      bool turnsAtAll = false, movesAtAll = false;
      for (int i = 0; i <= frames; ++i) {
        const Pose pose = clip.At(joint, float(i) / float(frames));
        const Rotation turn(glm::radians(pose.Turn));
        turns.emplace_back(turn.x, turn.y, turn.z, turn.w);
        moves.push_back(rest + pose.Move);
        turnsAtAll |= pose.Turn != Vector3(0);
        movesAtAll |= pose.Move != Vector3(0);
      }
      if (turnsAtAll) channel(joint, "rotation", file.Add(turns, "VEC4", floatType));
      if (movesAtAll) channel(joint, "translation", file.Add(moves, "VEC3", floatType));
    }
    root["animations"].push_back(std::move(animation));
  }
  file.Save(path);
}

}  // namespace

void SaveAnimals(const std::string& models, const std::string& pictures) {
  std::filesystem::create_directories(models);
  std::filesystem::create_directories(pictures);
  for (const Animal& animal : animals) {
    Save(animal, models + "/" + animal.Name + ".glb");
    const Sculpture sculpture(PartsOf(animal));
    const bool isTall = animal.Ears == Animal::Long;
    const float side = isTall ? 1.52f : 1.3f;
    sculpture.Portrait({1, 2}, {-side / 2, headY - 0.14f, -0.8f}, side, 128, Hex("#2A1650"))
        .SavePng(pictures + "/" + animal.Name + ".png");
  }
}

}  // namespace nimbrel::art
