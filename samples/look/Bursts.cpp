#include "platform/loading/SceneFiles.h"
#include "platform/objects/Node.h"
#include "samples/look/Example.h"
#include "ui/Motions.h"

namespace nimbrel::vexmoor::look {
namespace {

// The other bursts beside it, and where they fly to.
const Example bursts("Effects/CoinBurst", nullptr, [] {
  Node& first = Node::FindComponent<ui::ForceMoveParticles>()->Owner();
  int i = 0;
  for (const char* name : {"", "Effects/GemBurst", "Effects/XpBurst", "Effects/PathBurst"}) {
    Node& burst = *name ? SceneFiles::Template(name)->Copy(first.Parent()) : first;
    Node& counter = Node::Make("Counter", first.Parent());
    burst.SetAnchoredPosition(Vector3(i * 420 - 630, -150, 0));
    counter.SetLocalPosition(Vector3(i * 420 - 500, 400, 0));
    if (i++ < 3) burst.Get<ui::ForceMoveParticles>()->Target = &counter;
  }
});

}  // namespace
}  // namespace nimbrel::vexmoor::look
