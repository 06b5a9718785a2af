/*
 * Holds the sounds of a match and a few numbers for them, as data without behaviour. Sounds that
 * don't depend on an item are a RandomAudio and are played from it directly; the others go through
 * a SoundDictionary, which chooses by key and falls back on its default. Fields gives each member
 * the text under which the authored data can set it.
 */
#pragma once
#include "gameplay/assets/RandomAudio.h"

namespace nimbrel::vexmoor::gameplay {

// All sounds of a match: data/Mappers/Audio.json. The dictionaries go by item; who dies and who parries asks
// for -1, which is in none.
class VornAudioMapper {
 public:
  // A set that the data leaves out has no clips and plays nothing, so whoever plays it needs no
  // check for that.
  RandomAudio LightGrunt, HeavyGrunt;
  // The key -1 finds no pair in OnDie and Parry, so their Default plays, and with a place even if
  // the caller asks for none.
  SoundDictionary OnDie, Parry, OnUse;
  // Each dictionary falls back on its own Default only: an item without a pair in OnUseHeavy gets
  // the Default there, not its sound from OnUse.
  SoundDictionary OnUseHeavy, OnHit, OnHitHeavy;
  SoundDictionary OnHitArmor;
  RandomAudio OnHitByStorm, BombFuse, BombLand;
  RandomAudio MagnetLand, SawbowCollision, StealthOver;
  RandomAudio Footsteps, FootstepsBrush, FootstepsShallowWater;
  RandomAudio FootstepsDeepWater, EnterExitBrush, LootBoxBreak, StoneBreak;
  RandomAudio LootDrop, LootPickup, StormSound;
  RandomAudio AmbientForest, AmbientDesert, AmbientWinter;
  RandomAudio AmbientCandy;
  // Plain numbers beside the sounds; these values stand where the data gives none. AmbientVolume
  // is separate from the Volume that each RandomAudio has.
  float AmbientVolume = 0.5f, AmbientFadeInTime = 4, AmbientFadeOutTime = 4;
  float AmbientRandomDelayBetweeenSounds = 4;
  RandomAudio AnnounceKillDouble, AnnounceKillTriple, AnnounceKillMulti;
  RandomAudio AnnounceShrine, AnnounceShrineSoon, AnnounceStart;
  RandomAudio AnnounceStormWarning, AnnounceTeamsRemaining2, AnnounceTeamsRemaining5;
  RandomAudio ChatPopup, IntroSplat, Jump;
  RandomAudio Land, ShrineEnter, ShrinePlate;
  RandomAudio ShrineActivating, ShrineOpening, ShrineOpens;
  RandomAudio KeyShrineInsufficientTickets, KeyShrineDeliverTickets, KeyShrineOpenDoor;
  RandomAudio KeyShrineCloseDoor, KeyShrineGiveLoot, DoorOpen;
  RandomAudio ButtonPressed, Close;

  // The text is what the data knows a member by, so after a rename in the code old data still fits
  // only if the text stays. A member without an entry here keeps its default.
  static constexpr auto Fields() {
    using A = VornAudioMapper;
    using describe::Field;
    return describe::List(
        Field("LightGrunt", &A::LightGrunt), Field("HeavyGrunt", &A::HeavyGrunt), Field("OnDie", &A::OnDie),
        Field("Parry", &A::Parry), Field("OnUse", &A::OnUse), Field("OnUseHeavy", &A::OnUseHeavy),
        Field("OnHit", &A::OnHit), Field("OnHitHeavy", &A::OnHitHeavy), Field("OnHitArmor", &A::OnHitArmor),
        Field("OnHitByStorm", &A::OnHitByStorm), Field("BombFuse", &A::BombFuse),
        Field("BombLand", &A::BombLand), Field("MagnetLand", &A::MagnetLand),
        Field("SawbowCollision", &A::SawbowCollision), Field("StealthOver", &A::StealthOver),
        Field("Footsteps", &A::Footsteps), Field("FootstepsBrush", &A::FootstepsBrush),
        Field("FootstepsShallowWater", &A::FootstepsShallowWater),
        Field("FootstepsDeepWater", &A::FootstepsDeepWater), Field("EnterExitBrush", &A::EnterExitBrush),
        Field("LootBoxBreak", &A::LootBoxBreak), Field("StoneBreak", &A::StoneBreak),
        Field("LootDrop", &A::LootDrop), Field("LootPickup", &A::LootPickup),
        Field("StormSound", &A::StormSound), Field("AmbientForest", &A::AmbientForest),
        Field("AmbientDesert", &A::AmbientDesert), Field("AmbientWinter", &A::AmbientWinter),
        Field("AmbientCandy", &A::AmbientCandy), Field("AmbientVolume", &A::AmbientVolume),
        Field("AmbientFadeInTime", &A::AmbientFadeInTime),
        Field("AmbientFadeOutTime", &A::AmbientFadeOutTime),
        Field("AmbientRandomDelayBetweeenSounds", &A::AmbientRandomDelayBetweeenSounds),
        Field("AnnounceKillDouble", &A::AnnounceKillDouble),
        Field("AnnounceKillTriple", &A::AnnounceKillTriple),
        Field("AnnounceKillMulti", &A::AnnounceKillMulti), Field("AnnounceShrine", &A::AnnounceShrine),
        Field("AnnounceShrineSoon", &A::AnnounceShrineSoon), Field("AnnounceStart", &A::AnnounceStart),
        Field("AnnounceStormWarning", &A::AnnounceStormWarning),
        Field("AnnounceTeamsRemaining2", &A::AnnounceTeamsRemaining2),
        Field("AnnounceTeamsRemaining5", &A::AnnounceTeamsRemaining5), Field("ChatPopup", &A::ChatPopup),
        Field("IntroSplat", &A::IntroSplat), Field("Jump", &A::Jump), Field("Land", &A::Land),
        Field("ShrineEnter", &A::ShrineEnter), Field("ShrinePlate", &A::ShrinePlate),
        Field("ShrineActivating", &A::ShrineActivating), Field("ShrineOpening", &A::ShrineOpening),
        Field("ShrineOpens", &A::ShrineOpens),
        Field("KeyShrineInsufficientTickets", &A::KeyShrineInsufficientTickets),
        Field("KeyShrineDeliverTickets", &A::KeyShrineDeliverTickets),
        Field("KeyShrineOpenDoor", &A::KeyShrineOpenDoor),
        Field("KeyShrineCloseDoor", &A::KeyShrineCloseDoor),
        Field("KeyShrineGiveLoot", &A::KeyShrineGiveLoot), Field("DoorOpen", &A::DoorOpen),
        Field("ButtonPressed", &A::ButtonPressed), Field("Close", &A::Close));
  }
};

}  // namespace nimbrel::vexmoor::gameplay
