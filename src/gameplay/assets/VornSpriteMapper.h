/*
 * Describes the authored records of what a match and the menus show, and the two classes that find
 * them again. The records are plain data, each with a Fields list that pairs members with their
 * names in text. VornSpriteMapper finds them by number, by role or by place in a list;
 * VornShopGraphicsMapper goes by rarity and currency. What comes back as a pointer belongs to the
 * mapper, so its vectors must not change while one is in use. Of two records with one number
 * FindLast takes the later, but the chat and splatter searches take the first.
 */
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "describe/Enums.h"
#include "gameplay/assets/ById.h"
#include "platform/draw/Renderer.h"
#include "platform/values/Curve.h"
#include "records/Product.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::records {
// The name is enough here, as GetRewardIcon only takes a reference; who reads the reward includes
// records/Rewards.h.
struct RewardContainer;
}

namespace nimbrel::vexmoor::gameplay {

using SpriteAsset = std::shared_ptr<Sprite>;
using MaterialAsset = std::shared_ptr<Material>;
using MeshTemplate = Handle<SkinnedMeshRenderer>;  // "template:Models/animals/fox#Head"

// The parts of an animal's body, on the skeleton that all of them share.
struct AvatarGraphics {
  // What FindLast compares. A record that gives none has 0 and is found under 0.
  int Id = 0;
  MeshTemplate Body, Ears, EyeLids, HeadIdle, HeadFocused, HeadHurt;
  // Zero in each channel, opacity included, until the data sets it.
  Color OutlineColor{0};
  std::shared_ptr<platform::Texture> Texture;
  // They are bumps that would cut through it, instead of ears that stand out.
  bool HatHidesEars = false;
  // Text and member stand side by side. The text need not follow a rename in the code, but the
  // data must agree with it, and a member left out of the list keeps its default.
  static constexpr auto Fields() {
    return describe::List(
        describe::Field("Id", &AvatarGraphics::Id), describe::Field("Body", &AvatarGraphics::Body),
        describe::Field("Ears", &AvatarGraphics::Ears), describe::Field("EyeLids", &AvatarGraphics::EyeLids),
        describe::Field("HeadIdle", &AvatarGraphics::HeadIdle),
        describe::Field("HeadFocused", &AvatarGraphics::HeadFocused),
        describe::Field("HeadHurt", &AvatarGraphics::HeadHurt),
        describe::Field("OutlineColor", &AvatarGraphics::OutlineColor),
        describe::Field("Texture", &AvatarGraphics::Texture),
        describe::Field("HatHidesEars", &AvatarGraphics::HatHidesEars));
  }
};

// The pictures of one item for the places where it can appear. Each is null when its record gives
// none, so what draws one has to be ready for that; VornSpriteMapper::GetGraphics only sees to the
// record itself.
struct LootGraphics {
  int Id = 0;
  SpriteAsset ButtonIcon, CooldownButtonIcon, KillFeedIcon, LootIcon, LootIconMultiple, AimCone;
  // White, for the line around the icons: their shapes, a little larger.
  SpriteAsset LootLine, LootLineMultiple;
  // Zero means no shift.
  Vector3 RuneEffectOffset{0};
  static constexpr auto Fields() {
    return describe::List(describe::Field("Id", &LootGraphics::Id),
                          describe::Field("ButtonIcon", &LootGraphics::ButtonIcon),
                          describe::Field("CooldownButtonIcon", &LootGraphics::CooldownButtonIcon),
                          describe::Field("KillFeedIcon", &LootGraphics::KillFeedIcon),
                          describe::Field("LootIcon", &LootGraphics::LootIcon),
                          describe::Field("LootIconMultiple", &LootGraphics::LootIconMultiple),
                          describe::Field("LootLine", &LootGraphics::LootLine),
                          describe::Field("LootLineMultiple", &LootGraphics::LootLineMultiple),
                          describe::Field("AimCone", &LootGraphics::AimCone),
                          describe::Field("RuneEffectOffset", &LootGraphics::RuneEffectOffset));
  }
};

// Something worn or held. Armour may be only painted on the animal's body.
struct AccessoryMapper {
  // Counts only within its own AccessoryMap: a hat and a weapon may both have 7.
  int Id = 0;
  std::shared_ptr<platform::Texture> Texture;
  // Armour that is only painted on has no need of one.
  MeshTemplate ExtraMesh;
  std::shared_ptr<platform::Texture> AddToPlayerTexture;
  static constexpr auto Fields() {
    return describe::List(describe::Field("Id", &AccessoryMapper::Id),
                          describe::Field("Texture", &AccessoryMapper::Texture),
                          describe::Field("ExtraMesh", &AccessoryMapper::ExtraMesh),
                          describe::Field("AddToPlayerTexture", &AccessoryMapper::AddToPlayerTexture));
  }
};

// A list with its look-up, so that armour, hats, shoes and the others use the same code. As it has
// Fields of its own, the records stand one level down, under the name List.
struct AccessoryMap {
  // Duplicates may stand here. As the later one is found, a record added at the end takes the
  // place of an earlier one with the same Id.
  std::vector<AccessoryMapper> List;

