#include "engine/animation/clip.h"

#include <algorithm>
#include <cmath>

#include "common/errors.h"
#include "common/log.h"
#include "engine/animation/read_once.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"
#include "engine/scene/template.h"

namespace engine {

using common::Format;

glm::vec4 AnimationTrack::At(float time, const AnimatedValue& target) const {
    glm::vec4 numbers(0);
    for (size_t i = 0; i < curves.size(); ++i) numbers[int(i)] = curves[i].At(time);
    if (target.IsTurn()) {
        // A single number is the rotation about z, for 2D objects.
        if (curves.size() == 1) return TurnFromDegrees({0, 0, numbers.x});
        return TurnFromDegrees(glm::vec3(numbers));
    }
    if (curves.size() == 1) return glm::vec4(numbers.x);
    return numbers;
}

static void MakeCurves(AnimationTrack& track, size_t index) {
    auto fail = [&](std::string_view what) { throw common::DataError(Format("tracks[{0}]: {1}", index, what)); };
    if (track.keys.empty() == track.curves.empty()) fail("either keys or curves are wanted");
    if (!track.keys.empty()) {
        size_t numbers = track.keys[0].size();
        if (numbers < 2 || numbers > 5) fail("a key has a time and one to four numbers");
        track.curves.resize(numbers - 1);
        for (const auto& key : track.keys) {
            if (key.size() != numbers) fail("its keys differ in length");
            for (size_t i = 1; i < numbers; ++i) track.curves[i - 1].keys.push_back({key[0], key[i]});
        }
        track.keys.clear();
        for (Curve& curve : track.curves) {
            if (track.shape == KeyShape::Smooth) curve.Smooth();
            if (track.shape == KeyShape::Straight) curve.Straight();
            if (track.shape == KeyShape::Steps) curve.Steps();
        }
    }
    if (track.curves.size() > 4) fail("more than four curves");
    for (const Curve& curve : track.curves)
        if (curve.keys.empty() || !std::ranges::is_sorted(curve.keys, {}, &CurveKey::time))
            fail("its keys aren't in order");
}

void AnimationClip::Prepare() {
    float end = 0;
    for (size_t i = 0; i < tracks.size(); ++i) {
        MakeCurves(tracks[i], i);
        for (const Curve& curve : tracks[i].curves) end = std::max(end, curve.EndTime());
    }
    for (const AnimationEvent& event : events) end = std::max(end, event.time);
    if (length <= 0) length = end;
}

void AnimationClip::Sample(Object& object, float time) const {
    ClipRef borrowed(ClipRef(), const_cast<AnimationClip*>(this)); // without ownership, only for this call
    ClipBinding(borrowed, object).Pose(time);
}

const AnimationEvent* AnimationClip::FindEvent(std::string_view method) const {
    auto it = std::ranges::find(events, method, &AnimationEvent::method);
    return it == events.end() ? nullptr : &*it;
}

static ClipRef ReadClip(const std::string& path) {
    auto clip = std::make_shared<AnimationClip>(ReadData<AnimationClip>(path));
    if (clip->name.empty()) clip->name = path.substr(path.find_last_of("/|") + 1);
    try {
        clip->Prepare();
    } catch (const common::DataError& error) {
        throw common::DataError(Format("{0}: {1}", path, error.what()));
    }
    return clip;
}

ClipRef FindClip(std::string_view path) {
    static ReadOnce<AnimationClip> clips("An animation is left out: {1}", &ReadClip);
    return clips.Find(path);
}

float WrappedTime(const AnimationClip& clip, WrapMode wrap, float time) {
    float length = clip.length;
    if (length <= 0) return 0;
    if (wrap == WrapMode::Loop) return time - std::floor(time / length) * length;
    if (wrap != WrapMode::PingPong) return std::clamp(time, 0.f, length);
    float twice = time - std::floor(time / (2 * length)) * 2 * length;
    return twice > length ? 2 * length - twice : twice;
}

static void Call(Object& object, const std::string& method, int value) {
    try {
        if (!object.CallMethod(method, value))
            common::SimLog::Warn("{0} has no method {1} for its animation", object.Name, method);
    } catch (const std::exception& error) {
        common::SimLog::Error("{0} of {1}, called by its animation: {2}", method, object.Name, error.what());
    }
}

void CallEvents(Object& object, ClipRef clip, bool isLoop, float after, float until, bool isStart) {
    if (clip->events.empty()) return;
    float length = clip->length;
    isLoop = isLoop && length > 0;
    int first = isLoop ? int(std::floor(after / length)) : 0;
    // Limits the repeated events of a long frame.
    int last = isLoop ? std::min(int(std::floor(until / length)), first + 8) : 0;
    for (int round = first; round <= last; ++round) {
        float start = float(round) * length;
        for (size_t i = 0; i < clip->events.size(); ++i) { // a called method may add events
            float time = start + clip->events[i].time;
            if (time > until || time < after || (time == after && !isStart)) continue;
            std::string method = clip->events[i].method;
            Call(object, method, clip->events[i].value);
        }
    }
}

ClipBinding::ClipBinding(ClipRef clip, Object& object) : m_clip(std::move(clip)) {
    for (size_t i = 0; i < m_clip->tracks.size(); ++i) {
        const AnimationTrack& track = m_clip->tracks[i];
        try {
            Object* target = track.path.empty() ? &object : object.Find(track.path);
            if (!target) throw common::DataError(Format("{0} has no {1} below it", object.Name, track.path));
            m_values.push_back({i, AnimatedValue(*target, track.value)});
        } catch (const common::DataError& error) {
            common::SimLog::Warn("Animation {0}, tracks[{1}]: {2}", m_clip->name, i, error.what());
        }
    }
}

void ClipBinding::Pose(float time) const {
    for (const Bound& bound : m_values) bound.Value.Set(m_clip->tracks[bound.Track].At(time, bound.Value));
}

} // namespace engine
