#include "sim/match/poison_circle_ex.h"

#include "lockstep/assets/map.h"
#include "lockstep/nav/navigation.h"
#include "sim/model/frame.h"
#include "sim/model/log_utils.h"
#include "sim/model/poison_circle.h"
#include "sim/model/qrandom.h"
#include "sim/tables/poison_circle_config.h"

namespace sim::PoisonCircleEx {
namespace {

template <class Value>
Value Logged(bool isShowLog, std::string_view text, EntityHandle entity, Value value) {
    if (isShowLog && LogUtils::IsOn(LogUtils::Line::AIInfo))
        LogUtils::AIInfo(common::Format(text, entity.Index, value));
    return value;
}

} // namespace

PoisonCircle* GetPoisonCircle(ThreadFrameView frame) {
    return frame->TryGet<PoisonCircle>(frame->Global()->PoisonCircleEntity);
}
const PoisonCircleData* GetPoisonCircleData(ThreadFrameView frame) {
    const PoisonCircle* circle = GetPoisonCircle(frame);
    return circle ? PoisonCircleConfig::GetPoisonCircleDataByIndex(circle->CurrIndex) : nullptr;
}
PoisonCircleState GetPoisonCircleState(ThreadFrameView frame, EntityHandle entity, bool isShowLog) {
    const PoisonCircle* circle = GetPoisonCircle(frame);
    return Logged(isShowLog, "[Entity_{0}]GOAP:GetPoisonCircleState state->{1}", entity,
                  circle && circle->InShrink ? PoisonCircleState::Narrow : PoisonCircleState::Waiting);
}
FixedVector3 GetPoisonCirclePos(ThreadFrameView frame) {
    const Pose3D* pose = frame->TryGet<Pose3D>(frame->Global()->PoisonCircleEntity);
    return pose && pose->Position != FixedVector3::MaxValue() ? pose->Position : FixedVector3::Zero();
}
FixedNum GetPoisonCircleRadius(ThreadFrameView frame) {
    const PoisonCircle* circle = GetPoisonCircle(frame);
    return circle ? circle->CurrRadius : FixedNum::Max();
}

FixedNum GetPoisonCircleDistance(ThreadFrameView frame, EntityHandle entity, bool isShowLog) {
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    return Logged(isShowLog, "[Entity_{0}]GOAP:GetPoisonCircleDistance distance->{1}", entity,
                  pose ? GetPoisonCircleDistance(frame, pose->Position) : FixedNum::Max());
}
FixedNum GetPoisonCircleDistance(ThreadFrameView frame, FixedVector3 position) {
    const PoisonCircle* circle = GetPoisonCircle(frame);
    const Pose3D* center = frame->TryGet<Pose3D>(frame->Global()->PoisonCircleEntity);
    return circle && center ? circle->CurrRadius - Distance(position, center->Position) : FixedNum::Max();
}
bool CheckPositionInSafeArea(ThreadFrameView frame, FixedVector3 position) {
    return GetPoisonCircleDistance(frame, position) > 0;
}

FixedVector3 GetSafeAreaCenter(ThreadFrameView frame) {
    const PoisonCircle* circle = GetPoisonCircle(frame);
    return circle ? circle->EndPosition : FixedVector3::Zero();
}
FixedNum GetSafeAreaRadius(ThreadFrameView frame) {
    const PoisonCircleData* stage = GetPoisonCircleData(frame);
    return stage ? stage->MinRadius : FixedNum::Max();
}
bool CheckInFinalSafeArea(ThreadFrameView frame, EntityHandle entity, bool isShowLog) {
    const PoisonCircleData* stage = GetPoisonCircleData(frame);
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    if (!stage || !pose) return true;
    return Logged(isShowLog, "[Entity_{0}]GOAP:CheckInFinalSafeArea distance->{1}", entity,
                  stage->MinRadius - Distance(pose->Position, GetSafeAreaCenter(frame))) > 0;
}

FixedVector3 GetPosInFinalSafeArea(ThreadFrameView frame, EntityHandle entity) {
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    QRandom* random = frame->TryGet<QRandom>(entity);
    const PathfinderComponent* pathfinder = frame->TryGet<PathfinderComponent>(entity);
    if (!pose || !random || !pathfinder) return FixedVector3::Zero();
    const NavigationMesh* mesh;
    {
        ProfilerScope scope("PoisonCircleEx GetPosInFinalSafeArea GetMesh");
        mesh = frame->Map() ? frame->Map()->FindNavMesh("NavMesh") : nullptr;
    }
    if (!mesh) return pose->Position;
    auto findPoint = [&](FixedVector3 center, FixedNum radius, std::string_view text) {
        FixedVector3 point;
        if (!mesh->FindRandomPoint(center, radius, random->Random(), pathfinder->RegionMask, &point))
            return pose->Position;
        return Logged(true, text, entity, point);
    };
    const PoisonCircle* circle = GetPoisonCircle(frame);
    if (!circle) {
        ProfilerScope scope("PoisonCircleEx GetPosInFinalSafeArea No Pce");
        return findPoint(pose->Position, 10, "[Entity_{0}]GOAP:GetPosInFinalSafeArea randomPos->{1}");
    }
    ProfilerScope scope("PoisonCircleEx GetPosInFinalSafeArea Pce");
    const PoisonCircleData* stage = GetPoisonCircleData(frame);
    if (!stage) return pose->Position;
    FixedVector3 center = circle->EndPosition;
    FixedNum radius = stage->MinRadius;
    if (radius >= 2) {
        FixedVector2 direction = random->InsideUnitCircle();
        center += FromXZ(direction * random->Next(0, radius - 2));
        radius = 2;
    }
    return findPoint(center, radius, "[Entity_{0}]GOAP:GetPosInFinalSafeArea targetPos->{1}");
}

FixedVector3 CorrectPosByPoisonCircle(ThreadFrameView frame, FixedVector3 position, FixedVector3 center) {
    const PoisonCircle* circle = GetPoisonCircle(frame);
    if (!circle) return position;
    FixedVector3 middle = GetPoisonCirclePos(frame);
    if (Distance(position, middle) <= circle->CurrRadius) return position;
    FixedVector3 mirrored = center * 2 - position;
    if (Distance(mirrored, middle) <= circle->CurrRadius) return mirrored;
    return middle + (mirrored - middle).Normalized() * circle->CurrRadius;
}

} // namespace sim::PoisonCircleEx

