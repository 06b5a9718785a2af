#pragma once
#include <functional>
#include <optional>

#include "platform/ui/Localisation.h"
#include "records/Friends.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::scenes {

// A notice at the top of the menus: somebody wants to become a friend, or to play now. It can be answered
// there, and goes when it has been answered elsewhere. What comes where no such notice stands, as in a match,
// is shown by the next screen that has one. The template is Menu/FriendNotice.
class TopRightBar : public Component {
 public:
  Handle<Node> friendNotificationContainer;
  Handle<Localize> friendNotificationText;

  // Once, when the client starts: from now on nothing is missed.
  static void Listen();

  void OnAcceptFriendNotificationPopup();
  void OnDeclineFriendNotificationPopup();
  // For whoever taps the money that the menu shows.
  void GotoShopCoins();

  void OnStart() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    using T = TopRightBar;
    return describe::List(describe::Field("friendNotificationContainer", &T::friendNotificationContainer),
                          describe::Field("friendNotificationText", &T::friendNotificationText));
  }
  static constexpr auto Operations() {
    using T = TopRightBar;
    return std::tuple(Operation("OnAcceptFriendNotificationPopup", &T::OnAcceptFriendNotificationPopup),
                      Operation("OnDeclineFriendNotificationPopup", &T::OnDeclineFriendNotificationPopup),
                      Operation("GotoShopCoins", &T::GotoShopCoins));
  }

 private:
  void ShowRequest(const records::Friend& one);
  void ShowInvite(const records::PartyInvite& invite);
  void Show(std::string_view term, const std::string& username);
  void Hide();
  bool IsAnswered() const;

  // Shows what came last, when nobody has.
  static inline std::function<void(TopRightBar&)> _missed;

  // One of them, while the notice is shown.
  std::string _friendRequest;
  std::optional<records::PartyInvite> _gameInvite;
};

}  // namespace nimbrel::vexmoor::scenes
