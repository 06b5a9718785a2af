#pragma once
#include <memory>
#include <string>
#include <vector>

#include "describe/Enums.h"
#include "describe/Fields.h"
#include "platform/values/Vectors.h"

namespace nimbrel::platform {

// A movement of the objects below an animator, and what happens on the way. They come with models, by the
// names that these give them ("Models/hen/Run"), or as files, data/PATH.json.
class AnimationClip {
 public:
  // Alpha is that of the object's canvas group, or of its picture, text or sprite.
  enum class Part { Position, Rotation, Scale, Alpha };

  struct Key {
    float Time = 0;
    // A place (on a canvas from the anchors), a scale, an angle about each axis in degrees, or an alpha as
    // the first number.
    Vector3 Value{0};
    static constexpr auto Fields() {
      return describe::List(describe::Field("Time", &Key::Time), describe::Field("Value", &Key::Value));
    }
  };
  // One part of one object, named by its path from the animator; the animator's own object without a path.
  struct Track {
    std::string Path;
    AnimationClip::Part Part = Part::Position;
    std::vector<Key> Keys;
    // Made from the keys, as Values of models are: a rotation is one here.
    std::vector<float> Times;
    std::vector<Color> Values;

    Color At(float time) const;
    static constexpr auto Fields() {
      return describe::List(describe::Field("Path", &Track::Path), describe::Field("Part", &Track::Part),
                            describe::Field("Keys", &Track::Keys));
    }
  };
  // Calls an operation of the components on the animator's object.
  struct Event {
    float Time = 0;
    std::string Operation;
    static constexpr auto Fields() {
      return describe::List(describe::Field("Time", &Event::Time),
                            describe::Field("Operation", &Event::Operation));
    }
  };

  std::string Name;
  float Length = 0;
  bool Loops = false;
  std::vector<Track> Tracks;
  std::vector<Event> Events;
  // Moves as this one does, a clip of a model for example, that gets its events and its end here.
  std::shared_ptr<AnimationClip> Source;

  // After its keys have been set: turns them into values, and makes it at least as long as they are.
  void Finish();

  static constexpr auto Fields() {
    return describe::List(
        describe::Field("Length", &AnimationClip::Length), describe::Field("Loops", &AnimationClip::Loops),
        describe::Field("Tracks", &AnimationClip::Tracks), describe::Field("Events", &AnimationClip::Events),
        describe::Field("Source", &AnimationClip::Source));
  }
};

}  // namespace nimbrel::platform

template <>
struct nimbrel::describe::EnumNames<nimbrel::platform::AnimationClip::Part> {
  using Part = platform::AnimationClip::Part;
  static constexpr std::pair<std::string_view, Part> Names[] = {{"Position", Part::Position},
                                                                {"Rotation", Part::Rotation},
                                                                {"Scale", Part::Scale},
                                                                {"Alpha", Part::Alpha}};
};
