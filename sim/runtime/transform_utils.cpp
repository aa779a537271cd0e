#include "sim/runtime/transform_utils.h"

#include "sim/model/frame.h"
#include "sim/model/movable.h"
#include "sim/tables/avatar_config.h"

namespace sim::TransformUtils {
namespace {

FixedVector2 PoseForward(const Pose3D* pose) { return pose ? pose->Forward().XZ().Normalized() : FixedVector2(); }

} // namespace

FixedVector2 Forward(ThreadFrameView frame, EntityHandle entity) {
    const Movable* movable = frame->TryGet<Movable>(entity);
    FixedVector2 forward = movable ? movable->Forward : FixedVector2();
    if (forward == FixedVector2()) forward = PoseForward(frame->TryGet<Pose3D>(entity));
    return forward == FixedVector2() ? FixedVector2{0, 1} : forward;
}

FixedVector2 Rotation(ThreadFrameView frame, EntityHandle entity, Movable& movable, FixedVector2 direction) {
    Pose3D* pose = frame->TryGet<Pose3D>(entity);
    if (direction == FixedVector2()) direction = PoseForward(pose);
    if (direction == FixedVector2()) direction = {0, 1};
    movable.Forward = direction;
    if (pose && AvatarConfig::SignalRotate2()) pose->Rotation = FixedQuaternion::LookRotation(direction);
    return direction;
}

FixedVector2 Rotation(ThreadFrameView frame, EntityHandle entity, FixedVector2 direction) {
    if (Movable* movable = frame->TryGet<Movable>(entity)) return Rotation(frame, entity, *movable, direction);
    Pose3D* pose = frame->TryGet<Pose3D>(entity);
    if (!pose) return direction;
    if (direction == FixedVector2()) return PoseForward(pose);
    pose->Rotation = FixedQuaternion::LookRotation(direction);
    return direction;
}

FixedVector3 Position(ThreadFrameView frame, EntityHandle entity) {
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    return pose ? pose->Position : FixedVector3();
}

FixedVector3 SetPosition(ThreadFrameView frame, EntityHandle entity, FixedVector3 position) {
    Pose3D* pose = frame->TryGet<Pose3D>(entity);
    return pose ? pose->Position = position : FixedVector3();
}

} // namespace sim::TransformUtils
