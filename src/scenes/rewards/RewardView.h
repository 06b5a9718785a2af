#pragma once
#include <string_view>
#include <vector>

#include "scenes/rewards/RewardItems.h"
#include "ui/AccountBars.h"

namespace nimbrel::vexmoor::gameplay {
class MeshToImage;
}

namespace nimbrel::vexmoor::utils {
class SequencerManager;
}

namespace nimbrel::vexmoor::scenes {

class ItemReward;

// Shows one thing of a reward: its picture, its name and how many there are. Kinds that need more derive from
// it. Sequencers with the tag "reveal" play when it comes.
class RewardView : public Component {
 public:
  Handle<Image> _icon;
  Handle<Label> _name, _quantity;

  virtual void Set(const ItemInfo& item);
  virtual void Hide();
  // A tap: goes on to the next thing, unless there is still something to see here.
  virtual void NextItem();
  void PreviousItem();
  virtual void Reveal() { CallSequencers("reveal"); }
  // On this object and everything active below it.
  void CallSequencers(std::string_view tag);

  static constexpr auto Fields() {
    return describe::List(describe::Field("_icon", &RewardView::_icon),
                          describe::Field("_name", &RewardView::_name),
                          describe::Field("_quantity", &RewardView::_quantity));
  }

 protected:
  ItemReward& Screen() const;
};

// A new animal, moving, before the colour of its rarity.
class AvatarView : public RewardView {
 public:
  Handle<gameplay::MeshToImage> _meshToImage;

  void Set(const ItemInfo& item) override;

  static constexpr auto Fields() {
    return describe::Extend<RewardView>(describe::Field("_meshToImage", &AvatarView::_meshToImage));
  }
};

// The box that everything comes out of. It waits to be opened, and stays while its content is shown.
class ChestView : public RewardView {
 public:
  Handle<Node> _tapToOpen;
  Handle<Image> _chestClosed, _chestOpen;
  Handle<utils::SequencerManager> _chestSequenceManager;
  // Seconds until the first thing comes by itself, and between two nudges.
  float _advanceDelay = 1.2f, _nudgeTime = 3;

  void Set(const ItemInfo& item) override;
  void Hide() override {}
  void NextItem() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    using V = ChestView;
    using describe::Field;
    return describe::Extend<RewardView>(
        Field("_tapToOpen", &V::_tapToOpen), Field("_chestClosed", &V::_chestClosed),
        Field("_chestOpen", &V::_chestOpen), Field("_chestSequenceManager", &V::_chestSequenceManager),
        Field("_advanceDelay", &V::_advanceDelay), Field("_nudgeTime", &V::_nudgeTime));
  }

 private:
  void CallChestSequencer(std::string_view tag);

  ItemInfo _item;
  bool _isOpen = false;
  float _timer = 0;
};

// Clothes, experience and all else. Clothes can be put on right away.
class ItemView : public RewardView {
 public:
  Handle<Node> _equipButton, _worn;

  void Set(const ItemInfo& item) override;
  void Equip();

  static constexpr auto Fields() {
    return describe::Extend<RewardView>(describe::Field("_equipButton", &ItemView::_equipButton),
                                        describe::Field("_worn", &ItemView::_worn));
  }
  static constexpr auto Operations() { return std::tuple(Operation("Equip", &ItemView::Equip)); }

 private:
  int _id = 0;
};

// Stars of an animal, which fill the bar to its next level.
class StarView : public RewardView {
 public:
  Handle<ui::ProgressBarRect> _progressBar;
  Handle<Label> _progressText;
  Handle<Node> _ready;  // the next level can be had

  void Set(const ItemInfo& item) override;
  void NextItem() override;

  static constexpr auto Fields() {
    using V = StarView;
    using describe::Field;
    return describe::Extend<RewardView>(Field("_progressBar", &V::_progressBar),
                                        Field("_progressText", &V::_progressText),
                                        Field("_ready", &V::_ready));
  }

 private:
  void ShowEnd();

  std::string _endText;
  bool _isFull = false;
};

// A cell of the summary, on the card of its rarity. An animal stands there itself.
class RewardSummary : public RewardView {
 public:
  Handle<Image> _card;
  Handle<gameplay::MeshToImage> _animal;  // a template

  void Set(const ItemInfo& item) override;

  static constexpr auto Fields() {
    return describe::Extend<RewardView>(describe::Field("_card", &RewardSummary::_card),
                                        describe::Field("_animal", &RewardSummary::_animal));
  }
};

// Everything once more, one after the other. It is left by a tap once all is there.
class SummaryView : public RewardView {
 public:
  Handle<RewardSummary> _cell;  // a template
  Handle<Node> _cells, _done;
  float _revealInterval = 0.5f;

  void Set(const ItemInfo&) override;
  void Hide() override;
  void NextItem() override;
  // Each cell by itself, when its turn comes.
  void Reveal() override {}

  static constexpr auto Fields() {
    using V = SummaryView;
    using describe::Field;
    return describe::Extend<RewardView>(Field("_cell", &V::_cell), Field("_cells", &V::_cells),
                                        Field("_done", &V::_done),
                                        Field("_revealInterval", &V::_revealInterval));
  }

 private:
  Routine RevealCells(std::vector<float> times);

  bool _sequenceFinished = false;
};

}  // namespace nimbrel::vexmoor::scenes
