/*
 * Answers the look-ups of the two mappers, none of which changes the authored data. What a miss
 * gives depends on the kind of thing: records come back as null, some with an error line, colours
 * as white, and buttons and shop pictures as the nearest one in their list. Records are pointers
 * into the mapper's own vectors, good for as long as those stay as they are. Only the tips keep
 * something between calls, a bag that all mappers share.
 */
#include "gameplay/assets/VornSpriteMapper.h"

#include <algorithm>

#include "core/log/Logger.h"
#include "platform/values/Random.h"
#include "records/Rewards.h"
#include "ui/Motions.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using core::Loggers;

template <class T>
T AtClamped(const std::vector<T>& list, int index) {
  // Of three entries, -1 gives the first and 7 the last. The check for an empty list has to come
  // first, since the upper bound would be -1 there.
  return list.empty() ? T{} : list[std::clamp(index, 0, static_cast<int>(list.size()) - 1)];
}

Color TeamColor(const std::vector<Color>& colors, int index, std::string_view name) {
  // Three colours serve the places 0 to 2; place 3 writes the line and is white.
  if (index >= 0 && index < static_cast<int>(colors.size())) return colors[index];
  Loggers::System.Error("Could not find {0} for index {1}", name, index);
  return Color(1);
}

}  // namespace

const AccessoryMapper* AccessoryMap::GetMapper(int id) const {
  const AccessoryMapper* found = Find(id);
  if (!found) {
    Loggers::System.Error("Could not find accessory map for id {0}, map size {1}", id, List.size());
  }
  return found;
}

const AvatarGraphics* VornSpriteMapper::GetAvatar(int id) const {
  const AvatarGraphics* found = FindLast(Avatars, id, &AvatarGraphics::Id);
  if (!found) Loggers::System.Error("Missing avatar graphics for {0}", id);
  return found;
}

const LootGraphics* VornSpriteMapper::GetGraphics(int id) const {
  const LootGraphics* found = FindLast(Graphics, id, &LootGraphics::Id);
  if (!found) Loggers::System.Error("Missing graphics for {0}", id);
  return found;
}

const JellySplatterMotion* VornSpriteMapper::GetSplatterForWeapon(int weaponId) const {
  // From the front, so of two entries for a weapon the first counts, unlike with FindLast. An
  // entry whose splatter is empty gives null and not the default.
  for (const JellySplatterMap& one : WeaponSplatters) {
    if (one.WeaponID == weaponId) return one.splatter.get();
  }
  return DefaultSplatter.get();
}

Color VornSpriteMapper::GetTeamMateColor(int uiIndex, bool mainPlayer) const {
  return mainPlayer ? LocalPlayerColor : TeamColor(TeamMateColors, uiIndex, "GetTeamMateColor");
}

Color VornSpriteMapper::GetTeamMateDarkColor(int uiIndex, bool mainPlayer) const {
  return mainPlayer ? LocalPlayerDarkColor
                    : TeamColor(TeamMateDarkColors, uiIndex, "GetTeamMateChatTextColor");
}

Color VornSpriteMapper::GetTeamMateLightColor(int uiIndex, bool mainPlayer) const {
  return mainPlayer ? LocalPlayerLightColor
                    : TeamColor(TeamMateLightColors, uiIndex, "TeamMateChatBubbleColors");
}

Color VornSpriteMapper::GetRarityColor(int rarity) const {
  return rarity >= 0 && rarity < static_cast<int>(RarityColors.size()) ? RarityColors[rarity] : Color(1);
}

const ChatMessageMapper* VornSpriteMapper::GetChatMapperFirstOfType(ChatMessageType type) const {
  const auto found = std::ranges::find(ChatSettings, type, &ChatMessageMapper::Type);
  return found == ChatSettings.end() ? nullptr : &*found;
}

const ChatMessageMapper* VornSpriteMapper::GetChatMapperWithId(int id) const {
  const auto found = std::ranges::find(ChatSettings, id, &ChatMessageMapper::ChatId);
  return found == ChatSettings.end() ? nullptr : &*found;
}

const Tip* VornSpriteMapper::GetRandomTip() const {
  // One bag for the whole run, whoever asks.
  static std::vector<std::size_t> bag;
  // The bag outlives the call and may have been filled from a longer list, so numbers beyond this
  // one go first.
  std::erase_if(bag, [&](std::size_t index) { return index >= Tips.size(); });
  if (Tips.empty()) return nullptr;
  if (bag.empty()) {
    for (std::size_t i = 0; i < Tips.size(); ++i) {
      // The bag holds i entries at this point, so the places 0 to i are all valid: with two in it
      // the third goes to 0, 1 or 2, each as likely, which shuffles evenly.
      bag.insert(bag.begin() + Random::Range(0, static_cast<int>(i) + 1), i);
    }
  }
  const std::size_t index = bag.back();
  bag.pop_back();
  return &Tips[index];
}

const ProgressionPathMapper* VornSpriteMapper::GetProgressionPath(int league) const {
  return league >= 0 && league < static_cast<int>(ProgressionPathMapper.size())
             ? &ProgressionPathMapper[league]
             : nullptr;
}

SpriteAsset VornSpriteMapper::GetRewardIcon(const records::RewardContainer& reward) const {
  // 50 coins alone show the coins; with an item beside them, or with neither, it is the item.
  return reward.SoftCurrencyReward > 0 && reward.Items.empty() ? ProgressionRewardCoins
                                                               : ProgressionRewardItem;
}

void VornSpriteMapper::CreateJuice(const Handle<Node>& burst, Node& parent, Node* target) {
  Node& made = burst->Copy(&parent);
  // Puts the copy on its parent's own place, wherever the template stood.
  made.SetLocalPosition(Vector3(0));
  // For a burst without this part the target is not used.
  if (auto* const flight = made.Get<ui::ForceMoveParticles>()) flight->Target = target;
}

SpriteAsset VornSpriteMapper::GetWeaponButton(int rarityEquipped, bool pressed) const {
  return AtClamped(pressed ? ButtonRarityPressed : ButtonRarityIdle, rarityEquipped);
}

SpriteAsset VornShopGraphicsMapper::GetBackgroundImageByRarityIndex(int rarityIndex) const {
  return AtClamped(backgroundImagesByRarity, rarityIndex);
}

SpriteAsset VornShopGraphicsMapper::GetOverlayImageByRarityIndex(int rarityIndex) const {
  return AtClamped(overlayImagesByRarity, rarityIndex);
}

}  // namespace nimbrel::vexmoor::gameplay
