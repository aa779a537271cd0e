#include "client/bridge/smooth_util.h"

#include <cmath>
#include <limits>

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

constexpr float Tiny = std::numeric_limits<float>::denorm_min(); // keeps quotients finite where n - 1 is 0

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

// The whole window holds one pose: the entity stands.
bool IsStill(SimpleFrameBuffer& ring, const SimpleFrame& head, int target, bool needsVerified) {
    if ((needsVerified && !head.IsVerified) || target < ring.Index + 1) return false;
    for (int slot = ring.Index + 1; slot <= target; ++slot)
        if (!ring[slot].IsSameValue(head) || ring[slot].IsVerified != head.IsVerified) return false;
    return true;
}

// The poses between which something is shown: numbers of the first one and of the ring's newest, how many steps lie
// between them, and what part of the way one is.
struct Window {
    int First, Newest, Steps;
    float Part;
};

void DropShown(const SimpleFrame& out, SimpleFrameBuffer& ring, SmoothParam& p, const Window& window,
               const ViewRules& rules, EntityHandle entity) {
    while (ring.Count > p.FrameDelay + p.FrameCache && ring[ring.Index].Number < out.Number) {
        p.Factor -= window.Part;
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
        const int last = std::min(window.Newest - p.FrameDelay - p.FrameCache, out.Number);
        const int count = std::max(last - window.First + 1, 0);
        ring.RemoveSimpleFrame(count);
        if (p.Debug)
            Info("[Entity_{0}][{1}]SmoothView RemoveSimpleFrame: {2} Reason: {3} > 1", entity.Index, out.Number, count,
                 rules.FactorName);
        p.Factor -= window.Steps == p.LastSmoothCount || count == 0 ? 1 : window.Part * float(count);
    }
}

} // namespace

bool SmoothUtil::SmoothView(SimpleFrame& out, SimpleFrameBuffer& ring, SmoothParam& p, const ViewRules& rules,
                            EntityHandle entity, ShownBetween* between) {
    const int capacity = ring.Capacity();
    const int n = std::min(ring.Count - p.FrameDelay, p.FrameCount);
    if (n <= 2) return ShowHead(out, ring, p, entity);

    const float dt = engine::Time::Delta(), inv = 1 / (float(n - 1) + Tiny);
    const SimpleFrame tail = ring[ring.Tail()], head = ring[ring.Index], next = ring[(ring.Index + 1) % capacity];
    // The verified poses took another way than the guesses before them: begin anew, once.
    if (rules.HasGuesses && !next.IsVerified && head.IsVerified && !head.Success) {
        if (p.Debug) ring.DumpBufferNumbers(p.FrameCount);
        ring[ring.Index].Success = true;
        p.Factor = 0;
    }
    const int target = tail.IsHardSync ? ring.Tail() : (ring.Index + n - 1) % capacity;
    const SimpleFrame item = ring[target];
    const SimpleFrame previous = ring[target == ring.Index ? target : (n + ring.Index - 2) % capacity];
    const float step = ToFloat((item.Position - previous.Position).Length());

    const bool jumps = item.IsHardSync || tail.IsHardSync;
    const bool isSame = jumps || IsStill(ring, head, target, rules.HasGuesses);
    const bool isHard = jumps || ring.Count >= rules.FullCount || step > p.HardSyncThreshold;
    const float found = p.Factor, advance = inv * (dt / rules.TickSeconds);
    float rescaled = found;
    if (isHard || isSame) {
        p.Factor = 1;
        out.IsHardSync = true;
        if (p.Debug) {
            if (tail.IsHardSync)
                Info("[Entity_{0}][{1}]SmoothView Hard Sync Tail Position:{2}", entity.Index, tail.Number, tail);
            else if (step > p.HardSyncThreshold || item.IsHardSync)
                Info("[Entity_{0}][{1}]SmoothView Hard Sync End Position:{2}", entity.Index, item.Number, item);
            else if (isSame)
                Info("[Entity_{0}][{1}]SmoothView Hard Sync SameFrame Position:{2}", entity.Index, item.Number, item);
        }
    } else {
        if (n - 1 != p.LastSmoothCount && p.LastSmoothCount >= 1) // the same pose stays under the factor
            p.Factor = rescaled = p.Factor * float(p.LastSmoothCount) / (float(n - 1) + Tiny);
        p.Factor += advance * p.SpeedScale;
    }

    out.Number = int(float(head.Number) + engine::Clamp01(p.Factor) * float(item.Number - head.Number));
    const SimpleFrame a = ring[out.Number % capacity], after = ring[(out.Number + 1) % capacity];
    const bool isBetween = after.Number > a.Number;
    const SimpleFrame& b = isBetween ? after : a;
    const float local = (p.Factor - inv * float(a.Number - head.Number)) / inv;
    out.Position = a.Position;
    out.Rotation = a.Rotation;
    if (isBetween) {
        const FixedNum part = Clamp01(FromFloat(local));
        out.Position = Lerp(a.Position, b.Position, part);
        out.Rotation = lockstep::Slerp(a.Rotation, b.Rotation, part);
    }
    if (between) *between = {a, b, isBetween ? engine::Clamp01(local) : 0};

    const glm::vec3 from = ToScene(a.Position);
    const float moved = p.LastDataNumber == out.Number
                            ? glm::distance(ToScene(out.Position), rules.Position)
                            : local * glm::distance(ToScene(b.Position), from) + glm::distance(from, rules.Position);
    if (dt > 0) p.MoveSpeed = moved / dt; // while the game stands still the old speed stays
    if (p.Debug)
        Info(
            "[Entity_{0}][{1}][{2}][{3}][{4}][{5:N4}][{6:N4}][{7:N4}]SmoothView Interpolation->[{8}][{9}][{10}]"
            "[{11:N4}][{12:N4}][{13:N3}][{14:N3}][{15:N4}][{16}][{17:N4}][{18:N4}][{19}] [{20}] last[{21}][{22}][{23}]"
            "->{24} cur[{25}][{26}][{27}]->{28} pos->{29}",
            entity.Index, out.Number, out.IsVerified, out.IsHardSync, tail.IsHardSync, moved, dt, p.MoveSpeed,
            ring.Count, n - 1, p.LastSmoothCount, found, rescaled, p.SpeedScale, advance, p.Factor, a.Number, inv,
            local, b.Number, (item.Position - head.Position).Length(), head.Number, head.IsVerified, head.IsHardSync,
            head.Position, item.Number, item.IsVerified, item.IsHardSync, item.Position, out.Position);

    DropShown(out, ring, p, {head.Number, tail.Number, n - 1, inv}, rules, entity);
    p.LastSmoothCount = n - 1;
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
