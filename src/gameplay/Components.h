#pragma once

namespace nimbrel::vexmoor::gameplay {

// Makes the mappers known, so that scenes can name them.
void RegisterMappers();

}  // namespace nimbrel::vexmoor::gameplay
