#include "platform/loading/Model.h"

#include <tiny_gltf.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <optional>
#include <stdexcept>

#include "platform/device/Log.h"
#include "platform/draw/Material.h"
#include "platform/draw/Mesh.h"
#include "platform/loading/RegisterComponent.h"
#include "platform/loading/SceneFiles.h"
#include "platform/motion/Animator.h"
#include "platform/picture/PictureSheet.h"

namespace nimbrel::platform {
namespace {

using describe::Json;

struct Model {
  std::map<std::string, std::shared_ptr<Mesh>> Meshes;
  std::map<std::string, std::shared_ptr<Material>> Materials;
  std::map<std::string, std::shared_ptr<AnimationClip>> Clips;
  std::map<std::string, std::shared_ptr<Texture>> Textures;
  std::string Template;
};

// The format's x axis runs the other way.
Vector3 PointFrom(const double* value) {
  return {-value[0], value[1], value[2]};
}
Rotation Turn(const double* value) {
  return Rotation(static_cast<float>(value[3]), static_cast<float>(value[0]), static_cast<float>(-value[1]),
                  static_cast<float>(-value[2]));
}
Matrix Mirrored(const Matrix& matrix) {
  const Matrix mirror(Color(-1, 0, 0, 0), Color(0, 1, 0, 0), Color(0, 0, 1, 0), Color(0, 0, 0, 1));
  return mirror * matrix * mirror;
}

std::optional<tinygltf::Model> ReadModel(const std::string& path) {
  const auto file = Resources::ReadText(path + ".glb");
  if (!file) return std::nullopt;
  tinygltf::TinyGLTF reader;
  std::optional<tinygltf::Model> read(std::in_place);
  std::string error, warning;
  const auto* bytes = reinterpret_cast<const unsigned char*>(file->data());
  try {
    if (reader.LoadBinaryFromMemory(&*read, &error, &warning, bytes, static_cast<unsigned>(file->size())))
      return read;
  } catch (const std::exception& problem) {
    error = problem.what();
  }
  while (!error.empty() && error.back() == '\n') error.pop_back();
  Log::Error("{0}.glb: {1}", path, error);
  return std::nullopt;
}

Picture ToPicture(const tinygltf::Image& image) {
  Picture picture(image.width, image.height);
  for (int row = 0; row < image.height; ++row) {
    std::memcpy(&picture.At(0, image.height - 1 - row), &image.image[std::size_t(row) * image.width * 4],
                std::size_t(image.width) * 4);
  }
  return picture;
}

std::shared_ptr<Picture> ReadImage(const std::string& path, const std::string& name) {
  const auto file = ReadModel(path);
  if (!file) return nullptr;
  const auto image = std::ranges::find(file->images, name, &tinygltf::Image::name);
  return image == file->images.end() ? nullptr : std::make_shared<Picture>(ToPicture(*image));
}

class Importer {
 public:
  Importer(std::string path, const tinygltf::Model& file) : _path(std::move(path)), _file(file) {}

  std::shared_ptr<Model> Import() {
    for (const auto& image : _file.images) ImportTexture(image);
    for (const auto& material : _file.materials) ImportMaterial(material);
    std::vector<int> roots;
    if (!_file.scenes.empty()) roots = At(_file.scenes, std::max(_file.defaultScene, 0)).nodes;
    const std::string name = _path.substr(_path.rfind('/') + 1);
    _paths.resize(_file.nodes.size());
    for (const int root : roots) NamePaths(root, "", 0);
    Json tree = {{"Name", name}, {"Children", Json::array()}};
    for (const int root : roots) tree["Children"].push_back(Describe(root, name));
    for (const auto& animation : _file.animations) ImportClip(animation);
    if (!_model->Clips.empty()) tree["Animator"] = {{"Controller", _path}};
    _model->Template = tree.dump();
    return _model;
  }

 private:
  template <class T>
  static const T& At(const std::vector<T>& list, int index) {
    if (index < 0 || static_cast<std::size_t>(index) >= list.size())
      throw std::runtime_error("a broken reference");
    return list[index];
  }

  // All numbers of an accessor, whatever they are stored as.
  std::vector<double> Numbers(int index, int wanted) const {
    const tinygltf::Accessor& accessor = At(_file.accessors, index);
    const tinygltf::BufferView& view = At(_file.bufferViews, accessor.bufferView);
    const std::vector<unsigned char>& bytes = At(_file.buffers, view.buffer).data;
    const int parts = tinygltf::GetNumComponentsInType(static_cast<std::uint32_t>(accessor.type));
    const int size = tinygltf::GetComponentSizeInBytes(static_cast<std::uint32_t>(accessor.componentType));
    const int stride = accessor.ByteStride(view);
    const std::size_t first = view.byteOffset + accessor.byteOffset;
    if (parts != wanted || size <= 0 || stride <= 0 ||
        first + (accessor.count ? (accessor.count - 1) * stride + std::size_t(parts * size) : 0) >
            bytes.size())
      throw std::runtime_error("numbers that aren't there");
    std::vector<double> numbers;
    numbers.reserve(accessor.count * parts);
    for (std::size_t i = 0; i < accessor.count; ++i) {
      for (int part = 0; part < parts; ++part) {
        const unsigned char* at = &bytes[first + i * stride + std::size_t(part) * size];
        numbers.push_back(Number(at, accessor.componentType, accessor.normalized));
      }
    }
    return numbers;
  }

