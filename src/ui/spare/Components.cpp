#include "ui/spare/Components.h"

#include "platform/loading/RegisterComponent.h"
#include "ui/spare/LagProgressBar.h"
#include "ui/spare/LayoutHelpers.h"
#include "ui/spare/Motions.h"

namespace nimbrel::vexmoor::ui {

void RegisterSpareWidgets() {
  RegisterComponent<Shake>("Shake");
  RegisterComponent<ScrollSprite>("ScrollSprite");
  RegisterComponent<SetMaterialShaderKeyword>("SetMaterialShaderKeyword");
  RegisterComponent<HideAnimatorImageOnEnd>("HideAnimatorImageOnEnd");
  RegisterComponent<AnimateSimple>("AnimateSimple");
  RegisterComponent<DestroyOnClick>("DestroyOnClick");
  RegisterComponent<OnboardingTextHint>("OnboardingTextHint");
  RegisterComponent<UiParticleScaler>("UiParticleScaler");
  RegisterComponent<LagProgressBar>("LagProgressBar");
  RegisterComponent<ScrollElement>("ScrollElement");
  RegisterComponent<LayoutElementSizeSetter>("LayoutElementSizeSetter");
  RegisterComponent<DropdownMenu>("DropdownMenu");
  RegisterComponent<ExpandableLayoutElement>("ExpandableLayoutElement");
}

}  // namespace nimbrel::vexmoor::ui
