/*
 * Gives the entities of a match their visuals and takes them back, following the match's creation
 * and deletion events and a pass over each shown frame. Players and mobs are set up in
 * OnBodyCreated; loot and gear wait for the frame pass. UpdateVisualizerCaches fills
 * _entitiesOnScreen, which the other two steps read, so it has to run first.
 * ManuallyUpdateOnlyOnScreenEntities then compares that list with _lastOnScreen to find what has
 * left, and UpdateHealthBars lends bars to enemies and mobs that can be seen. Visuals are looked
 * up in their pools by entity or id.
 */
#include "gameplay/visuals/EntityPresenter.h"

#include <algorithm>

#include "core/log/Logger.h"
#include "engine/hux/collision/HouseTileGroup.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornHouse.h"
#include "engine/vexmoorcore/entity/gear/GearFactory.h"
#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/effects/MatchEffects.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/visuals/GearVisualizers.h"
#include "gameplay/visuals/HealthBars.h"
#include "gameplay/visuals/LootVisualizer.h"
#include "gameplay/visuals/MobVisualizer.h"
#include "gameplay/visuals/PlayerAnimation.h"
#include "gameplay/visuals/PlayerVisualizer.h"
#include "gameplay/visuals/StormVisualizer.h"
#include "gameplay/visuals/VisualizerBulkUpdater.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using hux::HuxTileGroup;
using hux::Vector2D;
using vexmoorcore::VornEntity;
using vexmoorcore::VornEntityType;
using vexmoorcore::VornLootType;
using vexmoorcore::VornPlayer;

// A linear search. The sought value may have another type than the elements as long as the two
// compare, which lets IsEntityOnScreen look for a const pointer in a list of plain ones.
template <class List, class T>
bool Holds(const List& list, const T& one) {
  return std::ranges::find(list, one) != list.end();
}

}  // namespace

// Entities() follows Instance without a test, so nothing may call it before this has run.
// BulkUpdater is taken from the same node and is not among the described fields.
void EntityPresenter::OnWake() {
  Instance = this;
  BulkUpdater = Owner().Get<VisualizerBulkUpdater>();
}

// ---------------------------------------------------------------- what appears and goes

void EntityPresenter::OnBodyCreated(const hux::HuxEvent<VornEntity>& event) {
  switch (event.EntityType) {
    case VornEntityType::EntityTypePlayer:
      AddPlayer(*static_cast<VornPlayer*>(event.Object));
      break;
    case VornEntityType::EntityTypeGear: {
      // Its visual comes when it is seen; here it is only heard.
      int ownerId = -1;
      // The event carries only the base type, so the gear type has to select the class before its
      // state can be read. ownerId stays -1 if the lambda is not called.
      vexmoorcore::VisitGearKind(event.GearType, [&](auto kind) {
        using Gear = typename decltype(kind)::Type;
        ownerId = static_cast<const Gear*>(event.Object)->GetCurrentState().OwnerId;
      });
      // A kind without a sound is logged and otherwise ignored. The sound comes from the owner's
      // audio source, so an owner that has no visual or is not drawn stays silent.
      if (!Match().AudioMapper->OnUse.HasSoundPair(event.GearType)) {
        core::Loggers::System.Warn("Gear {0} missing onuse sound", event.GearType);
      } else if (PlayerVisualizer* owner = GetPlayerVisualizer(ownerId); owner && owner->IsDrawn()) {
        Match().AudioMapper->OnUse.PlayRandomSoundForKey(event.GearType, owner->GetAudioSource(), 1,
                                                         !owner->MainPlayer);
      }
      break;
    }
    case VornEntityType::EntityTypeHouse: {
      const auto* house = static_cast<const vexmoorcore::VornHouse*>(event.Object);
      // Keyed by the address of the house's own tile group, so GetHouse finds it only with a
      // pointer to that very group, not with an equal copy.
      _houseMap[&house->GetTileGroup()] = house;
      break;
    }
    case VornEntityType::EntityTypeEyeOfTheStorm:
      if (StormVisualizer)
        StormVisualizer->Storm = static_cast<vexmoorcore::VornEyeOfTheStorm*>(event.Object);
      break;
    case VornEntityType::EntityTypeMob: {
      auto* mob = static_cast<vexmoorcore::VornMob*>(event.Object);
      if (MobVisualizer* visual = MobVisualizerPooler ? MobVisualizerPooler->GetVisualizer(mob) : nullptr) {
        visual->Owner().SetPosition(MathUtil::ToVector3(mob->GetCurrentState().Position));
        visual->Initialize(*mob);
      }
      break;
    }
    default:  // crates, breakables and shrines stand in the level's scene; loot is shown when it is seen
      break;
  }
}

