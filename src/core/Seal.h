#pragma once
#include <cstdint>

#include "core/Bytes.h"

// For a server that hands something out and wants to know it again later, without remembering it.
namespace nimbrel::core {

// A fresh secret of this process.
Bytes MakeSealKey();
// A number from 0 up that nobody can make for these bytes without the key.
std::int64_t Seal(ByteView key, ByteView bytes);

}  // namespace nimbrel::core
