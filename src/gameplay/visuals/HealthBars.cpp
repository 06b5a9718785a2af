/*
 * Keeps the bars of players and mobs and the local player's gear ammunition in step with the
 * match, read anew each frame. A TrailedBar jumps to its new share and leaves the stretch between
 * old and new to its BarTrail, which runs only as long as somebody calls its Update. For a player,
 * OnFrame shows either the wait for its return or its health, and OnLateFrame then places the bar
 * and moves it out of the way of others. Bars come from pools, so OnRecycle has to leave them
 * ready for another owner.
 */
#include "gameplay/visuals/HealthBars.h"

#include <algorithm>
#include <cmath>

#include "config/Texts.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/ShownMatch.h"
#include "gameplay/visuals/EntityPresenter.h"
#include "gameplay/visuals/PlayerVisualizer.h"
#include "model/VexRemoteConfig.h"
#include "platform/motion/Tween.h"
#include "platform/objects/Time.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using vexmoorcore::VornPlayerState;

// A whole of 0 gives an empty bar instead of a division by zero, and more than the whole a full
// one: 30 of 120 is 0.25, 150 of 120 is 1.
float Share(int part, int whole) {
  return whole > 0 ? std::clamp(static_cast<float>(part) / static_cast<float>(whole), 0.0f, 1.0f) : 0;
}

}  // namespace

// ---------------------------------------------------------------- trails

void BarTrail::Begin(float from, float to, Color color) {
  // A change too small to see leaves a strip that is still running as it is.
  if (!Strip || std::abs(from - to) < 1e-5f) return;
  Strip->Tint = color;
  _from = from;
  _to = to;
  // One timer for both phases: above TimeToFillCompletely the strip stands still, below it
  // shrinks. A further change starts it again with its own two ends, so an earlier strip is
  // replaced, not lengthened.
  _timer = FrozenTime + TimeToFillCompletely;
  Draw(from, to);
}

void BarTrail::Clear() {
  _timer = 0;
  if (Strip) Strip->SetEnabled(false);
}

void BarTrail::Draw(float from, float to) {
  Strip->SetEnabled(true);
  RectLayout& rect = *Strip->Owner().Rect;
  // A loss runs downwards and a gain upwards, but the left anchor must be the smaller: from 0.8 to
  // 0.5 the strip spans 0.5 to 0.8.
  rect.AnchorMin.x = std::min(from, to);
  rect.AnchorMax.x = std::max(from, to);
}

void BarTrail::Update(float seconds) {
  if (_timer <= 0) return;
  _timer -= seconds;
  if (_timer <= 0) {
    Clear();
  } else if (_timer < TimeToFillCompletely) {
    // Only the old end moves. With 0.25 seconds left, a loss from 0.8 to 0.5 is halfway and spans
    // 0.5 to 0.65.
    Draw(glm::mix(_from, _to, 1 - _timer / TimeToFillCompletely), _to);
  }
}

void TrailedBar::Set(float share, Color lossColor) {
  if (!Fill) return;
  // The fill itself remembers the last share, so calling this each frame with an unchanged value
  // starts no new strip.
  const float before = Fill->FillAmount();
  if (std::abs(before - share) < 1e-5f) return;
  Fill->SetFillAmount(share);
  Trail.Begin(before, share, share < before ? lossColor : Fill->Tint * 0.6f);
}

void TrailedBar::SetAtOnce(float share) {
  if (Fill) Fill->SetFillAmount(share);
  Trail.Clear();
}

// ---------------------------------------------------------------- players

void PlayerUiHealth::SetPlayer(vexmoorcore::VornPlayer& player, PlayerVisualizer& visual) {
  // Cheap to call again for the same pair; what follows depends only on who the player is.
  if (Player == &player && Visual.Get() == &visual) return;
  Player = &player;
  Visual = &visual;
  const bool isLocal = player.GetId() == ShownMatch::LocalPlayerId;
  if (Heart) Heart->SetActive(isLocal);
  using model::VexRemoteConfig;
  if (LevelText) {
    // The parent is switched, so that whatever surrounds the number goes with it.
    LevelText->Owner().Parent()->SetActive(
        !isLocal && VexRemoteConfig::Instance().GetValueBool(VexRemoteConfig::AbShowLevelInGame));
  }
}

