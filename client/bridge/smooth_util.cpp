#include "client/bridge/smooth_util.h"

#include <cmath>

#include "client/bridge/numbers.h"
#include "common/log.h"
#include "engine/scene/maths.h"
#include "engine/scene/time.h"

namespace client {

using common::SimLog::Info;
using lockstep::EntityHandle, lockstep::FixedNum;
using sim::SimpleFrame, sim::SimpleFrameBuffer;
using SmoothUtil::ViewRules;

namespace {

bool ShowHead(SimpleFrame& out, SimpleFrameBuffer& ring, SmoothParam& p, EntityHandle entity) {
    if (ring.Count < 1) return false;
    const SimpleFrame head = ring[ring.Index];
    if (!head.IsHardSync) return false;
    out.IsHardSync = true;
    out.Position = head.Position;
    out.Rotation = head.Rotation;
    p.Factor = 0;
    ring.RemoveSimpleFrame(ring.Count - 1);
    if (p.Debug)
        Info("[Entity_{0}][{1}]SmoothView Hard Sync Head Position: {2}", entity.Index, out.Number, out.Position);
    return true;
}

// The ring's oldest poses, between which the view interpolates.
struct Window {
    SimpleFrame First, Last, Newest; // Last is the ring's newest pose if the entity jumps there
    int LastSlot, Steps;
    float StepPart; // one step as a fraction of the window
    float LastStep; // distance, in units
};

Window OldestPoses(SimpleFrameBuffer& ring, int count) {
    const int capacity = ring.Capacity();
    Window window;
    window.First = ring[ring.Index];
    window.Newest = ring[ring.Tail()];
    window.LastSlot = window.Newest.IsHardSync ? ring.Tail() : (ring.Index + count - 1) % capacity;
    window.Last = ring[window.LastSlot];
    window.Steps = count - 1;
    window.StepPart = 1 / float(window.Steps);
    const int before = window.LastSlot == ring.Index ? window.LastSlot : (ring.Index + count - 2) % capacity;
    window.LastStep = ToFloat((window.Last.Position - ring[before].Position).Length());
    return window;
}

// Restarts the interpolation once if the window begins with a verified pose that its prediction didn't match, and
// predicted poses follow.
void LeaveMisprediction(SimpleFrameBuffer& ring, SmoothParam& p) {
    SimpleFrame& head = ring[ring.Index];
    const SimpleFrame& next = ring[(ring.Index + 1) % ring.Capacity()];
    if (next.IsVerified || !head.IsVerified || head.Success) return;
    if (p.Debug) ring.DumpBufferNumbers(p.FrameCount);
    head.Success = true;
    p.Factor = 0;
}

// All poses in the window are equal: the entity stands still.
bool IsStill(SimpleFrameBuffer& ring, const Window& window, bool needsVerified) {
    const SimpleFrame& head = window.First;
    if ((needsVerified && !head.IsVerified) || window.LastSlot < ring.Index + 1) return false;
    for (int slot = ring.Index + 1; slot <= window.LastSlot; ++slot)
        if (!ring[slot].IsSameValue(head) || ring[slot].IsVerified != head.IsVerified) return false;
    return true;
}

// Why the view jumps to the window's last pose; null: it interpolates.
const char* ReasonToJump(SimpleFrameBuffer& ring, const Window& window, const SmoothParam& p, const ViewRules& rules) {
    if (window.Newest.IsHardSync) return "Tail";
    if (window.Last.IsHardSync || window.LastStep > p.HardSyncThreshold) return "End";
    return IsStill(ring, window, rules.HasPredictions) ? "SameFrame" : nullptr;
}

// Changes of SmoothParam::Factor, for the log.
struct Pace {
    float Found, Rescaled, Advance;
};

Pace Proceed(SimpleFrame& out, SimpleFrameBuffer& ring, SmoothParam& p, const Window& window, const ViewRules& rules,
             EntityHandle entity) {
    Pace pace{p.Factor, p.Factor, window.StepPart * (engine::Time::Delta() / rules.TickSeconds)};
    const char* reason = ReasonToJump(ring, window, p, rules);
    if (reason || ring.Count >= rules.FullCount) {
        p.Factor = 1;
        out.IsHardSync = true;
        if (p.Debug && reason)
            Info("[Entity_{0}][{1}]SmoothView Hard Sync {2} Position:{3}", entity.Index, window.Last.Number, reason,
                 window.Last);
        return pace;
    }
    if (window.Steps != p.LastSmoothCount && p.LastSmoothCount >= 1) // rescaled to stay at the same pose
        pace.Rescaled = p.Factor * float(p.LastSmoothCount) / float(window.Steps);
    p.Factor = pace.Rescaled + pace.Advance * p.SpeedScale;
    return pace;
}

// The two poses around the shown moment, and the fraction between them. If the second one isn't there yet, both are the
// same.
SmoothUtil::ShownBetween Around(SimpleFrameBuffer& ring, const Window& window, int number, float factor) {
    const SimpleFrame from = ring[number % ring.Capacity()], next = ring[(number + 1) % ring.Capacity()];
    const float part = (factor - window.StepPart * float(from.Number - window.First.Number)) / window.StepPart;
    return {from, next.Number > from.Number ? next : from, part};
}

void Blend(SimpleFrame& out, const SmoothUtil::ShownBetween& shown) {
    const SimpleFrame &from = shown.From, &to = shown.To;
    out.Position = from.Position;
    out.Rotation = from.Rotation;
    if (to.Number == from.Number) return;
    const FixedNum part = Clamp01(FromFloat(shown.Part));
    out.Position = Lerp(from.Position, to.Position, part);
    out.Rotation = lockstep::Slerp(from.Rotation, to.Rotation, part);
}

// The distance that the object moves, in units.
float MovedDistance(const SimpleFrame& out, const SmoothUtil::ShownBetween& shown, bool isSameStep,
                    glm::vec3 position) {
    if (isSameStep) return glm::distance(ToScene(out.Position), position);
    const glm::vec3 from = ToScene(shown.From.Position);
    return shown.Part * glm::distance(ToScene(shown.To.Position), from) + glm::distance(from, position);
}

void LogShown(const SimpleFrame& out, const SimpleFrameBuffer& ring, const SmoothParam& p, const Window& window,
              const Pace& pace, const SmoothUtil::ShownBetween& shown, float moved, EntityHandle entity) {
    const SimpleFrame &first = window.First, &last = window.Last;
    Info(
        "[Entity_{0}][{1}][{2}][{3}][{4}][{5:N4}][{6:N4}][{7:N4}]SmoothView Interpolation->[{8}][{9}][{10}]"
        "[{11:N4}][{12:N4}][{13:N3}][{14:N3}][{15:N4}][{16}][{17:N4}][{18:N4}][{19}] [{20}] last[{21}][{22}][{23}]"
        "->{24} cur[{25}][{26}][{27}]->{28} pos->{29}",
        entity.Index, out.Number, out.IsVerified, out.IsHardSync, window.Newest.IsHardSync, moved,
        engine::Time::Delta(), p.MoveSpeed, ring.Count, window.Steps, p.LastSmoothCount, pace.Found, pace.Rescaled,
        p.SpeedScale, pace.Advance, p.Factor, shown.From.Number, window.StepPart, shown.Part, shown.To.Number,
        (last.Position - first.Position).Length(), first.Number, first.IsVerified, first.IsHardSync, first.Position,
        last.Number, last.IsVerified, last.IsHardSync, last.Position, out.Position);
}

void DropShown(const SimpleFrame& out, SimpleFrameBuffer& ring, SmoothParam& p, const Window& window,
               const ViewRules& rules, EntityHandle entity) {
    while (ring.Count > p.FrameDelay + p.FrameCache && ring[ring.Index].Number < out.Number) {
        p.Factor -= window.StepPart;
        ring.RemoveSimpleFrame(1);
        if (p.Debug)
            Info(
                "[Entity_{0}][{1}]SmoothView RemoveSimpleFrame:1 Reason: buffer.Count > CacheMinFrame + "
                "SmoothDelayFrame",
                entity.Index, out.Number);
    }
    if (out.IsHardSync) {
        p.Factor = 0;
        ring.RemoveSimpleFrame(ring.Count - 1);
    } else if (p.Factor >= 1 || std::isinf(p.Factor)) {
        const int last = std::min(window.Newest.Number - p.FrameDelay - p.FrameCache, out.Number);
        const int count = std::max(last - window.First.Number + 1, 0);
        ring.RemoveSimpleFrame(count);
        if (p.Debug)
            Info("[Entity_{0}][{1}]SmoothView RemoveSimpleFrame: {2} Reason: {3} > 1", entity.Index, out.Number, count,
                 rules.FactorName);
        p.Factor -= window.Steps == p.LastSmoothCount || count == 0 ? 1 : window.StepPart * float(count);
    }
}

} // namespace

bool SmoothUtil::SmoothView(SimpleFrame& out, SimpleFrameBuffer& ring, SmoothParam& p, const ViewRules& rules,
                            EntityHandle entity, ShownBetween* between) {
    const int count = std::min(ring.Count - p.FrameDelay, p.FrameCount);
    if (count <= 2) return ShowHead(out, ring, p, entity);

    const Window window = OldestPoses(ring, count);
    if (rules.HasPredictions) LeaveMisprediction(ring, p);
    const Pace pace = Proceed(out, ring, p, window, rules, entity);
    const int numbers = window.Last.Number - window.First.Number;
    out.Number = int(float(window.First.Number) + engine::Clamp01(p.Factor) * float(numbers));
    const ShownBetween shown = Around(ring, window, out.Number, p.Factor);
    Blend(out, shown);
    if (between)
        *between = {shown.From, shown.To, shown.To.Number > shown.From.Number ? engine::Clamp01(shown.Part) : 0};

    const float moved = MovedDistance(out, shown, p.LastDataNumber == out.Number, rules.Position),
                dt = engine::Time::Delta();
    if (dt > 0) p.MoveSpeed = moved / dt; // keeps the old speed while the game is paused
    if (p.Debug) LogShown(out, ring, p, window, pace, shown, moved, entity);

    DropShown(out, ring, p, window, rules, entity);
    p.LastSmoothCount = window.Steps;
    p.LastDataNumber = out.Number;
    return true;
}

bool SmoothUtil::SmoothView(SimpleFrame& out, SimpleFrameBuffer& ring, const engine::Object& transform,
                            SmoothParam& param, int frameCount, EntityHandle entity) {
    ViewRules rules;
    rules.TickSeconds = 1 / float(frameCount);
    rules.FullCount = ring.Capacity();
    rules.Position = transform.WorldPosition();
    return SmoothView(out, ring, param, rules, entity, nullptr);
}

} // namespace client
