#include "sim/match/common_ex_widgets.h"

#include <utility>

#include "sim/match/avatar_ex.h"
#include "sim/match/common_ex_targets.h"
#include "sim/match/env_query_system.h"
#include "sim/model/env_info.h"
#include "sim/model/frame.h"
#include "sim/model/versus.h"
#include "sim/tables/interaction_config.h"

// Environment queries about teleporters and fruit. A result lists the nearest two; the raw value of Extra is the id of
// the teleporter or fruit kind. Only fruit is an entity.
namespace sim::CommonEx {

int32_t GenEnvWidgetQueryId(EntityHandle entity, int32_t range, EnvWidgetType type) {
    return EnvQuerySystem::GenEnvQueryId(entity, range, int32_t(type), 0);
}
int32_t GetEnvWidgetRange(int32_t queryId) { return EnvQuerySystem::GetEnvQueryRange(queryId); }
EnvWidgetType GetEnvWidgetType(int32_t queryId) { return EnvWidgetType(uint32_t(queryId) >> 16 & 255); }

bool AddEnvWidgetQuery(ThreadFrameView frame, EntityHandle entity, int32_t queryId, EntityHandle target) {
    const EnvInfo* info = frame->TryGet<EnvInfo>(entity);
    if (!info) return false;
    auto records = frame->Resolve(info->EnvWidgetInfoDict);
    if (!records || records.Contains(queryId)) return false;
    records.Add(queryId, {0, 0, target, {}});
    return true;
}

FixedNum CalcSqrDistanceToEnvWidget(ThreadFrameView frame, EntityHandle entity, const EnvEntity& envWidget,
                                    EnvWidgetType type) {
    if (frame->Has<Pose3D>(entity) && frame->Has<Pose3D>(envWidget.Entity))
        return AvatarEx::CalcSqrDistanceToEntity(frame, entity, envWidget.Entity);
    if (type != EnvWidgetType::Teleport || !frame->Has<Pose3D>(entity)) return FixedNum::Max();
    return CalcSqrDistanceToPosition(frame, entity,
                                     InteractionConfig::GetTeleportData(int32_t(envWidget.Extra.Raw)).Point);
}

int8_t PaddingEnvWidgetInfoWithTeleport(ThreadFrameView frame, EntityHandle source, EnvEntity& envEntity,
                                        const TeleportData& teleport) {
    if (!frame->Has<Pose3D>(source)) return 1;
    int8_t result = -1;
    if (envEntity.Extra.Raw >= 1) {
        const TeleportData& listed = InteractionConfig::GetTeleportData(int32_t(envEntity.Extra.Raw));
        if (CalcSqrDistanceToPosition(frame, source, teleport.Point) <
            CalcSqrDistanceToPosition(frame, source, listed.Point))
            result = 0;
        else if (listed.Id != teleport.Id)
            return 1;
    }
    envEntity = {-1, false, envEntity.InFov, {}, FixedNum::FromRaw(teleport.Id), 1};
    return result;
}

int8_t PaddingEnvWidgetInfoWithFruit(ThreadFrameView frame, EntityHandle source, EnvEntity& envEntity,
                                     EntityHandle entity, const Fruit& fruit) {
    EntityHandle listed = envEntity.Entity;
    if (listed && AvatarEx::CalcSqrDistanceToEntity(frame, source, entity) >=
                      AvatarEx::CalcSqrDistanceToEntity(frame, source, listed))
        return listed == entity ? -1 : 1;
    envEntity = {-1, false, envEntity.InFov, entity, FixedNum::FromRaw(fruit.FruitID), 1};
    return !listed || listed == entity ? -1 : 0;
}

namespace {

// Tries to insert a widget into each slot in turn. place(slot) returns what PaddingEnvWidgetInfoWithTeleport does.
template <class Place>
void InsertInOrder(EnvWidgetInfo& info, Place&& place) {
    for (size_t i = 0; i < info.Entities.size(); ++i) {
        EnvEntity former = info.Entities[i];
        int8_t result = place(info.Entities[i]);
        if (result > 0) continue;
        if (result == 0 && i + 1 < info.Entities.size()) {
            EnvEntity& next = info.Entities[i + 1];
            bool isSame = next.Entity == former.Entity && next.Extra == former.Extra;
            next = isSame ? EnvEntity() : former;
        }
        return;
    }
}

} // namespace

void PaddingEnvWidgetInfoWithTeleport(ThreadFrameView frame, EnvWidgetInfo& info, FixedNum range) {
    info.Count = 0;
    for (auto [id, tick] : frame->Resolve(frame->Global()->TeleportDict)) {
        const TeleportData& teleport = InteractionConfig::GetTeleportData(id);
        if (CalcSqrDistanceToPosition(frame, info.Entity, teleport.Point) > range * range) continue;
        InsertInOrder(info, [&](EnvEntity& slot) {
            return PaddingEnvWidgetInfoWithTeleport(frame, info.Entity, slot, teleport);
        });
        ++info.Count;
    }
}
void PaddingEnvWidgetInfoWithFruit(ThreadFrameView frame, EnvWidgetInfo& info, FixedNum range) {
    info.Count = 0;
    for (auto [entity, fruit] : frame->All<Fruit>()) {
        if (AvatarEx::CalcSqrDistanceToEntity(frame, info.Entity, entity) > range * range) continue;
        InsertInOrder(info, [&, e = entity, f = fruit](EnvEntity& slot) {
            return PaddingEnvWidgetInfoWithFruit(frame, info.Entity, slot, e, *f);
        });
        ++info.Count;
    }
}
void PaddingEnvWidgetInfo(ThreadFrameView frame, EnvWidgetInfo& info, FixedNum range, EnvWidgetType type) {
    if (type == EnvWidgetType::Fruit) return PaddingEnvWidgetInfoWithFruit(frame, info, range);
    if (type == EnvWidgetType::Teleport) return PaddingEnvWidgetInfoWithTeleport(frame, info, range);
    throw common::ArgumentOutOfRangeError("type");
}

} // namespace sim::CommonEx