void PlayerUiHealth::Bind(vexmoorcore::VornPlayer& player, PlayerVisualizer& visual) {
  SetPlayer(player, visual);
  // Without AutoFade, FadeIn leaves out its second half and the bar stays.
  AutoFade = false;
  LiveToFrame = Forever;
  SetLastHpAndShields(player.GetCurrentState().Health, player.GetCurrentState().Shield);
  if (Portrait) Portrait->Sprite = config::GetIcon({}, player.Info.Avatar);
}

void PlayerUiHealth::FadeIn() {
  // What still runs from an earlier fade has to stop before new tweens pull at the same scale.
  Tween::KillAllOf(Group->Owner());
  Group->Owner().Scale = Vector3(0);
  Tween::To(Group->Owner(), &Node::Scale, Vector3(1), 0.4f).SetEase(Ease::OutBack);
  Tween::To(*Group, &CanvasGroup::Alpha, 1, 0.2f).SetEase(Ease::Linear);
  // The delay counts from now, so FadeOutTime should be no less than the 0.2 seconds of fading in;
  // otherwise two tweens move one alpha.
  if (AutoFade) Tween::To(*Group, &CanvasGroup::Alpha, 0, 0.5f).SetEase(Ease::Linear).SetDelay(FadeOutTime);
}

void PlayerUiHealth::FadeOut(bool recycleOnComplete) {
  Tween::KillAllOf(Group->Owner());
  Tween::To(Group->Owner(), &Node::Scale, Vector3(0), 0.4f).SetEase(Ease::Linear);
  Tween fade = Tween::To(*Group, &CanvasGroup::Alpha, 0, 0.4f);
  fade.SetEase(Ease::Linear);
  // The bar ends only when the fade is complete, not while it can still be seen.
  if (recycleOnComplete) fade.OnComplete(WhileAlive(*this, [this] { End(); }));
}

void PlayerUiHealth::FadeInIfNotAlreadyDoneSo() {
  // Who returns has no health before it stands.
  if (Group->Alpha > 0 || (Player && Player->GetCurrentState().Health < 1)) return;
  // Just above 0, so that another call before the tween has moved the alpha returns at the check
  // above and doesn't start the fade again.
  Group->Alpha = 0.00001f;
  FadeIn();
  if (!Player) return;
  const VornPlayerState& state = Player->GetCurrentState();
  // Set without strips: what changed while the bar was hidden is no news now.
  Health.SetAtOnce(Share(state.Health, Player->GetConfig().GetMaxHealth(*Player)));
  Shield.SetAtOnce(Share(state.Shield, Player->GetConfig().GetMaxShield(*Player)));
}

void PlayerUiHealth::OnFrame() {
  // Everything below uses the player and the match unchecked, so this has to come first.
  if (!Player || !ShownMatch::Get()) {
    Group->Alpha = 0;
    return;
  }
  const VornPlayerState& state = Player->GetCurrentState();
  const VornSpriteMapper& sprites = *Match().SpriteMapper;
  // A bar that is always there gets its alpha back here each frame, also after a time without a
  // match. It doesn't blink.
  if (FadeOutTime <= 0) {
    Group->Alpha = 1;
  } else if (HpBarGroup) {
    const bool blinks = Player->IsInvulnerable(state) && !(Visual && Visual->InRespawnAnimation());
    HpBarGroup->Alpha = blinks ? sprites.BlinkTransparencyHealthBar : 1;
  }
  if (NameLabel && NameLabel->Text != (ShowName ? Player->Info.Name : "")) {
    NameLabel->Text = ShowName ? Player->Info.Name : "";
  }
  if (LevelText && ShowName && _shownLevel != Player->Info.Level) {
    _shownLevel = Player->Info.Level;
    // Levels count from 0 but are shown from 1: a level of 4 reads 5.
    LevelText->Text = std::to_string(_shownLevel + 1);
  }
  ShowGear(state);
  if (PortraitBorder && Visual) PortraitBorder->Tint = Visual->BaseColor;

  // Before ShowHealth, so that a strip begun in this frame keeps its full time.
  Health.Trail.Update(Time::Frame());
  Shield.Trail.Update(Time::Frame());
  const bool isReturning = ShowRespawnTimer();
  if (hpContainer) hpContainer->SetActive(!isReturning);
  // ShowRespawnTimer has emptied both bars, and ShowHealth would fill them again.
  if (!isReturning) ShowHealth(state);
  // Healing counts as well as damage. This must stay ahead of the two lines that store the new
  // values, or no change would ever be seen.
  if (FadeOutTime > 0 && AutoFade && (state.Health != _lastHp || state.Shield != _lastShields)) FadeIn();
  _lastHp = state.Health;
  _lastShields = state.Shield;
}

