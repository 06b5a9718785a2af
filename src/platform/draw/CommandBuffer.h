#pragma once
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "platform/draw/Renderer.h"

namespace nimbrel::platform {

// Steps of drawing that are noted once and carried out as often as needed, without a camera: a model into a
// texture, for example. The models are drawn as they stand when Execute is called.
class CommandBuffer {
 public:
  std::string Name;

  void Clear() { _steps.clear(); }
  void SetRenderTarget(std::shared_ptr<RenderTexture> target);
  // A fresh target should be cleared: what is drawn on top of an old picture is drawn in each frame.
  void ClearRenderTarget(bool depth, bool color, const Color& background);
  // The view turns the world so that it is seen along the negative z axis; the projection brings that into
  // -1..1 (glm::ortho).
  void SetViewProjectionMatrices(const Matrix& view, const Matrix& projection);
  void DrawRenderer(Renderer& renderer, std::shared_ptr<Material> material);
  // Copies a texture over the whole target, through a material's shader.
  void Blit(std::shared_ptr<const Texture> source, std::shared_ptr<Material> material = nullptr);

  // Into the picture of this frame, before the cameras; after they have drawn, into that of the next.
  void Execute() const;

 private:
  struct SetTarget {
    std::shared_ptr<RenderTexture> Target;
  };
  struct ClearTarget {
    bool Depth, Color;
    platform::Color Background;
  };
  struct SetView {
    Matrix ToClip;
  };
  struct Draw {
    Handle<Renderer> Drawn;
    std::shared_ptr<platform::Material> Material;
  };
  struct Copy {
    std::shared_ptr<const Texture> Source;
    std::shared_ptr<platform::Material> Material;
  };
  std::vector<std::variant<SetTarget, ClearTarget, SetView, Draw, Copy>> _steps;
};

}  // namespace nimbrel::platform
