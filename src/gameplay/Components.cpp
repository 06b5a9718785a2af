/*
 * Tells the platform which asset and component classes the gameplay code provides. The three
 * functions can be called separately: none takes an argument, returns a result or reads anything
 * that another leaves behind. Assets are passed by type alone, components by type together with a
 * string. That string repeats the class name letter for letter, but the compiler doesn't compare
 * the two, so a class that is renamed needs its string looked at as well. The classes themselves
 * come from the headers included above, several of them often from one header.
 */
#include "gameplay/Components.h"

#include "gameplay/GameController.h"
#include "gameplay/assets/PlayerAnimationMapper.h"
#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/MeshToImage.h"
#include "gameplay/avatar/MeshToTexture.h"
#include "gameplay/effects/DeathBarVisualizer.h"
#include "gameplay/effects/Gibs.h"
#include "gameplay/effects/MatchEffects.h"
#include "gameplay/hud/BoothSign.h"
#include "gameplay/hud/Compass.h"
#include "gameplay/hud/LatencyLabel.h"
#include "gameplay/hud/MatchAnnouncer.h"
#include "gameplay/hud/MatchControls.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/hud/MatchEnd.h"
#include "gameplay/hud/MatchHud.h"
#include "gameplay/hud/Minimap.h"
#include "gameplay/hud/QuickChat.h"
#include "gameplay/level/Scenery.h"
#include "gameplay/match/AmbientSounds.h"
#include "gameplay/match/DebugTools.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/MaskCameras.h"
#include "gameplay/onboarding/OnboardingInGameController.h"
#include "gameplay/visuals/EntityPresenter.h"
#include "gameplay/visuals/EventPresenter.h"
#include "gameplay/visuals/GearVisualizers.h"
#include "gameplay/visuals/HealthBars.h"
#include "gameplay/visuals/LevelVisualizers.h"
#include "gameplay/visuals/LootVisualizer.h"
#include "gameplay/visuals/MobVisualizer.h"
#include "gameplay/visuals/PlayerAim.h"
#include "gameplay/visuals/PlayerAnimation.h"
#include "gameplay/visuals/PlayerCircleIndicator.h"
#include "gameplay/visuals/PlayerEffects.h"
#include "gameplay/visuals/PlayerVisualizer.h"
#include "gameplay/visuals/ShrineVisualizers.h"
#include "gameplay/visuals/SpeedVisualizer.h"
#include "gameplay/visuals/StormVisualizer.h"
#include "gameplay/visuals/VisualizerBulkUpdater.h"
#include "platform/loading/RegisterComponent.h"
#include "platform/picture/Texture.h"

