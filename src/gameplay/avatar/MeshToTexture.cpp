/*
 * Draws a model into a square texture that a sprite then shows. OnWake makes the texture and has
 * to run first, since Capture draws into it; from then on OnLateFrame sets the sprite's values and
 * sorting order and calls Capture while the sprite is visible. Stand moves the sprite and stores
 * the water line, which Draw hands to each renderer at the next capture.
 */
#include "gameplay/avatar/MeshToTexture.h"

#include <glm/gtc/matrix_transform.hpp>

#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/Depth.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

const Property tint("_Color"), intensityColor("_Intensity"), outlineColor("_OutlineColor"),
    silhouetteColor("_SilhouetteColor"), strength("_YStrength"), clipHeight("_ClipY"),
    clipCenter("_ClipCenter");

}  // namespace

void MeshToTexture::OnWake() {
  const int side = TextureSide();
  _texture = std::make_shared<RenderTexture>(side, side, true);
  // Kept for SetOnGround. A switch to water before this point would make the water's place the one
  // to return to.
  _placeOnLand = SpriteRenderer->Owner().LocalPosition();
  SpriteRenderer->Size = Vector2(SnapshotWorldSize);
  SpriteRenderer->SortingLayer = SortingLayer::Player;
  SpriteRenderer->Values.SetTexture(Property::MainTexture, _texture);
  SetTintColor(Color(1));
  // It is seen for a frame before it is drawn for the first time.
  _commandBuffer.SetRenderTarget(_texture);
  _commandBuffer.ClearRenderTarget(true, true, Color(0));
  _commandBuffer.Execute();
}

void MeshToTexture::SetCharacter(PlayerMesh& character) {
  Character = &character;
  if (const AvatarGraphics* animal = character.GetGraphics()) SetOutlineColor(animal->OutlineColor);
}

void MeshToTexture::SetOutlineColor(const Color& color) {
  SpriteRenderer->Values.SetColor(outlineColor, color);
}
void MeshToTexture::SetTintColor(const Color& color) {
  SpriteRenderer->Values.SetColor(tint, color);
}
void MeshToTexture::SetIntensity(const Color& intensity) {
  SpriteRenderer->Values.SetColor(intensityColor, intensity);
}

void MeshToTexture::Stand(Vector3 spritePlace, float waterLine) {
  SpriteRenderer->Owner().SetLocalPosition(spritePlace);
  _waterLine = waterLine;
}

void MeshToTexture::OnLateFrame() {
  // An OverrideTarget set while the sprite is unseen stays waiting, since only Capture takes it.
  if (!SpriteRenderer || !SpriteRenderer->IsVisible()) return;
  SpriteRenderer->Values.SetFloat(silhouetteColor, SilhouetteColor);
  const Vector3 place = Owner().Position() + Vector3(0, SetBack, 0);
  if (const Camera* camera = Camera::Main())
    SpriteRenderer->Values.SetFloat(strength, StrengthOnScreen(*camera, place));
  SpriteRenderer->SortingOrder = GetSortingOrderBasedOnY(place.y) + SortingOrderOffset;
  Capture();
}

void MeshToTexture::Draw(Renderer& renderer) {
  renderer.Values.SetFloat(clipHeight, _waterLine);
  renderer.Values.SetVector(clipCenter, Color(Owner().Position(), 0));
  _commandBuffer.DrawRenderer(renderer, renderer.Material);
}

void MeshToTexture::Capture() {
  // The eye stands at Offset, by default 10 before the object, and the mirrored z turns glm's view
  // along -z into one along +z. With a side of 3.5 the picture reaches 1.75 each way from y + 1:
  // from 0.75 below the object to 2.75 above it.
  const Matrix eye =
      glm::translate(Matrix(1), Owner().Position() + Offset) * glm::scale(Matrix(1), Vector3(1, 1, -1));
  const float half = SnapshotWorldSize / 2;
  _commandBuffer.Clear();
  _commandBuffer.SetRenderTarget(_texture);
  _commandBuffer.ClearRenderTarget(true, true, Color(0));
  _commandBuffer.SetViewProjectionMatrices(glm::inverse(eye),
                                           glm::ortho(-half, half, -half, half, 0.3f, 1000.0f));
  if (Character) {
    _drawn.clear();
    Character->CollectDrawn(_drawn);
    for (SkinnedMeshRenderer* part : _drawn) Draw(*part);
  }
  for (const Handle<Renderer>& other : ToOutline) {
    if (other && other->IsEnabled() && other->Owner().IsActiveSelf()) Draw(*other);
  }
  // The exchange empties the field, so a target gets one picture and has to be set again for
  // another. The sprite's material is copied once, so that the tint can be white here while the
  // sprite keeps its own.
  if (const auto target = std::exchange(OverrideTarget, nullptr)) {
    if (!_outline && SpriteRenderer->Material) _outline = SpriteRenderer->Material->Copy();
    if (_outline) {
      _outline->SetColor(outlineColor, SpriteRenderer->Values.GetVector(outlineColor));
      _outline->SetColor(tint, Color(1));
    }
    _commandBuffer.SetRenderTarget(target);
    _commandBuffer.ClearRenderTarget(false, true, Color(0));
    _commandBuffer.Blit(_texture, _outline);
  }
  _commandBuffer.Execute();
}

}  // namespace nimbrel::vexmoor::gameplay
