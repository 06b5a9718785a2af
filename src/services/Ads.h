#pragma once
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "services/Service.h"

namespace nimbrel::vexmoor::services {

// In the order in which a watched video has them: loaded, opening, rewarded, closed.
enum class AdEvent { Loaded, FailedToLoad, Opening, FailedToShow, Rewarded, LeftApp, Closed };
// Called on any thread; the message tells what failed.
using AdListener = std::function<void(AdEvent event, const std::string& message)>;

// One ad, which is loaded once and shown once.
class Ad {
 public:
  virtual ~Ad() = default;
  virtual void Load(const std::vector<std::pair<std::string, std::string>>& extras) = 0;
  virtual bool IsLoaded() const = 0;
  virtual void Show() = 0;
};

// Without an ad service they are acted out: nothing is to be seen, but each loads after half a second, and
// some seconds after it was shown it has ended and earned its reward.
class Ads : public Service<Ads> {
 public:
  // Networks that ads may come from, and whether they are ready.
  using Adapters = std::vector<std::pair<std::string, bool>>;

  virtual void Initialize(std::function<void(const Adapters& adapters)> done) { done({{"Acted", true}}); }
  virtual std::unique_ptr<Ad> MakeRewarded(const std::string& unitId, AdListener listener);
  virtual std::unique_ptr<Ad> MakeInterstitial(const std::string& unitId, AdListener listener);
};

}  // namespace nimbrel::vexmoor::services
