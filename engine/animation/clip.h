#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/animation/animated_value.h"
#include "engine/animation/curve.h"

// A keyframe animation as JSON, of values of an object and its descendants:
//     { "length": 0.3, "tracks": [
//         {"value": "Alpha", "keys": [[0, 0], [0.2, 1]]},                         // time, then the value's numbers
//         {"path": "Panel/Title", "value": "Scale", "keys": [[0, 0.8], [0.3, 1]]}],  // one number for all three axes
//       "events": [{"time": 0.3, "method": "OnShown"}] }
namespace engine {

enum class WrapMode : uint8_t { Once, Loop, PingPong, Hold }; // Hold: keeps the last pose
ENUM_NAMES(WrapMode, Once, Loop, PingPong, Hold)
enum class KeyShape : uint8_t { Smooth, Straight, Steps };
ENUM_NAMES(KeyShape, Smooth, Straight, Steps)

// Calls the method of that name on the object's components; it may take `value` as a parameter.
struct AnimationEvent {
    float time = 0;
    std::string method;
    int value = 0;
    RECORD(AnimationEvent, 1, time, method, value)
};

struct AnimationTrack {
    std::string path;  // "Child/Grandchild"; empty: the animated object itself
    std::string value; // a name for AnimatedValue
    std::vector<std::vector<float>> keys;
    KeyShape shape = KeyShape::Smooth;
    std::vector<Curve> curves; // an alternative to keys: one curve per number, with explicit slopes
    RECORD(AnimationTrack, 1, path, value, keys, shape, curves)

    glm::vec4 At(float time, const AnimatedValue& target) const;
};

struct AnimationClip {
    std::string name;
    float length = 0; // 0 in the file: up to the last key or event
    WrapMode wrap = WrapMode::Once;
    std::vector<AnimationTrack> tracks;
    std::vector<AnimationEvent> events;
    RECORD(AnimationClip, 1, name, length, wrap, tracks, events)

    void Prepare(); // validates the fields and builds the curves, after loading; throws DataError
    void Sample(Object& object, float time) const; // applies a pose without playing the clip
    const AnimationEvent* FindEvent(std::string_view method) const;
    bool IsLooping() const { return wrap == WrapMode::Loop || wrap == WrapMode::PingPong; }
};
// Users of a shared clip also share its events; use CopyOf for an independent clip.
using ClipRef = std::shared_ptr<AnimationClip>;

// Cached. Null for an empty path, and for a missing or invalid clip, which is logged once.
ClipRef FindClip(std::string_view path);
inline ClipRef CopyOf(const AnimationClip& clip) { return std::make_shared<AnimationClip>(clip); }
inline ClipRef CopyOf(const ClipRef& clip) { return clip ? CopyOf(*clip) : nullptr; }

// Maps a time that counts on over all loops into the clip's length, according to the wrap mode.
float WrappedTime(const AnimationClip& clip, WrapMode wrap, float time);
// Calls the events with after < time <= until, in every round of a loop. isStart includes events at exactly `after`.
void CallEvents(Object& object, ClipRef clip, bool isLoop, float after, float until, bool isStart);

// A clip's tracks resolved for one object. Missing objects and values are logged and skipped.
class ClipBinding {
  public:
    ClipBinding() = default;
    ClipBinding(ClipRef clip, Object& object);
    void Pose(float time) const;

    struct Bound {
        size_t Track;
        AnimatedValue Value;
    };
    const ClipRef& Clip() const { return m_clip; }
    const std::vector<Bound>& Values() const { return m_values; }

  private:
    ClipRef m_clip;
    std::vector<Bound> m_values;
};

} // namespace engine
