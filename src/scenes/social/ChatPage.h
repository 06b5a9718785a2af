#pragma once
#include "platform/ui/InputField.h"
#include "platform/ui/Layout.h"
#include "scenes/common/LeagueFrame.h"
#include "scenes/social/PartyChatLine.h"
#include "ui/SpriteMapper.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::gameplay {
class VornSpriteMapper;
}

namespace nimbrel::vexmoor::scenes {

// One line of the chat. A tap on what somebody else has said offers to report them.
class ChatCellContainer : public Component {
 public:
  Handle<Label> Username, ChatText, TimestampText;
  Handle<Image> Icon, ChatBubbleBackground;
  Handle<LeagueFrame> League;
  Handle<Node> ReportContainer;

  void Set(const PartyChatLine& line, const gameplay::VornSpriteMapper& mapper);
  // One at a time.
  void ShowReportContainer();
  static void HideOpenReportContainer();
  void ReportChatCell();

  static constexpr auto Fields() {
    using C = ChatCellContainer;
    using describe::Field;
    return describe::List(Field("Username", &C::Username), Field("ChatText", &C::ChatText),
                          Field("TimestampText", &C::TimestampText), Field("Icon", &C::Icon),
                          Field("League", &C::League),
                          Field("ChatBubbleBackground", &C::ChatBubbleBackground),
                          Field("ReportContainer", &C::ReportContainer));
  }
  static constexpr auto Operations() {
    using C = ChatCellContainer;
    return std::tuple(Operation("ShowReportContainer", &C::ShowReportContainer),
                      Operation("ReportChatCell", &C::ReportChatCell));
  }

 private:
  static inline Handle<Node> _openReportContainer;
  std::string _playerId, _username;
};

// What the party has said, and a line to write in.
class ChatPage : public Component {
 public:
  // Templates of lines.
  Handle<Node> myChatElement, otherChatElement, systemChatElement;
  Handle<Node> Lines;
  Handle<ScrollView> chatScrollView;
  Handle<InputField> Field;
  Handle<ui::VornButton> chatButton;
  std::shared_ptr<const gameplay::VornSpriteMapper> spriteMapper;

  void SendChat();
  // A phone has its own keyboard.
  void OpenKeyboard();

  void OnStart() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    using C = ChatPage;
    using describe::Field;
    return describe::List(Field("myChatElement", &C::myChatElement),
                          Field("otherChatElement", &C::otherChatElement),
                          Field("systemChatElement", &C::systemChatElement), Field("Lines", &C::Lines),
                          Field("chatScrollView", &C::chatScrollView), Field("Field", &C::Field),
                          Field("chatButton", &C::chatButton), Field("spriteMapper", &C::spriteMapper));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("SendChat", &ChatPage::SendChat),
                      Operation("OpenKeyboard", &ChatPage::OpenKeyboard));
  }

 private:
  void ShowAll();
  void Add(const network::ChatMessageBacklog& line);

  bool _wasInParty = false;
  bool _isAtBottom = true;  // or has to go there
};

}  // namespace nimbrel::vexmoor::scenes
