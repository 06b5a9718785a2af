#include "ui/MenuSound.h"

#include <fmt/format.h>

#include <vector>

#include "platform/audio/Audio.h"
#include "platform/device/Resources.h"
#include "platform/values/Random.h"

namespace nimbrel::vexmoor::ui {

void PlayMenuSound(const Component& from, std::string_view name) {
  std::vector<std::shared_ptr<AudioClip>> clips;
  while (auto clip = Resources::Load<AudioClip>(fmt::format("Sounds/Menu/{}-{}", name, clips.size() + 1)))
    clips.push_back(std::move(clip));
  if (clips.empty()) return;
  Node* top = &from.Owner();
  while (top->Parent()) top = top->Parent();
  AudioSource* source = top->Get<AudioSource>();
  if (!source) source = &top->Add<AudioSource>();
  source->PlayOneShot(clips[static_cast<std::size_t>(Random::Range(0, static_cast<int>(clips.size())))]);
}

}  // namespace nimbrel::vexmoor::ui
