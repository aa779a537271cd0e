/*
 * Serves prop searches from the entity's perception records. GetRangeProps reads the stored answer
 * under a query id and, if that is missing or due, queues the question for EnvQuerySystem or has
 * it answered at once. The overload for a plain position bypasses the records and scans the prop
 * nodes.
 */
#include "sim/match/common_ex_props.h"

#include "sim/match/env_query_system.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/prop_node_ex.h"
#include "sim/model/env_info.h"

// Environment queries about props.
namespace sim::CommonEx {

int32_t GenEnvPropQueryId(EntityHandle entity, int32_t range, PropBoxState state, ECollectPropType type) {
    // Type goes before state here, the reverse of this function's own parameters.
    return EnvQuerySystem::GenEnvQueryId(entity, range, int32_t(type), int32_t(state));
}

bool AddEnvPropQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target, int32_t range,
                     PropBoxState state, ECollectPropType type) {
    const EnvInfo* info = frame->TryGet<EnvInfo>(entity);
    if (!info) return false;
    auto queries = frame->Resolve(info->EnvPropQueryDict);
    if (!queries || queries.Contains(queryId)) return false;
    // The range is stored in one byte: 300 becomes 255 instead of wrapping to 44.
    queries.Add(queryId, {uint8_t(std::min(range, 255)), type, state, target});
    return true;
}

bool GetRangeProps(ThreadFrameView frame, EntityHandle entity, EntityHandle target, int32_t range,
                   std::vector<int32_t>& props, std::vector<FixedNum>* rays, std::vector<Bool32>* fovs,
                   PropBoxState state, ECollectPropType type, bool immediate, bool safe) {
    const EnvInfo* info = frame->TryGet<EnvInfo>(entity);
    if (!info) return false;
    // Capping before the id is built lets ranges 300 and 255 share one answer, in line with the
    // stored range.
    int32_t queryId = GenEnvPropQueryId(entity, std::min(range, 255), state, type), now = frame->Number();
    auto answers = frame->Resolve(info->EnvPropInfoDict);
    const EnvPropInfo* answer = answers.TryGet(queryId);
    // With Valid at 100, tick 100 already asks again but the old answer still returns true; from
    // tick 101 it returns false unless renewed.
    if (safe && (!answer || now >= answer->Valid)) {
        AddEnvPropQuery(frame, entity, queryId, target, range, state, type);
        if (immediate) {
            EnvQuerySystem::UpdateEnvProp(frame, entity);
            // The pointer was read before the update, so it is looked up again.
            answer = answers.TryGet(queryId);
        }
    }
    if (!answer) return false;
    // An outdated answer is appended too, so callers must check the return value. Entries of the
    // three lists correspond by position.
    for (size_t i = 0; i < size_t(std::clamp(answer->Count, 0, 8)); ++i) {
        props.push_back(answer->Props[i]);
        if (rays) rays->push_back(answer->Rays[i]);
        if (fovs) fovs->push_back(answer->Fovs[i]);
    }
    return answer->Valid >= now;
}

void GetRangeProps(ThreadFrameView frame, FixedVector3 pos, FixedNum range, std::vector<int32_t>& list) {
    // Runs alongside list through all node groups, which is why list must start empty as well.
    PooledList<FixedNum> distances;
    for (const auto& nodes : FrameExtensions::AllPropNode(frame))
        PropNodeEx::GetRangeProps(pos, range, nodes, list, distances);
}

} // namespace sim::CommonEx
