/*
 * Keeps a character's image in a RawImage by drawing the mesh into a texture of its own.
 * SetupRenderImage must succeed first; after that OnLateFrame checks visibility, fits the texture,
 * compares pose and camera with the last ones, and records new draw commands only when needed. The
 * free camera replaces EyePlace, which feeds both the view matrix and that comparison, and sets
 * its bones before the shared drawing runs. OverrideBoneRotation edits the portrait's bone list,
 * so its changes reach the image through the same path.
 */
#include "gameplay/avatar/MeshToImage.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <glm/gtc/matrix_transform.hpp>

#include "gameplay/assets/VornSpriteMapper.h"
#include "platform/device/Resources.h"
#include "platform/draw/Canvas.h"
#include "platform/motion/Tween.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

// Finer than it is shown, for smooth edges.
constexpr float texelsPerUnit = 2;
constexpr float largestSide = 2048;

}  // namespace

void MeshToImage::SetupRenderImage(const CharacterParts& parts) {
  playerMesh->SetupPlayer(parts);
  const AvatarGraphics* animal = playerMesh->GetGraphics();
  _isSetUp = animal != nullptr;
  if (!_isSetUp) return;
  // The colour goes into a copy, so other users of the source material keep theirs. A repeated
  // setup reuses the copy unless the target was given another material.
  if (!_material || target->Material != _material) {
    const auto original =
        target->Material ? target->Material : Resources::Load<Material>("Materials/Outline");
    _material = original ? original->Copy() : std::make_shared<Material>();
    target->Material = _material;
  }
  _material->SetColor("_OutlineColor", animal->OutlineColor);
}

Matrix MeshToImage::EyePlace() const {
  // With a height of 2.8 the eye is at 1.3, so the view spans -0.1 to 2.7 and leaves a small
  // margin below the feet.
  return glm::translate(Matrix(1), Vector3(0, fixedOrthoSize / 2 - 0.1f, 5)) *
         glm::rotate(Matrix(1), glm::radians(180.0f), Vector3(0, 1, 0));
}

Matrix MeshToImage::GetViewMatrix() const {
  // In the units of the object: a canvas makes everything below it larger or smaller, and here that must not
  // show.
  const Node& node = Owner();
  const Matrix place = glm::scale(glm::translate(Matrix(1), node.Position()), node.WorldScale());
  // EyePlace looks along its positive z axis, while glm's view space looks along negative z; the
  // last scale turns one into the other.
  return glm::inverse(place * EyePlace() * glm::scale(Matrix(1), Vector3(1, 1, -1)));
}

Matrix MeshToImage::GetProjectionMatrix() const {
  const Vector2 size = target->Owner().Size();
  const float high = fixedOrthoSize / 2, wide = high * size.x / size.y;
  return glm::ortho(-wide, wide, -high, high, 0.1f, 1000.0f);
}

bool MeshToImage::IsSeen() const {
  if (!target || !target->IsActive() || Owner().WorldScale().x == 0) return false;
  // Lists have many more than they show.
  const Node& shown = target->Owner();
  const Node* canvas = nullptr;
  // The walk goes on to the root, so the outermost canvas is the one kept.
  for (const Node* node = &shown; node; node = node->Parent()) {
    if (node->Get<Canvas>()) canvas = node;
  }
  if (!canvas) return true;
  Vector2 min(INFINITY), max(-INFINITY);
  for (const Vector3& corner : shown.Corners()) {
    const Vector2 at(canvas->ToLocal(corner));
    min = glm::min(min, at);
    max = glm::max(max, at);
  }
  const Vector2 from = canvas->RectMin(), to = from + canvas->Size();
  return max.x > from.x && max.y > from.y && min.x < to.x && min.y < to.y;
}

