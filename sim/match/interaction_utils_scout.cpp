/*
 * Stores scouts in ScoutDict and scans their areas at intervals until they expire. UpdateScout
 * decides which scouts are due, Scan picks the values to use, and CheckScout collects the
 * characters through PushScoutEntities, nearest first. Scan then raises one event per character
 * found and one for the source with the whole list. If the table has an entry for the scout's id,
 * that entry provides the area, timing and limits in place of the stored values.
 */
#include "sim/actors/avatar_utils.h"
#include "sim/combat/combat_utils.h"
#include "sim/graphs/sd_events.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/match/interaction_utils.h"
#include "sim/match/query_utils.h"
#include "sim/match/squad_flag_system.h"
#include "sim/model/frame.h"
#include "sim/model/scout.h"
#include "sim/tables/interaction_config.h"

// Scouts: zones that report characters to the graphs of those characters and of the scout's source.
namespace sim {
namespace {

// Scans with the scout's own values, or with those of the table.
void Scan(Frame& frame, const Scout& scout, const ScoutData& data) {
    const bool isTable = !data.IsNull();
    FixedVector3 center = isTable ? data.position : scout.Point;
    PooledList<FixedVector3> circles;
    if (isTable) {
        // The table gives points relative to its position and angles, so one scout can cover
        // several circles, while distances are still measured from the position.
        for (FixedVector3 point : data.points)
            circles.push_back(CombatUtils::TransformPoint(data.position, point, data.angles));
    } else {
        if (scout.IsFollowSource)
            if (const Pose3D* pose = frame.TryGet<Pose3D>(scout.Source)) center = pose->Position;
        circles.push_back(center);
    }
    // A scout from the table reports to the poison circle entity, whatever source AddScout was
    // given.
    const EntityHandle source = isTable ? frame.Global()->PoisonCircleEntity : scout.Source;
    const int32_t key = isTable ? SdGraphConfig::GetVarKey(data.keyName) : scout.Key;
    const int32_t count = isTable ? data.count : scout.Count;
    PooledList<EntityHandle> found;
    if (!InteractionUtils::CheckScout(frame, center, circles, isTable ? data.radius : scout.Radius, scout.Flag,
                                      !isTable && scout.IsTeam,
                                      isTable ? data.includeInvisible : bool(scout.IncludeInvisible), found))
        return;
    // A count of 0 means no limit. The list is sorted by distance, so cutting 5 characters to a
    // count of 3 keeps the nearest three.
    if (count != 0 && size_t(count) < found.size()) found.resize(size_t(count));
    for (EntityHandle entity : found) OnScoutEvent::ExecuteEvent(frame, entity, source, key, center);
    OnScoutTargetsEvent::ExecuteEvent(frame, source, found, key, center);
}

} // namespace

void InteractionUtils::InitScout(Frame& frame) { frame.Resolve(frame.Global()->ScoutDict).Clear(); }

int32_t InteractionUtils::AddScout(Frame& frame, EntityHandle source, int32_t id, std::string_view keyName, bool isTeam,
                                   int32_t flag, int32_t duration, int32_t interval, FixedNum radius,
                                   bool includeInvisible, int32_t count, FixedVector3 point, bool isFollowSource) {
    // Only the key name is taken from the table here; the other values are read again at each
    // scan.
    if (id != 0)
        if (const ScoutData& data = InteractionConfig::GetScoutData(id); !data.IsNull()) keyName = data.keyName;
    int32_t key = SdGraphConfig::GetVarKey(keyName);
    // Nothing is stored for an unknown key name.
    if (key == -1) return 0;
    Scout scout;
    scout.Count = count;
    scout.CreateAt = frame.Number();
    // The lower limits here and for the interval apply to the arguments; values from the table are
    // used as they are.
    scout.Duration = std::max(duration, 1);
    scout.Flag = flag;
    scout.Id = id;
    scout.InstId = frame.ScoutInstId();
    scout.Interval = std::max(interval, 2);
    scout.Key = key;
    scout.IncludeInvisible = includeInvisible;
    scout.IsFollowSource = isFollowSource;
    scout.IsTeam = isTeam;
    scout.Source = source;
    scout.Radius = radius;
    scout.Point = point;
    frame.Resolve(frame.Global()->ScoutDict).Add(scout.InstId, scout);
    return scout.InstId;
}

void InteractionUtils::UpdateScout(Frame& frame) {
    ProfilerScope scope("InteractionUtils UpdateScout");
    auto scouts = frame.Resolve(frame.Global()->ScoutDict);
    for (auto [id, entry] : scouts) {
        const Scout scout = entry; // copied: graphs may add scouts
        const ScoutData& data = InteractionConfig::GetScoutData(scout.Id);
        int32_t duration = data.IsNull() ? scout.Duration : data.duration;
        int32_t interval = data.IsNull() ? scout.Interval : data.interval;
        // The tick after creation counts as 0. Created at tick 100 with interval 2 and duration 5,
        // a scout scans at ticks 103 and 105 and is removed at 106.
        int32_t passed = std::max(0, frame.Number() - 1 - scout.CreateAt);
        if (passed >= duration)
            scouts.Remove(scout.InstId);
        else if (interval == 0 ? passed == 0 : passed % interval == 0)
            Scan(frame, scout, data);
    }
}

// Adds to the list without clearing it, so the caller has to pass an empty one for the result to
// mean that this search found someone.
bool InteractionUtils::CheckScout(Frame& frame, FixedVector3 center, std::span<const FixedVector3> points,
                                  FixedNum radius, int32_t flag, bool isTeam, bool includeInvisible,
                                  std::vector<EntityHandle>& list) {
    PooledList<EntityHandle> found;
    for (FixedVector3 point : points)
        QueryUtils::QueryAvatars(frame, isTeam ? flag : 0, point, radius, found, {}, 0, true, true);
    PooledList<EntityHandle> team;
    // Filled only when looking for others. With isTeam, or if the flag has no team members, the
    // list stays empty and both checks in the loop are skipped, including the one for visibility.
    if (!isTeam) SquadFlagSystem::GetTeams(frame, flag, team);
    for (EntityHandle entity : found) {
        if (!team.empty()) {
            if (std::find(team.begin(), team.end(), entity) != team.end()) continue;
            // Drops characters that the team can't see, unless invisible ones are wanted.
            if (!includeInvisible && !AvatarUtils::InView(frame, team, entity)) continue;
        }
        PushScoutEntities(frame, center.X, center.Z, list, entity);
    }
    return !list.empty();
}

// Inserts before the first entry that is at least as far away, which requires a list already
// sorted around the same centre. With distances 2, 5 and 9, a new 5 goes between 2 and the old 5.
void InteractionUtils::PushScoutEntities(ThreadFrameView frame, FixedNum centerX, FixedNum centerZ,
                                         std::vector<EntityHandle>& list, EntityHandle entity) {
    auto distance = [&](EntityHandle e) {
        const Pose3D* pose = frame->TryGet<Pose3D>(e);
        // Height is ignored. An entity without a pose counts as farthest, so it is the first to go
        // when Scan shortens the list.
        return pose ? Distance(pose->Position.XZ(), {centerX, centerZ}) : FixedNum::Max();
    };
    FixedNum own = distance(entity);
    auto place = std::find_if(list.begin(), list.end(), [&](EntityHandle other) { return distance(other) >= own; });
    list.insert(place, entity);
}

} // namespace sim
