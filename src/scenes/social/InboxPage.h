#pragma once
#include <functional>
#include <string_view>

#include "model/DirectMessagesState.h"
#include "model/FriendsState.h"
#include "scenes/social/PersonRow.h"
#include "ui/LocalizationParams.h"
#include "ui/RecycledList.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::scenes {

// A row of the inbox: the headline of a part, a word when there is nothing in it, or one of its entries.
struct InboxEntry {
  enum class Kind { Headline, Nothing, Invite, Request, Message };
  Kind What = Kind::Headline;
  std::string_view Term;  // of the first two
  std::size_t Index = 0;  // of the others, in their list; the number of entries of a headline

  friend bool operator==(const InboxEntry&, const InboxEntry&) = default;
  static std::vector<InboxEntry> ListOf(std::size_t invites, std::size_t requests, std::size_t messages);
};

// The row's object: one of its parts is shown.
class InboxRow : public Component {
 public:
  Handle<Localize> Headline, Nothing;
  Handle<PersonRow> Person;
  // A message, which opens with a tap.
  Handle<ui::VornButton> Message;
  Handle<Label> subject;
  Handle<ui::LocalizationTimeManager> timeStamp;
  Handle<Node> notification;  // not read yet
  std::function<void()> OnOpen;

  void Open() {
    if (OnOpen) OnOpen();
  }

  static constexpr auto Fields() {
    using R = InboxRow;
    using describe::Field;
    return describe::List(Field("Headline", &R::Headline), Field("Nothing", &R::Nothing),
                          Field("Person", &R::Person), Field("Message", &R::Message),
                          Field("subject", &R::subject), Field("timeStamp", &R::timeStamp),
                          Field("notification", &R::notification));
  }
  static constexpr auto Operations() { return std::tuple(Operation("Open", &InboxRow::Open)); }
};

// Everything that waits for an answer: who wants to play, who wants to become a friend, and messages.
class InboxPage : public Component {
 public:
  Handle<ui::RecycledList> List;
  std::function<void(const model::DirectMessagePtr&)> OnOpenMessage;
  // The player follows an invite: time to look at the party.
  Event<> OnJoinParty;

  void OnWake() override;
  void OnEnable() override { Build(); }

  static constexpr auto Fields() {
    return describe::List(describe::Field("List", &InboxPage::List),
                          describe::Field("OnJoinParty", &InboxPage::OnJoinParty));
  }

 private:
  void Build();
  void Fill(InboxRow& row, const InboxEntry& entry);

  std::vector<InboxEntry> _entries;
  // As they were when the rows were made.
  std::vector<records::PartyInvite> _invites;
  model::FriendList _requests;
  std::vector<model::DirectMessagePtr> _messages;
};

}  // namespace nimbrel::vexmoor::scenes
