#pragma once
#include <map>
#include <nlohmann/json.hpp>
#include <string>

#include "tools/art/Figure.h"
#include "tools/art/Moves.h"

namespace nimbrel::art {

// A glTF file in the making, with its skeleton, meshes that follow it, their texture and its clips.
class Glb {
 public:
  explicit Glb(const std::vector<JointInfo>& skeleton);

  // All meshes have it on.
  void SetTexture(const platform::Picture& picture);
  // One more picture, for others to use.
  void AddPicture(const std::string& name, const platform::Picture& picture);
  void AddMesh(const std::string& name, const Surface& surface);
  // Only some of the surface's triangles.
  void AddMesh(const std::string& name, const Surface& surface, const std::vector<std::uint32_t>& triangles);
  void AddClip(const Clip& clip);
  void Save(const std::string& path);

 private:
  using Json = nlohmann::ordered_json;
  // What is in the file already isn't written twice.
  int Add(const std::string& bytes, std::size_t count, int type, const char* shape, int stride,
          const Json& more);
  int AddBytes(const std::string& bytes, int stride);

  std::vector<JointInfo> _skeleton;
  Json _root;
  std::string _bytes;
  std::map<std::string, int> _known;
};

}  // namespace nimbrel::art