void PlayerUiHealth::ShowGear(const VornPlayerState& state) {
  if (!GearIcon) return;
  if (GearBackground) GearBackground->Owner().SetActive(state.SecondaryWeapon != 0);
  if (state.SecondaryWeapon == 0) return;
  const VornSpriteMapper& sprites = *Match().SpriteMapper;
  const LootGraphics* graphics = sprites.GetGraphics(state.SecondaryWeapon);
  GearIcon->Sprite = graphics ? graphics->ButtonIcon : nullptr;
  const auto* item = Player->GetConfig().GetLootConfig(state.SecondaryWeapon);
  if (GearBackground && item) {
    GearBackground->Tint =
        sprites.GetRarityColor(item->GetGlobalStatSafeDefaultZero(vexmoorcore::ItemStateType::Rarity));
  }
  if (!GearIconCooldown) return;
  const int frame = Match().GetCurrentFrame();
  // A counter of 0 means that nothing cools down. The image covers what is still to wait: with 0.3
  // done it is filled to 0.7.
  const float done = state.SecondaryAttackCounter == 0
                         ? 1
                         : hux::FixedMath::ToFloat(Player->GetCooldownAttackPercent(
                               state, vexmoorcore::AttackSlot::Secondary, frame));
  GearIconCooldown->SetFillAmount(1 - done);
}

int GetSecondsUntilReturn(const vexmoorcore::VornPlayer& player, int frame) {
  // The match goes ahead of its server, which may know somebody near the place: then the wait goes on.
  constexpr int FramesUntilCertain = 15;
  const VornPlayerState& state = player.GetCurrentState();
  // RespawnTimer is the frame of the return, not a number of frames left. With a timer of 1000, 30
  // frames before it for finding the place, and frame 900, 70 are left; rounded up at 30 frames a
  // second that makes 3 seconds.
  const int left = state.RespawnTimer - player.GetConfig().RespawnFramesBeforeSetRespawnPosition - frame;
  const bool isWaiting = state.RespawnTimer != 0 && !state.Eliminated && left > -FramesUntilCertain;
  // In the frames past the end that still count as waiting, the division gives 0, and the 1 keeps
  // the countdown on screen.
  return isWaiting ? std::max((left + 29) / 30, 1) : 0;
}

bool PlayerUiHealth::ShowRespawnTimer() {
  if (!respawnContainer) return false;
  const int seconds = GetSecondsUntilReturn(*Player, Match().GetCurrentFrame());
  respawnContainer->SetActive(seconds > 0);
  if (seconds == 0) return false;
  // Emptied without strips. Back in the match, the first Set in ShowHealth starts from 0 and so
  // shows the new health as a gain.
  Health.SetAtOnce(0);
  Shield.SetAtOnce(0);
  if (respawnTimer && seconds != _shownSeconds) {
    _shownSeconds = seconds;
    respawnTimer->Text = std::to_string(seconds);
  }
  return true;
}