  // Null when there is none; GetMapper writes an error line then.
  const AccessoryMapper* Find(int id) const { return FindLast(List, id, &AccessoryMapper::Id); }
  // For callers that count on the record. The line also gives the size of the list, which tells an
  // empty list from a single missing number. Where absence is normal, Find is the quiet way.
  const AccessoryMapper* GetMapper(int id) const;
  static constexpr auto Fields() { return describe::List(describe::Field("List", &AccessoryMap::List)); }
};

// The pictures of a piece of jelly, each null until the data gives it. The lower-case names are
// also the texts in Fields, so the data has to write them in the same way.
struct JellyGibMap {
  SpriteAsset air, ground, shadow;
  static constexpr auto Fields() {
    return describe::List(describe::Field("air", &JellyGibMap::air),
                          describe::Field("ground", &JellyGibMap::ground),
                          describe::Field("shadow", &JellyGibMap::shadow));
  }
};

// How a jelly bursts. Pairs are ranges; the curves multiply a speed over the life of what flies.
struct JellySplatterMotion {
  // Two keys, each a time and a value: 1 at the start and 1 at the end. As the curves multiply, a
  // speed of 6 stays 6 all the way, so a motion without authored curves keeps the speed it began
  // with.
  static Curve Flat() { return {{{0, 1}, {1, 1}}}; }

