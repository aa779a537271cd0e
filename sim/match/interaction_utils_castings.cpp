/*
 * Ends a casting when its area is empty or its time is up, and tells the creator's graphs which of
 * the two happened. AddCasting stores the area under a new id, and UpdateCasting checks it in each
 * tick until it ends.
 */
#include "sim/graphs/sd_events.h"
#include "sim/match/interaction_utils.h"
#include "sim/match/sd_get_near_avatar_fast.h"
#include "sim/match/squad_utils.h"
#include "sim/model/casting.h"
#include "sim/model/frame.h"

// Castings: areas that must stay occupied for a time.
namespace sim {

int32_t InteractionUtils::AddCasting(Frame& frame, Casting casting) {
    casting.Id = ++frame.Global()->CurCastingId;
    frame.Resolve(frame.Global()->CastingDict).Add(casting.Id, casting);
    return casting.Id;
}

void InteractionUtils::UpdateCasting(Frame& frame) {
    auto castings = frame.Resolve(frame.Global()->CastingDict);
    if (castings.Empty()) return;
    PooledList<EntityHandle> inside;
    PooledList<int32_t> ended;
    for (auto [id, entry] : castings) {
        const Casting casting = entry; // copied: graphs may add castings
        inside.clear();
        SdGetNearAvatarFast::GetNearAvatarFast(frame, casting.Creator, SquadUtils::Flag(frame, casting.Creator),
                                               casting.Pos, casting.Radius, 360, inside, casting.IncludeSelf,
                                               casting.IncludeTeam, casting.IncludeEnemy, casting.IncludeFall);
        bool isHeld = !inside.empty();
        // Created at tick 100 with Duration 30, an occupied area ends at tick 130 with isHeld
        // true. If it is empty at tick 112, it ends there with isHeld false.
        if (isHeld && frame.Number() < casting.CreateTick + casting.Duration) continue;
        ended.push_back(casting.Id);
        SdOnCastingEnd::On(frame, casting.Creator, casting.Id, isHeld);
    }
    for (int32_t id : ended) castings.Remove(id);
}

} // namespace sim