  template <class T>
  static double Number(const unsigned char* at, double whole) {
    T value;
    std::memcpy(&value, at, sizeof value);
    return static_cast<double>(value) / whole;
  }
  static double Number(const unsigned char* at, int type, bool isShare) {
    switch (type) {
      case TINYGLTF_COMPONENT_TYPE_FLOAT:
        return Number<float>(at, 1);
      case TINYGLTF_COMPONENT_TYPE_BYTE:
        return std::max(Number<std::int8_t>(at, isShare ? 127 : 1), isShare ? -1.0 : -128.0);
      case TINYGLTF_COMPONENT_TYPE_SHORT:
        return std::max(Number<std::int16_t>(at, isShare ? 32767 : 1), isShare ? -1.0 : -32768.0);
      case TINYGLTF_COMPONENT_TYPE_UNSIGNED_BYTE:
        return Number<std::uint8_t>(at, isShare ? 255 : 1);
      case TINYGLTF_COMPONENT_TYPE_UNSIGNED_SHORT:
        return Number<std::uint16_t>(at, isShare ? 65535 : 1);
      case TINYGLTF_COMPONENT_TYPE_UNSIGNED_INT:
        return Number<std::uint32_t>(at, 1);
      default:
        throw std::runtime_error("numbers of an unknown type");
    }
  }

  void ImportTexture(const tinygltf::Image& image) {
    if (image.component != 4 || image.bits != 8 || image.width <= 0 ||
        image.image.size() != std::size_t(image.width) * image.height * 4)
      throw std::runtime_error("a texture that isn't there");
    auto texture = std::make_shared<PictureSheet>(image.width, image.height);
    texture->Add(0, 0, 0, ToPicture(image),
                 [path = _path, name = image.name] { return ReadImage(path, name); });
    texture->Name = _path + "/" + image.name;
    // Models are mostly drawn much smaller than their textures.
    texture->HasMipmaps = true;
    _model->Textures[image.name] = std::move(texture);
  }

  void ImportMaterial(const tinygltf::Material& from) {
    auto material = std::make_shared<Material>();
    material->Name = from.name;
    material->Shader = Resources::Load<Shader>("Shaders/Model");
    const auto& surface = from.pbrMetallicRoughness;
    Color color(1);
    for (std::size_t i = 0; i < 4 && i < surface.baseColorFactor.size(); ++i)
      color[static_cast<int>(i)] = static_cast<float>(surface.baseColorFactor[i]);
    material->SetColor("_Color", color);
    if (surface.baseColorTexture.index >= 0) {
      const auto& image = At(_file.images, At(_file.textures, surface.baseColorTexture.index).source);
      material->SetMainTexture(_model->Textures.at(image.name));
    }
    _model->Materials[from.name] = std::move(material);
  }

  void NamePaths(int index, const std::string& parent, int depth) {
    if (depth > 100) throw std::runtime_error("objects inside each other");
    const tinygltf::Node& node = At(_file.nodes, index);
    _paths[index] = parent.empty() ? node.name : parent + "/" + node.name;
    for (const int child : node.children) NamePaths(child, _paths[index], depth + 1);
  }

  Json Describe(int index, const std::string& root) {
    const tinygltf::Node& node = At(_file.nodes, index);
    Json json = {{"Name", node.name}};
    const auto list = [](Vector3 value) { return Json{value.x, value.y, value.z}; };
    if (node.translation.size() == 3) json["Position"] = list(PointFrom(node.translation.data()));
    if (node.rotation.size() == 4) json["Rotation"] = list(ToEuler(Turn(node.rotation.data())));
    if (node.scale.size() == 3) json["Scale"] = node.scale;
    if (node.mesh >= 0) {
      Json renderers = Json::array();
      for (const std::string& mesh : ImportMesh(node)) {
        Json renderer = {{"Mesh", _path + "/" + mesh}};
        if (!_materialOf[mesh].empty()) renderer["Material"] = _path + "/" + _materialOf[mesh];
        if (node.skin >= 0) {
          for (const int joint : At(_file.skins, node.skin).joints) {
            At(_file.nodes, joint);
            renderer["Bones"].push_back(root + "/" + _paths[joint]);
          }
          renderer["RootBone"] = renderer["Bones"][0];
        }
        renderers.push_back(std::move(renderer));
      }
      json[node.skin >= 0 ? "SkinnedMeshRenderer" : "MeshRenderer"] = std::move(renderers);
    }
    for (const int child : node.children) json["Children"].push_back(Describe(child, root));
    return json;
  }

