#include "scenes/social/InboxPage.h"

#include "model/Storage.h"
#include "network/Screens.h"
#include "scenes/social/FriendActions.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;

std::vector<InboxEntry> InboxEntry::ListOf(std::size_t invites, std::size_t requests, std::size_t messages) {
  struct Section {
    Kind What;
    std::string_view Term, NothingTerm;
    std::size_t Count;
  };
  const Section sections[] = {{Kind::Invite, "SOCIAL/INVITES", "SOCIAL/NO_INVITES", invites},
                              {Kind::Request, "SOCIAL/REQUESTS", "SOCIAL/NO_REQUESTS", requests},
                              {Kind::Message, "SOCIAL/MESSAGES", "SOCIAL/NO_MESSAGES", messages}};
  std::vector<InboxEntry> entries;
  for (const Section& section : sections) {
    entries.push_back({Kind::Headline, section.Term, section.Count});
    if (section.Count == 0) entries.push_back({Kind::Nothing, section.NothingTerm, 0});
    for (std::size_t i = 0; i < section.Count; ++i) entries.push_back({section.What, {}, i});
  }
  return entries;
}

void InboxPage::OnWake() {
  List->HeightOf = [this](int index) {
    constexpr float Headline = 66, Nothing = 60, Entry = 120;
    const InboxEntry::Kind what = _entries[static_cast<std::size_t>(index)].What;
    if (what == InboxEntry::Kind::Headline) return Headline;
    return what == InboxEntry::Kind::Nothing ? Nothing : Entry;
  };
  List->Fill = [this](Node& row, int index) {
    Fill(*row.Get<InboxRow>(), _entries[static_cast<std::size_t>(index)]);
  };
  network::Screens::OnInboxChanged.Add(*this, [this] {
    if (IsActive()) Build();
  });
}

void InboxPage::Build() {
  model::FriendsState& friends = *Storage::Instance().FriendsState;
  model::DirectMessagesState& messages = *Storage::Instance().DirectMessagesState;
  messages.SortMessages();
  _invites = friends.GetPartyInvites();
  _requests = friends.FriendRequestsFromAuthentication;
  _messages = messages.Messages;
  _entries = InboxEntry::ListOf(_invites.size(), _requests.size(), _messages.size());
  List->SetCount(_entries.size());
}

void InboxPage::Fill(InboxRow& row, const InboxEntry& entry) {
  using Kind = InboxEntry::Kind;
  row.Headline->Owner().SetActive(entry.What == Kind::Headline);
  row.Nothing->Owner().SetActive(entry.What == Kind::Nothing);
  row.Person->Owner().SetActive(entry.What == Kind::Invite || entry.What == Kind::Request);
  row.Message->Owner().SetActive(entry.What == Kind::Message);
  PersonRow& person = *row.Person;
  switch (entry.What) {
    case Kind::Headline:
      row.Headline->Owner().Get<LocalizationParams>()->SetParameterValue("COUNT",
                                                                         std::to_string(entry.Index));
      return row.Headline->SetTerm(entry.Term);
    case Kind::Nothing:
      return row.Nothing->SetTerm(entry.Term);
    case Kind::Invite: {
      const records::PartyInvite& invite = _invites[entry.Index];
      const model::FriendPtr inviter = Storage::Instance().FriendsState->GetFriendForId(invite.playerId);
      if (inviter) {
        person.Show(*inviter);
      } else {
        person.Show(invite.playerId, invite.inviterUsername, 0, -1);
      }
      person.SetYes(person.Accept, [invite, this] {
        FriendActions::AcceptInvite(invite);
        OnJoinParty();
      });
      return person.SetNo(person.Decline, [invite] { FriendActions::DeclineInvite(invite); });
    }
    case Kind::Request: {
      const records::Friend& one = *_requests[entry.Index];
      person.Show(one);
      person.SetYes(person.Accept, [id = one.PlayerId] { FriendActions::AcceptRequest(id); });
      return person.SetNo(person.Decline, [id = one.PlayerId] { FriendActions::DeclineRequest(id); });
    }
    case Kind::Message: {
      const records::DirectMessage& message = *_messages[entry.Index];
      row.subject->Text = message.subject;
      row.notification->SetActive(!message.read || message.hasUnclaimedReward());
      row.timeStamp->SetSecondsAgo(model::DirectMessagesState::GetSecondsAgo(message), true, true);
      row.OnOpen = [this, opened = _messages[entry.Index]] { OnOpenMessage(opened); };
      return;
    }
  }
}

}  // namespace nimbrel::vexmoor::scenes
