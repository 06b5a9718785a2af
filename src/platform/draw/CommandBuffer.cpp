#include "platform/draw/CommandBuffer.h"

#include "platform/draw/Drawing.h"
#include "platform/draw/Painter.h"

namespace nimbrel::platform {

void CommandBuffer::SetRenderTarget(std::shared_ptr<RenderTexture> target) {
  _steps.emplace_back(SetTarget{std::move(target)});
}
void CommandBuffer::ClearRenderTarget(bool depth, bool color, const Color& background) {
  _steps.emplace_back(ClearTarget{depth, color, background});
}
void CommandBuffer::SetViewProjectionMatrices(const Matrix& view, const Matrix& projection) {
  _steps.emplace_back(SetView{projection * view});
}
void CommandBuffer::DrawRenderer(Renderer& renderer, std::shared_ptr<Material> material) {
  _steps.emplace_back(Draw{&renderer, std::move(material)});
}
void CommandBuffer::Blit(std::shared_ptr<const Texture> source, std::shared_ptr<Material> material) {
  _steps.emplace_back(Copy{std::move(source), std::move(material)});
}

void CommandBuffer::Execute() const {
  if (!Drawing::IsPainting()) return;
  Painter painter(Drawing::Next());
  std::shared_ptr<RenderTexture> target;
  Matrix toClip(1);
  // A target that is chosen and then cleared is one pass.
  bool isOpen = false;
  const auto open = [&] {
    if (!isOpen) painter.Begin(target, false, false, Color(0));
    isOpen = true;
  };
  for (const auto& step : _steps) {
    if (const auto* set = std::get_if<SetTarget>(&step)) {
      target = set->Target;
      isOpen = false;
    } else if (const auto* clear = std::get_if<ClearTarget>(&step)) {
      painter.Begin(target, clear->Color, clear->Depth, clear->Background);
      painter.Look(toClip, nullptr);
      isOpen = true;
    } else if (const auto* view = std::get_if<SetView>(&step)) {
      toClip = view->ToClip;
      painter.Look(toClip, nullptr);
    } else if (const auto* draw = std::get_if<Draw>(&step)) {
      const Renderer* renderer = draw->Drawn.Get();
      if (!renderer) continue;
      open();
      painter._state = Painter::State();
      painter._state.ToWorld = renderer->Owner().WorldMatrix();
      renderer->DrawWith(painter, draw->Material);
    } else if (const auto* copy = std::get_if<Copy>(&step)) {
      open();
      painter.Look(Matrix(1), nullptr);
      PropertyBlock source;
      source.SetTexture(Property::MainTexture, copy->Source);
      painter.Use(copy->Material, &source);
      painter.Rectangle(Vector2(-1), Vector2(1), copy->Source, Vector2(0), Vector2(1), Color(1));
      painter.Look(toClip, nullptr);
    }
  }
}

}  // namespace nimbrel::platform
