#pragma once
#include <memory>
#include <string>

namespace nimbrel::platform {

class Material;
class Texture;

// Models are glTF files, data/PATH.glb. Each is a template under its path, a tree with its bones, and its
// parts are assets below it: the mesh "Models/hen/Body", the material "Models/hen/Feathers", the texture
// "Models/hen/Down", the clip "Models/hen/Run"; "Models/hen" itself is the animator controller with all its
// clips. A clip loops unless the file notes "Once" for it (in its extras), where it may also have "Events" as
// clips in files of their own do.
//
// Files look along their positive z axis, as the format has it, and so do the objects.
void RegisterModels();
// Reads the model that a path means or begins with, if there is one; on any thread.
void PrepareModel(const std::string& path);
// Null when no model has it.
std::shared_ptr<Material> LoadModelMaterial(const std::string& path);
std::shared_ptr<Texture> LoadModelTexture(const std::string& path);

}  // namespace nimbrel::platform
