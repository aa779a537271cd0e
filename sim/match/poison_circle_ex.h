#pragma once
#include "common/enum_names.h"
#include "sim/model/core.h"

// Queries about the poison circle, for bots, NPCs and views. Distances include the height. isShowLog: writes to the
// bots' log.
namespace sim {

struct PoisonCircle;
struct PoisonCircleData;

enum class PoisonCircleState : uint8_t { Waiting, Narrow };
ENUM_NAMES(PoisonCircleState, Waiting, Narrow)

namespace PoisonCircleEx {

PoisonCircle* GetPoisonCircle(ThreadFrameView frame);               // null: no circle
const PoisonCircleData* GetPoisonCircleData(ThreadFrameView frame); // data of the current stage
PoisonCircleState GetPoisonCircleState(ThreadFrameView frame, EntityHandle entity, bool isShowLog = false);
FixedVector3 GetPoisonCirclePos(ThreadFrameView frame); // zero: no circle
FixedNum GetPoisonCircleRadius(ThreadFrameView frame);  // FixedNum::Max(): no circle
// Distance to the edge; below 0: outside. FixedNum::Max() if unknown.
FixedNum GetPoisonCircleDistance(ThreadFrameView frame, EntityHandle entity, bool isShowLog = false);
FixedNum GetPoisonCircleDistance(ThreadFrameView frame, FixedVector3 position);
bool CheckPositionInSafeArea(ThreadFrameView frame, FixedVector3 position); // inside the current circle

// The safe area is the circle at the end of the current stage.
FixedVector3 GetSafeAreaCenter(ThreadFrameView frame);
FixedNum GetSafeAreaRadius(ThreadFrameView frame); // FixedNum::Max(): no circle
bool CheckInFinalSafeArea(ThreadFrameView frame, EntityHandle entity, bool isShowLog = false);
FixedVector3 GetPosInFinalSafeArea(ThreadFrameView frame, EntityHandle entity); // a random reachable position
// Mirrors a point outside the circle at `center`. If the result is outside, too, moves it to the circle's edge.
FixedVector3 CorrectPosByPoisonCircle(ThreadFrameView frame, FixedVector3 position, FixedVector3 center);

} // namespace PoisonCircleEx
} // namespace sim
