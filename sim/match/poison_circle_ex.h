#pragma once
#include "common/enum_names.h"
#include "sim/model/core.h"

// Where it is safe: what bots, NPCs and the views ask about the poison circle. Distances count height. isShowLog: tells
// the bots' log.
namespace sim {

struct PoisonCircle;
struct PoisonCircleData;

enum class PoisonCircleState : uint8_t { Waiting, Narrow };
ENUM_NAMES(PoisonCircleState, Waiting, Narrow)

namespace PoisonCircleEx {

PoisonCircle* GetPoisonCircle(ThreadFrameView frame);               // null: there is none
const PoisonCircleData* GetPoisonCircleData(ThreadFrameView frame); // the running stage
PoisonCircleState GetPoisonCircleState(ThreadFrameView frame, EntityHandle entity, bool isShowLog = false);
FixedVector3 GetPoisonCirclePos(ThreadFrameView frame); // zero: none
FixedNum GetPoisonCircleRadius(ThreadFrameView frame);  // FixedNum::Max(): none
// How far inside; below 0: outside; FixedNum::Max(): can't be told.
FixedNum GetPoisonCircleDistance(ThreadFrameView frame, EntityHandle entity, bool isShowLog = false);
FixedNum GetPoisonCircleDistance(ThreadFrameView frame, FixedVector3 position);
bool CheckPositionInSafeArea(ThreadFrameView frame, FixedVector3 position);

// The safe area is where the running stage will end.
FixedVector3 GetSafeAreaCenter(ThreadFrameView frame);
FixedNum GetSafeAreaRadius(ThreadFrameView frame); // FixedNum::Max(): none
bool CheckInFinalSafeArea(ThreadFrameView frame, EntityHandle entity, bool isShowLog = false);
FixedVector3 GetPosInFinalSafeArea(ThreadFrameView frame, EntityHandle entity); // a random place it can walk to
// A point outside the circle is mirrored at the centre given, or else moved to the circle's edge.
FixedVector3 CorrectPosByPoisonCircle(ThreadFrameView frame, FixedVector3 position, FixedVector3 center);

} // namespace PoisonCircleEx
} // namespace sim