void PlayerUiHealth::ShowHealth(const VornPlayerState& state) {
  const VornSpriteMapper& sprites = *Match().SpriteMapper;
  const bool isOwnTeam = Player->Info.Team == ShownMatch::LocalPlayerTeam;
  const bool isLocal = Player->GetId() == ShownMatch::LocalPlayerId;
  const int place = isOwnTeam ? ShownMatch::GetTeamColorIndex(Player->GetMyTeamMemberIndex()) : 0;
  const Color loss = isOwnTeam ? sprites.DamageFriendlyBar : sprites.DamageEnemyBar;
  Health.Set(Share(state.Health, Player->GetConfig().GetMaxHealth(*Player)), loss);
  const Color color = isOwnTeam ? sprites.GetTeamMateColor(place, isLocal) : sprites.EnemyColor;
  // The alpha is set to 1 whatever the mapper's colour has.
  if (Health.Fill) Health.Fill->Tint = Color(Vector3(color), 1);
  if (NameLabel) {
    const Color light = isOwnTeam ? sprites.GetTeamMateLightColor(place, isLocal) : sprites.EnemyLightColor;
    NameLabel->Tint = Color(Vector3(lightTextColor ? light : color), 1);
  }
  Shield.Set(Share(state.Shield, Player->GetConfig().GetMaxShield(*Player)), loss);
  // Stays for the strip after the shield is gone, or the last loss would vanish with its
  // container.
  if (shieldContainer) shieldContainer->SetActive(state.Shield > 0 || Shield.Trail.IsRunning());
}

float PlayerUiHealth::GetLift(Vector2 fromOther, bool hasShield) {
  // With a level on the left, a name above and maybe a shield below.
  constexpr float Width = 188, Below = -70, LowestLifted = -45;
  const float above = hasShield ? 66 : 46;
  // On the very edge it no longer counts as covering, so a bar just moved there isn't moved again.
  if (std::abs(fromOther.x) >= Width || fromOther.y >= above || fromOther.y <= Below) return 0;
  // Mostly upwards, but down if it is nearly clear below. Without a shield, a bar 20 above the
  // other goes up by 26 to 46; one 50 below goes down by 20 to -70.
  return (fromOther.y > LowestLifted ? above : Below) - fromOther.y;
}

void PlayerUiHealth::KeepApart() {
  const EntityPresenter& entities = Entities();
  const PlayerUiHealth* own = entities.GetHpInWorld(ShownMatch::LocalPlayerId);
  if (own == this) {
    // In front of all others, also of those that come later.
    const auto last = static_cast<int>(Owner().Parent()->ChildCount()) - 1;
    if (Owner().SiblingIndex() != last) Owner().SetSiblingIndex(SIZE_MAX);
    return;
  }
  // PlaceSign has just put the bar at its anchor, so this is the place without any lift. Without
  // that call the lift would add up from frame to frame.
  const Vector3 place = Owner().LocalPosition();
  const bool hasShield = shieldContainer && shieldContainer->IsActiveSelf();
  float lift = 0;
  const auto avoid = [&](const PlayerUiHealth& other) {
    if (other.Group->Alpha <= 0) return;
    // Judged from where the lift so far has brought it: 10 above this one and already lifted by
    // 26, it counts as 36 above and without a shield goes up by 10 more.
    lift += GetLift(Vector2(place - other.Owner().LocalPosition()) + Vector2(0, lift), hasShield);
  };
  // Out of the way of one, it may lie on another that it has passed.
  for (int i = 0; i < 2; ++i) {
    if (own) avoid(*own);
    for (const PlayerUiHealth* other : entities.HpInWorldPooler->GetAllActiveVisualizers()) {
      // Only bars earlier in the pool count, so two bars never push each other back and forth.
      if (other == this) break;
      if (other != own) avoid(*other);
    }
  }
  // Rather over another bar than out of sight.
  constexpr float NameAbove = 50;
  // In a parent 1080 high, a bar at 450 has room for 40, and a lift of 66 is cut to that. Past the
  // limit the room counts as 0, which stops a lift but doesn't pull the bar down.
  const float room = Owner().Parent()->Size().y / 2 - NameAbove - place.y;
  // Goes three tenths of the remaining way each frame, so the bar glides: towards 40 it is at 12,
  // then at 20.4.
  _lift = glm::mix(_lift, std::min(lift, std::max(room, 0.0f)), 0.3f);
  Owner().SetLocalPosition(place + Vector3(0, _lift, 0));
}