// The picture has no size before it is laid out, and may grow later.
bool MeshToImage::FitTexture() {
  const Vector2 size = glm::min(target->Owner().Size() * texelsPerUnit, largestSide);
  if (size.x < 1 || size.y < 1) return false;
  // The 1.2 gives slack against constant reallocation: a texture 400 wide serves until 480 are
  // wanted. A smaller picture keeps the larger texture.
  if (_texture && _texture->Width() * 1.2f >= size.x && _texture->Height() * 1.2f >= size.y) return true;
  _texture = std::make_shared<RenderTexture>(static_cast<int>(size.x), static_cast<int>(size.y), true);
  _texture->HasMipmaps = true;
  _lastContent = 0;
  return true;
}

void MeshToImage::OnLateFrame() {
  if (!_isSetUp || !IsSeen() || !FitTexture()) return;
  target->Texture = _texture;
  _drawn.clear();
  playerMesh->CollectDrawn(_drawn);

  const Matrix eye = GetProjectionMatrix() * EyePlace();
  std::array<float, 18> numbers{static_cast<float>(playerMesh->Version()), static_cast<float>(_drawn.size())};
  std::copy_n(&eye[0][0], 16, numbers.begin() + 2);
  // While its content is the same, nobody has painted what was handed over last.
  const bool hasMoved = _pose.HasMoved(Owner(), numbers);
  if (!hasMoved && !forceUpdate && _texture->Content() != _lastContent) return;
  // Read before Execute: if the number is still the same next frame, the commands are recorded
  // again even for a still pose.
  _lastContent = _texture->Content();

  _commandBuffer.Clear();
  _commandBuffer.SetRenderTarget(_texture);
  _commandBuffer.ClearRenderTarget(true, true, Color(0));
  _commandBuffer.SetViewProjectionMatrices(GetViewMatrix(), GetProjectionMatrix());
  for (SkinnedMeshRenderer* part : _drawn) _commandBuffer.DrawRenderer(*part, part->Material);
  _commandBuffer.Execute();
}

// ---------------------------------------------------------------- a camera that can be placed

Matrix MeshToImageFreeCam::EyePlace() const {
  // The defaults give forward (0, 0, -1) and right (-1, 0, 0), the same as the fixed camera.
  // lookAt must not coincide with offset or lie straight above or below it, or a zero vector is
  // normalized.
  const Vector3 forward = glm::normalize(lookAt - offset);
  const Vector3 right = glm::normalize(glm::cross(Vector3(0, 1, 0), forward));
  return Matrix(Color(right, 0), Color(glm::cross(forward, right), 0), Color(forward, 0), Color(offset, 1));
}

void MeshToImageFreeCam::OnLateFrame() {
  for (const CustomBoneRotation& one : boneRotations) {
    if (one.Bone) one.Bone->Rotation = FromEuler(one.Rotation);
  }
  MeshToImage::OnLateFrame();
}

void MeshToImageFreeCam::AnimateViewport(float delay, Vector3 targetOffset) {
  Tween::To(*this, &MeshToImageFreeCam::offset, targetOffset, 0.75f).SetDelay(delay).SetEase(Ease::Linear);
}

void OverrideBoneRotation::OnWake() {
  if (const auto* portrait = Owner().Get<MeshToImageFreeCam>()) _defaults = portrait->boneRotations;
}

void OverrideBoneRotation::TurnTo(const std::vector<CustomBoneRotation>& rotations) {
  auto* const portrait = Owner().Get<MeshToImageFreeCam>();
  if (!portrait) return;
  // Bones the portrait doesn't list are ignored, and listed ones without a match keep their angle.
  for (std::size_t i = 0; i < portrait->boneRotations.size(); ++i) {
    CustomBoneRotation& turned = portrait->boneRotations[i];
    const auto found = std::ranges::find(rotations, turned.Bone, &CustomBoneRotation::Bone);
    if (found == rotations.end()) continue;
    if (!smooth) {
      turned.Rotation = found->Rotation;
      continue;
    }
    // Captures the index, not the reference, so the list may reallocate but must not shrink
    // meanwhile. Angles mix per component: 350 to 10 passes through 180.
    Tween::Value(Owner(), 0, 1, time,
                 [portrait, i, from = turned.Rotation, to = found->Rotation](float share) {
                   portrait->boneRotations[i].Rotation = glm::mix(from, to, share);
                 });
  }
}

}  // namespace nimbrel::vexmoor::gameplay
