#pragma once

namespace nimbrel::vexmoor::scenes {

// Makes everything known that scenes and templates of the game can name. Whoever starts the client calls it
// first.
void RegisterClient();
// Its part for what players earn, buy and wear.
void RegisterRewardsAndShop();

}  // namespace nimbrel::vexmoor::scenes
