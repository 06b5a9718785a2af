#include "model/Storage.h"
#include "platform/loading/Scenes.h"
#include "records/servers/FriendMessages.h"
#include "samples/look/Example.h"
#include "scenes/social/Friends.h"

namespace nimbrel::vexmoor::look {
namespace {

using model::Storage;
using records::PlayerState;

records::Friend Make(std::string name, int picture, std::int64_t minutesAgo = 0) {
  records::Friend one;
  one.PlayerId = one.Username = std::move(name);
  one.UsernameCode = 100 + picture;
  one.Picture = picture;
  one.LastOnline = minutesAgo;
  one.ProgressionRating = 10 * picture;
  return one;
}

void FillFriends() {
  Storage::Instance().PlayerAccount->SetIdentity("me", "token");
  model::FriendsState& friends = *Storage::Instance().FriendsState;
  friends.SetFriends({Make("Bramble", 5), Make("Pip", 12), Make("Clover", 3), Make("Juniper", 8, 2880),
                      Make("Moss", 16, 100000), Make("Hazelnut", 7, 400)},
                     {Make("Thistle", 10), Make("Sorrel", 14)});
  const PlayerState states[] = {PlayerState::Online, PlayerState::Playing, PlayerState::InFriendParty};
  for (std::size_t i = 0; i < std::size(states); ++i) friends.AllFriends[i]->State = states[i];
  records::PartyInvite invite;
  invite.playerId = "Bramble";
  friends.AddPartyInvite(invite);
}

const Example friends("friends", FillFriends);
// One has been taken.
const Example gifts("friends/gifts", [] {
  FillFriends();
  Storage::Instance().PlayerAccount->SetGifts(std::vector<records::GiftModel>{
      {"a", 11000, "Pip", "Pip"}, {"b", 11001, "Clover", "Clover"}, {"c", 11000, "Moss", "Moss", true}});
});
const Example overMenu("mainmenu/friends", FillFriends, [] { Scenes::Load("friends", LoadMode::Additive); });
const Example alone("friends/alone", [] {});
// Whatever the names of others hold.
const Example names("friends/names", [] {
  std::string stacked = "Zoe";
  for (int i = 0; i < 60; ++i) stacked += "\u0301\u0323";
  Storage::Instance().FriendsState->SetFriends(
      {Make("<size=300%>Big</size><sprite=Images/ui/coin>", 1), Make("\u202Etfel ot thgir", 2),
       Make(std::string(1000, 'W'), 3), Make(stacked, 4), Make("سارة\u200F (VIP)", 5),
       Make("two\nlines\tand a tab", 6), Make("", 7)},
      {});
});
const Example deleting("friends/deleting", FillFriends, [] {
  if (auto* const screen = Node::FindComponent<scenes::Friends>()) screen->ToggleDeleteFriends();
});
const Example empty("friends/find", FillFriends, [] {
  if (auto* const screen = Node::FindComponent<scenes::Friends>()) screen->ToggleFriendView();
});
const Example search("friends/search", FillFriends, [] {
  auto* const screen = Node::FindComponent<scenes::Friends>();
  if (!screen) return;
  screen->ToggleFriendView();
  screen->SearchField->SetText("Bramble");
  records::PlayerSearchResponse reply;
  reply.Matches = {Make("Bramble", 5), Make("Bramble", 9), Make("Bramble", 18)};
  reply.Matches[1].PlayerId = "another";
  reply.Matches[2].PlayerId = "third";
  screen->SuccessCallback(reply);
});

}  // namespace
}  // namespace nimbrel::vexmoor::look
