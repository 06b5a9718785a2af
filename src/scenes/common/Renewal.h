#pragma once

// What comes with time, for each frame of screens that show it or count it down.
namespace nimbrel::vexmoor::scenes {

// Fetches what is new when the time until the next quests, or until the next one for a box, has ended.
void RenewQuests();

// Offers, free gifts and videos of a day come when the player signs in: this does it once when the day ends.
void RenewDay();

}  // namespace nimbrel::vexmoor::scenes