// The visual comes first because the bars are bound to it and the world bar is pooled under it. If
// the pool has none to give, the player gets no bars either.
void EntityPresenter::AddPlayer(VornPlayer& player) {
  PlayerVisualizer* visual = PlayerVisualizerPooler->GetVisualizer(&player);
  if (!visual) return;
  visual->Owner().SetPosition(MathUtil::ToVector3(player.GetCurrentState().Position));
  visual->SetupStartRespawn();
  if (visual->MainPlayer) {
    FollowPlayer* camera = Match().FollowPlayerCamera.Get();
    // The camera takes the main player only while it follows nobody, so a target set earlier is
    // kept.
    if (camera && !camera->ToFollow) camera->ToFollow = &visual->Owner();
  }
  // Enemies stop here: they get a world bar from UpdateHealthBars while they can be seen.
  if (player.Info.Team != ShownMatch::LocalPlayerTeam || !HpInWorldPooler) return;
  if (PlayerUiHealth* bar = HpInWorldPooler->GetVisualizer(visual)) {
    bar->Bind(player, *visual);
    bar->ShowName = !visual->MainPlayer;
    // The only place that fills this map, so GetHpInWorld gives null for enemies.
    _hpInWorld[player.GetId()] = bar;
  }
  // The cast turns a negative index into a huge number, so the one test below refuses both ends:
  // with three controllers, -1 and 3 both go without a corner bar.
  const auto place = static_cast<std::size_t>(ShownMatch::GetTeamColorIndex(player.GetMyTeamMemberIndex()));
  if (!visual->MainPlayer && place < HealthControllers.size())
    HealthControllers[place]->Bind(player, *visual);
}

void EntityPresenter::OnBodyDeleted(const hux::HuxEvent<VornEntity>& event) {
  if (event.EntityType == VornEntityType::EntityTypeLoot ||
      event.EntityType == VornEntityType::EntityTypeGear) {
    // Whoever still shows it must not look at it again. Arrows, traps and magnets run out by themselves; the
    // match keeps what was removed readable for longer than that.
    const bool runsOut = event.GearType != VornLootType::Bomb && event.GearType != VornLootType::HealingTotem;
    // An arrow that ends normally returns here and keeps its visual for its closing frames; the
    // same arrow taken back by a rewind is released at once. Bombs, totems and loot are released
    // in either case.
    if (event.EntityType == VornEntityType::EntityTypeGear && runsOut && !event.Rewinded) return;
    ReleaseOffScreen(*event.Object);
  }
}

// ---------------------------------------------------------------- who is near

void EntityPresenter::UpdateVisualizerCaches() {
  const Vector2D here = Match().GetLocalMainPlayer()->GetCurrentState().Position;
  // The list is refilled around the main player with half a screen to each side, whatever the
  // layer.
  Match().GetGameSession()->GetEntitiesNearby(here.X, here.Y, vexmoorcore::VornSession::HalfScreenWidth,
                                              vexmoorcore::VornSession::HalfScreenHeight, 0,
                                              hux::HuxLayer::EverythingMask, _entitiesOnScreen);
  _enemyOnScreen = std::ranges::any_of(_entitiesOnScreen, [](VornEntity* entity) {
    const VornPlayer* player = vexmoorcore::AsPlayer(entity);
    return player && player->Info.Team != ShownMatch::LocalPlayerTeam;
  });
  // Team mates stay in the list however far away they are, so the frame pass goes on updating them
  // and does not hide them. The test keeps those nearby from being entered twice.
  for (VornPlayer* player : ShownMatch::CachedLocalTeamPlayers) {
    if (!Holds(_entitiesOnScreen, player)) _entitiesOnScreen.push_back(player);
  }
  if (!BulkUpdater) return;
  const auto& bushes = ShownMatch::MainTeamInBushes;
  // Only differences reach the updater. With bushes A and B before and B and C now, A is shown
  // again, C is hidden and B is left alone. _seeThrough must keep the old list until both loops
  // are done.
  for (const HuxTileGroup* bush : _seeThrough) {
    if (!Holds(bushes, bush)) BulkUpdater->ShowGrassField(bush);
  }
  for (const HuxTileGroup* bush : bushes) {
    if (!Holds(_seeThrough, bush)) BulkUpdater->HideGrassField(bush);
  }
  _seeThrough = bushes;
}

