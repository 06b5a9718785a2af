#include "navigation/ChangeScene.h"
#include "network/SocialServer.h"
#include "records/servers/FriendMessages.h"
#include "records/servers/PlayMessages.h"
#include "scenes/social/Friends.h"
#include "tests/practice/Mate.h"
#include "tests/practice/OnlineRoad.h"

namespace nimbrel::vexmoor {
namespace {

using navigation::ChangeScene;
using network::SocialServer;
using scenes::Friends;
using tests::Mate;

using FriendsRoad = nimbrel::tests::OnlineRoad;

TEST_F(FriendsRoad, PlayersFindEachOtherBecomeFriendsAndPlayTogether) {
  using Normal = records::VexRequestTypes::Normal;
  const auto [id, token] = MakeAccount();
  model::PlayerAccount& account = *model::Storage::Instance().PlayerAccount;
  model::PlayerAccount::SetGDPRConsent(true);
  account.SetIdentity(id, token);
  ASSERT_TRUE(PlayUntil(150, navigation::SceneIsLoaded::MainMenu));
  const auto [bobsId, bobsToken] = MakeAccount([](auto& shown) { shown.Username = "Bob"; });
  Mate bob(bobsId, bobsToken, Settings.Address, Data);
  bob.SignIn();
  ASSERT_TRUE(PlayUntil(50, [&] { return bob.IsSignedIn(); }));

  // Tapped once it is there and can be pressed.
  const auto tap = [&](const char* button) {
    SCOPED_TRACE(button);
    ASSERT_TRUE(PlayUntil(50, [&] { return Node::FindByName(button) != nullptr; }));
    PlayUntil(1, [] { return false; });
    Tap(*Node::FindByName(button));
  };
  tap("Safe/Friends");
  tap("AddFriends");
  Node::FindComponent<Friends>()->SearchField->SetText("b ob");
  tap("Go");
  tap("Yes");
  ASSERT_TRUE(PlayUntil(50, [&] { return !bob.Hear(Normal::ReceiveFriendRequest).empty(); }));
  bob.Ask(records::AcceptFriendInviteRequest(id));
  const model::FriendsState& friends = *model::Storage::Instance().FriendsState;
  ASSERT_TRUE(PlayUntil(50, [&] { return friends.FriendsFromAuthentication.size() == 1; }));

  tap("Back");
  tap("Yes");
  EXPECT_TRUE(PlayUntil(50, [&] { return !bob.Hear(Normal::ReceivePartyInvite).empty(); }));

  // Bob thinks better of it.
  bob.Ask(records::RemoveFriendRequest(id));
  EXPECT_TRUE(PlayUntil(50, [] { return Node::FindByName("Person") == nullptr; }));
}

}  // namespace
}  // namespace nimbrel::vexmoor
