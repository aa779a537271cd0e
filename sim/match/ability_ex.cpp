#include "sim/match/ability_ex.h"

#include "sim/combat/ability_utils.h"
#include "sim/model/ability.h"
#include "sim/model/frame.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/condition_config.h"
#include "sim/tables/indicator_config.h"

namespace sim::AbilityEx {
namespace {

const IndicatorData* IndicatorOf(const AbilityData& ability) {
    if (ability.IndicatorID <= 0) return nullptr;
    const IndicatorData& indicator = IndicatorConfig::GetIndicatorDataById(ability.IndicatorID);
    return indicator.Id > 0 ? &indicator : nullptr;
}

} // namespace

FixedVector2 ConvertToDirection(FixedVector3 start, FixedVector3 end, FixedNum range) {
    FixedVector2 offset = (end - start).XZ();
    return range == 0 ? offset.Normalized() : offset.Normalized() * (offset.Length() / range);
}

const AbilityData* GetAbilityData(ThreadFrameView frame, EntityHandle entity) {
    const AbilityContainer* ability = frame->TryGet<AbilityContainer>(entity);
    return ability ? &AbilityConfig::GetAbilityDataById(ability->Id) : nullptr;
}

FixedNum GetAbilityRange(ThreadFrameView frame, EntityHandle entity) {
    const AbilityData* ability = GetAbilityData(frame, entity);
    const IndicatorData* indicator = ability ? IndicatorOf(*ability) : nullptr;
    return indicator ? indicator->GetCastRange(frame, entity) : 0;
}

bool CheckAbilityReady(ThreadFrameView frame, EntityHandle entity) {
    const AbilityContainer* ability = frame->TryGet<AbilityContainer>(entity);
    return ability && ability->InCoolDown &&
           frame->Number() - ability->StartCoolDownTick >= AbilityUtils::GetAbilityCd(frame, entity);
}

bool CheckAimPos(ThreadFrameView frame, EntityHandle entity, FixedVector3 position, int32_t conditionId, FixedNum range,
                 bool isThrow) {
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    if (!pose) return false;
    FixedVector2 stick = ConvertToDirection(pose->Position, position, range);
    AimResult aim = ConditionConfig::GetConditionV2(frame, entity, conditionId, stick, range, isThrow);
    return aim.CanUse && Distance(stick, aim.Direction) < FixedNum(1) / 10;
}

bool CheckAbilityPos(ThreadFrameView frame, EntityHandle entity, FixedVector3 position) {
    const AbilityData* ability = frame->Has<Pose3D>(entity) ? GetAbilityData(frame, entity) : nullptr;
    if (!ability) return false;
    const IndicatorData* indicator = IndicatorOf(*ability);
    return !indicator ||
           CheckAimPos(frame, entity, position, ability->ConditionId, indicator->GetCastRange(frame, entity),
                       indicator->LocusCheckType == LocusCheckType::Throw);
}

bool CheckTargetInAbilityRange(ThreadFrameView frame, EntityHandle entity, EntityHandle target, FixedNum range) {
    const AbilityData* ability = GetAbilityData(frame, entity);
    const Pose3D *pose = frame->TryGet<Pose3D>(entity), *targetPose = frame->TryGet<Pose3D>(target);
    if (!ability || !pose || !targetPose) return false;
    if (range == 0) range = ability->AICastRange;
    return (targetPose->Position - pose->Position).XZ().SqrLength() < range * range;
}

} // namespace sim::AbilityEx
