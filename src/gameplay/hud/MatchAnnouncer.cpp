/*
 * Shows short announcements in the match, one at a time, and hides them after a while. The
 * Announce methods choose the picture and the sound and pass them to ActivateAnnouncement, which
 * clears the former one, checks whether this is the moment for it, and has Keep start the time.
 * The arrow over the own player goes its own way and can stand beside an announcement.
 */
#include "gameplay/hud/MatchAnnouncer.h"

#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/hud/MatchEnd.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/ShownMatch.h"
#include "gameplay/visuals/EntityPresenter.h"
#include "gameplay/visuals/PlayerVisualizer.h"
#include "platform/objects/Time.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

const VornAudioMapper& Sounds() {
  return *Match().AudioMapper;
}
bool IsSolo() {
  return Match().GetGameSession()->GetGameMode() == vexmoorcore::VornConfig::GameModeVornSolo;
}
void Hide(const Handle<Node>& node) {
  if (node) node->SetActive(false);
}

}  // namespace

void MatchAnnouncer::DisableAllAnnouncements() {
  for (const auto& one :
       {DoubleKill, TripleKill, MultiKill, AnnounceStart, AnnounceStartSolo, AnnounceStormWarning,
        AnnounceTeamsRem2, AnnounceTeamsRem5, AnnounceTeamsRem2Solo, AnnounceTeamsRem5Solo}) {
    Hide(one);
  }
}

void MatchAnnouncer::ActivateAnnouncement(const Handle<Node>& announcement, float seconds,
                                          const RandomAudio& sound) {
  // Before the checks, so the former announcement goes even when the new one isn't shown.
  DisableAllAnnouncements();
  const ShownMatch& match = Match();
  if (!announcement || match.IsGameOver() || !match.IsSetUp()) return;
  if (Displays().KillScreen && Displays().KillScreen->IsActive()) return;  // it stands in the same place
  const vexmoorcore::VornPlayer* player = match.GetLocalMainPlayer();
  if (player->IsSpectating(player->GetCurrentState(), match.GetCurrentFrame())) return;
  announcement->SetActive(true);
  if (match.FollowPlayerCamera) sound.PlayRandomClip(match.FollowPlayerCamera->UiSounds.Get(), 1, false);
  Keep(announcement, seconds);
}

// One that comes back before its time is up gets its whole time again.
void MatchAnnouncer::Keep(const Handle<Node>& announcement, float seconds) {
  // The announcement may be caught while it fades, so it is made opaque again.
  if (Graphic* text = announcement->Get<Graphic>()) text->SetAlpha(1);
  // The former routine would otherwise go on and hide this announcement before its time.
  _hiding.Stop();
  _hiding = Run(HideLater(announcement, seconds));
}

Routine MatchAnnouncer::HideLater(Handle<Node> announcement, float seconds) {
  constexpr float FadeSeconds = 0.25f;
  co_await RealSeconds(seconds);
  // Looked up after the wait, through handles, since the object may be gone by then. Without a
  // graphic it vanishes with no fade.
  const Handle<Graphic> text = announcement ? announcement->Get<Graphic>() : nullptr;
  for (float left = FadeSeconds; text && left > 0; left -= Time::Frame()) {
    text->SetAlpha(left / FadeSeconds);
    co_await NextFrame();
  }
  Hide(announcement);
}

void MatchAnnouncer::ActivateUIAnnounceStart() {
  // An onboarding game returns before the flag is set. Otherwise the first call uses up the one
  // chance, even if ActivateAnnouncement then shows nothing.
  if (Match().GetGameSession()->IsOnboardingGame() || std::exchange(_hasAnnouncedStart, true)) return;
  ActivateAnnouncement(IsSolo() ? AnnounceStartSolo : AnnounceStart, 8, Sounds().AnnounceStart);
}

void MatchAnnouncer::ActivateMainPlayerArrow() {
  if (Match().GetGameSession()->IsOnboardingGame() || std::exchange(_hasShownArrow, true)) return;
  const PlayerVisualizer* self = Entities().GetPlayerVisualizer(ShownMatch::LocalPlayerId);
  if (!MainPlayerArrowSelf || !self || !self->FloatingAbovePlayer) return;
  MainPlayerArrowSelf->SetParent(self->FloatingAbovePlayer.Get());
  MainPlayerArrowSelf->SetActive(true);
  // Not kept in _hiding, so the next announcement doesn't stop it and leave the arrow standing.
  Run(HideLater(MainPlayerArrowSelf, 6));
}

void MatchAnnouncer::AnnounceTeamsRemaining(int teams) {
  if (teams == 2) {
    ActivateAnnouncement(IsSolo() ? AnnounceTeamsRem2Solo : AnnounceTeamsRem2, 8,
                         Sounds().AnnounceTeamsRemaining2);
  } else if (teams == 5) {
    ActivateAnnouncement(IsSolo() ? AnnounceTeamsRem5Solo : AnnounceTeamsRem5, 8,
                         Sounds().AnnounceTeamsRemaining5);
  } else {
    // It isn't so any more.
    Hide(AnnounceTeamsRem5);
    Hide(AnnounceTeamsRem5Solo);
  }
}

// A count below two announces nothing.
void MatchAnnouncer::AnnounceMultiKill(int count) {
  if (count == 2) {
    ActivateAnnouncement(DoubleKill, 8, Sounds().AnnounceKillDouble);
  } else if (count == 3) {
    ActivateAnnouncement(TripleKill, 8, Sounds().AnnounceKillTriple);
  } else if (count > 3) {
    ActivateAnnouncement(MultiKill, 8, Sounds().AnnounceKillMulti);
  }
}

void MatchAnnouncer::AnnounceStorm() {
  constexpr float Seconds = 3;
  // It strikes every second, and one alarm is enough.
  if (AnnounceStormWarning && AnnounceStormWarning->IsActiveSelf()) {
    // Only the time starts again, with no sound: with a strike each second, the warning stays
    // until three seconds after the last, then fades.
    Keep(AnnounceStormWarning, Seconds);
  } else {
    ActivateAnnouncement(AnnounceStormWarning, Seconds, Sounds().AnnounceStormWarning);
  }
}

}  // namespace nimbrel::vexmoor::gameplay
