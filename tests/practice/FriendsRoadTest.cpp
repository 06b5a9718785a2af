#include "core/json/JsonForm.h"
#include "core/net/TcpStream.h"
#include "network/SocialServer.h"
#include "platform/scene/Scenes.h"
#include "records/servers/FriendMessages.h"
#include "records/servers/PlayMessages.h"
#include "scenes/social/Friends.h"
#include "tests/practice/OnlineRoad.h"
#include "utils/ChangeScene.h"

namespace nimbrel::vexmoor {
namespace {

using network::SocialServer;
using scenes::Friends;
using utils::ChangeScene;

// The id and the token of a new account.
std::pair<std::string, std::string> AddPlayer(servers::Servers& house, const std::string& name) {
  servers::Account account;
  account.Shown.Username = name;
  account.Shown.gamesPlayed = model::OnboardingState::GamesOfOnboarding;
  account.Shown.Outfits = {records::Outfit::GetDefaultOutfit()};
  house.GetAccounts().Add(account);
  return {account.Id, house.GetAccounts().AddToken(account.Id)};
}

// Another player, who sits at another phone.
class Other {
 public:
  Other(servers::Servers& house, const std::string& address, const std::string& name)
      : _stream(network::SocialServerModule::Io(), house.GetClock(), core::Loggers::NetworkParty, address,
                6689, core::TcpStream::UpWith::Connection) {
    records::AuthenticationRequest request;
    std::tie(request.PlayerId, request.AuthToken) = AddPlayer(house, name);
    _stream.Connect([this, text = core::Serialize(request)] { _stream.SendFirstData(Bytes(text)); });
  }
  template <class Request>
  void Send(const Request& request) {
    const std::string text = core::Serialize(request);
    _stream.SendData(Bytes(text));
  }
  // Whether the server has said something of this kind since the last question.
  bool Heard(records::VexRequestTypes::Normal type) {
    while (const auto message = _stream.RemoveNextMessageInQueue()) {
      const std::string text(message->Bytes.begin(), message->Bytes.end());
      if (text.starts_with("{\"m\":" + std::to_string(static_cast<int>(type)) + ",\"r\":0")) return true;
    }
    return false;
  }

 private:
  static core::ByteView Bytes(const std::string& text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
  }
  core::TcpStream _stream;
};

using FriendsRoad = nimbrel::tests::OnlineRoad;

TEST_F(FriendsRoad, PlayersFindEachOtherBecomeFriendsAndPlayTogether) {
  using Normal = records::VexRequestTypes::Normal;
  const auto [id, token] = AddPlayer(*House, "Ann");
  model::PlayerAccount& account = *model::Storage::Instance().PlayerAccount;
  model::PlayerAccount::SetGDPRConsent(true);
  account.SetIdentity(id, token);
  ASSERT_TRUE(PlayUntil(150, utils::SceneIsLoaded::MainMenu));
  Other bob(*House, Settings.Address, "Bob");
  ASSERT_TRUE(PlayUntil(50, [&] { return bob.Heard(Normal::Autentication); }));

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
  ASSERT_TRUE(PlayUntil(50, [&] { return bob.Heard(Normal::ReceiveFriendRequest); }));
  bob.Send(records::AcceptFriendInviteRequest(id));
  const model::FriendsState& friends = *model::Storage::Instance().FriendsState;
  ASSERT_TRUE(PlayUntil(50, [&] { return friends.FriendsFromAuthentication.size() == 1; }));

  tap("Back");
  tap("Yes");
  EXPECT_TRUE(PlayUntil(50, [&] { return bob.Heard(Normal::ReceivePartyInvite); }));

  // Bob thinks better of it.
  bob.Send(records::RemoveFriendRequest(id));
  EXPECT_TRUE(PlayUntil(50, [] { return Node::FindByName("Person") == nullptr; }));
}

}  // namespace
}  // namespace nimbrel::vexmoor
