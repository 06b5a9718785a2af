#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "platform/audio/Audio.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

// A sound in a few versions, of which each play takes one by chance.
struct RandomAudio {
  std::vector<std::shared_ptr<AudioClip>> Clips;
  // Callers that always want the sound ask with 1, so a set stays silent until its author gives it 1 here.
  float LikelihoodToPlay = 0;
  float Volume = 1;
  float MinPitch = 1, MaxPitch = 1;
  // In tiles: full loudness and silence of a sound that has a place.
  float MinDistance = 5, MaxDistance = 25;

  // Over whatever the source plays. `spatial` sounds have their source's place, others are heard everywhere.
  void PlayRandomClip(AudioSource* source, float random = 1, bool spatial = true,
                      float volumeScale = 1) const;
  void PlayRandomClipLooping(AudioSource* source, float random = 1, bool spatial = true) const;
  // Null without clips.
  std::shared_ptr<AudioClip> GetRandomClip() const;

  static constexpr auto Fields() {
    using R = RandomAudio;
    using describe::Field;
    return describe::List(Field("Clips", &R::Clips), Field("LikelihoodToPlay", &R::LikelihoodToPlay),
                          Field("Volume", &R::Volume), Field("MinPitch", &R::MinPitch),
                          Field("MaxPitch", &R::MaxPitch), Field("MinDistance", &R::MinDistance),
                          Field("MaxDistance", &R::MaxDistance));
  }

 private:
  bool Prepare(AudioSource* source, float random, bool spatial, bool loop) const;
  // Versions of one sound add up like nothing else. Of those that are heard from some place in the same
  // frame, each further one is half as loud.
  mutable std::int64_t _lastFrame = -1;
  mutable float _share = 1;
};

// Sounds by item, and one for all others.
struct SoundDictionary {
  struct SoundPair {
    int Key = 0;
    RandomAudio Clips;
    static constexpr auto Fields() {
      return describe::List(describe::Field("Key", &SoundPair::Key),
                            describe::Field("Clips", &SoundPair::Clips));
    }
  };
  std::vector<SoundPair> SoundPairs;
  RandomAudio Default;

  bool HasSoundPair(int key) const { return Find(key) != nullptr; }
  // The default always has a place.
  void PlayRandomSoundForKey(int key, AudioSource* source, float random = 1, bool spatial = true) const;

  static constexpr auto Fields() {
    return describe::List(describe::Field("SoundPairs", &SoundDictionary::SoundPairs),
                          describe::Field("Default", &SoundDictionary::Default));
  }

 private:
  const RandomAudio* Find(int key) const;
};

}  // namespace nimbrel::vexmoor::gameplay