  // From 0 to 0 by default, so a motion has no chunks until its data gives a range for them.
  Vector2 ChunksToCreate{0}, ChunkHorizontalVelocity{0}, ChunkVerticalVelocity{0};
  // Horizontal and vertical speed have separate curves: where the first is at 0.5 and the second
  // at 1, speeds of 8 and 8 become 4 and 8.
  Curve ChunkHorizontalVelocityOverLifetime = Flat(), ChunkVerticalVelocityOverLifetime = Flat();
  // Unlike the ranges, the single numbers start with values that are not zero, so data that leaves
  // them out still gets a cone, a frequency and a chance.
  float SplatterConeAngle = 30;
  float DropletFrequency = 0.25f;
  // The first pair is a number of droplets, the two after it are speeds; all three start as 0 to
  // 0.
  Vector2 InitialDropletsToCreate{0}, InitialDropletHorizontalVelocity{0}, InitialDropletVerticalVelocity{0};
  Curve InitialDropletHorizontalVelocityOverLifetime = Flat(),
        InitialDropletVerticalVelocityOverLifetime = Flat();
  // Speeds only: chunks, initial droplets and splash drops have a range for their number, these do
  // not.
  Vector2 DropletHorizontalVelocity{0}, DropletVerticalVelocity{0};
  Curve DropletHorizontalVelocityOverLifetime = Flat(), DropletVerticalVelocityOverLifetime = Flat();
  // A share of 1, so 0.33 is about one in three.
  float ChanceToSpawnLargeSplat = 0.33f;
  // The same three ranges as for the chunks and the initial droplets: how many, then the two
  // speeds. Here too the number is 0 until the data gives one.
  Vector2 SplashDropsToCreate{0}, SplashHorizontalVelocity{0}, SplashVerticalVelocity{0};
  Curve SplashHorizontalVelocityOverLifetime = Flat(), SplashVerticalVelocityOverLifetime = Flat();
  // Each range and each curve is an entry of its own, so a motion may give one of them and leave
  // the others at their defaults.
  static constexpr auto Fields() {
    return describe::List(
        describe::Field("ChunksToCreate", &JellySplatterMotion::ChunksToCreate),
        describe::Field("ChunkHorizontalVelocity", &JellySplatterMotion::ChunkHorizontalVelocity),
        describe::Field("ChunkVerticalVelocity", &JellySplatterMotion::ChunkVerticalVelocity),
        describe::Field("ChunkHorizontalVelocityOverLifetime",
                        &JellySplatterMotion::ChunkHorizontalVelocityOverLifetime),
        describe::Field("ChunkVerticalVelocityOverLifetime",
                        &JellySplatterMotion::ChunkVerticalVelocityOverLifetime),
        describe::Field("SplatterConeAngle", &JellySplatterMotion::SplatterConeAngle),
        describe::Field("DropletFrequency", &JellySplatterMotion::DropletFrequency),
        describe::Field("InitialDropletsToCreate", &JellySplatterMotion::InitialDropletsToCreate),
        describe::Field("InitialDropletHorizontalVelocity",
                        &JellySplatterMotion::InitialDropletHorizontalVelocity),
        describe::Field("InitialDropletVerticalVelocity",
                        &JellySplatterMotion::InitialDropletVerticalVelocity),
        describe::Field("InitialDropletHorizontalVelocityOverLifetime",
                        &JellySplatterMotion::InitialDropletHorizontalVelocityOverLifetime),
        describe::Field("InitialDropletVerticalVelocityOverLifetime",
                        &JellySplatterMotion::InitialDropletVerticalVelocityOverLifetime),
        describe::Field("DropletHorizontalVelocity", &JellySplatterMotion::DropletHorizontalVelocity),
        describe::Field("DropletVerticalVelocity", &JellySplatterMotion::DropletVerticalVelocity),
        describe::Field("DropletHorizontalVelocityOverLifetime",
                        &JellySplatterMotion::DropletHorizontalVelocityOverLifetime),
        describe::Field("DropletVerticalVelocityOverLifetime",
                        &JellySplatterMotion::DropletVerticalVelocityOverLifetime),
        describe::Field("ChanceToSpawnLargeSplat", &JellySplatterMotion::ChanceToSpawnLargeSplat),
        describe::Field("SplashDropsToCreate", &JellySplatterMotion::SplashDropsToCreate),
        describe::Field("SplashHorizontalVelocity", &JellySplatterMotion::SplashHorizontalVelocity),
        describe::Field("SplashVerticalVelocity", &JellySplatterMotion::SplashVerticalVelocity),
        describe::Field("SplashHorizontalVelocityOverLifetime",
                        &JellySplatterMotion::SplashHorizontalVelocityOverLifetime),
        describe::Field("SplashVerticalVelocityOverLifetime",
                        &JellySplatterMotion::SplashVerticalVelocityOverLifetime));
  }
};

// Ties a weapon to its motion. The motion is held by a shared pointer, so several weapons can
// point at the same one, and a change to it then shows with all of them.
struct JellySplatterMap {
  // GetSplatterForWeapon stops at the first entry with this number, so a second entry for the same
  // weapon has no effect.
  int WeaponID = 0;
  std::shared_ptr<JellySplatterMotion> splatter;
  static constexpr auto Fields() {
    return describe::List(describe::Field("WeaponID", &JellySplatterMap::WeaponID),
                          describe::Field("splatter", &JellySplatterMap::splatter));
  }
};

// What GetChatMapperFirstOfType searches by. A new value also needs its pair in EnumNames at the
// end, which gives each its text.
enum class ChatMessageType {
  // The value 0, and the type of a message whose data gives none.
  FixedOption1,
  FixedOption2,
  FixedOption3,
  ContextSensitiveDefault,
  ContextSensitive,
  Chosen,
  Automatic,
  FixedOptionYes,
  FixedOptionNo
};

// One chat message, found by its number or as the first of its type. The two are independent:
// several messages can have one type, and the search by type then gives only the one that stands
// first, so the others can be reached by their number alone.
struct ChatMessageMapper {
  int ChatId = 0;
  std::string LocalizedTerm;
  ChatMessageType Type = ChatMessageType::FixedOption1;
  static constexpr auto Fields() {
    return describe::List(describe::Field("ChatId", &ChatMessageMapper::ChatId),
                          describe::Field("LocalizedTerm", &ChatMessageMapper::LocalizedTerm),
                          describe::Field("Type", &ChatMessageMapper::Type));
  }
};

struct SmallMobColors {
  // Red and yellow, both opaque, until the data gives others.
  Color Aggro{1, 0, 0, 1}, Passive{1, 0.9216f, 0.0157f, 1};
  static constexpr auto Fields() {
    return describe::List(describe::Field("Aggro", &SmallMobColors::Aggro),
                          describe::Field("Passive", &SmallMobColors::Passive));
  }
};

// The pictures for the states of one pad. ShrineMapper keeps a list of these, one for each pad, so
// the pads of a shrine can differ from each other.
struct ShrinePadMapper {
  SpriteAsset PadInactive, PadActive, PadPressed, PadPressedOff, PadPressedRed, PadDone;
  static constexpr auto Fields() {
    return describe::List(describe::Field("PadInactive", &ShrinePadMapper::PadInactive),
                          describe::Field("PadActive", &ShrinePadMapper::PadActive),
                          describe::Field("PadPressed", &ShrinePadMapper::PadPressed),
                          describe::Field("PadPressedOff", &ShrinePadMapper::PadPressedOff),
                          describe::Field("PadPressedRed", &ShrinePadMapper::PadPressedRed),
                          describe::Field("PadDone", &ShrinePadMapper::PadDone));
  }
};

// How one kind of shrine looks. VornSpriteMapper has eight of them as named members, so the code
// chooses one by its name and not by a number.
struct ShrineMapper {
  SpriteAsset ShrineInactive, ShrineActive, ShrineDone, ShrinePropsShadow, ShrinePropsPlatformPad;
  // In the order of the pads below their shrine.
  std::vector<ShrinePadMapper> Pads;
  static constexpr auto Fields() {
    return describe::List(describe::Field("ShrineInactive", &ShrineMapper::ShrineInactive),
                          describe::Field("ShrineActive", &ShrineMapper::ShrineActive),
                          describe::Field("ShrineDone", &ShrineMapper::ShrineDone),
                          describe::Field("ShrinePropsShadow", &ShrineMapper::ShrinePropsShadow),
                          describe::Field("ShrinePropsPlatformPad", &ShrineMapper::ShrinePropsPlatformPad),
                          describe::Field("Pads", &ShrineMapper::Pads));
  }
};

// A hint with a picture. GetRandomTip gives out pointers to these without a look at what is in
// them, so the Icon may be null.
struct Tip {
  std::string LocalizedTerm;
  SpriteAsset Icon;
  static constexpr auto Fields() {
    return describe::List(describe::Field("LocalizedTerm", &Tip::LocalizedTerm),
                          describe::Field("Icon", &Tip::Icon));
  }
};

// The looks of one league. It has no number of its own: its place in
// VornSpriteMapper::ProgressionPathMapper is the league, so the order in the data is what counts.
struct ProgressionPathMapper {
  SpriteAsset Frame, Ring;  // around a name, and around a round picture
  SpriteAsset Badge;
  std::string LocalizationTitle, LocalizationUnlockDescription;
  static constexpr auto Fields() {
    return describe::List(describe::Field("Frame", &ProgressionPathMapper::Frame),
                          describe::Field("Ring", &ProgressionPathMapper::Ring),
                          describe::Field("Badge", &ProgressionPathMapper::Badge),
                          describe::Field("LocalizationTitle", &ProgressionPathMapper::LocalizationTitle),
                          describe::Field("LocalizationUnlockDescription",
                                          &ProgressionPathMapper::LocalizationUnlockDescription));
  }
};

// Every picture, colour and material that is found by an id or a role: data/Mappers/Sprites.json.
class VornSpriteMapper {
 public:
  // The animals, and what they wear and hold.
  std::vector<AvatarGraphics> Avatars;
  // GetAvatar covers the animals alone; these are asked directly, through Find or GetMapper of the
  // map in question.
  AccessoryMap Armors, Hats, Shoes, Glasses, Weapons, Gear;
  // Everything that can lie on the ground or on a button.
  std::vector<LootGraphics> Graphics;
  // What flies about.
  std::vector<SpriteAsset> PlayerGibs, BoneGibs;
  std::vector<JellyGibMap> JellyGibs;
  // For each weapon that has no entry in WeaponSplatters. It is null until the data sets it, and
  // GetSplatterForWeapon then passes that null on.
  std::shared_ptr<JellySplatterMotion> DefaultSplatter;
  std::vector<JellySplatterMap> WeaponSplatters;
  // Signs.
  SpriteAsset FinalDeathIcon, ReviveIcon, EnemyCircle;
  // Who is who. Team mates go by their place in the team, without the local player.
  Color EnemyColor = Color{1}, EnemyLightColor = Color{1}, EnemyDarkColor = Color{1},
        LocalPlayerColor = Color{1}, LocalPlayerDarkColor = Color{1}, LocalPlayerLightColor = Color{1},
        RedChatColor = Color{1};
  // Three lists for the same places, each checked against its own length. If two of them have
  // three entries and the dark one has two, place 2 is white there and coloured in the others. The
  // local player has no entry, since the getters take the colours above for it.
  std::vector<Color> TeamMateColors, TeamMateDarkColors, TeamMateLightColors;
  // By rarity.
  std::vector<Color> RarityColors, RarityLootStart, RarityLootEnd;
  // The match.
  Color TargetLockColor = Color{1}, CannotAttackConeTint = Color{0.3f, 0.3f, 0.3f, 1};
  // An opacity: 0 would hide the bush, 1 would leave it solid.
  float BushAlphaWhenInside = 0.5f;
  // Both are red by default, so friend and enemy look alike here until the data tells them apart.
  Color DamageFriendlyBar = Color{1, 0, 0, 1}, DamageEnemyBar = Color{1, 0, 0, 1};
  // Qualified, because the member has the name of its type and hides it inside the class.
  gameplay::SmallMobColors SmallMobColors;
  Color ButtonDisabled = Color{1}, LootBoothNeedleColor = Color{1};
  // Entering a house.
  float FadeTime = 0.3f;
  // The keys run from time 0 to 1, whatever FadeTime is. The two mirror each other: 0 and 1 at the
  // start, 1 and 0 at the end.
  Curve FadeInCurve{{{0, 0}, {1, 1}}}, FadeOutCurve{{{0, 1}, {1, 0}}};
  // All zero, and so transparent, against opaque white.
  Color ActiveClearColor = Color{0}, InactiveClearColor = Color{1};
  // The bar above who is dying.
  Color BackgroundBarActive = Color{1, 0, 0, 1}, BackgroundBarInactive = Color{0, 0, 0, 1},
        ForegroundBarExecute = Color{1, 0.9216f, 0.0157f, 1}, ForegroundBarRevive = Color{0, 1, 0, 1},
        ForegroundBarRespawn = Color{0, 1, 0, 1}, ForegroundBarDrowning = Color{0, 0, 1, 1},
        ForegroundBarDrowningTakingDamage = Color{1, 0, 0, 1};
  SpriteAsset DeathBarDyingIcon, DeathBarExecutingIcon, DeathBarRevivingIcon;
  // Who is hit blinks for so many frames.
  int BlinkFrames = 4;
  float BlinkTransparencyBase = 0.2f, BlinkTransparencyAdd = 0.2f, BlinkTransparencyHealthBar = 0.2f;
  SpriteAsset SyrupStuckEffect;
  // Both white, so a shrinking circle and a resting one look the same until the data sets them.
  Color StormCircleShrinking = Color{1}, StormCircleIdle = Color{1};
  // The order counts where a type or a number occurs more than once, as both look-ups go from the
  // front.
  std::vector<ChatMessageMapper> ChatSettings;
  // Shrines, on the map and in each landscape.
  Color ShrineIconAnnounced = Color{1}, ShrineIconActive = Color{1}, ShrineIconOpening = Color{1},
        ShrineIconOpened = Color{1};
  // Two for each of the four landscapes, one of them with Key in its name. Until the data fills
  // one, its pictures are null and it has no pads.
  ShrineMapper ForestShrine, ForestKeyShrine, WinterShrine, WinterKeyShrine, DesertShrine, DesertKeyShrine,
      CandyShrine, CandyKeyShrine;
  // GetRandomTip remembers places in this list, not the tips themselves, so a list that changes
  // during a run changes what the rest of the bag stands for.
  std::vector<Tip> Tips;
  // How avatars are drawn.
  MaterialAsset TextureArray, SingleTexture, SingleTextureClipped, SingleTextureLate,
      SingleTextureLateClipped, DoubleTexture, DoubleTextureClipped, FakeSilhouette;
  // The map.
  SpriteAsset MainPlayerIcon, TeamMateIcon, MainPlayerMarkerIcon, TeamMateMarkerIcon, ShrineIcon;
  // The menus.
  MaterialAsset DefaultFontMaterial, GreenFontMaterial, RedFontMaterial, WhiteFontMaterial;
  // Templates: the Create methods below copy a burst for each call, and set place and target on
  // the copy. ParticleForceField is used by none of them.
  Handle<Node> CoinParticles, XpParticles, ProgressionPathParticles, GemParticles, ParticleForceField;
  // GetBarSprite chooses only between the two for the progression bar; the yellow and the quest
  // pair have no such method here.
  SpriteAsset YellowBarFilled, YellowBarInProgress, ProgressionBarFilled, ProgressionBarInProgress,
      GachaQuestBarFilled, GachaQuestBarInProgress;
  // Qualified for the same reason as SmallMobColors above. The place is the league: the entry at 3
  // belongs to league 3, and a league past the end has none.
  std::vector<gameplay::ProgressionPathMapper> ProgressionPathMapper;
  // Blue and grey, both opaque, until the data gives others.
  Color HasProgressionReward = Color{0, 0, 1, 1}, ZeroProgressionReward = Color{0.5f, 0.5f, 0.5f, 1};
  // GetRewardIcon gives one of these two for whatever reward it gets, an empty one included, so
  // both are needed.
  SpriteAsset ProgressionRewardCoins, ProgressionRewardItem;
  // By rarity from 0, like the colours, but GetWeaponButton clamps where GetRarityColor turns
  // white: with four entries, rarity 6 has the last button.
  std::vector<SpriteAsset> ButtonRarityIdle, ButtonRarityPressed;
  SpriteAsset AnimalAbilityButtonLocked;

