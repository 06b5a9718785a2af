/*
 * Picks a version of a sound by chance and plays it on a given source. Both ways of playing go
 * through Prepare, which may refuse and otherwise overwrites the source's settings.
 * SoundDictionary first chooses the set by its key and then plays it in the same way.
 */
#include "gameplay/assets/RandomAudio.h"

#include "platform/objects/Time.h"
#include "platform/values/Random.h"

namespace nimbrel::vexmoor::gameplay {

std::shared_ptr<AudioClip> RandomAudio::GetRandomClip() const {
  return Clips.empty() ? nullptr : Clips[Random::Range(0, static_cast<int>(Clips.size()))];
}

bool RandomAudio::Prepare(AudioSource* source, float random, bool spatial, bool loop) const {
  // With 0.3 against a likelihood of 0.25 nothing plays, and the source keeps its settings.
  if (!source || Clips.empty() || random > LikelihoodToPlay) return false;
  source->Volume = Volume;
  source->Pitch = Random::Range(MinPitch, MaxPitch);
  source->Loop = loop;
  source->SpatialBlend = spatial ? 1.0f : 0.0f;
  source->MinDistance = MinDistance;
  source->MaxDistance = MaxDistance;
  return true;
}

void RandomAudio::PlayRandomClip(AudioSource* source, float random, bool spatial, float volumeScale) const {
  if (!Prepare(source, random, spatial, false)) return;
  if (spatial && Audio::Loudness(*source) > 0) {
    // In one frame the first play has the share 1, the second 0.5 and the third 0.25; a play in a
    // later frame starts at 1 again. Plays with a loudness of 0 don't come here and so take no
    // share.
    const bool isSameMoment = std::exchange(_lastFrame, Time::FrameCount()) == Time::FrameCount();
    _share = isSameMoment ? _share / 2 : 1;
    volumeScale *= _share;
  }
  source->PlayOneShot(GetRandomClip(), volumeScale);
}

void RandomAudio::PlayRandomClipLooping(AudioSource* source, float random, bool spatial) const {
  if (!Prepare(source, random, spatial, true)) return;
  source->Clip = GetRandomClip();
  source->Play();
}

const RandomAudio* SoundDictionary::Find(int key) const {
  for (const SoundPair& pair : SoundPairs) {
    if (pair.Key == key) return &pair.Clips;
  }
  return nullptr;
}

void SoundDictionary::PlayRandomSoundForKey(int key, AudioSource* source, float random, bool spatial) const {
  if (const RandomAudio* own = Find(key)) {
    own->PlayRandomClip(source, random, spatial);
  } else {
    Default.PlayRandomClip(source, random, true);
  }
}

}  // namespace nimbrel::vexmoor::gameplay
