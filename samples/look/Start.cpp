#include "model/Storage.h"
#include "samples/look/Example.h"

namespace nimbrel::vexmoor::look {
namespace {

using model::Storage;

const Example levelUp("levelup", [] { Storage::Instance().PlayerAccount->SetLevel(12, false); });
const Example name("choosename", [] { Storage::Instance().PlayerAccount->HaveFreeNameChange = true; });
const Example support("support", [] { Storage::Instance().PlayerAccount->SetSupportCode("KX7-42B-PAW"); });

}  // namespace
}  // namespace nimbrel::vexmoor::look