  // One for each material; returns their names.
  std::vector<std::string> ImportMesh(const tinygltf::Node& node) {
    const tinygltf::Mesh& from = At(_file.meshes, node.mesh);
    std::vector<std::string> names;
    for (const tinygltf::Primitive& part : from.primitives) {
      auto mesh = std::make_shared<Mesh>();
      mesh->Name = names.empty() ? from.name : from.name + "." + std::to_string(names.size());
      const auto find = [&](const char* name) {
        const auto found = part.attributes.find(name);
        return found == part.attributes.end() ? -1 : found->second;
      };
      const auto places = Numbers(find("POSITION"), 3);
      for (std::size_t i = 0; i + 2 < places.size(); i += 3) mesh->Vertices.push_back(PointFrom(&places[i]));
      if (find("NORMAL") >= 0) {
        const auto normals = Numbers(find("NORMAL"), 3);
        for (std::size_t i = 0; i + 2 < normals.size(); i += 3)
          mesh->Normals.push_back(PointFrom(&normals[i]));
      }
      if (find("TEXCOORD_0") >= 0) {
        const auto uvs = Numbers(find("TEXCOORD_0"), 2);
        for (std::size_t i = 0; i + 1 < uvs.size(); i += 2)
          mesh->TextureCoordinates.emplace_back(uvs[i], 1 - uvs[i + 1], 0);
      }
      if (node.skin >= 0)
        ImportWeights(Numbers(find("JOINTS_0"), 4), Numbers(find("WEIGHTS_0"), 4), node, *mesh);
      for (const double vertex : Numbers(part.indices, 1)) {
        if (vertex >= static_cast<double>(mesh->Vertices.size()))
          throw std::runtime_error("a triangle without a corner");
        mesh->Triangles.push_back(static_cast<std::uint32_t>(vertex));
      }
      // Mirrored, they would show their back.
      for (std::size_t i = 0; i + 2 < mesh->Triangles.size(); i += 3)
        std::swap(mesh->Triangles[i + 1], mesh->Triangles[i + 2]);
      mesh->RecalculateBounds();
      _materialOf[mesh->Name] = part.material >= 0 ? At(_file.materials, part.material).name : "";
      names.push_back(mesh->Name);
      _model->Meshes[mesh->Name] = std::move(mesh);
    }
    return names;
  }

  void ImportWeights(const std::vector<double>& bones, const std::vector<double>& weights,
                     const tinygltf::Node& node, Mesh& mesh) const {
    const tinygltf::Skin& skin = At(_file.skins, node.skin);
    if (skin.joints.empty() || skin.joints.size() > Mesh::MaxBones || bones.size() != weights.size())
      throw std::runtime_error("a skin without bones, or with too many");
    for (std::size_t i = 0; i + 3 < bones.size(); i += 4) {
      BoneWeight& weight = mesh.BoneWeights.emplace_back();
      for (std::size_t k = 0; k < 4; ++k) {
        if (bones[i + k] >= static_cast<double>(skin.joints.size()))
          throw std::runtime_error("a bone that isn't there");
        weight.Bones[k] = static_cast<std::uint16_t>(bones[i + k]);
        weight.Weights[k] = static_cast<float>(weights[i + k]);
      }
    }
    const auto poses = Numbers(skin.inverseBindMatrices, 16);
    for (std::size_t i = 0; i + 15 < poses.size(); i += 16) {
      Matrix pose;
      for (int k = 0; k < 16; ++k) pose[k / 4][k % 4] = static_cast<float>(poses[i + k]);
      mesh.BindPoses.push_back(Mirrored(pose));
    }
  }

