#pragma once
#include "sim/model/record.h"

namespace sim {

// A character's team, and its last signals to teammates. The ...Number fields are ticks; 0: never.
struct SquadFlag {
    int32_t Flag = 0;       // team flag
    int32_t HelpNumber = 0; // tick of the last call for help
    int32_t Index = 0;      // index within the team
    int32_t MsgNumber = 0;  // tick of the last chat message, to the team or to all
    int32_t ResNumber = 0;
    int32_t WarnNumber = 0;
    Bool32 showMark;
    FixedVector2 HelpPoint;
    FixedVector2 ResPoint;
    FixedVector2 WarnPoint;
    FixedVector3 MarkPoint;
    RECORD(SquadFlag, 983, Flag, HelpNumber, Index, MsgNumber, ResNumber, WarnNumber, showMark, HelpPoint, ResPoint,
           WarnPoint, MarkPoint)
};

} // namespace sim
