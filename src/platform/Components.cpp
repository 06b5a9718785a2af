#include "platform/Components.h"

#include "platform/audio/Audio.h"
#include "platform/describe/RegisterComponent.h"
#include "platform/draw/Animator.h"
#include "platform/draw/Assets.h"
#include "platform/draw/Particles.h"
#include "platform/scene/Camera.h"
#include "platform/scene/PolygonArea.h"
#include "platform/text/Localisation.h"
#include "platform/ui/Canvas.h"
#include "platform/ui/InputField.h"
#include "platform/ui/Layout.h"

namespace nimbrel::platform {

void RegisterPlatformComponents() {
  static bool isDone = false;
  if (std::exchange(isDone, true)) return;
  Resources::SetLoader<AudioClip>([](const std::string& path) {
    const auto file = Resources::ReadText(path + ".ogg");
    return file ? AudioClip::Decode(*file) : nullptr;
  });
  RegisterDrawnAssets();
  RegisterComponent<AudioSource>("AudioSource");
  RegisterComponent<Camera>("Camera");
  RegisterComponent<PolygonArea>("PolygonArea");
  RegisterComponent<EventDispatcher>("EventDispatcher");
  RegisterComponent<KeyStick>("KeyStick");
  RegisterComponent<Canvas>("Canvas");
  RegisterComponent<CanvasGroup>("CanvasGroup");
  RegisterComponent<Image>("Image");
  RegisterComponent<RawImage>("RawImage");
  RegisterComponent<PlainLabel>("PlainLabel");
  RegisterComponent<RichLabel>("RichLabel");
  RegisterComponent<Outline>("Outline");
  RegisterComponent<InputField>("InputField");
  RegisterComponent<Button>("Button");
  RegisterComponent<LayoutElement>("LayoutElement");
  RegisterComponent<LayoutGroup>("LayoutGroup");
  RegisterComponent<ScrollView>("ScrollView");
  RegisterComponent<TextFitter>("TextFitter");
  RegisterComponent<Animator>("Animator");
  RegisterComponent<SpriteRenderer>("SpriteRenderer");
  RegisterComponent<LineRenderer>("LineRenderer");
  RegisterComponent<ParticleSystem>("ParticleSystem");
  RegisterComponent<MeshRenderer>("MeshRenderer");
  RegisterComponent<SkinnedMeshRenderer>("SkinnedMeshRenderer");
  RegisterComponent<Localize>("Localize");
  RegisterComponent<LocalizationParams>("LocalizationParams");
}

}  // namespace nimbrel::platform
