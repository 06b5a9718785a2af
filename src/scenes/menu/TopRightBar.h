#pragma once
#include <optional>

#include "platform/text/Localisation.h"
#include "records/Friends.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::scenes {

// A notice at the top of the menus: somebody wants to become a friend, or to play now. It can be answered
// there, and goes when it has been answered elsewhere. The template is Menu/FriendNotice.
class TopRightBar : public Component {
 public:
  Handle<Node> friendNotificationContainer;
  Handle<Localize> friendNotificationText;

  void OnAcceptFriendNotificationPopup();
  void OnDeclineFriendNotificationPopup();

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
                      Operation("OnDeclineFriendNotificationPopup", &T::OnDeclineFriendNotificationPopup));
  }

 private:
  void Show(std::string_view term, const std::string& username);
  void Hide();
  bool IsAnswered() const;

  // One of them, while the notice is shown.
  std::string _friendRequest;
  std::optional<records::PartyInvite> _gameInvite;
};

}  // namespace nimbrel::vexmoor::scenes
