#include "sim/combat/combat_utils.h"

#include "sim/model/avatar.h"
#include "sim/model/frame.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/prototype_config.h"

namespace sim::CombatUtils {

using EntityCommandBufferSystem::PushEvent;

int32_t GetFrameValBySecond(FixedNum seconds) { return (seconds * PrototypeConfig::UpdateFPS()).ToInt(); }
FixedNum GetSecondValByFrame(FixedNum ticks) { return ticks / PrototypeConfig::UpdateFPS(); }
FixedNum GetSpeedValBySecond(FixedNum speed) { return speed / PrototypeConfig::UpdateFPS(); }
FixedNum GetSpeedValByFrame(FixedNum speed) { return speed * PrototypeConfig::UpdateFPS(); }

FixedVector2 GetDirection(FixedNum angle, FixedVector2 direction) {
    FixedNum radians = angle * FixedMath::DegToRad();
    FixedNum s = FixedMath::Sin(radians), c = FixedMath::Cos(radians);
    return {direction.X * c + direction.Y * s, direction.Y * c - direction.X * s};
}

FixedVector3 RotateRound(FixedVector3 position, FixedNum angle, FixedVector3 center) {
    return center + FixedQuaternion::AngleAxis(angle, FixedVector3::Up()) * (position - center);
}

FixedVector3 GetPoint(FixedVector3 point, FixedVector3 angles) {
    if (angles.X != 0) point = FixedQuaternion::AngleAxis(angles.X, {1, 0, 0}) * point;
    if (angles.Y != 0) point = FixedQuaternion::AngleAxis(angles.Y, {0, 1, 0}) * point;
    if (angles.Z != 0) point = FixedQuaternion::AngleAxis(angles.Z, {0, 0, 1}) * point;
    return point;
}

FixedVector3 TransformPoint(FixedVector3 point, FixedVector3 target, FixedVector3 angles) {
    return point + GetPoint(target, angles);
}
FixedVector3 TransformPointWithDir(FixedVector3 point, FixedVector3 target, FixedVector3 dir) {
    return dir == FixedVector3() ? point : point + FixedQuaternion::LookRotation(dir) * target;
}
FixedVector3 InverseTransformPoint(FixedVector3 point, FixedVector3 target, FixedVector3 angles) {
    return FixedQuaternion::Euler(angles).Conjugate() * (target - point);
}

void PushToEntities(ThreadFrameView frame, std::vector<EntityHandle>& list, EntityHandle target, FixedVector3 point) {
    const Pose3D* pose = frame->TryGet<Pose3D>(target);
    if (!pose || std::find(list.begin(), list.end(), target) != list.end()) return;
    auto distance = [&](const Pose3D& p) { return (p.Position.XZ() - point.XZ()).SqrLength(); };
    FixedNum own = distance(*pose);
    auto place = std::find_if(list.begin(), list.end(), [&](EntityHandle other) {
        const Pose3D* p = frame->TryGet<Pose3D>(other);
        return p && distance(*p) >= own;
    });
    list.insert(place, target);
}

void HarmLog(Frame& frame, EntityHandle source, EntityHandle target, HarmSource harmSource, int32_t val) {
    if (source != target && frame.Has<Avatar>(source) && frame.Has<Avatar>(target))
        PushEvent<EventOnHarmLog>(frame, source, target, harmSource, val);
}
void RecoverLog(Frame& frame, EntityHandle entity, int32_t val) { PushEvent<EventOnRecoverLog>(frame, entity, val); }

void StringToBytes(std::string_view text, std::vector<std::byte>& bytes) {
    auto* first = reinterpret_cast<const std::byte*>(text.data());
    bytes.insert(bytes.end(), first, first + text.size());
}
std::vector<std::byte> StringToBytes(std::string_view text) {
    std::vector<std::byte> bytes;
    StringToBytes(text, bytes);
    return bytes;
}
std::string BytesToString(std::span<const std::byte> bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

void ResetArray(std::span<FixedNum> array) { std::fill(array.begin(), array.end(), FixedNum()); }

} // namespace sim::CombatUtils