namespace nimbrel::vexmoor::gameplay {

// Assets, so no string goes with them. GameController reads ambient volume and fade times from its
// audio mapper and hands its sprite mapper to the mask cameras. Scenery is an asset too, but is
// registered with the match.
void RegisterMappers() {
  RegisterAsset<JellySplatterMotion>();
  RegisterAsset<VornSpriteMapper>();
  RegisterAsset<VornShopGraphicsMapper>();
  RegisterAsset<VornAudioMapper>();
  RegisterAsset<PlayerAnimationMapper>();
}

// The silhouette and tile mask cameras stand here with the characters, yet a match uses them as
// well: GameController::ConnectParts sets them up from the camera that follows the player. A match
// therefore needs this function besides RegisterMatch.
void RegisterAvatar() {
  RegisterComponent<PlayerMesh>("PlayerMesh");
  RegisterComponent<PlayerAnimationTriggers>("PlayerAnimationTriggers");
  RegisterComponent<MeshToImage>("MeshToImage");
  RegisterComponent<MeshToImageFreeCam>("MeshToImageFreeCam");
  RegisterComponent<OverrideBoneRotation>("OverrideBoneRotation");
  RegisterComponent<MeshToTexture>("MeshToTexture");
  RegisterComponent<SilhouetteCamera>("SilhouetteCamera");
  RegisterComponent<SilhouetteObject>("SilhouetteObject");
  RegisterComponent<TileMaskCamera>("TileMaskCamera");
}

// Goes from what drives the match to the interface, then the figures and their bars, the effects,
// and last the level and the storm. A new class belongs in the block of its kind; the blocks are
// only for the reader, as nothing is passed from one to the next.
void RegisterMatch() {
  RegisterAsset<Scenery>();
  RegisterComponent<GameController>("GameController");
  RegisterComponent<EntityPresenter>("EntityPresenter");
  RegisterComponent<EventPresenter>("EventPresenter");
  RegisterComponent<MatchEffects>("MatchEffects");
  RegisterComponent<FollowPlayer>("FollowPlayer");
  RegisterComponent<AmbientSounds>("AmbientSounds");
  RegisterComponent<VisualizerBulkUpdater>("VisualizerBulkUpdater");
  RegisterComponent<VornStateChangeMetric>("VornStateChangeMetric");
  RegisterComponent<TestPathfinding>("TestPathfinding");

  // What lies over the picture. GameController reaches the HUD, the announcer, the controls, the
  // chat options and the end screens through Displays(), and checks for them before it sets them
  // to work, so a scene may do without some of them.
  RegisterComponent<MatchDisplays>("MatchDisplays");
  RegisterComponent<MatchHud>("MatchHud");
  RegisterComponent<MatchControls>("MatchControls");
  RegisterComponent<MatchAnnouncer>("MatchAnnouncer");
  RegisterComponent<TouchInputDPad>("TouchInputDPad");
  RegisterComponent<TouchButton>("TouchButton");
  RegisterComponent<CancelButton>("CancelButton");
  RegisterComponent<Minimap>("Minimap");
  RegisterComponent<MinimapClicker>("MinimapClicker");
  RegisterComponent<MiniMapIconVisualizer>("MiniMapIconVisualizer");
  RegisterComponent<MiniMapIconPool>("MiniMapIconPool");
  RegisterComponent<ChatOptions>("ChatOptions");
  RegisterComponent<ChatPromptVisualizer>("ChatPromptVisualizer");
  RegisterComponent<ChatPromptPool>("ChatPromptPool");
  RegisterComponent<Compass>("Compass");
  RegisterComponent<BoothSign>("BoothSign");
  RegisterComponent<CompassNeedle>("CompassNeedle");
  RegisterComponent<CompassNeedlePing>("CompassNeedlePing");
  RegisterComponent<LatencyLabel>("LatencyLabel");
  RegisterComponent<KillScreen>("KillScreen");
  RegisterComponent<GameOver>("GameOver");
  RegisterComponent<HudHpPulse>("HudHpPulse");
  RegisterComponent<OnboardingInGameController>("OnboardingInGameController");

  // A pool is a component of its own and isn't implied by the class it is named after. Whatever is
  // pooled takes two lines, such as MobVisualizer and MobVisualizerPool, while
  // PlayerCircleIndicator and PlayerUiAmmo have just one.
  RegisterComponent<PlayerVisualizer>("PlayerVisualizer");
  RegisterComponent<PlayerVisualizerPool>("PlayerVisualizerPool");
  RegisterComponent<PlayerCircleIndicator>("PlayerCircleIndicator");
  RegisterComponent<PlayerUiHealth>("PlayerUiHealth");
  RegisterComponent<PlayerUiHealthPool>("PlayerUiHealthPool");
  RegisterComponent<MobVisualizer>("MobVisualizer");
  RegisterComponent<MobVisualizerPool>("MobVisualizerPool");
  RegisterComponent<DeathBarVisualizer>("DeathBarVisualizer");
  RegisterComponent<DeathBarPool>("DeathBarPool");
  RegisterComponent<PlayerUiAmmo>("PlayerUiAmmo");
  RegisterComponent<MobUiHealth>("MobUiHealth");
  RegisterComponent<MobUiHealthPool>("MobUiHealthPool");
  RegisterComponent<LootVisualizer>("LootVisualizer");
  RegisterComponent<LootVisualizerPool>("LootVisualizerPool");

  // Attacks, hits and thrown things. In this block the circles alone have a pool class beside
  // them.
  RegisterComponent<EffectVisualizer>("EffectVisualizer");
  RegisterComponent<AttackVisualizer>("AttackVisualizer");
  RegisterComponent<StunStarsVisualizer>("StunStarsVisualizer");
  RegisterComponent<GooSplatVisualizer>("GooSplatVisualizer");
  RegisterComponent<GibVisualizer>("GibVisualizer");
  RegisterComponent<GibJellyBlobVisualizer>("GibJellyBlobVisualizer");
  RegisterComponent<SpeedVisualizer>("SpeedVisualizer");
  RegisterComponent<CircleVisualizer>("CircleVisualizer");
  RegisterComponent<CircleVisualizerPool>("CircleVisualizerPool");
  RegisterComponent<ArrowVisualizer>("ArrowVisualizer");
  RegisterComponent<SawBladeVisualizer>("SawBladeVisualizer");
  RegisterComponent<BearTrapVisualizer>("BearTrapVisualizer");
  RegisterComponent<HealingTotemVisualizer>("HealingTotemVisualizer");
  RegisterComponent<ThrownProjectileVisualizer>("ThrownProjectileVisualizer");
  RegisterComponent<BombVisualizer>("BombVisualizer");
  RegisterComponent<MagnetVisualizer>("MagnetVisualizer");

  // Parts of the level and the storm. GameController joins StormVisualizer to the HUD, so that a
  // shrinking storm draws the eye to the map button.
  RegisterComponent<BreakableVisualizer>("BreakableVisualizer");
  RegisterComponent<LootContainerVisualizer>("LootContainerVisualizer");
  RegisterComponent<HouseDoorVisualizer>("HouseDoorVisualizer");
  RegisterComponent<ShrineVisualizer>("ShrineVisualizer");
  RegisterComponent<KeyShrineVisualizer>("KeyShrineVisualizer");
  RegisterComponent<ShrinePadVisualizer>("ShrinePadVisualizer");
  RegisterComponent<StormVisualizer>("StormVisualizer");
  RegisterComponent<StormCloudVisualizer>("StormCloudVisualizer");
  RegisterComponent<StormCloudPooler>("StormCloudPooler");
}

}  // namespace nimbrel::vexmoor::gameplay
