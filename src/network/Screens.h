#pragma once
#include <cstdint>
#include <functional>
#include <string>

#include "platform/objects/Event.h"
#include "platform/ui/Localisation.h"
#include "records/Friends.h"
#include "records/Rewards.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::network {

// A question or a notice for the player, in terms of the texts.
struct Dialogue {
  using Action = std::function<void()>;
  using Params = std::vector<LocalizationParams::Parameter>;

  std::string HeaderTerm, BodyTerm;
  Action Yes = nullptr;
  // Only of a question. Cancel is also the back key, and a tap outside.
  Action No = nullptr, Cancel = nullptr;
  Params HeaderParams = {}, BodyParams = {};
  bool IsQuestion = false;
};

// What the connections want to be shown. Widgets stand above them and fill this in (ui::RegisterWidgets);
// without widgets nothing is shown.
struct Screens {
  static inline std::function<void(const Dialogue& dialogue)> ShowDialogue;
  static inline std::function<bool()> DialogueExists;
  // Over whatever is open, for so many seconds.
  static inline std::function<void(const std::string& term, float seconds)> ShowFloatingText;

  // Somebody wants to become a friend, or to play now: for the top of the screen.
  static inline platform::Event<const records::Friend&> OnFriendRequest;
  static inline platform::Event<const records::PartyInvite&> OnPartyInvite;
  // What badges count may have changed: the inbox; the party's chat and invites.
  static inline platform::Event<> OnInboxChanged, OnGroupChanged;
  // Something was won or bought, to be shown; the account gets it by itself. From a product, or -1.
  static inline platform::Event<const records::RewardContainer&, int> OnItemReward;

  // One way out, whatever the player does: Yes.
  static void Notify(const Dialogue& notice) {
    if (ShowDialogue) ShowDialogue(notice);
  }
  static void Ask(Dialogue question) {
    question.IsQuestion = true;
    if (ShowDialogue) ShowDialogue(question);
  }

  // For screens that the server opens.
  static inline std::string MaintenanceText;
  static inline std::int64_t MaintenanceSeconds = 0;
  static inline int DeletionSeconds = 0;  // until the account is deleted, or no longer banned
  static inline std::string NewsFeedUrl;
};

}  // namespace nimbrel::vexmoor::network
