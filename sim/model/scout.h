#pragma once
#include "sim/model/record.h"

namespace sim {

// A zone that scans for characters inside it.
struct Scout {
    int32_t Count = 0; // maximum number of results per scan; 0: no limit
    int32_t CreateAt = 0;
    int32_t Duration = 0; // in ticks
    int32_t Flag = 0;     // team flag of the zone
    int32_t Id = 0;       // id in the scout table, whose values then apply; 0: the values below
    int32_t InstId = 0;
    int32_t Interval = 0; // ticks between scans
    int32_t Key = 0;      // state-graph variable that receives the result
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
