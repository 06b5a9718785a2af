#pragma once
#include <algorithm>
#include <initializer_list>
#include <utility>
#include <vector>

namespace nimbrel::vexmoorcore {

// A frame for each of some entities, by their ids. These count up from 0, so this is a list.
class FramesById {
 public:
  static constexpr int None = -1;

  FramesById() = default;
  FramesById(std::initializer_list<std::pair<int, int>> frames) {
    for (const auto& [id, frame] : frames) Set(id, frame);
  }

  int Get(int id) const {
    return static_cast<std::size_t>(id) < _frames.size() ? _frames[static_cast<std::size_t>(id)] : None;
  }
  void Set(int id, int frame) {
    const auto index = static_cast<std::size_t>(id);
    if (index >= _frames.size()) _frames.resize(std::max(index + 1, IdsOfAMatch), None);
    _frames[index] = frame;
  }
  void Forget(int id) {
    if (Get(id) != None) Set(id, None);
  }
  void Clear() { _frames.clear(); }

 private:
  // An ordinary match has fewer.
  static constexpr std::size_t IdsOfAMatch = 2048;

  std::vector<int> _frames;
};

}  // namespace nimbrel::vexmoorcore