// ---------------------------------------------------------------- what of it is shown

void EntityPresenter::ReleaseOffScreen(VornEntity& entity) {
  // Does nothing for an entity without an active visual, so it may be called for one that was
  // never shown. A gear type of 0 means the entity is no gear.
  const VisualizerKey key(&entity);
  if (entity.GetEntityType() == VornEntityType::EntityTypeLoot) {
    if (LootVisualizer* visual = LootPool ? LootPool->Find(key) : nullptr) LootPool->Recycle(*visual);
  } else if (const int gearType = vexmoorcore::GetGearTypeOf(entity)) {
    EffectVisualizerPool* pool = Effects().GetPool(EffectKind::AttackEffect, gearType);
    if (EffectVisualizer* visual = pool ? pool->Find(key) : nullptr) pool->Recycle(*visual);
  }
}

void EntityPresenter::UpdateGear(VornEntity& entity) {
  const int gearType = vexmoorcore::GetGearTypeOf(entity);
  EffectVisualizerPool* pool = Effects().GetPool(EffectKind::AttackEffect, gearType);
  if (!pool) return;
  if (entity.RewindDestroyed) {
    ReleaseOffScreen(entity);
    return;
  }
  // The frames left matter only for gear without a visual. Gear that has run out gets no new one,
  // but a visual already active is kept so that it can play its end.
  if (!pool->IsVisualizerWithKeyActive(VisualizerKey(&entity))) {
    int framesLeft = 0;
    vexmoorcore::VisitGearKind(gearType, [&](auto kind) {
      framesLeft = static_cast<typename decltype(kind)::Type&>(entity).GetCurrentState().FramesRemaining;
    });
    if (framesLeft <= 0) return;
    auto* visual = dynamic_cast<GearVisualizer*>(pool->GetVisualizer(&entity));
    if (visual) visual->Bind(static_cast<vexmoorcore::VornGear&>(entity));
  }
  // Remembered even if the visual could not be bound, so that it is released when the gear leaves
  // the screen.
  _lastOnScreen.push_back(&entity);
}

void EntityPresenter::ManuallyUpdateOnlyOnScreenEntities() {
  // Must run before the list is cleared, since it is the only record of what was shown last time.
  // A player is only hidden and keeps the visual; loot and gear give theirs back.
  for (VornEntity* entity : _lastOnScreen) {
    if (Holds(_entitiesOnScreen, entity)) continue;
    if (VornPlayer* player = vexmoorcore::AsPlayer(entity)) {
      if (PlayerVisualizer* visual = GetPlayerVisualizer(*player)) visual->Hide();
    } else {
      ReleaseOffScreen(*entity);
    }
  }
  _lastOnScreen.clear();
  // Counts down with an unsigned index: three entities are visited as 2, 1, 0, and an empty list
  // ends at the first test.
  for (std::size_t i = _entitiesOnScreen.size(); i-- > 0;) {
    VornEntity& entity = *_entitiesOnScreen[i];
    if (VornPlayer* player = vexmoorcore::AsPlayer(&entity)) {
      if (PlayerVisualizer* visual = GetPlayerVisualizer(*player)) visual->PostSimulationUpdate();
      _lastOnScreen.push_back(&entity);
    } else if (vexmoorcore::VornLoot* loot = vexmoorcore::AsLoot(&entity)) {
      // Loot with a count of 0 gets no new visual but keeps an active one. GetVisualizer is called
      // here for its effect: it fetches the visual, and only if the tests before it let it
      // through.
      if (loot->RewindDestroyed) {
        ReleaseOffScreen(*loot);
      } else if (LootPool && (LootPool->IsVisualizerWithKeyActive(VisualizerKey(loot)) ||
                              (loot->GetCurrentState().Count > 0 && LootPool->GetVisualizer(loot)))) {
        _lastOnScreen.push_back(&entity);
      }
    } else if (entity.GetEntityType() == VornEntityType::EntityTypeGear) {
      UpdateGear(entity);
    }
  }
}

