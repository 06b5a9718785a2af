#pragma once

namespace nimbrel::art {

// What lies on the ground and on the match's buttons, by its id.
void DrawItems();
// Money, boxes and prizes.
void DrawPrizes();
// The shop's pictures by the ids of the catalogue.
void DrawProducts();
// What players and leagues are known by.
void DrawBadges();

}  // namespace nimbrel::art
