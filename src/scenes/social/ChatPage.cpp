#include "scenes/social/ChatPage.h"

#include "gameplay/assets/VornSpriteMapper.h"
#include "model/Storage.h"
#include "navigation/ChangeScene.h"
#include "network/Screens.h"
#include "platform/device/Resources.h"
#include "platform/input/Input.h"
#include "scenes/social/PlayerNames.h"
#include "scenes/social/ReportScene.h"
#include "services/Clock.h"
#include "ui/TextInput.h"
#include "ui/VornButton.h"
#include "utils/StringUtils.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using navigation::ChangeScene;
using network::ChatMessageBacklog;
using network::PartyMessageType;
using network::PartyModule;

namespace {

const std::string& OwnId() {
  return Storage::Instance().PlayerAccount->GetPlayerId();
}

}  // namespace

// --- A line ---

void ChatCellContainer::Set(const PartyChatLine& line, const gameplay::VornSpriteMapper& mapper) {
  _playerId = line.PlayerId;
  _username = line.Username;
  if (!line.Term.empty()) {
    ChatText->Owner().Get<LocalizationParams>()->SetParameterValue("USERNAME", NameInSentence(line.Username));
    return ChatText->Owner().Get<Localize>()->SetTerm(line.Term);
  }
  ChatText->Text = line.Text;
  vexapp::StringUtils::RightAdjustTextIfContainsArabic(line.Text, ChatText.Get());
  if (Username) Username->Text = line.Username;
  ChatBubbleBackground->Tint = mapper.GetTeamMateLightColor(line.MateIndex, line.IsMine);
  const auto age =
      std::chrono::duration_cast<std::chrono::seconds>(services::Clock::Steady().Now() - line.Timestamp);
  TimestampText->Owner().Get<LocalizationParams>()->SetParameterValue(
      "TIME", vexapp::StringUtils::FormatTime(age.count()));
  if (age < std::chrono::minutes(1)) TimestampText->Owner().Get<Localize>()->SetTerm("CHAT/JUST_NOW");
  if (!Icon) return;
  if (const auto icons = Resources::Load<ui::SpriteMapper>("Mappers/Icons"))
    Icon->Sprite = icons->GetPlayerIcon(line.Icon);
  League->Show(line.Crowns);
}

void ChatCellContainer::ShowReportContainer() {
  HideOpenReportContainer();
  ReportContainer->SetActive(true);
  _openReportContainer = ReportContainer;
}

void ChatCellContainer::HideOpenReportContainer() {
  if (_openReportContainer) _openReportContainer->SetActive(false);
  _openReportContainer = nullptr;
}

void ChatCellContainer::ReportChatCell() {
  HideOpenReportContainer();
  ReportScene::TargetPlayerId = _playerId;
  ReportScene::TargetUsername = _username;
  ChangeScene::LoadScene(ChangeScene::Report, true);
}

// --- The page ---

void ChatPage::OnStart() {
  PartyModule& party = PartyModule::Instance();
  party.OnChatLine.Add(*this, [this](const ChatMessageBacklog& line) {
    if (!IsActive() || !Storage::Instance().Settings->ChatEnabled) return;
    Add(line);
    _isAtBottom = false;
  });
  party.OnPartyChanged.Add(*this, [this] {
    if (IsActive() && _wasInParty != PartyModule::Instance().InParty()) ShowAll();
  });
  chatScrollView->OnScrolled.Add(*this, ChatCellContainer::HideOpenReportContainer);
  Field->OnValueChanged.Add(
      *this, [](const std::string& text) { PartyModule::Instance().IsChatting = !text.empty(); });
  Field->OnEndEdit.Add(*this, [this](const std::string&) {
    PartyModule::Instance().IsChatting = false;
    if (!Input::WentDown(Key::Return)) return;
    SendChat();
    InputField::FocusOn(Field.Get());
  });
}

void ChatPage::OnEnable() {
  PartyModule::Instance().IsChatShown = true;
  ShowAll();
}

void ChatPage::OnDisable() {
  // At the end of the game the module may be gone already; then nobody counts.
  PartyModule::Instance().IsChatShown = PartyModule::Instance().IsChatting = false;
}

void ChatPage::OnFrame() {
  if (!std::exchange(_isAtBottom, true)) {
    // New lines have no heights before.
    LayoutRule::Rebuild(*Lines);
    chatScrollView->SetPosition(Vector2(0));
  }
  const PartyModule::Party* const party = PartyModule::Instance().GetParty();
  const bool canChat = party && party->Count() > 1 && Storage::Instance().Settings->ChatEnabled;
  if (chatButton->IsInteractable() == canChat) return;
  chatButton->SetIsInteractable(canChat);
  Field->Interactable = canChat;
}

void ChatPage::ShowAll() {
  while (Lines->ChildCount() > 0) Lines->Child(0).Destroy();
  PartyModule& party = PartyModule::Instance();
  _wasInParty = party.InParty();
  party.ClearUnreadChatMessages();
  network::Screens::OnGroupChanged();
  if (!Storage::Instance().Settings->ChatEnabled) return Add({PartyMessageType::ChatDisabled, {}, {}});
  for (const ChatMessageBacklog& line : party.GetChatMessages()) Add(line);
  if (!_wasInParty) Add({PartyMessageType::NotInAGroup, {}, {}});
  _isAtBottom = false;
}

void ChatPage::Add(const ChatMessageBacklog& line) {
  const PartyModule::Party nobody("", "", {});
  const PartyModule::Party* const party = PartyModule::Instance().GetParty();
  const auto shown = PartyChatLine::Of(line, party ? *party : nobody, OwnId());
  if (!shown) return;
  const Handle<Node>& element = !shown->Term.empty() ? systemChatElement
                                : shown->IsMine      ? myChatElement
                                                     : otherChatElement;
  if (Lines->ChildCount() >= PartyModule::MostChatLines) Lines->Child(0).Destroy();
  element->Copy(Lines.Get()).Get<ChatCellContainer>()->Set(*shown, *spriteMapper);
}

void ChatPage::SendChat() {
  ui::MobileKeyboardController::CloseKeyboard();
  const std::string text = ui::InputChecker::SanitizeChat(Field->Text());
  PartyModule& party = PartyModule::Instance();
  // The party may have ended in this very frame.
  if (text.empty() || !party.InParty() || !chatButton->IsInteractable()) return;
  Field->SetText("");
  party.SendChatMessage(text);
  Add(party.GetChatMessages().back());
  _isAtBottom = false;
}

void ChatPage::OpenKeyboard() {
  if (!chatButton->IsInteractable()) return;
  const auto write = [field = Field](const std::string& text) {
    if (field) field->SetText(text);
  };
  const auto send = [page = Handle<ChatPage>(this), write](const std::string& text) {
    write(text);
    if (page) page->SendChat();
  };
  ui::MobileKeyboardController::OpenKeyboard(*Field, write, send, write);
}

}  // namespace nimbrel::vexmoor::scenes
