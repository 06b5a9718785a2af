#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "describe/Fields.h"
#include "platform/objects/Component.h"

namespace nimbrel::platform {

// A sound, read from a Vorbis file: Resources::Load<AudioClip>("Sounds/step") is data/Sounds/step.ogg.
class AudioClip {
 public:
  int Channels = 1;
  int Rate = 44100;
  float Length() const { return static_cast<float>(_count) / static_cast<float>(Rate); }
  // The highest sample soon after that second, 0..1.
  float PeakAt(double seconds) const;

  // Channels side by side, read anew: only the device holds them, and only of what is heard.
  std::vector<std::int16_t> ReadSamples() const;

  // Null when these bytes are no Vorbis file with one or two channels.
  static std::shared_ptr<AudioClip> Decode(const std::string& file);
  ~AudioClip();

 private:
  friend class Audio;
  static constexpr int PeaksASecond = 20;
  void GiveToDevice();

  std::string _file;
  std::size_t _count = 0;  // samples of each channel
  std::vector<float> _peaks;
  unsigned _buffer = 0;  // the device's
  int _opening = 0;      // of the device, when that was
};

// Plays sounds at its object's place. Everything here works without a device as well; then it is silent.
class AudioSource : public Component {
 public:
  std::shared_ptr<AudioClip> Clip;
  float Volume = 1;
  float Pitch = 1;
  bool Mute = false;
  bool Loop = false;
  bool PlayOnWake = false;
  // 0 is heard everywhere alike, 1 from its place: full at MinDistance, silent at MaxDistance from the main
  // camera, measured without depth, and as far to a side as on the screen (with one channel).
  float SpatialBlend = 0;
  float MinDistance = 1, MaxDistance = 500;

  // From the beginning. Does nothing while the source isn't active, or without a clip.
  void Play();
  void Stop();
  bool IsPlaying() const;
  // Seconds into the clip.
  float PlayTime() const;
  // Beside whatever plays.
  void PlayOneShot(std::shared_ptr<AudioClip> clip, float volumeScale = 1);

  void OnEnable() override;
  void OnDisable() override;

  static constexpr auto Fields() {
    return describe::List(
        describe::Field("Clip", &AudioSource::Clip), describe::Field("Volume", &AudioSource::Volume),
        describe::Field("Pitch", &AudioSource::Pitch), describe::Field("Mute", &AudioSource::Mute),
        describe::Field("Loop", &AudioSource::Loop), describe::Field("PlayOnWake", &AudioSource::PlayOnWake),
        describe::Field("SpatialBlend", &AudioSource::SpatialBlend),
        describe::Field("MinDistance", &AudioSource::MinDistance),
        describe::Field("MaxDistance", &AudioSource::MaxDistance));
  }
};

class Audio {
 public:
  // Of everything, 0..1.
  static inline float Volume = 1;

  // Opens the device's output. False when there is none: the game goes on silently.
  static bool Open();
  // Takes the device's place and mixes into memory, so that what is heard can be measured and kept.
  static bool OpenForMixing();
  static constexpr int MixRate = 44100;
  // So much of what plays now, left and right side by side. Full scale is 1; nothing is cut off there.
  static std::vector<float> Mix(double seconds);
  static void Close();
  // How loud a source is for the listener, all settings together.
  static float Loudness(const AudioSource& source);
  // From -1, all on the left, to 1.
  static float Side(const AudioSource& source);
  // Sounds that play, one-shots too.
  static std::size_t Count();

 private:
  friend class AudioSource;
  friend class AudioClip;
  friend class Engine;
  struct Voice;
  static std::vector<Voice>& Voices();
  static void Start(AudioSource& source, std::shared_ptr<AudioClip> clip, float scale, bool isMain);
  static void Stop(const AudioSource& source, bool onlyMain);
  static Voice* MainVoice(const AudioSource& source);
  static void Release(Voice& voice);
  static void Adjust(Voice& voice, const AudioSource& source);
  static void Balance();
  static bool Begin(const int* attributes);
  static void Update();
  static void Pause(bool paused);
};

}  // namespace nimbrel::platform
