#pragma once
#include <atomic>
#include <set>
#include <string>
#include <thread>
#include <vector>

namespace nimbrel::platform {

// Reads and decodes, beside the main thread, what a scene will ask for: its templates' files, and every
// picture, sound and model that is named in them or in the assets that they name. The objects are made on the
// main thread, which finds all of this ready.
class Ahead {
 public:
  explicit Ahead(const std::string& scene);
  // Waits for the file at work.
  ~Ahead();

  bool IsDone() const { return _isDone; }
  // Grows from 0 towards 1.
  float Progress() const;
  // Once it is done: the inner ones first.
  const std::vector<std::string>& Templates() const { return _templates; }

 private:
  void ReadFile(const std::string& path);
  void ReadNames(const std::string& text);
  void ReadAsset(const std::string& path);
  void ReadTemplate(const std::string& path);

  std::set<std::string> _known;
  std::vector<std::string> _templates;
  std::atomic<int> _found{1}, _read{0};
  std::atomic<bool> _isDone{false}, _isStopped{false};
  std::thread _thread;
};

}  // namespace nimbrel::platform
