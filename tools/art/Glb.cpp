/*
 * Gathers a binary glTF file in two halves: _root grows as the JSON tree while _bytes collects the
 * raw data it points into. The constructor lays down the skeleton as the first nodes, so a joint's
 * index is also its node index, and skins and clips rely on that. Meshes and clips turn their
 * numbers into byte strings and hand them to Add, which returns an accessor's index. Meshes name
 * material 0, which SetTexture provides. Save comes last, as it fixes the sizes.
 */
#include "tools/art/Glb.h"

#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <glm/geometric.hpp>

#include "tools/art/Pictures.h"

namespace nimbrel::art {
namespace {

// The component codes of glTF: signed and unsigned byte, signed and unsigned short, float.
constexpr int byteType = 5120, smallType = 5121, shortType = 5122, wordType = 5123, floatType = 5126;

template <class T>
void Put(std::string& bytes, T value) {
  // The width comes from the argument's type, hence the casts where this is called, and the byte
  // order from the machine; glTF expects little-endian.
  bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

template <class T>
T Fixed(float value) {
  // 1 becomes the largest value of T and -1 its negative, so std::int8_t ends at 127 and -127. For
  // an unsigned T the value has to be 0 or more, as the clamp reaches down to -1.
  constexpr auto whole = static_cast<float>(std::numeric_limits<T>::max());
  return static_cast<T>(std::lround(glm::clamp(value, -1.0f, 1.0f) * whole));
}

}  // namespace

Glb::Glb(const std::vector<JointInfo>& skeleton) : _skeleton(skeleton) {
  _root = {{"asset", {{"version", "2.0"}, {"generator", "vexmoor-art"}}},
           {"extensionsUsed", {"KHR_mesh_quantization"}},
           {"extensionsRequired", {"KHR_mesh_quantization"}},
           {"scene", 0},
           {"scenes", Json::array({{{"nodes", {0}}}})}};
  for (const JointInfo& joint : skeleton) {
    // glTF wants places relative to the parent: LeftEar at (0.3, 1.64, 0) under Head at (0, 0.92,
    // 0) becomes (0.3, 0.72, 0).
    const Vector3 at = joint.Parent < 0 ? joint.At : joint.At - skeleton[joint.Parent].At;
    _root["nodes"].push_back({{"name", joint.Name}, {"translation", {at.x, at.y, at.z}}});
  }
  for (std::size_t i = 1; i < skeleton.size(); ++i)
    _root["nodes"][skeleton[i].Parent]["children"].push_back(i);
}

int Glb::AddBytes(const std::string& bytes, int stride) {
  while (_bytes.size() % 4) _bytes.push_back(0);
  // The offset is read after the padding and before the bytes go in, so it is a multiple of 4,
  // which suits the widest component used here.
  Json view = {{"buffer", 0}, {"byteOffset", _bytes.size()}, {"byteLength", bytes.size()}};
  if (stride) view["byteStride"] = stride;
  _root["bufferViews"].push_back(std::move(view));
  _bytes += bytes;
  return static_cast<int>(_root["bufferViews"].size()) - 1;
}

int Glb::Add(const std::string& bytes, std::size_t count, int type, const char* shape, int stride,
             const Json& more) {
  // The bytes themselves are part of the key. A surface added again with other triangles gets new
  // indices but shares its vertex data.
  const auto [found, isNew] = _known.emplace(shape + std::to_string(type) + more.dump() + bytes, 0);
  if (!isNew) return found->second;
  Json accessor = {
      {"bufferView", AddBytes(bytes, stride)}, {"componentType", type}, {"count", count}, {"type", shape}};
  accessor.update(more);
  _root["accessors"].push_back(std::move(accessor));
  return found->second = static_cast<int>(_root["accessors"].size()) - 1;
}

void Glb::AddPicture(const std::string& name, const platform::Picture& picture) {
  _root["images"].push_back(
      {{"name", name}, {"mimeType", "image/png"}, {"bufferView", AddBytes(Packed(picture), 0)}});
}

void Glb::SetTexture(const platform::Picture& picture) {
  // Counted before AddPicture adds one, so it is the new image's index even when other pictures
  // came first.
  const std::size_t image = _root.contains("images") ? _root["images"].size() : 0;
  AddPicture("Texture", picture);
  _root["textures"] = Json::array({{{"source", image}}});
  _root["materials"] = Json::array(
      {{{"name", "Skin"},
        {"pbrMetallicRoughness",
         {{"baseColorTexture", {{"index", 0}}}, {"metallicFactor", 0}, {"roughnessFactor", 1}}}}});
}

void Glb::AddMesh(const std::string& name, const Surface& surface) {
  AddMesh(name, surface, surface.Triangles);
}

void Glb::AddMesh(const std::string& name, const Surface& surface,
                  const std::vector<std::uint32_t>& triangles) {
  // Corners are written in 16 bits and bone numbers in 8, so a surface may have at most 65535
  // places and 256 joints.
  const std::size_t count = surface.Places.size();
  // Only the joints that move it; the root comes first.
  std::vector<int> bones = {0}, numberOf(_skeleton.size(), -1);
  // numberOf turns a joint of the skeleton into its place in bones; -1 means that no vertex has
  // needed it yet.
  numberOf[0] = 0;
  std::string places, normals, uvs, joints, weights, corners;
  Vector3 min(1e9f), max(-1e9f);
  for (std::size_t i = 0; i < count; ++i) {
    const Vector3 at = surface.Places[i], normal = surface.Normals[i];
    min = glm::min(min, at);
    max = glm::max(max, at);
    for (int axis = 0; axis < 3; ++axis) Put(places, at[axis]);
    for (int axis = 0; axis < 3; ++axis) Put(normals, Fixed<std::int8_t>(normal[axis]));
    // Fills three bytes up to the stride of 4.
    Put(normals, std::int8_t(0));
    Put(uvs, Fixed<std::uint16_t>(surface.Uvs[i].x));
    // glTF counts v from the top of the picture downwards.
    Put(uvs, Fixed<std::uint16_t>(1 - surface.Uvs[i].y));
    const platform::BoneWeight& weight = surface.Weights[i];
    // The second weight is what the first leaves of 255, so rounding can't upset the sum: 0.625
    // gives 159 and 96. Further weights are dropped.
    const auto first = static_cast<std::uint8_t>(std::lround(weight.Weights[0] * 255));
    for (int k = 0; k < 4; ++k) {
      const std::uint8_t share = k == 0 ? first : k == 1 ? std::uint8_t(255 - first) : 0;
      // Looked up for all four slots, so even one without weight needs a valid joint.
      int& number = numberOf[weight.Bones[k]];
      if (share > 0 && number < 0) {
        number = static_cast<int>(bones.size());
        bones.push_back(weight.Bones[k]);
      }
      Put(joints, std::uint8_t(share > 0 ? number : 0));
      Put(weights, share);
    }
  }
  for (const std::uint32_t corner : triangles) Put(corners, static_cast<std::uint16_t>(corner));

  std::string poses;
  for (const int bone : bones) {
    platform::Matrix pose(1);
    // No joint is turned in the rest pose, so the inverse is a mere shift back by the joint's
    // place.
    pose[3] = Color(-_skeleton[bone].At, 1);
    Put(poses, pose);
  }
  const Json box = {{"min", {min.x, min.y, min.z}}, {"max", {max.x, max.y, max.z}}};
  const Json share = {{"normalized", true}};
  _root["skins"].push_back(
      {{"joints", bones},
       {"inverseBindMatrices", Add(poses, bones.size(), floatType, "MAT4", 0, Json::object())}});
  const Json attributes = {{"POSITION", Add(places, count, floatType, "VEC3", 0, box)},
                           {"NORMAL", Add(normals, count, byteType, "VEC3", 4, share)},
                           {"TEXCOORD_0", Add(uvs, count, wordType, "VEC2", 0, share)},
                           {"JOINTS_0", Add(joints, count, smallType, "VEC4", 0, Json::object())},
                           {"WEIGHTS_0", Add(weights, count, smallType, "VEC4", 0, share)}};
  const int indices = Add(corners, triangles.size(), wordType, "SCALAR", 0, Json::object());
  _root["meshes"].push_back(
      {{"name", name},
       {"primitives", Json::array({{{"attributes", attributes}, {"indices", indices}, {"material", 0}}})}});
  // The size before the push is the index that the mesh's node will get.
  _root["scenes"][0]["nodes"].push_back(_root["nodes"].size());
  _root["nodes"].push_back(
      {{"name", name}, {"mesh", _root["meshes"].size() - 1}, {"skin", _root["skins"].size() - 1}});
}

void Glb::AddClip(const Clip& clip) {
  Json animation = {{"name", clip.Name}, {"channels", Json::array()}, {"samplers", Json::array()}};
  const auto add = [&](int joint, const char* what, const std::vector<float>& times, int output) {
    std::string bytes;
    for (const float time : times) Put(bytes, time);
    // glTF asks for the range of the key times. Front and back give it if the track has times and
    // they ascend.
    const Json range = {{"min", {times.front()}}, {"max", {times.back()}}};
    animation["channels"].push_back(
        {{"sampler", animation["samplers"].size()}, {"target", {{"node", joint}, {"path", what}}}});
    animation["samplers"].push_back(
        {{"input", Add(bytes, times.size(), floatType, "SCALAR", 0, range)}, {"output", output}});
  };
  for (const Clip::Track& track : clip.Tracks) {
    std::string bytes;
    if (track.What == Clip::Turn) {
      for (const Color& value : track.Values) {
        for (int i = 0; i < 4; ++i) Put(bytes, Fixed<std::int16_t>(value[i]));
      }
      add(track.Joint, "rotation", track.Times,
          Add(bytes, track.Times.size(), shortType, "VEC4", 0, {{"normalized", true}}));
    } else {
      for (const Color& value : track.Values) {
        for (int i = 0; i < 3; ++i) Put(bytes, value[i]);
      }
      add(track.Joint, track.What == Clip::Move ? "translation" : "scale", track.Times,
          Add(bytes, track.Times.size(), floatType, "VEC3", 0, Json::object()));
    }
  }
  if (!clip.Loops) animation["extras"]["Once"] = true;
  for (const Clip::Event& event : clip.Events)
    animation["extras"]["Events"].push_back({{"Time", event.Time}, {"Operation", event.Operation}});
  _root["animations"].push_back(std::move(animation));
}

void Glb::Save(const std::string& path) {
  while (_bytes.size() % 4) _bytes.push_back(0);
  // Taken after the padding, so that it agrees with the length of the binary chunk.
  _root["buffers"] = Json::array({{{"byteLength", _bytes.size()}}});
  std::string text = _root.dump();
  while (text.size() % 4) text.push_back(' ');
  std::string file = "glTF";
  Put(file, std::uint32_t(2));
  // 12 bytes of header, then two chunks with 8 bytes of header each: 1000 bytes of text and 400 of
  // data make 1428.
  Put(file, static_cast<std::uint32_t>(12 + 8 + text.size() + 8 + _bytes.size()));
  Put(file, static_cast<std::uint32_t>(text.size()));
  file += "JSON" + text;
  Put(file, static_cast<std::uint32_t>(_bytes.size()));
  // The length is given, because a plain C string would lose its closing zero byte.
  file.append("BIN\0", 4);
  file += _bytes;
  std::filesystem::create_directories(std::filesystem::path(path).parent_path());
  std::ofstream(path, std::ios::binary) << file;
}

}  // namespace nimbrel::art
