/*
 * Turns each server event into effects, sounds and changes of visuals. HandleServerEvent hands the
 * event to the Present overload for its type, which looks up those involved in the session and in
 * EntityPresenter, and then passes it on through OnPresented. Kill and team counts are kept on the
 * way. Loot dropped by a shrine before it has a visual waits in LootDropEvents until
 * TakeShrineOfLoot asks for it.
 */
#include "gameplay/visuals/EventPresenter.h"

#include <algorithm>

#include "core/log/Logger.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornShrine.h"
#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/effects/MatchEffects.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/visuals/EntityPresenter.h"
#include "gameplay/visuals/HealthBars.h"
#include "gameplay/visuals/LootVisualizer.h"
#include "gameplay/visuals/MobVisualizer.h"
#include "gameplay/visuals/PlayerVisualizer.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using namespace vexmoorcore;

bool IsLocal(int playerId) {
  return playerId == ShownMatch::LocalPlayerId;
}
// Accepts null, and only finds a bar that is already active; it does not fetch a new one from the
// pool.
void FadeInBar(const PlayerVisualizer* visual) {
  PlayerUiHealthPool* pool = Entities().HpInWorldPooler.Get();
  if (PlayerUiHealth* bar = pool && visual ? pool->Find(VisualizerKey(visual)) : nullptr) {
    bar->FadeInIfNotAlreadyDoneSo();
  }
}
// Of a player or a mob; null for all others.
const Visualizer* VisualOf(int entityId) {
  VornEntity* entity = Match().GetGameSession()->GetEntityWithId(entityId);
  if (const VornPlayer* player = AsPlayer(entity)) return Entities().GetPlayerVisualizer(*player);
  const VornMob* mob = AsMob(entity);
  return mob && Entities().MobVisualizerPooler
             ? Entities().MobVisualizerPooler->Find(VisualizerKey::OfId(mob->GetId()))
             : nullptr;
}

}  // namespace

void EventPresenter::HandleServerEvent(const VornEvent& event) {
  // An event that could not be read holds monostate. It is logged and dropped before OnPresented,
  // so listeners do not hear of it.
  if (std::holds_alternative<std::monostate>(event)) {
    core::Loggers::Game.Info("Null event from server after deserializing at frame {0}",
                             Match().GetCurrentFrame());
    return;
  }
  // The overload is chosen at compile time, so each type in VornEvent needs a Present of its own,
  // if only an empty one. Listeners come afterwards and find the counts already updated.
  std::visit([this](const auto& one) { Present(one); }, event);
  OnPresented(event);
}

void EventPresenter::Present(const VornPlayerKilledEvent& event) {
  VornSession& session = *Match().GetGameSession();
  const VornPlayer* killer = session.GetPlayer(event.KillerId);
  const VornPlayer* victim = session.GetPlayer(event.VictimId);
  const bool isOurKill = killer && killer->Info.Team == ShownMatch::LocalPlayerTeam;
  // Counts for the whole team, whoever of it struck. The multi-kill below counts only the local
  // player's own knock-outs of enemies.
  if (isOurKill) ++_killCount;

  PlayerVisualizer* visual = Entities().GetPlayerVisualizer(event.VictimId);
  if (visual) {
    visual->ServerKilledEvent(event);
    Match().AudioMapper->OnDie.PlayRandomSoundForKey(-1, visual->GetAudioSource(), 1, !visual->MainPlayer);
  }
  // Only the effects at the place depend on the team seeing it; the victim's visual and the death
  // sound above do not. A death in deep water gets a splash in place of the flash, and the
  // killer's visual is then not told.
  if (Match().HasLocalTeamVisibilityAtPoint(event.DeathPosition)) {
    const Vector3 place = MathUtil::ToVector3(event.DeathPosition);
    const auto& tiles = Match().GetLevelConfig().LevelTiles;
    if (tiles.GetTileTypeAtWorld(event.DeathPosition.X, event.DeathPosition.Y) ==
        hux::VornTileType::DeepWater) {
      Effects().CreateEnterExitWaterEffect(place);
    } else {
      Effects().CreateDeathFlashEffect(place);
      if (PlayerVisualizer* winner = Entities().GetPlayerVisualizer(event.KillerId))
        winner->ServerExecuteEvent();
    }
  }
  if (IsLocal(event.KillerId) && victim && victim->Info.Team != ShownMatch::LocalPlayerTeam) {
    const int frame = Match().GetCurrentFrame();
    // Needs the frame of the previous knock-out, so that is overwritten only afterwards.
    // Knock-outs at frames 1000, 1200 and 1600 give 1, 2 and 1 again, because 1600 is not below
    // 1200 + 300; only the second is announced.
    _multiKillCount = CountMultiKill(_multiKillCount, _multiKillCountStartFrame, frame);
    _multiKillCountStartFrame = frame;
    if (_multiKillCount >= 2) OnMultiKill(_multiKillCount);
  }
  PlayerUiHealthPool* bars = Entities().HpInWorldPooler.Get();
  if (PlayerUiHealth* bar = bars && visual ? bars->Find(VisualizerKey(visual)) : nullptr) {
    bar->AutoFade = false;
    // A victim the session does not know is treated as an enemy here. A team mate's bar is faded
    // in again by the revive and respawn events.
    bar->FadeOut(!victim || victim->Info.Team != ShownMatch::LocalPlayerTeam);
  }
}

