#pragma once
#include <string>
#include <string_view>

namespace nimbrel::vexmoor::model {

// Values that switch the game's behaviour from outside:
//
//   if (VexRemoteConfig::Instance().GetValueBool(VexRemoteConfig::GachaEnabled)) ...
//
// Each key has a value built in, which holds while there is no service. The service is asked for new values
// when the app starts, and the main menu waits a moment for them; what comes later counts from the next
// start.
class VexRemoteConfig {
 public:
  static constexpr std::string_view HurtAnimation = "show_hurt_animation";
  static constexpr std::string_view ShowConeCharge = "show_cone_charge";
  static constexpr std::string_view ShowProgressionPathPopup = "show_progression_path_popup";
  static constexpr std::string_view UseJellyGibs = "use_jelly_death_fx";
  static constexpr std::string_view UseLootRarityParticles = "use_loot_rarity_particles";
  static constexpr std::string_view InputBufferFrames = "input_buffer_frames";
  static constexpr std::string_view InputBufferCompensationThreshold = "input_buffer_compensation";
  static constexpr std::string_view AllowLeaveGame = "allow_leave_game";
  static constexpr std::string_view AllowLeaveGameInParty = "allow_leave_game_in_party";
  static constexpr std::string_view PlayButtonGameModeDecider = "play_button_gamemode_decider";
  static constexpr std::string_view GachaEnabled = "gacha_enabled";
  static constexpr std::string_view AbShowLevelInGame = "show_level_in_game";
  static constexpr std::string_view AbShowAnimalStatMaxFillable = "show_animal_stat_max_fillable";
  static constexpr std::string_view AbShowLockedAbilityButton = "show_locked_ability_button";
  static constexpr std::string_view AlowClientClockAdjust = "allow_client_clock_adjust";

  // Made at the first call. If the phone's services haven't been found by then, the built-in values hold
  // until the app ends.
  static VexRemoteConfig& Instance();
  // Tests begin anew with it.
  static void Forget();

  int GetValueInt(std::string_view key) const;
  bool GetValueBool(std::string_view key) const;
  std::string GetValueString(std::string_view key) const;

  bool RemoteConfigStarted() const { return _configStarted; }
  void FetchAsync();
  // The service has answered, with new values or without.
  bool NewConfigReady() const { return _remoteConfigFetched; }
  void ApplyFetchedConfig();

 private:
  VexRemoteConfig();

  bool _configStarted = false;
  bool _remoteConfigFetched = false;
};

}  // namespace nimbrel::vexmoor::model
