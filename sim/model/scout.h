#pragma once
#include "sim/model/record.h"

namespace sim {

// A zone that reports who is inside.
struct Scout {
    int32_t Count = 0; // the most that a scan reports; 0: all
    int32_t CreateAt = 0;
    int32_t Duration = 0;
    int32_t Flag = 0; // team it works for
    int32_t Id = 0;   // with an id the table's values hold; 0: these
    int32_t InstId = 0;
    int32_t Interval = 0; // ticks between scans
    int32_t Key = 0;      // state-graph variable that gets the result
    Bool32 IncludeInvisible;
    Bool32 IsFollowSource;
    Bool32 IsTeam;
    EntityHandle Source;
    FixedNum Radius;
    FixedVector3 Point;
    RECORD(Scout, 991, Count, CreateAt, Duration, Flag, Id, InstId, Interval, Key, IncludeInvisible, IsFollowSource,
           IsTeam, Source, Radius, Point)
};

} // namespace sim
