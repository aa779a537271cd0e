#include "sim/match/env_query_system.h"

#include "sim/commands/env_entity.h"
#include "sim/commands/env_prop.h"
#include "sim/commands/env_widget.h"
#include "sim/commands/fov_obstacle.h"
#include "sim/match/common_ex_props.h"
#include "sim/match/common_ex_targets.h"
#include "sim/match/common_ex_widgets.h"
#include "sim/match/env_info_system.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/physics_query_system.h"
#include "sim/match/prop_node_ex.h"
#include "sim/model/env_info.h"
#include "sim/model/physics_query.h"
#include "sim/model/systems.h"

namespace sim {
namespace EnvQuerySystem {

using namespace EnvInfoSystem;

int32_t GenEnvQueryId(EntityHandle entity, int32_t range, int32_t third, int32_t fourth) {
    return int32_t(uint32_t(fourth & 255) << 24 | uint32_t(third & 255) << 16 | uint32_t(range & 255) << 8 |
                   uint32_t(entity.Index & 255));
}
int32_t GetEnvQueryRange(int32_t queryId) { return (queryId & EnvRangeMask) >> 8; }

namespace {

// Limits the results per character: a modified client could request an unlimited number of different queries.
template <class Answer>
bool HasRoom(ThreadFrameView frame, EntityHandle entity, FrameDictionaryRef<int32_t, Answer> EnvInfo::* answers,
             int32_t queryId) {
    const EnvInfo* info = frame->TryGet<EnvInfo>(entity);
    if (!info) return false;
    auto known = frame->Resolve(info->*answers);
    return known.Count() < MaxEnvResults || known.Contains(queryId);
}

} // namespace

bool AddEnvEntityQuery(ThreadFrameView frame, EntityHandle entity, const CommandEnvEntity& command) {
    ProfilerScope scope("EnvQuerySystem AddEnvEntityQuery");
    int32_t queryId =
        CommonEx::GenEnvEntityQueryId(entity, SearchRange.ToInt(), command.StealthType, command.PeculiarType);
    return HasRoom(frame, entity, &EnvInfo::EnvEntityInfoDict, queryId) &&
           CommonEx::AddEnvEntityQuery(frame, entity, queryId, entity, true);
}
bool AddEnvPropQuery(ThreadFrameView frame, EntityHandle entity, const CommandEnvProp& command) {
    ProfilerScope scope("EnvQuerySystem AddEnvPropQuery");
    int32_t range = command.Range & 255;
    int32_t queryId = CommonEx::GenEnvPropQueryId(entity, range, command.PropBoxState, command.ECollectPropType);
    return HasRoom(frame, entity, &EnvInfo::EnvPropInfoDict, queryId) &&
           CommonEx::AddEnvPropQuery(frame, entity, queryId, entity, range, command.PropBoxState,
                                     command.ECollectPropType);
}
bool AddEnvWidgetQuery(ThreadFrameView frame, EntityHandle entity, const CommandEnvWidget& command) {
    ProfilerScope scope("EnvQuerySystem AddEnvWidgetQuery");
    int32_t queryId = CommonEx::GenEnvWidgetQueryId(entity, command.Range, command.EnvWidgetType);
    return HasRoom(frame, entity, &EnvInfo::EnvWidgetInfoDict, queryId) &&
           CommonEx::AddEnvWidgetQuery(frame, entity, queryId, entity);
}
// Also requests the entities and props within the field of view.
void AddFovObstacleQuery(ThreadFrameView frame, EntityHandle entity, const CommandFovObstacle& command) {
    int32_t range = command.Range.CeilToInt(), queryId = GenEnvQueryId(entity, range, 0, 0);
    if (HasRoom(frame, entity, &EnvInfo::FovObstacleInfoDict, queryId)) AddFovObstacleQuery(frame, entity, queryId);
    CommandEnvEntity entities;
    entities.StealthType = command.StealthType;
    entities.PeculiarType = command.PeculiarType;
    AddEnvEntityQuery(frame, entity, entities);
    CommandEnvProp props;
    props.Range = range;
    props.PropBoxState = PropBoxState::All;
    AddEnvPropQuery(frame, entity, props);
}
bool AddFovObstacleQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId) {
    const EnvInfo* info = frame->TryGet<EnvInfo>(entity);
    auto records = info ? frame->Resolve(info->FovObstacleInfoDict) : FrameDictionary<int32_t, FovObstacleInfo>();
    if (!records) return false;
    FovObstacleInfo* record = records.TryGet(queryId);
    if (!record) record = &records.Add(queryId, {});
    record->Inst = -1;
    return true;
}

EnvPropInfo QueryEnvPropInfo(ThreadFrameView frame, EntityHandle entity, int32_t queryId,
                             std::span<const int32_t> props, const EnvPropQuery& query, bool ignoreCollecting,
                             bool isShowLog) {
    EnvPropInfo info;
    const Pose3D* target = frame->TryGet<Pose3D>(query.Target);
    if (props.empty() || !target) return info;
    FixedNum limit = int32_t(query.Range) * int32_t(query.Range);
    EnvPropQueryInfo lines;
    lines.PropInsts.fill(-1);
    for (int32_t id : props) {
        const PropNode* node = FrameExtensions::GetPropNode(frame, id);
        if (!node) continue;
        if ((node->Vector2 - target->Position.XZ()).SqrLength() > limit) break;
        // Skips props that are still in a closed box or not placed yet.
        const PropBox* box =
            node->PropBoxInstId > 0 ? FrameExtensions::GetPropBox(frame, node->PropBoxInstId) : nullptr;
        bool canPick = node->PropBoxInstId == 0 || (box && box->CanPick);
        if (canPick && query.Type != ECollectPropType::None &&
            PropNodeEx::GetEnvPropPickCount(frame, entity, node, query.Type, ignoreCollecting, isShowLog) <= 0)
            continue;
        info.Props[size_t(info.Count)] = id;
        lines.PropPoints[size_t(info.Count)] = node->Vector2;
        if (++info.Count == EnvPropMaxCount) break;
    }
    PhysicsQuerySystem::UpdateEnvPropQueryInfo(frame, entity, queryId, lines);
    info.Valid = frame->Number() + EnvValidFrame;
    return info;
}

void UpdateEnvProp(ThreadFrameView frame, EntityHandle entity) {
    ProfilerScope scope("EnvQuerySystem UpdateEnvProp");
    const EnvInfo* info = frame->TryGet<EnvInfo>(entity);
    if (!info) return;
    auto queries = frame->Resolve(info->EnvPropQueryDict);
    auto records = frame->Resolve(info->EnvPropInfoDict);
    if (queries.Empty()) return;
    PooledList<int32_t> due;
    for (auto [id, query] : queries) {
        const EnvPropInfo* record = records.TryGet(id);
        if (!record || frame->Number() >= record->Valid) due.push_back(id);
    }
    // One search per target, with the largest range of its queries.
    PooledList<int32_t> nearest;
    EntityHandle searched;
    for (int32_t id : due) {
        const EnvPropQuery query = queries[id];
        if (query.Target != searched) {
            searched = query.Target;
            nearest.clear();
            int32_t range = 0;
            for (int32_t other : due)
                if (queries[other].Target == searched) range = std::max<int32_t>(range, queries[other].Range);
            if (const Pose3D* pose = frame->TryGet<Pose3D>(searched))
                CommonEx::GetRangeProps(frame, pose->Position, range, nearest);
        }
        EnvPropInfo record = QueryEnvPropInfo(frame, entity, id, nearest, query, false, false);
        if (record.Valid >= 1) records.Set(id, record);
    }
    queries.Clear();
}

void UpdateEnvWidget(ThreadFrameView frame, EntityHandle entity) {
    ProfilerScope scope("EnvQuerySystem UpdateEnvWidget");
    const EnvInfo* info = frame->TryGet<EnvInfo>(entity);
    if (!info) return;
    for (auto [id, record] : frame->Resolve(info->EnvWidgetInfoDict)) {
        if (record.Valid > 0 && frame->Number() < record.Valid) continue;
        CommonEx::PaddingEnvWidgetInfo(frame, record, CommonEx::GetEnvWidgetRange(id), CommonEx::GetEnvWidgetType(id));
        record.Valid = frame->Number() + EnvValidFrame;
    }
}

namespace {

struct Perceiver {
    EntityHandle Entity;
    Pose3D* Pose;
    EnvInfo* Info;
};

class System : public SlicedFilterSystem<Perceiver> {
  public:
    System() : SlicedFilterSystem<Perceiver>("EnvQuerySystem") {}

    void Update(ThreadFrameView frame, Perceiver& p) override {
        CheckCommand(frame, p.Entity);
        UpdateEnvProp(frame, p.Entity);
        UpdateEnvWidget(frame, p.Entity);
    }

  private:
    static void CheckCommand(ThreadFrameView frame, EntityHandle entity) {
        {
            ProfilerScope scope("EnvQuerySystem CommandEnvEntity check");
            if (const auto* command = CommandEnvEntity::Check(frame, entity))
                AddEnvEntityQuery(frame, entity, *command);
        }
        {
            ProfilerScope scope("EnvQuerySystem CommandEnvProp check");
            if (const auto* command = CommandEnvProp::Check(frame, entity)) AddEnvPropQuery(frame, entity, *command);
        }
        {
            ProfilerScope scope("EnvQuerySystem CommandEnvWidget check");
            if (const auto* command = CommandEnvWidget::Check(frame, entity))
                AddEnvWidgetQuery(frame, entity, *command);
        }
        ProfilerScope scope("EnvQuerySystem CommandEnvEntity check");
        if (const auto* command = CommandFovObstacle::Check(frame, entity))
            AddFovObstacleQuery(frame, entity, *command);
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace EnvQuerySystem
} // namespace sim
