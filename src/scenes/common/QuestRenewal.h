#pragma once

namespace nimbrel::vexmoor::scenes {

// Fetches what is new when the time until the next quests, or until the next one for a box, has ended. For
// each frame of screens that count it down.
void RenewQuests();

}  // namespace nimbrel::vexmoor::scenes
