/*
 * Picks a random point in a circle around a centre, then looks for a random navigation mesh point
 * close to it, and can finally correct the result against the poison circle. Randomness comes from
 * the entity's own generator, so the order of the draws affects the result.
 */
#include "sim/match/common_ex_positions.h"

#include "lockstep/assets/map.h"
#include "lockstep/nav/navigation.h"
#include "sim/match/ai_log.h"
#include "sim/match/poison_circle_ex.h"
#include "sim/model/frame.h"
#include "sim/model/qrandom.h"

namespace sim {

FixedVector3 CommonEx::GetRandomPosition(ThreadFrameView frame, EntityHandle entity, FixedVector3 center,
                                         FixedNum radius, bool correct, bool isShowLog) {
    if (center == FixedVector3::MaxValue()) center = {};
    // Such a tiny radius returns before the generator is needed, so no number is drawn.
    if (radius.Raw <= 65) return center;
    QRandom* random = nullptr;
    QRandom::Check(frame, entity, random);
    if (!random) throw common::InvalidOperationError("entity doesn't exist, so it has no random generator");
    const NavigationMesh* mesh = frame->Map() ? frame->Map()->FindNavMesh("NavMesh") : nullptr;
    if (!mesh) return center;
    FixedVector3 point = center;
    FixedNum around = radius, length = radius - 2;
    // Radius 10 draws a length up to 8 and searches the mesh within 2 of that point, which
    // together stay within 10.
    if (radius > 2) {
        FixedVector3 direction = FromXZ(random->InsideUnitCircle());
        length = random->Next(0, length);
        point = center + direction * length;
        around = 2;
    }
    FixedVector3 found;
    bool isFound = mesh->FindRandomPoint(point, around, random->Random(), NavRegionMask::Default(), &found);
    // Without a mesh hit the drawn point itself is used.
    FixedVector3 result = isFound ? found : point;
    if (correct) result = PoisonCircleEx::CorrectPosByPoisonCircle(frame, result, point);
    LogAI(isShowLog,
          "[Entity_{0}]GOAP: Random Pos Center->{1}, Pos->{2}, Radius->{3}, Len->{4}, Find->{5}, Result->{6}",
          entity.Index, center, point, around, length, isFound, result);
    return result;
}

} // namespace sim
