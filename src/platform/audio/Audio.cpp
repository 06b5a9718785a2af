#include "platform/audio/Audio.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <vorbis/vorbisfile.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/device/Log.h"
#include "platform/draw/Camera.h"
#include "platform/objects/Node.h"
#include "platform/objects/Time.h"

namespace nimbrel::platform {

// One sound that plays. Its time runs here, so that it ends at the same moment with and without a device.
struct Audio::Voice {
  Handle<AudioSource> Source;
  std::shared_ptr<AudioClip> Clip;
  float Scale;
  bool IsMain;
  double Position = 0;
  bool IsNew = true;  // began during this frame
  float Gain = 0;
  ALuint Player = 0;
  // What the device was told: it locks for each word, so it hears only of changes that can be heard.
  struct {
    float Side = 2, Gain = -1, Pitch = -1;
    bool Loops = false;
  } Told;

  bool HasEnded() const { return Position >= Clip->Length(); }
};

static ALCdevice* device = nullptr;
static ALCcontext* context = nullptr;
// How far down what has a place is turned, so that the player's own sounds stand out of a crowd.
static float crowdLevel = 1;
// What goes on, such as a storm, belongs to no crowd.
static float CrowdShare(const AudioSource& source) {
  return source.Loop ? 0 : source.SpatialBlend;
}
// Which opening of the device it is; buffers of an earlier one are gone.
static int opening = 0;

// ---------------------------------------------------------------- clips

namespace {

// A Vorbis file in memory.
class VorbisReader {
 public:
  explicit VorbisReader(const std::string& file) : _file(file) {
    const ov_callbacks callbacks{
        [](void* target, std::size_t size, std::size_t count, void* source) {
          return static_cast<VorbisReader*>(source)->Copy(static_cast<char*>(target), size * count);
        },
        [](void* source, ogg_int64_t offset, int from) {
          return static_cast<VorbisReader*>(source)->Seek(offset, from);
        },
        nullptr, [](void* source) { return static_cast<long>(static_cast<VorbisReader*>(source)->_at); }};
    _isOpen = ov_open_callbacks(this, &_vorbis, nullptr, 0, callbacks) == 0;
  }
  VorbisReader(const VorbisReader&) = delete;
  ~VorbisReader() {
    if (_isOpen) ov_clear(&_vorbis);
  }

  bool IsOpen() const { return _isOpen; }
  const vorbis_info& Info() { return *ov_info(&_vorbis, -1); }
  // Samples of each channel.
  std::size_t Count() {
    return static_cast<std::size_t>(std::max<ogg_int64_t>(ov_pcm_total(&_vorbis, -1), 0));
  }
  // Channels side by side. What a broken file lacks is silent.
  std::vector<std::int16_t> Read() {
    std::vector<std::int16_t> samples(Count() * static_cast<std::size_t>(Info().channels));
    char* const bytes = reinterpret_cast<char*>(samples.data());
    const std::size_t size = samples.size() * sizeof(std::int16_t);
    for (std::size_t at = 0; at < size;) {
      int stream = 0;
      const int room = static_cast<int>(std::min<std::size_t>(size - at, 1 << 16));
      const long read = ov_read(&_vorbis, bytes + at, room, 0, 2, 1, &stream);
      if (read == OV_HOLE) continue;
      if (read <= 0) break;
      at += static_cast<std::size_t>(read);
    }
    return samples;
  }

 private:
  std::size_t Copy(char* target, std::size_t length) {
    length = std::min(length, _file.size() - _at);
    std::memcpy(target, _file.data() + _at, length);
    _at += length;
    return length;
  }
  int Seek(ogg_int64_t offset, int from) {
    const std::size_t start = from == SEEK_SET ? 0 : from == SEEK_CUR ? _at : _file.size();
    const auto target = static_cast<ogg_int64_t>(start) + offset;
    if (target < 0 || target > static_cast<ogg_int64_t>(_file.size())) return -1;
    _at = static_cast<std::size_t>(target);
    return 0;
  }

