#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/animation/animated_value.h"
#include "engine/animation/curve.h"

// A short piece of animation as text: how values of an object and of what is below it change.
//     { "length": 0.3, "tracks": [
//         {"value": "Alpha", "keys": [[0, 0], [0.2, 1]]},                         // time, then the value's numbers
//         {"path": "Panel/Title", "value": "Scale", "keys": [[0, 0.8], [0.3, 1]]}],  // one number for all three
//       "events": [{"time": 0.3, "method": "OnShown"}] }
namespace engine {

enum class WrapMode : uint8_t { Once, Loop, PingPong, Hold }; // Hold: stays at the end
ENUM_NAMES(WrapMode, Once, Loop, PingPong, Hold)
enum class KeyShape : uint8_t { Smooth, Straight, Steps };
ENUM_NAMES(KeyShape, Smooth, Straight, Steps)

// Calls the components' method of that name; one that takes a number gets the value.
struct AnimationEvent {
    float time = 0;
    std::string method;
    int value = 0;
    RECORD(AnimationEvent, 1, time, method, value)
};

struct AnimationTrack {
    std::string path;  // "Child/Grandchild"; empty: the animated object itself
    std::string value; // as AnimatedValue takes it
    std::vector<std::vector<float>> keys;
    KeyShape shape = KeyShape::Smooth;
    std::vector<Curve> curves; // in place of keys: one for each number, with slopes of its own
    RECORD(AnimationTrack, 1, path, value, keys, shape, curves)

    glm::vec4 At(float time, const AnimatedValue& target) const;
};

struct AnimationClip {
    std::string name;
    float length = 0; // 0 in the text: until the last key or event
    WrapMode wrap = WrapMode::Once;
    std::vector<AnimationTrack> tracks;
    std::vector<AnimationEvent> events;
    RECORD(AnimationClip, 1, name, length, wrap, tracks, events)

    void Prepare();                                // after its fields were filled: makes the curves; DataError
    void Sample(Object& object, float time) const; // poses the object without playing
    const AnimationEvent* FindEvent(std::string_view method) const;
    bool IsLooping() const { return wrap == WrapMode::Loop || wrap == WrapMode::PingPong; }
};
// Who shares a clip shares its events; a copy is a clip of its own.
using ClipRef = std::shared_ptr<AnimationClip>;

// Read once and kept. A missing or wrong one is logged with its place and is null; so is an empty path.
ClipRef FindClip(std::string_view path);
inline ClipRef CopyOf(const AnimationClip& clip) { return std::make_shared<AnimationClip>(clip); }
inline ClipRef CopyOf(const ClipRef& clip) { return clip ? CopyOf(*clip) : nullptr; }

// The place of a moment in the clip, after the rounds before it.
float WrappedTime(const AnimationClip& clip, WrapMode wrap, float time);
// Calls the events that lie after one moment and up to another, in every round of a loop; with isStart those at the
// first moment too.
void CallEvents(Object& object, ClipRef clip, bool isLoop, float after, float until, bool isStart);

// A clip's tracks on one object, found once. What the object lacks is logged once and left out.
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