void EventPresenter::Present(const VornPlayerReviveEvent& event) {
  PlayerVisualizer* visual = Entities().GetPlayerVisualizer(event.VictimId);
  if (visual) visual->ServerReviveEvent();
  FadeInBar(visual);
}

void EventPresenter::Present(const ChainLightningEvent& event) {
  const Visualizer *from = VisualOf(event.SourceId), *to = VisualOf(event.TargetId);
  // The hit is shown on a struck player even if the bolt is left out below because an end is
  // missing.
  if (PlayerVisualizer* struck = Entities().GetPlayerVisualizer(event.TargetId)) {
    Effects().CreateStormHitEffect(*struck);
  }
  // A bolt needs two different ends, each with a visual.
  if (!from || !to || from == to) return;
  Effects().CreateChainLightning(event.SourceId, Vector2(from->Owner().Position()),
                                 Vector2(to->Owner().Position()));
}

void EventPresenter::Present(const PickupEvent& event) {
  if (PlayerVisualizer* visual = Entities().GetPlayerVisualizer(event.PlayerId))
    Effects().CreatePickupEffect(*visual, event.PickupType, MathUtil::ToVector2(event.X, event.Y));
}

void EventPresenter::Present(const GameOverEvent& event) {
  // Taken from the news of any team's end; only the log line is kept for the own team.
  _teamsActive = event.TeamsLeft;
  if (event.ForTeam == ShownMatch::LocalPlayerTeam)
    core::Loggers::Game.Info("Game over for us! {0}, we placed {1}", event.ForTeam, event.TeamPlacement);
}

void EventPresenter::Present(const GearBlinkEvent& event) {
  Effects().CreateBlinkEffect(Entities().GetPlayerVisualizer(event.UserId), event.BlinkType,
                              MathUtil::ToVector2(event.Start), MathUtil::ToVector2(event.End));
}

void EventPresenter::Present(const ShrineActivatedEvent&) {
  // Only ever raised in this class; it is not lowered again here.
  GotShrineActivatedEvent = true;
}

void EventPresenter::Present(const VornPlayerRespawnEvent& event) {
  PlayerVisualizer* visual = Entities().GetPlayerVisualizer(event.PlayerId);
  if (visual) visual->ServerRespawnEvent(event);
  FadeInBar(visual);
}

void EventPresenter::Present(const GearEvent& event) {
  // Other gear events show nothing here, though OnPresented still passes them on.
  const bool heals = event.GearType == VornLootType::HealingTotem ||
                     event.GearType == VornLootType::HealingPulse ||
                     event.GearType == VornLootType::HealingPulseAbility1;
  const PlayerVisualizer* target = heals ? Entities().GetPlayerVisualizer(event.TargetId) : nullptr;
  if (target) Effects().CreateHealEffect(*target);
}

void EventPresenter::Present(const RegenHealthEvent& event) {
  if (const PlayerVisualizer* player = Entities().GetPlayerVisualizer(event.UserId))
    Effects().CreateHealEffect(*player);
}

void EventPresenter::Present(const WeaponHitEvent& event) {
  if (event.TargetId == NoTarget) return;
  VornPlayer* target = AsPlayer(Match().GetGameSession()->GetEntityWithId(event.TargetId));
  // Hits on anything but a player end here. A storm hit gets its own effect on top of the damage,
  // provided the player has a visual.
  if (!target) return;
  Effects().CreateDamageEffect(*target, event.HpDamage, event.ArmorDamage, event.WeaponId, event.ComboIndex);
  PlayerVisualizer* visual = Entities().GetPlayerVisualizer(*target);
  if (event.WeaponId == VornLootType::Storm && visual) Effects().CreateStormHitEffect(*visual);
}

void EventPresenter::Present(const ShrineLootDropEvent& event) {
  const auto* shrine =
      dynamic_cast<const VornShrine*>(Match().GetGameSession()->GetEntityWithId(event.ShrineId));
  LootVisualizerPool* pool = Entities().LootPool.Get();
  if (!shrine) return;
  // Starts without ids and collects those that cannot be animated yet. If 7, 8 and 9 drop and only
  // 8 has a visual, 8 moves at once and 7 and 9 are kept. An event with nothing left is not
  // stored.
  ShrineLootDropEvent later{event.ShrineId, {}};
  for (int id : event.LootSpawnedIds) {
    const VornEntity* loot = Match().GetGameSession()->GetEntityWithId(id);
    LootVisualizer* visual = loot && pool ? pool->Find(VisualizerKey(loot)) : nullptr;
    if (visual) {
      visual->DoMoveFromShrineAnimation(MathUtil::ToVector2(shrine->GetSpatialPosition(0)));
    } else {
      later.LootSpawnedIds.push_back(id);
    }
  }
  if (!later.LootSpawnedIds.empty()) LootDropEvents.push_back(later);
}

// The found id is overwritten with -1, so asking again gives null, while the event itself stays in
// the list. The id is used up even if the shrine is no longer found. Don't ask for -1, which would
// match a used place.
const VornShrine* EventPresenter::TakeShrineOfLoot(int lootId) {
  for (ShrineLootDropEvent& event : LootDropEvents) {
    const auto found = std::find(event.LootSpawnedIds.begin(), event.LootSpawnedIds.end(), lootId);
    if (found == event.LootSpawnedIds.end()) continue;
    *found = -1;
    return dynamic_cast<VornShrine*>(Match().GetGameSession()->GetEntityWithId(event.ShrineId));
  }
  return nullptr;
}

}  // namespace nimbrel::vexmoor::gameplay
