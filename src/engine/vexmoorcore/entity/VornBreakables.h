#pragma once
#include <vector>

#include "engine/vexmoorcore/entity/EntityOf.h"

namespace nimbrel::vexmoorcore {

// What can be struck until it breaks: crates and obstacles. Neither moves.
class IVornBreakable : public EntityOf<BreakableState> {
 public:
  using EntityOf::EntityOf;

  // Called again in every frame in which the object is still hit and not yet broken.
  virtual void TryBreak(VornPlayer& attacker, int offset, int breakingPower) = 0;
  bool IsBroken(const BreakableState& state) const {
    return state.BrokenAtFrame != 0 && GetSession().GetFrameCounter() >= state.BrokenAtFrame;
  }
  bool IsBroken(int offset) const { return IsBroken(GetState(offset)); }
  virtual const Vector2D& GetPosition() const = 0;
  Vector2D GetSpatialPosition(int /*offset*/) const override { return GetPosition(); }
  void FixedUpdate(int offset, bool inRewind) override;

 protected:
  // From now on the object stands in nobody's way.
  void Break(int offset);
};

// Where a match's crates stand and what is in them, drawn once before the match: each crate's item, then its
// count, from the last crate to the first.
class VornLootConfiguration {
 public:
  struct Entry {
    Vector2D Position;
    int LootType = 0;
    int Count = 0;
  };

  VornLootConfiguration(const std::vector<const LootNodes::Node*>& nodes, const VornConfig& config,
                        HuxRandom& random, int idToStartAt, const GameModeConfig& gameMode);
  int GetLootCount() const { return static_cast<int>(_entries.size()); }
  const Entry& Get(int id) const { return _entries.at(static_cast<std::size_t>(id - _idToStartAt)); }

 private:
  int _idToStartAt;
  std::vector<Entry> _entries;
};

// A crate. Any hit breaks it and releases what is in it.
class VornLootContainer final : public IVornBreakable {
 public:
  VornLootContainer(int id, int frameCreated, const VornLootConfiguration& configuration)
      : IVornBreakable(VornEntityType::EntityTypeLootContainer, id, frameCreated),
        _entry(configuration.Get(id)) {}
  std::string ToString() const override { return "Loot Container"; }
  static bool IsLootCrateTile(VornTileType type) { return hux::IsLootCrateTile(type); }

  void TryBreak(VornPlayer& attacker, int offset, int breakingPower) override;
  const Vector2D& GetPosition() const override { return _entry.Position; }
  bool IncludeEntity(const VornPlayer& forPlayer, int lastConfirmedFrame) override;

 private:
  const VornLootConfiguration::Entry& _entry;
};

// Where a level's breakable obstacles stand and how tough they are, in the order of its tiles.
class VornBreakableConfiguration {
 public:
  struct Entry {
    Vector2D Position;
    VornTileType Type;
  };

  VornBreakableConfiguration(const HuxTileContainer& tiles, int idToStartAt);
  int GetCount() const { return static_cast<int>(_entries.size()); }
  const Entry& Get(int id) const { return _entries.at(static_cast<std::size_t>(id - _idToStartAt)); }

 private:
  int _idToStartAt;
  std::vector<Entry> _entries;
};

// An obstacle that a strong enough hit removes.
class VornBreakable final : public IVornBreakable {
 public:
  VornBreakable(int id, int frameCreated, const VornBreakableConfiguration& configuration)
      : IVornBreakable(VornEntityType::EntityTypeBreakable, id, frameCreated),
        _entry(configuration.Get(id)) {}
  std::string ToString() const override { return "Breakable"; }
  static bool IsBreakableTile(VornTileType type);

  void TryBreak(VornPlayer& attacker, int offset, int breakingPower) override;
  const Vector2D& GetPosition() const override { return _entry.Position; }
  bool IncludeEntity(const VornPlayer& forPlayer, int lastConfirmedFrame) override;

 private:
  const VornBreakableConfiguration::Entry& _entry;
};

}  // namespace nimbrel::vexmoorcore
