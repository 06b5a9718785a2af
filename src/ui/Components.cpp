#include "ui/Components.h"

#include "platform/describe/RegisterComponent.h"
#include "ui/ChangeSceneButton.h"
#include "ui/FloatingText.h"
#include "ui/LagProgressBar.h"
#include "ui/LayoutHelpers.h"
#include "ui/ModalDialogue.h"
#include "ui/Motions.h"
#include "ui/RecycledList.h"
#include "ui/SafeArea.h"
#include "ui/ShareButton.h"
#include "ui/SpriteMapper.h"
#include "ui/TextInput.h"
#include "ui/ads/AdServiceHandler.h"
#include "utils/FrameStepUtils.h"
#include "utils/LoggingController.h"

namespace nimbrel::vexmoor::ui {

void RegisterWidgets() {
  RegisterComponent<DoNotDestroy>("DoNotDestroy");
  RegisterComponent<AllowStartFromAnyScene>("AllowStartFromAnyScene");
  RegisterComponent<ChangeSceneButton>("ChangeScene");
  RegisterComponent<LoggingController>("LoggingController");
  RegisterComponent<AdServiceHandler>("AdServiceHandler");
  RegisterComponent<AdOverlay>("AdOverlay");
  RegisterComponent<ShareButton>("ShareButton");
  RegisterComponent<Sequencer>("Sequencer");
  RegisterComponent<SequencerManager>("SequencerManager");
  RegisterComponent<VornButton>("VornButton");
  RegisterComponent<ToggleButtonGroup>("ToggleButtonGroup");
  RegisterComponent<RotatePlayerMesh>("RotatePlayerMesh");
  RegisterComponent<ModalDialogue>("ModalDialogue");
  RegisterComponent<FloatingText>("FloatingText");
  RegisterComponent<PopupText>("PopupText");
  RegisterComponent<ScrollElement>("ScrollElement");
  RegisterComponent<LayoutElementSizeSetter>("LayoutElementSizeSetter");
  RegisterComponent<DropdownMenu>("DropdownMenu");
  RegisterComponent<ExpandableLayoutElement>("ExpandableLayoutElement");
  RegisterComponent<InputChecker>("InputChecker");
  RegisterComponent<MobileKeyboardController>("MobileKeyboardController");
  RegisterComponent<MobileKeyboardBlocker>("MobileKeyboardBlocker");
  RegisterComponent<LocalizationTimeManager>("LocalizationTimeManager");
  RegisterComponent<LagProgressBar>("LagProgressBar");
  RegisterComponent<SafeArea>("SafeArea");
  RegisterComponent<RecycledList>("RecycledList");
  RegisterComponent<SpinTransform>("SpinTransform");
  RegisterComponent<Shake>("Shake");
  RegisterComponent<ScrollSprite>("ScrollSprite");
  RegisterComponent<SetMaterialShaderKeyword>("SetMaterialShaderKeyword");
  RegisterComponent<HideAnimatorImageOnEnd>("HideAnimatorImageOnEnd");
  RegisterComponent<UiParticleScaler>("UiParticleScaler");
  RegisterComponent<ForceMoveParticles>("ForceMoveParticles");
  RegisterAsset<SpriteMapper>();
}

}  // namespace nimbrel::vexmoor::ui
