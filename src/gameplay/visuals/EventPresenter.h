#pragma once
#include <vector>

#include "engine/vexmoorcore/events/VornEvent.h"
#include "gameplay/match/ShownMatch.h"

namespace nimbrel::vexmoorcore {
class VornShrine;
}

namespace nimbrel::vexmoor::gameplay {

// Turns what the server says happened into what the player sees and hears.
class EventPresenter : public Component {
 public:
  static inline Handle<EventPresenter> Instance;

  // Shrines are about to open.
  bool GotShrineActivatedEvent = false;
  // Loot that fell out of a shrine and had no visual yet.
  std::vector<vexmoorcore::ShrineLootDropEvent> LootDropEvents;
  // Each event once it is shown: for the heads-up display, the kill screen and the tutorial.
  Event<const vexmoorcore::VornEvent&> OnPresented;
  // The local player has knocked out so many enemies, each within ten seconds of the one before; from 2 on.
  Event<int> OnMultiKill;

  // By the last news of a team's end.
  int GetTeamsActive() const { return _teamsActive; }
  int GetKillCount() const { return _killCount; }

  void OnWake() override { Instance = this; }
  void HandleServerEvent(const vexmoorcore::VornEvent& event);
  void SetTeamsActive(int teams) { _teamsActive = teams; }
  // Whether loot that appears now fell out of a shrine: where that stands. Each is told once.
  const vexmoorcore::VornShrine* TakeShrineOfLoot(int lootId);
  // The next count for a knock-out now, when the last one was at that frame.
  static int CountMultiKill(int count, int lastFrame, int frame) {
    return frame < lastFrame + 300 ? count + 1 : 1;
  }

 private:
  void Present(std::monostate) {}
  void Present(const vexmoorcore::ShrineEvent&) {}
  void Present(const vexmoorcore::VornPlayerKilledEvent& event);
  void Present(const vexmoorcore::VornPlayerReviveEvent& event);
  void Present(const vexmoorcore::ChainLightningEvent& event);
  void Present(const vexmoorcore::PickupEvent& event);
  void Present(const vexmoorcore::GameOverEvent& event);
  void Present(const vexmoorcore::GearBlinkEvent& event);
  void Present(const vexmoorcore::ShrineActivatedEvent& event);
  void Present(const vexmoorcore::VornPlayerRespawnEvent& event);
  void Present(const vexmoorcore::QuestEvent&) {}  // whoever shows quests hears OnPresented
  void Present(const vexmoorcore::GearEvent& event);
  void Present(const vexmoorcore::RegenHealthEvent& event);
  void Present(const vexmoorcore::WeaponHitEvent& event);
  void Present(const vexmoorcore::ShrineLootDropEvent& event);

  int _teamsActive = 0, _killCount = 0;
  int _multiKillCount = 0, _multiKillCountStartFrame = 0;
};

inline EventPresenter& Events() {
  return *EventPresenter::Instance;
}

}  // namespace nimbrel::vexmoor::gameplay
