#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "platform/ui/Graphics.h"
#include "scenes/common/LeagueFrame.h"
#include "scenes/social/Presence.h"
#include "ui/SpriteMapper.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::scenes {

// A player in a list: icon in the frame of the league, name, a line below it, and up to two buttons. Template
// "Social/PersonRow".
//
//   row->Show(*oneFriend);
//   row->SetYes(row->Invite, [id] { FriendActions::Invite(id); });
//
// It may have shown somebody else before: Show clears all of that. A tap that began on one player never
// counts for the next one.
class PersonRow : public Component {
 public:
  struct ButtonLook {
    std::shared_ptr<Sprite> Button, Sign;
    static constexpr auto Fields() {
      return describe::List(describe::Field("Button", &ButtonLook::Button),
                            describe::Field("Sign", &ButtonLook::Sign));
    }
  };
  using Action = std::function<void()>;

  std::shared_ptr<const ui::SpriteMapper> Icons;
  Handle<Image> Icon, YesSign, NoSign;
  Handle<LeagueFrame> League;
  Handle<RichLabel> Name, Line;
  Handle<ui::VornButton> Yes, No;
  // Those without an effect are shown without an action: done already, or not now.
  ButtonLook Invite, Invited, Ask, Asked, Accept, Decline, Remove, Gift, GiftTaken;

  // Below 0 the crowns aren't known.
  void Show(std::string_view playerId, std::string_view name, int icon, int crowns);
  // With what the friend is doing.
  void Show(const records::Friend& one);
  void SetLine(std::string_view text, const Color& color);
  void SetLine(const Presence& doing) { SetLine(doing.Text, doing.Tint); }
  // Without an action the button can't be pressed.
  void SetYes(const ButtonLook& look, Action action = {}) { Set(*Yes, *YesSign, _onYes, look, action); }
  void SetNo(const ButtonLook& look, Action action = {}) { Set(*No, *NoSign, _onNo, look, action); }
  const std::string& GetPlayerId() const { return _playerId; }

  void OnWake() override;

  static constexpr auto Fields() {
    using P = PersonRow;
    using describe::Field;
    return describe::List(Field("Icons", &P::Icons), Field("Icon", &P::Icon), Field("League", &P::League),
                          Field("YesSign", &P::YesSign), Field("NoSign", &P::NoSign), Field("Name", &P::Name),
                          Field("Line", &P::Line), Field("Yes", &P::Yes), Field("No", &P::No),
                          Field("Invite", &P::Invite), Field("Invited", &P::Invited), Field("Ask", &P::Ask),
                          Field("Asked", &P::Asked), Field("Accept", &P::Accept),
                          Field("Decline", &P::Decline), Field("Remove", &P::Remove), Field("Gift", &P::Gift),
                          Field("GiftTaken", &P::GiftTaken));
  }

 private:
  void FitWords() const;
  void Listen(ui::VornButton& button, Action& action);
  void Set(ui::VornButton& button, Image& sign, Action& own, const ButtonLook& look, const Action& action);

  std::string _playerId, _pressedId;
  Action _onYes, _onNo;
};

}  // namespace nimbrel::vexmoor::scenes
