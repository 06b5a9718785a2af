#include "services/Ads.h"

#include "platform/objects/MainThread.h"
#include "platform/objects/Time.h"

namespace nimbrel::vexmoor::services {
namespace {

class ActedAd final : public Ad {
 public:
  ActedAd(AdListener listener, bool isRewarded) : _listener(std::move(listener)), _isRewarded(isRewarded) {}

  void Load(const std::vector<std::pair<std::string, std::string>>&) override {
    After(0.5, [isLoaded = _isLoaded, listener = _listener] {
      *isLoaded = true;
      listener(AdEvent::Loaded, "");
    });
  }
  bool IsLoaded() const override { return *_isLoaded; }
  void Show() override {
    _listener(AdEvent::Opening, "");
    After(3, [isRewarded = _isRewarded, listener = _listener] {
      if (isRewarded) listener(AdEvent::Rewarded, "");
      listener(AdEvent::Closed, "");
    });
  }

 private:
  void After(double seconds, std::function<void()> call) {
    Wait(platform::Time::RealSinceStart() + seconds, _isLoaded, std::move(call));
  }
  // Looks at the clock in each frame, for as long as the ad is there.
  static void Wait(double until, std::weak_ptr<bool> ad, std::function<void()> call) {
    platform::MainThread::Post([=]() mutable {
      if (ad.expired()) return;
      if (platform::Time::RealSinceStart() >= until) return call();
      Wait(until, std::move(ad), std::move(call));
    });
  }

  AdListener _listener;
  bool _isRewarded;
  std::shared_ptr<bool> _isLoaded = std::make_shared<bool>(false);
};

}  // namespace

std::unique_ptr<Ad> Ads::MakeRewarded(const std::string&, AdListener listener) {
  return std::make_unique<ActedAd>(std::move(listener), true);
}

std::unique_ptr<Ad> Ads::MakeInterstitial(const std::string&, AdListener listener) {
  return std::make_unique<ActedAd>(std::move(listener), false);
}

}  // namespace nimbrel::vexmoor::services
