#include "sim/match/common_ex.h"
#include "sim/model/env_info.h"
#include "sim/model/frame.h"

namespace sim {

namespace EnvQuerySystem {
void UpdateEnvProp(ThreadFrameView frame, EntityHandle entity);
}

namespace CommonEx {

int32_t GenEnvPropQueryId(EntityHandle entity, int32_t range, PropBoxState state, ECollectPropType type) {
    return int32_t(uint32_t(state) << 24 | uint32_t(type) << 16 | uint32_t(std::min(range, 255) & 255) << 8 |
                   uint32_t(entity.Index & 255));
}

bool AddEnvPropQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target, int32_t range,
                     PropBoxState state, ECollectPropType type) {
    const EnvInfo* info = frame->TryGet<EnvInfo>(entity);
    if (!info) return false;
    auto queries = frame->Resolve(info->EnvPropQueryDict);
    if (!queries || queries.Contains(queryId)) return false;
    queries.Add(queryId, {uint8_t(std::min(range, 255)), type, state, target});
    return true;
}

bool GetRangeProps(ThreadFrameView frame, EntityHandle entity, EntityHandle target, int32_t range,
                   std::vector<int32_t>& props, std::vector<FixedNum>* rays, std::vector<Bool32>* fovs,
                   PropBoxState state, ECollectPropType type, bool immediate, bool safe) {
    const EnvInfo* info = frame->TryGet<EnvInfo>(entity);
    if (!info) return false;
    int32_t queryId = GenEnvPropQueryId(entity, range, state, type), now = frame->Number();
    auto answers = frame->Resolve(info->EnvPropInfoDict);
    const EnvPropInfo* answer = answers.TryGet(queryId);
    if (safe && (!answer || now >= answer->Valid)) {
        AddEnvPropQuery(frame, entity, queryId, target, range, state, type);
        if (immediate) {
            EnvQuerySystem::UpdateEnvProp(frame, entity);
            answer = answers.TryGet(queryId);
        }
    }
    if (!answer) return false;
    for (int i = 0; i < std::min(answer->Count, 8); ++i) {
        props.push_back(answer->Props[size_t(i)]);
        if (rays) rays->push_back(answer->Rays[size_t(i)]);
        if (fovs) fovs->push_back(answer->Fovs[size_t(i)]);
    }
    return answer->Valid >= now;
}

} // namespace CommonEx
} // namespace sim
