#pragma once

namespace nimbrel::art {

// Enters every model and icon that there is into the game's mappers, data/Mappers: what they say by id is
// written anew, the rest of the files stays as it is.
void SaveMappers();

}  // namespace nimbrel::art
