#include "platform/loading/Components.h"

#include "platform/audio/Audio.h"
#include "platform/draw/Camera.h"
#include "platform/draw/Canvas.h"
#include "platform/draw/Particles.h"
#include "platform/input/Input.h"
#include "platform/loading/Assets.h"
#include "platform/loading/RegisterComponent.h"
#include "platform/motion/Animator.h"
#include "platform/objects/PolygonArea.h"
#include "platform/ui/InputField.h"
#include "platform/ui/Layout.h"
#include "platform/ui/Localisation.h"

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
