#include "platform/Components.h"

#include "platform/describe/RegisterComponent.h"
#include "platform/scene/Camera.h"
#include "platform/text/Localisation.h"
#include "platform/ui/Canvas.h"
#include "platform/ui/InputField.h"
#include "platform/ui/Layout.h"

namespace nimbrel::platform {

void RegisterPlatformComponents() {
  RegisterComponent<Camera>("Camera");
  RegisterComponent<EventDispatcher>("EventDispatcher");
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
  RegisterComponent<Localize>("Localize");
  RegisterComponent<LocalizationParams>("LocalizationParams");
}

}  // namespace nimbrel::platform
