#include "samples/gallery/Gallery.h"

#include <fmt/core.h>

#include <cmath>
#include <glm/gtc/matrix_transform.hpp>

#include "platform/device/Resources.h"
#include "platform/loading/SceneFiles.h"
#include "platform/motion/Tween.h"
#include "platform/ui/Localisation.h"
#include "ui/ModalDialogue.h"
#include "utils/Sequencer.h"

namespace nimbrel::vexmoor {

void Gallery::OnStart() {
  MakeStage();
  constexpr int rows = 1000;
  constexpr const char* names[] = {"Pip",   "Clover",  "Biscuit", "نور",  "Moss",
                                   "Ziggy", "Juniper", "Œuf",     "Tofu", "ليلى"};
  constexpr const char* faces[] = {"Images/faces/fox", "Images/faces/rabbit", "Images/faces/bear"};
  for (int i = 0; i < rows; ++i) {
    const Node& row = SceneFiles::Template("Gallery/Row")->Copy(List.Get());
    const auto write = [&](const char* label, std::string text) {
      row.Find(label)->Get<RichLabel>()->Text = std::move(text);
    };
    write("Place", std::to_string(i + 1));
    write("Name", names[i * 7 % std::size(names)]);
    write("Score", fmt::format("{} <sprite=Images/ui/star>", 4980 - i * 3));
    row.Find("Face")->Get<Image>()->Sprite = Resources::Load<Sprite>(faces[i % 3]);
  }
  for (int i = 0; i < 48; ++i) {
    const float angle = glm::radians(7.5f * float(i));
    Path->Points.emplace_back(std::cos(angle) * 250, std::sin(angle) * 70, 0);
  }
  // Away and back again, without end.
  Tween::To(*Gift, &CanvasGroup::Alpha, 0.15f, 1.5f).SetEase(Ease::InOutSine).SetLoops(-1, LoopType::Yoyo);
  Stars->Play();
}

void Gallery::MakeStage() {
  const Node* fox = SceneFiles::Template("Models/animals/fox");
  if (!fox) return;
  Node& stands = fox->Copy();
  auto& animator = stands.Add<Animator>();
  animator.Controller = Resources::Load<AnimatorController>("Models/Animal");
  animator.Play("MenuIdle");
  _fox = &animator;
  for (const char* other : {"EyeLids", "HeadFocused", "HeadHurt"}) {
    if (const Node* part = stands.Find(other)) part->Get<Renderer>()->SetEnabled(false);
  }

  // Twice as fine as it is shown, for smooth edges.
  const Vector2 size = Stage->Owner().Size();
  const auto texture = std::make_shared<RenderTexture>(int(size.x) * 2, int(size.y) * 2, true);
  texture->HasMipmaps = true;
  Stage->Texture = texture;
  const float high = 1.35f, wide = high * size.x / size.y;
  const Matrix eye = glm::translate(Matrix(1), Vector3(0, high - 0.2f, 5)) *
                     glm::rotate(Matrix(1), glm::radians(180.0f), Vector3(0, 1, 0)) *
                     glm::scale(Matrix(1), Vector3(1, 1, -1));
  _picture.SetRenderTarget(texture);
  _picture.ClearRenderTarget(true, true, Color(0));
  _picture.SetViewProjectionMatrices(glm::inverse(eye), glm::ortho(-wide, wide, -high, high, 0.1f, 100.0f));
  for (Renderer* part : stands.GetAllBelow<Renderer>()) {
    if (part->IsEnabled()) _picture.DrawRenderer(*part, part->Material);
  }
}

void Gallery::OnLateFrame() {
  if (_fox && _fox->StateOf() == "MenuCheer" && _fox->TimeOf() > 4) _fox->Play("MenuIdle");
  _picture.Execute();
}

void Gallery::Cheer() {
  if (_fox) _fox->Play("MenuCheer");
  if (Confetti) Confetti->Play();
  if (Stars) Stars->Play();
}

void Gallery::OfferGift() {
  ui::ModalDialogue::Create("GALLERY/GIFT_HEADER", "GALLERY/GIFT_BODY", [this] { Cheer(); }, nullptr, nullptr,
                            {}, {{"FRIEND", "<color=#E8274F>Clover</color>"}});
}

void Gallery::SwitchLanguage() {
  Localisation::SetLanguage(Localisation::CurrentLanguage() == "English" ? "Arabic" : "English");
}

}  // namespace nimbrel::vexmoor
