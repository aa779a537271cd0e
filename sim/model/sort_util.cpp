#include "sim/model/sort_util.h"

#include "sim/model/frame.h"

namespace sim::SortUtil {

int SortHitCollection3DFunc(const HitRecord3D& a, const HitRecord3D& b, ThreadFrameView frame, FixedVector3 point) {
    if (a.StaticIndex >= 0 || b.StaticIndex >= 0) return 0;
    const Pose3D *poseA = frame->TryGet<Pose3D>(a.Entity), *poseB = frame->TryGet<Pose3D>(b.Entity);
    if (!poseA || !poseB) return 0;
    FixedNum distanceA = (poseA->Position - point).SqrLength(), distanceB = (poseB->Position - point).SqrLength();
    return distanceA < distanceB ? -1 : distanceB < distanceA ? 1 : 0;
}

void SortHitCollection3D(HitList3D& hits, ThreadFrameView frame, FixedVector3 point) {
    SortHitCollection3D(hits, frame, point, &SortHitCollection3DFunc);
}

} // namespace sim::SortUtil
