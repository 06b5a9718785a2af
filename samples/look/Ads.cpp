#include "samples/look/Example.h"
#include "scenes/common/AdInfoOverlay.h"

namespace nimbrel::vexmoor::look {
namespace {

const Example coins("adinfooverlay", [] {
  scenes::AdInfoOverlay::Info.RewardType = ui::VideoType::CoinVideo;
  scenes::AdInfoOverlay::Info.AdditionalInfo = {25, 0};
});

// After a long wait.
const Example overlay("Prefab/UI/AdOverlay", nullptr,
                      [] { Node::FindComponent<ui::AdOverlay>()->ForceCloseButton->SetActive(true); });

}  // namespace
}  // namespace nimbrel::vexmoor::look
