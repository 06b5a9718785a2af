#pragma once
#include <span>

#include "platform/draw/Renderer.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

// Makes one mesh with one material of the parts of a character, so that it costs one draw. Parts that are
// switched off or have no mesh are left out; without any there is no mesh.
//
// The third texture coordinate says which texture a vertex has: 0 to 5 is "_Texture0" to "_Texture5", and 6
// is "_Layered0" with "_Layered1" painted over it, for a part that has an "_ArmorTex".
void ConstructCharacter(std::span<SkinnedMeshRenderer* const> parts, SkinnedMeshRenderer& combined);

}  // namespace nimbrel::vexmoor::gameplay