  // Null, with an error line, when there is none.
  const AvatarGraphics* GetAvatar(int id) const;
  // Asks without writing a line, for callers to whom a missing animal is normal. It searches as
  // GetAvatar does, so true here means not null there.
  bool HasAvatar(int id) const { return FindLast(Avatars, id, &AvatarGraphics::Id) != nullptr; }
  // The pointer leads into Graphics and is good until that vector changes.
  const LootGraphics* GetGraphics(int id) const;
  // The quiet question to ask before GetGraphics where an item may have no pictures.
  bool HasGraphics(int id) const { return FindLast(Graphics, id, &LootGraphics::Id) != nullptr; }
  // A weapon without an entry is no error: it gets DefaultSplatter, and no line is written.
  const JellySplatterMotion* GetSplatterForWeapon(int weaponId) const;
  // White, with an error line, for a place that no team has.
  Color GetTeamMateColor(int uiIndex, bool mainPlayer) const;
  // In all three, mainPlayer decides first and the place is then not looked at, so it may be
  // anything, -1 included.
  Color GetTeamMateDarkColor(int uiIndex, bool mainPlayer) const;
  // Each of the three has its own list, so one of them can turn white for a place where the others
  // still have a colour.
  Color GetTeamMateLightColor(int uiIndex, bool mainPlayer) const;
  // White beyond the rarities that have a colour.
  Color GetRarityColor(int rarity) const;
  // Null when there is none.
  const ChatMessageMapper* GetChatMapperFirstOfType(ChatMessageType type) const;
  // Compares ChatId, which is not the place in ChatSettings.
  const ChatMessageMapper* GetChatMapperWithId(int id) const;
  // Each comes once before any comes again. Null without tips.
  const Tip* GetRandomTip() const;
  // Of a league of the crown path, 0 to 15; null beyond.
  const gameplay::ProgressionPathMapper* GetProgressionPath(int league) const;
  SpriteAsset GetBarSprite(bool filled) const {
    return filled ? ProgressionBarFilled : ProgressionBarInProgress;
  }
  // For what a league of the crown path brings: coins, or a thing.
  SpriteAsset GetRewardIcon(const records::RewardContainer& reward) const;
  // The idle and the pressed list are clamped each by its own length, so lists of different
  // lengths can give one rarity two buttons that don't belong together.
  SpriteAsset GetWeaponButton(int rarityEquipped, bool pressed) const;
  // A burst out of one object that flies to another, such as the counter of the coins.
  void CreateCoinJuice(Node& parent, Node* target) const { CreateJuice(CoinParticles, parent, target); }
  // The target is handed on as it is; it matters only if the burst has a part that flies to one.
  void CreateGemJuice(Node& parent, Node* target) const { CreateJuice(GemParticles, parent, target); }
  void CreateXpJuice(Node& parent, Node* target) const { CreateJuice(XpParticles, parent, target); }
  // Without a target CreateJuice sets null, which also clears one that the template may have had.
  void CreateProgressionPathJuice(Node& parent) const {
    CreateJuice(ProgressionPathParticles, parent, nullptr);
  }