  void ImportClip(const tinygltf::Animation& from) {
    auto clip = std::make_shared<AnimationClip>();
    clip->Name = from.name;
    // The format knows neither ends nor events; files may tell them in its place for notes.
    const tinygltf::Value& notes = from.extras;
    clip->Loops = !notes.Has("Once");
    if (notes.Has("Events")) {
      const tinygltf::Value& events = notes.Get("Events");
      for (std::size_t i = 0; i < events.ArrayLen(); ++i) {
        const tinygltf::Value& event = events.Get(i);
        clip->Events.push_back({static_cast<float>(event.Get("Time").GetNumberAsDouble()),
                                event.Get("Operation").Get<std::string>()});
      }
    }
    for (const auto& channel : from.channels) {
      const auto& sampler = At(from.samplers, channel.sampler);
      if (channel.target_node < 0 || channel.target_path == "weights") continue;
      At(_file.nodes, channel.target_node);
      AnimationClip::Track& track = clip->Tracks.emplace_back();
      track.Path = _paths[channel.target_node];
      track.Part = channel.target_path == "rotation" ? AnimationClip::Part::Rotation
                   : channel.target_path == "scale"  ? AnimationClip::Part::Scale
                                                     : AnimationClip::Part::Position;
      for (const double time : Numbers(sampler.input, 1)) track.Times.push_back(static_cast<float>(time));
      const int parts = track.Part == AnimationClip::Part::Rotation ? 4 : 3;
      const auto values = Numbers(sampler.output, parts);
      // Smooth curves have three values for each time; the middle one is where it passes.
      const std::size_t each = sampler.interpolation == "CUBICSPLINE" ? 3 : 1;
      if (track.Times.empty() || values.size() != track.Times.size() * each * parts)
        throw std::runtime_error("an animation with missing values");
      for (std::size_t i = 0; i < track.Times.size(); ++i) {
        const double* value = &values[(i * each + each / 2) * parts];
        if (track.Part == AnimationClip::Part::Rotation) {
          const Rotation turn = Turn(value);
          track.Values.emplace_back(turn.x, turn.y, turn.z, turn.w);
        } else {
          track.Values.emplace_back(track.Part == AnimationClip::Part::Scale
                                        ? Vector3(value[0], value[1], value[2])
                                        : PointFrom(value),
                                    0);
        }
      }
      clip->Length = std::max(clip->Length, track.Times.back());
    }
    _model->Clips[from.name] = std::move(clip);
  }

  std::string _path;
  const tinygltf::Model& _file;
  std::shared_ptr<Model> _model = std::make_shared<Model>();
  std::vector<std::string> _paths;
  std::map<std::string, std::string> _materialOf;
};

std::shared_ptr<Model> LoadModel(const std::string& path) {
  const auto file = ReadModel(path);
  if (!file) return nullptr;
  try {
    return Importer(path, *file).Import();
  } catch (const std::exception& problem) {
    Log::Error("{0}.glb: {1}", path, problem.what());
    return nullptr;
  }
}

// A part of the model whose path it begins with.
template <class T>
std::shared_ptr<T> LoadPart(const std::string& path,
                            std::map<std::string, std::shared_ptr<T>> Model::*parts) {
  const std::size_t slash = path.rfind('/');
  if (slash == std::string::npos) return nullptr;
  const auto model = Resources::Load<Model>(path.substr(0, slash));
  if (!model) return nullptr;
  const auto found = ((*model).*parts).find(path.substr(slash + 1));
  return found == ((*model).*parts).end() ? nullptr : found->second;
}

// False when there is no such file.
template <class T>
bool ReadRecord(const std::string& path, T& record) {
  return SceneReader::ReadAsset(
      path, [&](const Json& json, SceneReader& reader) { detail::ReadRecord(record, json, reader); });
}

std::shared_ptr<AnimationClip> LoadClip(const std::string& path) {
  auto clip = std::make_shared<AnimationClip>();
  if (!ReadRecord(path, *clip)) return LoadPart(path, &Model::Clips);
  clip->Name = path.substr(path.rfind('/') + 1);
  clip->Finish();
  return clip;
}

std::shared_ptr<AnimatorController> LoadController(const std::string& path) {
  auto controller = std::make_shared<AnimatorController>();
  if (ReadRecord(path, *controller)) return controller;
  const auto model = Resources::Load<Model>(path);
  if (!model) return nullptr;
  auto& layer = controller->Layers.emplace_back();
  for (const auto& [name, clip] : model->Clips) layer.States.push_back({name, clip, 1, ""});
  return controller;
}

}  // namespace

std::shared_ptr<Material> LoadModelMaterial(const std::string& path) {
  return LoadPart(path, &Model::Materials);
}
std::shared_ptr<Texture> LoadModelTexture(const std::string& path) {
  return LoadPart(path, &Model::Textures);
}

void PrepareModel(const std::string& path) {
  if (!Resources::Load<Model>(path) && path.find('/') != std::string::npos)
    Resources::Load<Model>(path.substr(0, path.rfind('/')));
}

void RegisterModels() {
  Resources::SetLoader<Model>(LoadModel);
  Resources::SetLoader<Mesh>([](const std::string& path) { return LoadPart(path, &Model::Meshes); });
  Resources::SetLoader<AnimationClip>(LoadClip);
  Resources::SetLoader<AnimatorController>(LoadController);
  SceneFiles::Importer = [](const std::string& path) -> std::optional<std::string> {
    const auto model = Resources::Load<Model>(path);
    return model ? std::optional(model->Template) : std::nullopt;
  };
}

}  // namespace nimbrel::platform