void EntityPresenter::UpdateHealthBars() {
  // Every active mob bar starts the frame unwanted; SetTarget below is reached only for mobs that
  // still qualify.
  if (MobHealthBarPool) {
    for (MobUiHealth* bar : MobHealthBarPool->GetAllActiveVisualizers()) bar->IsWanted = false;
  }
  const int frame = Match().GetCurrentFrame();
  for (VornEntity* entity : _entitiesOnScreen) {
    if (VornPlayer* player = vexmoorcore::AsPlayer(entity)) {
      PlayerVisualizer* visual = GetPlayerVisualizer(*player);
      // The own team is passed over because its bars were bound for good in AddPlayer.
      if (player->Info.Team == ShownMatch::LocalPlayerTeam || !visual || !HpInWorldPooler) continue;
      // The bar of somebody who has fallen fades, while the body is still there.
      if (player->GetCurrentState().Health < 1 || visual->Animation().WaitForRespawn) continue;
      if (visual->IsDrawn() && Match().HasLocalPlayerVisibilityAtPoint(player->GetCurrentState().Position)) {
        PlayerUiHealth* bar = HpInWorldPooler->GetVisualizer(visual);
        if (!bar) continue;
        bar->AutoFade = false;
        bar->SetPlayer(*player, *visual);
        bar->FadeOutTime = 0.4f;
        // Pushed ahead on each pass while the enemy is seen: last seen at frame 100, the limit
        // stays at 124. An enemy who leaves the list reaches neither branch, so End is not called
        // for that bar here.
        bar->LiveToFrame = frame + 24;
        bar->FadeInIfNotAlreadyDoneSo();
      } else if (PlayerUiHealth* bar = HpInWorldPooler->Find(VisualizerKey(visual))) {
        bar->End();
      }
    } else if (vexmoorcore::VornMob* mob = vexmoorcore::AsMob(entity)) {
      if (!MobHealthBarPool || !MobVisualizer::ShouldShowHealthBar(*mob)) continue;
      // No bar without its mob: roofs and the dark around a house cover those.
      const Vector2D place = mob->GetCurrentState().Position;
      if (Match().GetLevelConfig().LevelTiles.GetHouseAtWorld(place.X, place.Y) !=
          ShownMatch::MainPlayerHouse)
        continue;
      MobVisualizer* visual = MobVisualizerPooler->Find(VisualizerKey::OfId(mob->GetId()));
      // A bar is taken from the pool only once the mob's visual is found, so none is spent on a
      // mob that cannot carry it.
      if (MobUiHealth* bar = visual ? MobHealthBarPool->GetVisualizer(mob) : nullptr) bar->SetTarget(*visual);
    }
  }
}

// ---------------------------------------------------------------- questions

bool EntityPresenter::IsEntityOnScreen(const VornEntity& entity) const {
  // Answers for the last UpdateVisualizerCaches, and says yes for a team mate listed there even
  // when far away.
  return Holds(_entitiesOnScreen, &entity);
}

// Looks up by id what AddPlayer fetched by entity, so both forms of VisualizerKey have to agree
// for a player.
PlayerVisualizer* EntityPresenter::GetPlayerVisualizer(int playerId) const {
  return PlayerVisualizerPooler ? PlayerVisualizerPooler->Find(VisualizerKey::OfId(playerId)) : nullptr;
}
PlayerVisualizer* EntityPresenter::GetPlayerVisualizer(const VornPlayer& player) const {
  return GetPlayerVisualizer(player.GetId());
}
PlayerUiHealth* EntityPresenter::GetHpInWorld(int playerId) const {
  const auto found = _hpInWorld.find(playerId);
  return found == _hpInWorld.end() ? nullptr : found->second;
}
const vexmoorcore::VornHouse* EntityPresenter::GetHouse(const HuxTileGroup* group) const {
  const auto found = _houseMap.find(group);
  return found == _houseMap.end() ? nullptr : found->second;
}

}  // namespace nimbrel::vexmoor::gameplay
