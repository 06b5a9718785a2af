/*
 * Poses a figure by one moment of a clip and renders it, outlined, into a picture with a clear
 * background. Show dresses a skeleton with chosen parts and ShowModel copies a finished model;
 * both pass the figure and its renderers to Draw. Draw needs the figure to hang below a parent,
 * which takes the tilt, and destroys it at the end.
 */
#include "tools/sheet/Stage.h"

#include <glm/gtc/matrix_transform.hpp>

#include "platform/device/Log.h"
#include "platform/device/Resources.h"
#include "platform/draw/CommandBuffer.h"
#include "platform/draw/Drawing.h"
#include "platform/loading/SceneFiles.h"
#include "platform/motion/Animator.h"

namespace nimbrel::art {
using namespace platform;

namespace {

Picture Draw(Node& figure, const std::string& clips, const std::vector<Renderer*>& parts, const View& view) {
  const auto clip = Resources::Load<AnimationClip>(clips + "/" + view.Clip);
  if (!clip) Log::Error("missing clip {0}", view.Clip);
  // Without a clip the list is empty and the figure keeps the pose it was copied with.
  for (const AnimationClip::Track& track : clip ? clip->Tracks : std::vector<AnimationClip::Track>()) {
    Node& node = *figure.Find(track.Path);
    const Color value = track.At(view.Time);
    // The track holds a rotation as x, y, z, w, while the constructor takes w first.
    if (track.Part == AnimationClip::Part::Rotation)
      node.Rotation = Rotation(value.w, value.x, value.y, value.z);
    if (track.Part == AnimationClip::Part::Position) node.SetLocalPosition(Vector3(value));
    if (track.Part == AnimationClip::Part::Scale) node.Scale = Vector3(value);
  }
  Node& turned = *figure.Parent();
  // Set after the tracks, so that a clip moving the figure itself can't undo the turn. The tilt
  // sits on the parent and acts after the turn, so it tips the same way whichever way the figure
  // faces.
  figure.Rotation = FromEuler({0, view.Turn, 0});
  turned.Rotation = FromEuler({view.Tilt, 0, 0});

  // Drawn at twice the size and averaged below to smooth the edges; the line's width is doubled
  // with it.
  const int fine = 2;
  const auto raw = std::make_shared<RenderTexture>(view.Size * fine, view.Size * fine, true);
  const auto lined = std::make_shared<RenderTexture>(view.Size * fine, view.Size * fine);
  const float half = view.High / 2;
  // The camera stands at z = 20 and looks toward falling z, with -x on its right. By default half
  // is 1.4, so the middle is at y = 1.25 and the picture spans -0.15 to 2.65.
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
      // Weighting by alpha keeps clear texels from tinting the edge: one opaque red texel among
      // three clear ones gives pure red with alpha 0.25.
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
  bool isBlinking = false;
  std::shared_ptr<Texture> paint;
  // Gathered first, so that a face or lids named after the animal still count. Of several heads or
  // chests the last wins.
  for (const std::string& part : parts) {
    if (part.starts_with("Head")) face = part;
    if (part == "EyeLids") isBlinking = true;
    if (part.starts_with("chest/")) paint = Resources::Load<Texture>("Models/" + part + "/Paint");
  }
  for (const std::string& part : parts) {
    if (part.find('/') == std::string::npos) continue;
    const Node* file = SceneFiles::Template("Models/" + part);
    if (!file) continue;
    for (const auto& child : file->Children()) {
      const std::string& name = child->Name;
      auto* from = child->Get<SkinnedMeshRenderer>();
      if (!from || (name.starts_with("Head") && name != face) || (name == "EyeLids" && !isBlinking)) continue;
      auto& renderer = Node::Make(name, &figure).Add<SkinnedMeshRenderer>();
      renderer.Mesh = from->Mesh;
      renderer.Material = from->Material;
      if (name == "Body" && paint) {
        // The paint goes over the body's own texture; both are set on this renderer, not in the
        // loaded material.
        renderer.Material = Resources::Load<Material>("Materials/Avatar/DoubleTexture");
        renderer.Values.SetTexture(Property::MainTexture, from->Material->MainTexture());
        renderer.Values.SetTexture("_ArmorTex", paint);
      }
      // The part's bones belong to its own file, so each is replaced by the figure's bone of the
      // same name. Their order must stay, as a skinned mesh refers to bones by index.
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
  return Draw(figure, "Models/Animal", drawn, view);
}

Picture Stage::ShowModel(const std::string& path, const View& view) {
  Node& above = Node::Make("Stage");
  Node& figure = SceneFiles::Template("Models/" + path)->Copy(&above);
  return Draw(figure, "Models/" + path, figure.GetAllBelow<Renderer>(), view);
}

}  // namespace nimbrel::art