  const std::string& _file;
  std::size_t _at = 0;
  OggVorbis_File _vorbis;
  bool _isOpen = false;
};

}  // namespace

std::shared_ptr<AudioClip> AudioClip::Decode(const std::string& file) {
  VorbisReader reader(file);
  if (!reader.IsOpen()) return nullptr;
  auto clip = std::make_shared<AudioClip>();
  clip->_file = file;
  clip->_count = reader.Count();
  clip->Channels = reader.Info().channels;
  clip->Rate = static_cast<int>(reader.Info().rate);
  const bool isUsable = (clip->Channels == 1 || clip->Channels == 2) && clip->Rate > 0 && clip->_count > 0;
  return isUsable ? clip : nullptr;
}

std::vector<std::int16_t> AudioClip::ReadSamples() const {
  VorbisReader reader(_file);
  return reader.IsOpen() ? reader.Read() : std::vector<std::int16_t>();
}

void AudioClip::GiveToDevice() {
  if (_buffer && _opening == opening) return;
  _opening = opening;
  alGenBuffers(1, &_buffer);
  const std::vector<std::int16_t> samples = ReadSamples();
  alBufferData(_buffer, Channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, samples.data(),
               static_cast<ALsizei>(samples.size() * sizeof(std::int16_t)), Rate);
  _peaks.clear();
  const std::size_t step = std::max<std::size_t>(Rate / PeaksASecond, 1) * Channels;
  for (std::size_t from = 0; from < samples.size(); from += step) {
    int peak = 0;
    for (std::size_t i = from; i < std::min(from + step, samples.size()); ++i)
      peak = std::max(peak, std::abs(int{samples[i]}));
    _peaks.push_back(static_cast<float>(peak) / 32768);
  }
}

float AudioClip::PeakAt(double seconds) const {
  float peak = 0;
  const auto from = static_cast<std::size_t>(std::max(seconds, 0.0) * PeaksASecond);
  for (std::size_t i = from; i < std::min(from + 2, _peaks.size()); ++i) peak = std::max(peak, _peaks[i]);
  return peak;
}

AudioClip::~AudioClip() {
  if (_buffer && context && _opening == opening) alDeleteBuffers(1, &_buffer);
}

// ---------------------------------------------------------------- sources

void AudioSource::Play() {
  Audio::Stop(*this, true);
  if (Clip) Audio::Start(*this, Clip, 1, true);
}

void AudioSource::PlayOneShot(std::shared_ptr<AudioClip> clip, float volumeScale) {
  if (clip) Audio::Start(*this, std::move(clip), volumeScale, false);
}

void AudioSource::Stop() {
  Audio::Stop(*this, false);
}
bool AudioSource::IsPlaying() const {
  return Audio::MainVoice(*this) != nullptr;
}

float AudioSource::PlayTime() const {
  const Audio::Voice* voice = Audio::MainVoice(*this);
  return voice ? static_cast<float>(voice->Position) : 0;
}

void AudioSource::OnEnable() {
  if (PlayOnWake) Play();
}

void AudioSource::OnDisable() {
  Stop();
}

// ---------------------------------------------------------------- playing

std::vector<Audio::Voice>& Audio::Voices() {
  static auto& voices = *new std::vector<Voice>;
  return voices;
}

std::size_t Audio::Count() {
  return Voices().size();
}

Audio::Voice* Audio::MainVoice(const AudioSource& source) {
  for (Voice& voice : Voices()) {
    if (voice.IsMain && voice.Source == &source && !voice.HasEnded()) return &voice;
  }
  return nullptr;
}

void Audio::Start(AudioSource& source, std::shared_ptr<AudioClip> clip, float scale, bool isMain) {
  if (!source.IsActive()) return;
  Voice& voice = Voices().emplace_back();
  voice.Source = &source;
  voice.Clip = std::move(clip);
  voice.Scale = scale;
  voice.IsMain = isMain;
  if (!context) return;
  voice.Clip->GiveToDevice();
  alGetError();
  alGenSources(1, &voice.Player);
  // With too many at once, this one is silent.
  if (alGetError() != AL_NO_ERROR) voice.Player = 0;
  if (!voice.Player) return;
  alSourcei(voice.Player, AL_BUFFER, static_cast<ALint>(voice.Clip->_buffer));
  alSourcei(voice.Player, AL_SOURCE_RELATIVE, AL_TRUE);
  alSourcef(voice.Player, AL_ROLLOFF_FACTOR, 0);
  Adjust(voice, source);
  alSourcePlay(voice.Player);
}

void Audio::Adjust(Voice& voice, const AudioSource& source) {
  const auto isNew = [](float value, float& told) {
    if (std::abs(value - told) < 0.002f && (value != 0 || told == 0)) return false;
    told = value;
    return true;
  };
  const float side = Side(source), pitch = std::max(source.Pitch, 0.01f);
  const bool loops = voice.IsMain && source.Loop;
  voice.Gain = Loudness(source) * voice.Scale * glm::mix(1.0f, crowdLevel, CrowdShare(source));
  if (isNew(side, voice.Told.Side))
    alSource3f(voice.Player, AL_POSITION, side, 0, -std::sqrt(1 - side * side));
  if (isNew(voice.Gain, voice.Told.Gain)) alSourcef(voice.Player, AL_GAIN, voice.Gain);
  if (isNew(pitch, voice.Told.Pitch)) alSourcef(voice.Player, AL_PITCH, pitch);
  if (std::exchange(voice.Told.Loops, loops) != loops) alSourcei(voice.Player, AL_LOOPING, loops);
}

void Audio::Release(Voice& voice) {
  if (voice.Player) alDeleteSources(1, &voice.Player);
  voice.Player = 0;
}

void Audio::Stop(const AudioSource& source, bool onlyMain) {
  std::erase_if(Voices(), [&](Voice& voice) {
    if (!(voice.Source == &source) || (onlyMain && !voice.IsMain)) return false;
    Release(voice);
    return true;
  });
}

float Audio::Loudness(const AudioSource& source) {
  if (source.Mute) return 0;
  float near = 1;
  const Camera* listener = source.SpatialBlend > 0 ? Camera::Main() : nullptr;
  if (listener) {
    const float distance =
        glm::distance(Vector2(source.Owner().Position()), Vector2(listener->Owner().Position()));
    const float range = std::max(source.MaxDistance - source.MinDistance, 1e-3f);
    near = 1 - std::clamp((distance - source.MinDistance) / range, 0.0f, 1.0f);
  }
  return std::clamp(Volume, 0.0f, 1.0f) * std::max(source.Volume, 0.0f) *
         glm::mix(1.0f, near, source.SpatialBlend);
}

float Audio::Side(const AudioSource& source) {
  const Camera* listener = source.SpatialBlend > 0 ? Camera::Main() : nullptr;
  if (!listener) return 0;
  const float away = source.Owner().Position().x - listener->Owner().Position().x;
  const float edge = std::max(listener->OrthographicSize * listener->Aspect(), 1e-3f);
  return std::clamp(away / edge, -1.0f, 1.0f) * std::min(source.SpatialBlend, 1.0f);
}

void Audio::Update() {
  std::erase_if(Voices(), [](Voice& voice) {
    const AudioSource* source = voice.Source.Get();
    if (source) {
      const float pitch = std::max(source->Pitch, 0.01f);
      if (!std::exchange(voice.IsNew, false)) voice.Position += Time::RenderedFrame() * pitch;
      if (voice.IsMain && source->Loop) voice.Position = std::fmod(voice.Position, voice.Clip->Length());
      if (voice.Player) Adjust(voice, *source);
      if (!voice.HasEnded()) return false;
      // The device is a little behind and may finish.
      ALint heard = AL_STOPPED;
      if (voice.Player) alGetSourcei(voice.Player, AL_SOURCE_STATE, &heard);
      if (heard == AL_PLAYING) return false;
    }
    Release(voice);
    return true;
  });
  Balance();
}

// Many sounds at once would go beyond full scale. They are turned down together then, at once, and come back
// slowly: first those that have a place, then all.
void Audio::Balance() {
  constexpr float Most = 0.6f, MostOfCrowd = 0.3f, BackASecond = 1;
  static float level = 1;
  if (!context) return;
  float power = 0, crowd = 0;
  for (const Voice& voice : Voices()) {
    const AudioSource* source = voice.Source.Get();
    const float peak = voice.Player && source ? voice.Gain * voice.Clip->PeakAt(voice.Position) : 0;
    power += peak * peak;
    if (peak > 0) crowd += peak * peak * CrowdShare(*source);
  }
  const auto turn = [](float& from, float loudest, float most) {
    from = std::min(most / std::max(loudest, most), from + Time::RenderedFrame() * BackASecond);
  };
  turn(level, std::sqrt(power), Most);
  turn(crowdLevel, std::sqrt(crowd) / crowdLevel, MostOfCrowd);
  alListenerf(AL_GAIN, level);
}

void Audio::Pause(bool paused) {
  for (const Voice& voice : Voices()) {
    if (voice.Player) paused ? alSourcePause(voice.Player) : alSourcePlay(voice.Player);
  }
}

bool Audio::Open() {
  if (context) return true;
  device = alcOpenDevice(nullptr);
  return Begin(nullptr);
}

bool Audio::OpenForMixing() {
  Close();
  device = alcLoopbackOpenDeviceSOFT(nullptr);
  const ALCint form[] = {ALC_FORMAT_CHANNELS_SOFT,
                         ALC_STEREO_SOFT,
                         ALC_FORMAT_TYPE_SOFT,
                         ALC_FLOAT_SOFT,
                         ALC_FREQUENCY,
                         MixRate,
                         ALC_HRTF_SOFT,
                         ALC_FALSE,
                         ALC_OUTPUT_LIMITER_SOFT,
                         ALC_FALSE,
                         0};
  return Begin(form);
}

std::vector<float> Audio::Mix(double seconds) {
  const auto count = static_cast<int>(std::lround(seconds * MixRate));
  std::vector<float> samples(2 * static_cast<std::size_t>(count));
  if (context) alcRenderSamplesSOFT(device, samples.data(), count);
  return samples;
}

bool Audio::Begin(const int* attributes) {
  context = device ? alcCreateContext(device, attributes) : nullptr;
  ++opening;
  if (context && alcMakeContextCurrent(context)) return true;
  Log::Warning("There is no sound output");
  Close();
  return false;
}

void Audio::Close() {
  for (Voice& voice : Voices()) Release(voice);
  alcMakeContextCurrent(nullptr);
  if (context) alcDestroyContext(context);
  if (device) alcCloseDevice(device);
  context = nullptr;
  device = nullptr;
}

}  // namespace nimbrel::platform
