#include "ui/Components.h"

#include "config/PlayerIcons.h"
#include "network/Screens.h"
#include "platform/loading/Components.h"
#include "platform/loading/RegisterComponent.h"
#include "ui/AccountBars.h"
#include "ui/Badges.h"
#include "ui/ButtonFields.h"
#include "ui/ChangeSceneButton.h"
#include "ui/FloatingText.h"
#include "ui/ForceClickOverlay.h"
#include "ui/ModalDialogue.h"
#include "ui/Motions.h"
#include "ui/MusicHandler.h"
#include "ui/RecycledList.h"
#include "ui/SafeArea.h"
#include "ui/ShareButton.h"
#include "ui/SpriteMapper.h"
#include "ui/Tabs.h"
#include "ui/TextInput.h"
#include "ui/ads/AdServiceHandler.h"
#include "ui/spare/Components.h"
#include "utils/FrameStepUtils.h"
#include "utils/LoggingController.h"
#include "utils/Sequencer.h"

namespace nimbrel::vexmoor::ui {

// The connections stand below the widgets.
static void ConnectScreens() {
  using network::Screens;
  Screens::ShowDialogue = [](const network::Dialogue& dialogue) {
    if (dialogue.IsQuestion) {
      ModalDialogue::Create(dialogue.HeaderTerm, dialogue.BodyTerm, dialogue.Yes, dialogue.No,
                            dialogue.Cancel, dialogue.HeaderParams, dialogue.BodyParams);
    } else {
      ModalDialogue::CreateForceYes(dialogue.HeaderTerm, dialogue.BodyTerm, dialogue.Yes,
                                    dialogue.HeaderParams, dialogue.BodyParams);
    }
  };
  Screens::DialogueExists = ModalDialogue::DialogueExists;
  Screens::ShowFloatingText = [](const std::string& term, float seconds) {
    FloatingText::CreateFloatingText(term, seconds);
  };
  Screens::OnInboxChanged.Clear();
  Screens::OnGroupChanged.Clear();
  Screens::OnInboxChanged.Add([] { DisplayNotification::RefreshNotificationType(NotificationType::Inbox); });
  Screens::OnGroupChanged.Add([] { DisplayNotification::RefreshNotificationType(NotificationType::Group); });
  config::PlayerIcons::OnNewIcons = NotificationIcon::PlayerIconIndexList;
  AdServiceHandler::OnMusic = [](bool isVideoOn) {
    isVideoOn ? MusicHandler::OnStartVideoAd() : MusicHandler::OnFinishedVideoAd();
  };
}

void RegisterWidgets() {
  platform::RegisterPlatformComponents();
  ConnectScreens();
  RegisterComponent<DoNotDestroy>("DoNotDestroy");
  RegisterComponent<navigation::AllowStartFromAnyScene>("AllowStartFromAnyScene");
  RegisterComponent<ChangeSceneButton>("ChangeScene");
  RegisterComponent<LoggingController>("LoggingController");
  RegisterComponent<AdServiceHandler>("AdServiceHandler");
  RegisterComponent<AdOverlay>("AdOverlay");
  RegisterComponent<ShareButton>("ShareButton");
  RegisterComponent<Sequencer>("Sequencer");
  RegisterComponent<SequencerManager>("SequencerManager");
  RegisterButtons();
  RegisterComponent<ModalDialogue>("ModalDialogue");
  RegisterComponent<MusicHandler>("MusicHandler");
  RegisterComponent<FloatingText>("FloatingText");
  RegisterComponent<PopupText>("PopupText");
  RegisterComponent<InputChecker>("InputChecker");
  RegisterComponent<MobileKeyboardController>("MobileKeyboardController");
  RegisterComponent<MobileKeyboardBlocker>("MobileKeyboardBlocker");
  RegisterComponent<LocalizationTimeManager>("LocalizationTimeManager");
  RegisterComponent<ProgressBar>("ProgressBar");
  RegisterComponent<ProgressBarRect>("ProgressBarRect");
  RegisterComponent<CoinsLabel>("CoinsLabel");
  RegisterComponent<GemsLabel>("GemsLabel");
  RegisterComponent<DisplayNotification>("DisplayNotification");
  RegisterComponent<NotificationIcon>("NotificationIcon");
  RegisterComponent<BounceInOnStart>("BounceInOnStart");
  RegisterComponent<Tabs>("Tabs");
  RegisterComponent<SafeArea>("SafeArea");
  RegisterComponent<RecycledList>("RecycledList");
  RegisterComponent<ForceClickOverlay>("ForceClickOverlay");
  RegisterComponent<SpinTransform>("SpinTransform");
  RegisterComponent<CloseSceneOnClick>("CloseSceneOnClick");
  RegisterComponent<ForceMoveParticles>("ForceMoveParticles");
  RegisterSpareWidgets();
  RegisterAsset<SpriteMapper>();
}

}  // namespace nimbrel::vexmoor::ui
