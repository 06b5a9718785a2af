#pragma once
#include <optional>
#include <string>

#include "navigation/BaseScene.h"
#include "platform/draw/Particles.h"
#include "scenes/rewards/RewardView.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::gameplay {
class VornSpriteMapper;
}

namespace nimbrel::vexmoor::utils {
class Sequencer;
}

namespace nimbrel::vexmoor::scenes {

// Reveals what a reward holds: the box that it comes in, each thing in it, and all of them together at the
// end. It opens over any screen but the way into a match, which would soon sweep it away: then it waits for
// the menu, as does what was swept away before it had been seen.
//
//   ItemReward::Show(reward, records::StoreConfiguration::CrownBox);
class ItemReward : public navigation::BaseScene {
 public:
  struct Views {
    Handle<RewardView> _avatar, _avatarStars, _chest, _coins, _item;
    Handle<SummaryView> _summary;

    RewardView* IdToView(int id) const;
    static constexpr auto Fields() {
      using describe::Field;
      return describe::List(Field("_avatar", &Views::_avatar), Field("_avatarStars", &Views::_avatarStars),
                            Field("_chest", &Views::_chest), Field("_coins", &Views::_coins),
                            Field("_item", &Views::_item), Field("_summary", &Views::_summary));
    }
  };

  Handle<ui::VornButton> _nextButton, _prevButton;
  Handle<Label> _currentIndex, _itemCount, _sceneTitle;
  Views _views;
  // The light behind, in the colour of what is shown, and the burst when it comes.
  std::vector<Handle<Image>> _lights;
  Handle<utils::Sequencer> _flash;
  Handle<ParticleSystem> _burst;
  std::shared_ptr<gameplay::VornSpriteMapper> _spriteMapper;
  // What is shown when nobody gave anything: the scene was opened by itself.
  ItemInfos _debugItems;

  // The title is the source's name; a box is opened first. -1 for a reward from nowhere in particular.
  static void Show(const records::RewardContainer& reward, int sourceId);
  // For the menu.
  static void ShowUnseen();
  static void Forget() { _items.reset(); }
  static const ItemInfos& GetAllRewards() { return _items ? *_items : Nothing; }

  void NextItem();
  void PreviousItem();
  void ShowItem(int index);
  void ShowNext() { ShowItem(_itemIndex + 1); }
  void ShowPrevious() { ShowItem(_itemIndex - 1); }
  bool IsCurrent(const RewardView& view) const { return _current.Get() == &view; }
  void Exit();
  // Light and sparks, in its colour.
  void Celebrate(const ItemInfo& item);

  void OnStart() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    using S = ItemReward;
    using describe::Field;
    return describe::List(Field("_nextButton", &S::_nextButton), Field("_prevButton", &S::_prevButton),
                          Field("_currentIndex", &S::_currentIndex), Field("_itemCount", &S::_itemCount),
                          Field("_sceneTitle", &S::_sceneTitle), Field("_views", &S::_views),
                          Field("_lights", &S::_lights), Field("_flash", &S::_flash),
                          Field("_burst", &S::_burst), Field("_spriteMapper", &S::_spriteMapper),
                          Field("_debugItems", &S::_debugItems));
  }
  static constexpr auto Operations() {
    using S = ItemReward;
    return std::tuple(Operation("NextItem", &S::NextItem), Operation("PreviousItem", &S::PreviousItem),
                      Operation("Exit", &S::Exit));
  }

 private:
  static inline const ItemInfos Nothing;
  static inline std::optional<ItemInfos> _items;  // until they have been seen
  static inline int _sourceId = -1;
  static inline bool _bringsLevel = false;

  void UpdateUI(int index);
  Routine Begin();

  Handle<RewardView> _current;
  Color _light{1};  // for what is nothing special
  int _itemIndex = -1;
  float _shownFor = 0;  // seconds
};

}  // namespace nimbrel::vexmoor::scenes