  // The entries go in the order of the members above, which makes a missing one easier to spot. A
  // member that is not listed is out of the data's reach and keeps its default, which for a
  // picture is null.
  static constexpr auto Fields() {
    return describe::List(
        describe::Field("Avatars", &VornSpriteMapper::Avatars),
        describe::Field("Armors", &VornSpriteMapper::Armors),
        describe::Field("Hats", &VornSpriteMapper::Hats), describe::Field("Shoes", &VornSpriteMapper::Shoes),
        describe::Field("Glasses", &VornSpriteMapper::Glasses),
        describe::Field("Weapons", &VornSpriteMapper::Weapons),
        describe::Field("Gear", &VornSpriteMapper::Gear),
        describe::Field("Graphics", &VornSpriteMapper::Graphics),
        describe::Field("PlayerGibs", &VornSpriteMapper::PlayerGibs),
        describe::Field("BoneGibs", &VornSpriteMapper::BoneGibs),
        describe::Field("JellyGibs", &VornSpriteMapper::JellyGibs),
        describe::Field("DefaultSplatter", &VornSpriteMapper::DefaultSplatter),
        describe::Field("WeaponSplatters", &VornSpriteMapper::WeaponSplatters),
        describe::Field("FinalDeathIcon", &VornSpriteMapper::FinalDeathIcon),
        describe::Field("ReviveIcon", &VornSpriteMapper::ReviveIcon),
        describe::Field("EnemyCircle", &VornSpriteMapper::EnemyCircle),
        describe::Field("EnemyColor", &VornSpriteMapper::EnemyColor),
        describe::Field("EnemyLightColor", &VornSpriteMapper::EnemyLightColor),
        describe::Field("EnemyDarkColor", &VornSpriteMapper::EnemyDarkColor),
        describe::Field("LocalPlayerColor", &VornSpriteMapper::LocalPlayerColor),
        describe::Field("LocalPlayerDarkColor", &VornSpriteMapper::LocalPlayerDarkColor),
        describe::Field("LocalPlayerLightColor", &VornSpriteMapper::LocalPlayerLightColor),
        describe::Field("RedChatColor", &VornSpriteMapper::RedChatColor),
        describe::Field("TeamMateColors", &VornSpriteMapper::TeamMateColors),
        describe::Field("TeamMateDarkColors", &VornSpriteMapper::TeamMateDarkColors),
        describe::Field("TeamMateLightColors", &VornSpriteMapper::TeamMateLightColors),
        describe::Field("RarityColors", &VornSpriteMapper::RarityColors),
        describe::Field("RarityLootStart", &VornSpriteMapper::RarityLootStart),
        describe::Field("RarityLootEnd", &VornSpriteMapper::RarityLootEnd),
        describe::Field("TargetLockColor", &VornSpriteMapper::TargetLockColor),
        describe::Field("CannotAttackConeTint", &VornSpriteMapper::CannotAttackConeTint),
        describe::Field("BushAlphaWhenInside", &VornSpriteMapper::BushAlphaWhenInside),
        describe::Field("DamageFriendlyBar", &VornSpriteMapper::DamageFriendlyBar),
        describe::Field("DamageEnemyBar", &VornSpriteMapper::DamageEnemyBar),
        describe::Field("SmallMobColors", &VornSpriteMapper::SmallMobColors),
        describe::Field("ButtonDisabled", &VornSpriteMapper::ButtonDisabled),
        describe::Field("LootBoothNeedleColor", &VornSpriteMapper::LootBoothNeedleColor),
        describe::Field("FadeTime", &VornSpriteMapper::FadeTime),
        describe::Field("FadeInCurve", &VornSpriteMapper::FadeInCurve),
        describe::Field("FadeOutCurve", &VornSpriteMapper::FadeOutCurve),
        describe::Field("ActiveClearColor", &VornSpriteMapper::ActiveClearColor),
        describe::Field("InactiveClearColor", &VornSpriteMapper::InactiveClearColor),
        describe::Field("BackgroundBarActive", &VornSpriteMapper::BackgroundBarActive),
        describe::Field("BackgroundBarInactive", &VornSpriteMapper::BackgroundBarInactive),
        describe::Field("ForegroundBarExecute", &VornSpriteMapper::ForegroundBarExecute),
        describe::Field("ForegroundBarRevive", &VornSpriteMapper::ForegroundBarRevive),
        describe::Field("ForegroundBarRespawn", &VornSpriteMapper::ForegroundBarRespawn),
        describe::Field("ForegroundBarDrowning", &VornSpriteMapper::ForegroundBarDrowning),
        describe::Field("ForegroundBarDrowningTakingDamage",
                        &VornSpriteMapper::ForegroundBarDrowningTakingDamage),
        describe::Field("DeathBarDyingIcon", &VornSpriteMapper::DeathBarDyingIcon),
        describe::Field("DeathBarExecutingIcon", &VornSpriteMapper::DeathBarExecutingIcon),
        describe::Field("DeathBarRevivingIcon", &VornSpriteMapper::DeathBarRevivingIcon),
        describe::Field("BlinkFrames", &VornSpriteMapper::BlinkFrames),
        describe::Field("BlinkTransparencyBase", &VornSpriteMapper::BlinkTransparencyBase),
        describe::Field("BlinkTransparencyAdd", &VornSpriteMapper::BlinkTransparencyAdd),
        describe::Field("BlinkTransparencyHealthBar", &VornSpriteMapper::BlinkTransparencyHealthBar),
        describe::Field("SyrupStuckEffect", &VornSpriteMapper::SyrupStuckEffect),
        describe::Field("StormCircleShrinking", &VornSpriteMapper::StormCircleShrinking),
        describe::Field("StormCircleIdle", &VornSpriteMapper::StormCircleIdle),
        describe::Field("ChatSettings", &VornSpriteMapper::ChatSettings),
        describe::Field("ShrineIconAnnounced", &VornSpriteMapper::ShrineIconAnnounced),
        describe::Field("ShrineIconActive", &VornSpriteMapper::ShrineIconActive),
        describe::Field("ShrineIconOpening", &VornSpriteMapper::ShrineIconOpening),
        describe::Field("ShrineIconOpened", &VornSpriteMapper::ShrineIconOpened),
        describe::Field("ForestShrine", &VornSpriteMapper::ForestShrine),
        describe::Field("ForestKeyShrine", &VornSpriteMapper::ForestKeyShrine),
        describe::Field("WinterShrine", &VornSpriteMapper::WinterShrine),
        describe::Field("WinterKeyShrine", &VornSpriteMapper::WinterKeyShrine),
        describe::Field("DesertShrine", &VornSpriteMapper::DesertShrine),
        describe::Field("DesertKeyShrine", &VornSpriteMapper::DesertKeyShrine),
        describe::Field("CandyShrine", &VornSpriteMapper::CandyShrine),
        describe::Field("CandyKeyShrine", &VornSpriteMapper::CandyKeyShrine),
        describe::Field("Tips", &VornSpriteMapper::Tips),
        describe::Field("TextureArray", &VornSpriteMapper::TextureArray),
        describe::Field("SingleTexture", &VornSpriteMapper::SingleTexture),
        describe::Field("SingleTextureClipped", &VornSpriteMapper::SingleTextureClipped),
        describe::Field("SingleTextureLate", &VornSpriteMapper::SingleTextureLate),
        describe::Field("SingleTextureLateClipped", &VornSpriteMapper::SingleTextureLateClipped),
        describe::Field("DoubleTexture", &VornSpriteMapper::DoubleTexture),
        describe::Field("DoubleTextureClipped", &VornSpriteMapper::DoubleTextureClipped),
        describe::Field("FakeSilhouette", &VornSpriteMapper::FakeSilhouette),
        describe::Field("MainPlayerIcon", &VornSpriteMapper::MainPlayerIcon),
        describe::Field("TeamMateIcon", &VornSpriteMapper::TeamMateIcon),
        describe::Field("MainPlayerMarkerIcon", &VornSpriteMapper::MainPlayerMarkerIcon),
        describe::Field("TeamMateMarkerIcon", &VornSpriteMapper::TeamMateMarkerIcon),
        describe::Field("ShrineIcon", &VornSpriteMapper::ShrineIcon),
        describe::Field("DefaultFontMaterial", &VornSpriteMapper::DefaultFontMaterial),
        describe::Field("GreenFontMaterial", &VornSpriteMapper::GreenFontMaterial),
        describe::Field("RedFontMaterial", &VornSpriteMapper::RedFontMaterial),
        describe::Field("WhiteFontMaterial", &VornSpriteMapper::WhiteFontMaterial),
        describe::Field("CoinParticles", &VornSpriteMapper::CoinParticles),
        describe::Field("XpParticles", &VornSpriteMapper::XpParticles),
        describe::Field("ProgressionPathParticles", &VornSpriteMapper::ProgressionPathParticles),
        describe::Field("GemParticles", &VornSpriteMapper::GemParticles),
        describe::Field("ParticleForceField", &VornSpriteMapper::ParticleForceField),
        describe::Field("YellowBarFilled", &VornSpriteMapper::YellowBarFilled),
        describe::Field("YellowBarInProgress", &VornSpriteMapper::YellowBarInProgress),
        describe::Field("ProgressionBarFilled", &VornSpriteMapper::ProgressionBarFilled),
        describe::Field("ProgressionBarInProgress", &VornSpriteMapper::ProgressionBarInProgress),
        describe::Field("GachaQuestBarFilled", &VornSpriteMapper::GachaQuestBarFilled),
        describe::Field("GachaQuestBarInProgress", &VornSpriteMapper::GachaQuestBarInProgress),
        describe::Field("ProgressionPathMapper", &VornSpriteMapper::ProgressionPathMapper),
        describe::Field("HasProgressionReward", &VornSpriteMapper::HasProgressionReward),
        describe::Field("ZeroProgressionReward", &VornSpriteMapper::ZeroProgressionReward),
        describe::Field("ProgressionRewardCoins", &VornSpriteMapper::ProgressionRewardCoins),
        describe::Field("ProgressionRewardItem", &VornSpriteMapper::ProgressionRewardItem),
        describe::Field("ButtonRarityIdle", &VornSpriteMapper::ButtonRarityIdle),
        describe::Field("ButtonRarityPressed", &VornSpriteMapper::ButtonRarityPressed),
        describe::Field("AnimalAbilityButtonLocked", &VornSpriteMapper::AnimalAbilityButtonLocked));
  }

