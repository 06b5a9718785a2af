#include "engine/vexmoorcore/bot/VornBot.h"

namespace nimbrel::vexmoorcore {

VornBot::VornBot(VornPlayer& /*player*/, VornSession& /*session*/) {}
VornBot::~VornBot() = default;
void VornBot::FixedUpdate() {}
void VornBot::OnJumped() {}

}  // namespace nimbrel::vexmoorcore
