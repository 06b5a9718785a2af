#pragma once
#include "engine/vexmoorcore/state/FixedList.h"
#include "engine/vexmoorcore/state/Wire.h"

namespace nimbrel::vexmoorcore {

// Ids of the players that an attack has hit. Somebody may be in it more than once: a saw blade adds its
// victims in every frame of contact.
class HitList : public FixedList<std::uint8_t, 32> {
 public:
  bool Contains(int playerId) const { return std::find(begin(), end(), playerId) != end(); }
  // Removes the last entry of this player.
  void Remove(int playerId) {
    for (int i = size() - 1; i >= 0; --i) {
      if ((*this)[i] == playerId) return erase(i);
    }
  }
  void Add(int playerId) {
    if (full()) KeepEachOnce();
    push_back(static_cast<std::uint8_t>(playerId));
  }
  // Those who are hit stay hit; only the repetitions go.
  void KeepEachOnce() {
    HitList once;
    for (const std::uint8_t playerId : *this) {
      if (!once.Contains(playerId)) once.push_back(playerId);
    }
    *this = once;
  }
};

// 15 ids at most fit. A longer list is sent without its repetitions, and then without its oldest entries.
struct PlayerHits {
  static constexpr int MostSent = 15;
  using Ids = ListOf<4, FixedBits<5>>;

  template <class Out>
  static void Write(Out& out, const HitList& hits) {
    out.WriteBit(!hits.empty());
    if (hits.empty()) return;
    if (hits.size() <= MostSent) return Ids::Write(out, hits);
    HitList sent = hits;
    sent.KeepEachOnce();
    while (sent.size() > MostSent) sent.erase(0);
    Ids::Write(out, sent);
  }
  static void Read(HuxBitStream& in, HitList& hits) {
    hits.clear();
    if (in.ReadBit()) Ids::Read(in, hits);
  }
};

}  // namespace nimbrel::vexmoorcore