 private:
  // Static, as it needs nothing of the mapper but the burst it is given. The burst must be set,
  // since it is copied straight away.
  static void CreateJuice(const Handle<Node>& burst, Node& parent, Node* target);
};

// The shop's cells: data/Mappers/Shop.json.
class VornShopGraphicsMapper {
 public:
  // Each list is clamped by its own length: with five backgrounds and three overlays, rarity 4
  // takes the background at 4 and the overlay at 2.
  std::vector<SpriteAsset> backgroundImagesByRarity, overlayImagesByRarity;
  SpriteAsset CoinCurrencyIcon, GemCurrencyIcon;

  // Null for an empty list, otherwise the nearest entry: rarity -1 gets the first.
  SpriteAsset GetBackgroundImageByRarityIndex(int rarityIndex) const;
  SpriteAsset GetOverlayImageByRarityIndex(int rarityIndex) const;
  // Whatever is not GEMS gets the coin, so a further currency would show it too until it has a
  // case here. The reference is to the mapper's own member and lives as long as the mapper.
  const SpriteAsset& GetCurrencyIcon(records::Product::ECurrency currency) const {
    return currency == records::Product::ECurrency::GEMS ? GemCurrencyIcon : CoinCurrencyIcon;
  }
  static constexpr auto Fields() {
    return describe::List(
        describe::Field("backgroundImagesByRarity", &VornShopGraphicsMapper::backgroundImagesByRarity),
        describe::Field("overlayImagesByRarity", &VornShopGraphicsMapper::overlayImagesByRarity),
        describe::Field("CoinCurrencyIcon", &VornShopGraphicsMapper::CoinCurrencyIcon),
        describe::Field("GemCurrencyIcon", &VornShopGraphicsMapper::GemCurrencyIcon));
  }
};

}  // namespace nimbrel::vexmoor::gameplay

// Stands outside the namespace above, since this template belongs to describe and can't be
// specialised from within gameplay. It gives the values of ChatMessageType their texts, which are
// the names they have in the code.
template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::gameplay::ChatMessageType> {
  using T = vexmoor::gameplay::ChatMessageType;
  // One pair for each of the nine values. The text is a separate copy of the name, so a rename of
  // a value leaves it as it was.
  static constexpr std::pair<std::string_view, T> Names[] = {
      {"FixedOption1", T::FixedOption1},
      {"FixedOption2", T::FixedOption2},
      {"FixedOption3", T::FixedOption3},
      {"ContextSensitiveDefault", T::ContextSensitiveDefault},
      {"ContextSensitive", T::ContextSensitive},
      {"Chosen", T::Chosen},
      {"Automatic", T::Automatic},
      {"FixedOptionYes", T::FixedOptionYes},
      {"FixedOptionNo", T::FixedOptionNo}};
};
