#pragma once
#include <array>

#include "gameplay/assets/RandomAudio.h"
#include "platform/objects/Routine.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

// What is called out in large letters, one at a time, and the arrow that shows who one is.
class MatchAnnouncer : public Component {
 public:
  Handle<Node> DoubleKill, TripleKill, MultiKill, AnnounceStart, AnnounceStartSolo, AnnounceStormWarning,
      AnnounceTeamsRem2, AnnounceTeamsRem5, AnnounceTeamsRem2Solo, AnnounceTeamsRem5Solo;
  Handle<Node> MainPlayerArrowSelf;

  // Instead of any other, for so many seconds. Nothing while the player watches others or the match is over.
  void ActivateAnnouncement(const Handle<Node>& announcement, float seconds, const RandomAudio& sound);
  void DisableAllAnnouncements();
  // Once in a match; not in a player's first, which teaches.
  void ActivateUIAnnounceStart();
  void ActivateMainPlayerArrow();
  // Of the team mode or the solo mode.
  void AnnounceTeamsRemaining(int teams);
  void AnnounceMultiKill(int count);
  void AnnounceStorm();

  static constexpr auto Fields() {
    using A = MatchAnnouncer;
    using describe::Field;
    return describe::List(Field("DoubleKill", &A::DoubleKill), Field("TripleKill", &A::TripleKill),
                          Field("MultiKill", &A::MultiKill), Field("AnnounceStart", &A::AnnounceStart),
                          Field("AnnounceStartSolo", &A::AnnounceStartSolo),
                          Field("AnnounceStormWarning", &A::AnnounceStormWarning),
                          Field("AnnounceTeamsRem2", &A::AnnounceTeamsRem2),
                          Field("AnnounceTeamsRem5", &A::AnnounceTeamsRem5),
                          Field("AnnounceTeamsRem2Solo", &A::AnnounceTeamsRem2Solo),
                          Field("AnnounceTeamsRem5Solo", &A::AnnounceTeamsRem5Solo),
                          Field("MainPlayerArrowSelf", &A::MainPlayerArrowSelf));
  }

 private:
  void Keep(const Handle<Node>& announcement, float seconds);
  Routine HideLater(Handle<Node> announcement, float seconds);
  RoutineHandle _hiding;
  bool _hasAnnouncedStart = false, _hasShownArrow = false;
};

}  // namespace nimbrel::vexmoor::gameplay