namespace sim {

FixedVector3 PoisonCircleConfig::GetSafePoint(ThreadFrameView f, EntityHandle entity, FixedVector3 start) {
    if (const Pose3D* pose = f->TryGet<Pose3D>(entity); pose && start == FixedVector3()) start = pose->Position;
    const PoisonCircle* circle = PoisonCircleEx::GetPoisonCircle(f);
    const PoisonCircleData* stage = PoisonCircleEx::GetPoisonCircleData(f);
    if (!circle || !stage) return {};
    if (Distance(start.XZ(), circle->EndPosition.XZ()) < stage->MinRadius) return start;

    FixedNum half = stage->MinRadius * FixedNum::Half();
    FixedVector3 target = circle->EndPosition + (start - circle->EndPosition).Normalized() * half;
    const NavigationMesh* mesh = f->Map() ? f->Map()->FindNavMesh("NavMesh") : nullptr;
    const PathfinderComponent* pathfinder = f->TryGet<PathfinderComponent>(entity);
    if (!mesh || !pathfinder) return start;
    QRandom random = QRandom::CreateTemp(entity.Version * entity.Index * f->Number());
    FixedVector3 point;
    return mesh->FindRandomPoint(target, half, random.Random(), pathfinder->RegionMask, &point) ? point
                                                                                                : FixedVector3();
}

} // namespace sim