void PlayerUiHealth::OnLateFrame() {
  if (!FollowPlayerInWorld || !Visual || !Visual->FloatingAbovePlayer) return;
  FollowPlayer::PlaceSign(Owner(), Visual->FloatingAbovePlayer->Position());
  if (ShownMatch::Get()) KeepApart();
}

void PlayerUiHealth::OnRecycle() {
  EffectVisualizer::OnRecycle();
  // From 0, the next player's health counts as a change in its first OnFrame and fades the bar in
  // if AutoFade is on, unless SetLastHpAndShields is called before.
  _lastHp = _lastShields = 0;
  // Also makes SetPlayer do its full work if the same player gets this bar again.
  Player = nullptr;
  Group->Alpha = 0;
}

// ---------------------------------------------------------------- ammunition

void PlayerUiAmmo::OnFrame() {
  const ShownMatch* match = ShownMatch::Get();
  if (!match || !match->IsSetUp() || !Bar) return;
  const VornPlayerState& state = match->GetLocalMainPlayer()->GetCurrentState();
  const bool isShown = state.SecondaryWeapon != 0 && state.SecondaryWeaponAmmo > 0;
  Node& groove = *Bar->Owner().Parent();
  if (groove.IsActiveSelf() != isShown) groove.SetActive(isShown);
  if (!isShown) return;
  const int most = match->GetGameConfig().GetMaxGearAmmo(state.SecondaryWeapon);
  Bar->SetFillAmount(Share(state.SecondaryWeaponAmmo, most));
  // The lines are laid out anew only when the gear's maximum has changed.
  if (std::exchange(_most, most) == most) return;
  // With 4 separators, a maximum of 5 gives 5 parts with lines at 0.2, 0.4, 0.6 and 0.8; a maximum
  // of 6 counts as one part and hides them all.
  const int parts = most <= static_cast<int>(Separators.size()) + 1 ? most : 1;
  for (int i = 0; i < static_cast<int>(Separators.size()); ++i) {
    Node& line = *Separators[static_cast<std::size_t>(i)];
    line.SetActive(i + 1 < parts);
    line.Rect->AnchorMin.x = line.Rect->AnchorMax.x = static_cast<float>(i + 1) / static_cast<float>(parts);
  }
}

// ---------------------------------------------------------------- mobs

float MobUiHealth::GetShare() const {
  return Share(_mob->Mob()->GetCurrentState().Health, _mob->Mob()->GetMaxHealth());
}

void MobUiHealth::SetTarget(MobVisualizer& mob) {
  // Ahead of the early return, so that asking again for the same mob keeps its bar.
  IsWanted = true;
  if (_mob == &mob) return;
  _mob = &mob;
  // At once, since the difference to the previous mob's health is no loss.
  Health.SetAtOnce(GetShare());
}

void MobUiHealth::OnFrame() {
  if (!_mob || !_mob->Mob()) return;
  if (Health.Fill) Health.Fill->Tint = _mob->GetTargettingColor();
  Health.Set(GetShare(), Color(1));
  Health.Trail.Update(Time::Frame());
}

void MobUiHealth::OnLateFrame() {
  if (_mob && _mob->HealthBarAnchor) FollowPlayer::PlaceSign(Owner(), _mob->HealthBarAnchor->Position());
}

void MobUiHealth::OnRecycle() {
  Visualizer::OnRecycle();
  // Even the same mob then counts as new in SetTarget, and its bar starts without a strip.
  _mob = nullptr;
}

}  // namespace nimbrel::vexmoor::gameplay
