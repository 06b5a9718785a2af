#include "tools/sheet/Stage.h"

#include <glm/gtc/matrix_transform.hpp>

#include "platform/describe/Resources.h"
#include "platform/describe/SceneFiles.h"
#include "platform/draw/Animator.h"
#include "platform/draw/CommandBuffer.h"
#include "platform/draw/Drawing.h"
#include "platform/scene/Log.h"

namespace nimbrel::art {
using namespace platform;

namespace {

Picture Draw(Node& figure, const std::vector<Renderer*>& parts, const View& view) {
  if (auto* animator = figure.Get<Animator>()) {
    animator->Play(view.Clip, 0, 0);
    animator->Advance(0.5f);
    animator->Play(view.Clip, 0, 0);
    animator->Advance(view.Time);
    // Past the blend from the pose before.
    for (int i = 0; i < 30; ++i) {
      animator->Play(view.Clip, 0, 0);
      animator->Advance(view.Time);
    }
  }
  Node& turned = *figure.Parent();
  figure.Rotation = FromEuler({0, view.Turn, 0});
  turned.Rotation = FromEuler({view.Tilt, 0, 0});

  const int fine = 2;
  const auto raw = std::make_shared<RenderTexture>(view.Size * fine, view.Size * fine, true);
  const auto lined = std::make_shared<RenderTexture>(view.Size * fine, view.Size * fine);
  const float half = view.High / 2;
  const Matrix eye = glm::translate(Matrix(1), Vector3(0, view.Low + half, 20)) *
                     glm::rotate(Matrix(1), glm::radians(180.0f), Vector3(0, 1, 0)) *
                     glm::scale(Matrix(1), Vector3(1, 1, -1));
  CommandBuffer buffer;
  buffer.SetRenderTarget(raw);
  buffer.ClearRenderTarget(true, true, Color(0));
  buffer.SetViewProjectionMatrices(glm::inverse(eye), glm::ortho(-half, half, -half, half, 0.1f, 100.0f));
  for (Renderer* part : parts) buffer.DrawRenderer(*part, part->Material);
  buffer.SetRenderTarget(lined);
  buffer.ClearRenderTarget(true, true, Color(0));
  auto material = std::make_shared<Material>();
  material->Shader = Resources::Load<Shader>("Shaders/Outline");
  material->SetColor("_OutlineColor", Color(0x2A / 255.0f, 0x16 / 255.0f, 0x50 / 255.0f, 1));
  material->SetFloat("_OutlineDist", view.Line * fine);
  buffer.Blit(raw, view.Line > 0 ? material : nullptr);
  buffer.Execute();
  Drawing::Frame();
  const Picture large = Drawing::Capture(*lined);
  Picture picture(view.Size, view.Size);
  for (int y = 0; y < view.Size; ++y) {
    for (int x = 0; x < view.Size; ++x) {
      Color sum(0);
      for (int k = 0; k < fine * fine; ++k) {
        const Color one = large.At(x * fine + k % fine, y * fine + k / fine).ToColor();
        sum += Color(Vector3(one) * one.a, one.a);
      }
      if (sum.a > 0) picture.At(x, y) = Texel::Of(Color(Vector3(sum) / sum.a, sum.a / float(fine * fine)));
    }
  }
  figure.Destroy();
  return picture;
}

}  // namespace

Picture Stage::Show(const std::vector<std::string>& parts, const View& view) {
  Node& above = Node::Make("Stage");
  Node& figure = SceneFiles::Template("Models/Animal")->Copy(&above);
  std::vector<Renderer*> drawn;
  std::string face = "Head";
  bool hasHat = false, isBlinking = false;
  for (const std::string& part : parts) {
    if (part.starts_with("Head")) face = part;
    if (part == "EyeLids") isBlinking = true;
    if (part.starts_with("hats/")) hasHat = true;
  }
  for (const std::string& part : parts) {
    if (part.find('/') == std::string::npos) continue;
    const Node* file = SceneFiles::Template("Models/" + part);
    if (!file) continue;
    for (const auto& child : file->Children()) {
      const std::string& name = child->Name;
      auto* from = child->Get<SkinnedMeshRenderer>();
      if (!from || (name.starts_with("Head") && name != face) || (name == "Ears" && hasHat) ||
          (name == "EyeLids" && !isBlinking))
        continue;
      auto& renderer = Node::Make(name, &figure).Add<SkinnedMeshRenderer>();
      renderer.Mesh = from->Mesh;
      renderer.Material = from->Material;
      for (const auto& bone : from->Bones) {
        Node* own = nullptr;
        const auto find = [&](auto& self, Node& node) -> void {
          if (node.Name == bone->Name) own = &node;
          for (const auto& below : node.Children()) self(self, *below);
        };
        find(find, *figure.Find("Root"));
        if (!own) Log::Error("missing bone {0}", bone->Name);
        renderer.Bones.emplace_back(own);
      }
      drawn.push_back(&renderer);
    }
  }
  return Draw(figure, drawn, view);
}

Picture Stage::ShowModel(const std::string& path, const View& view) {
  Node& above = Node::Make("Stage");
  Node& figure = SceneFiles::Template("Models/" + path)->Copy(&above);
  return Draw(figure, figure.GetAllBelow<Renderer>(), view);
}

}  // namespace nimbrel::art
