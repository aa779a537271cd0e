#include "sim/match/sd_get_near_avatar_fast.h"

#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"
#include "sim/runtime/transform_utils.h"

namespace sim {

void SdGetNearAvatarFast::GetNearAvatarFast(ThreadFrameView frame, EntityHandle self, int32_t flag, FixedVector3 centre,
                                            FixedNum radius, FixedNum angle, std::vector<EntityHandle>& list,
                                            bool includeSelf, bool isTeammate, bool includeEnemy, bool includeFall) {
    FixedVector2 facing = angle < 360 ? TransformUtils::Forward(frame, self) : FixedVector2();
    for (auto [entity, avatar] : frame->All<Avatar>()) {
        if (entity == self && !includeSelf) continue;
        if (!(SquadUtils::Flag(frame, entity) == flag ? isTeammate : includeEnemy)) continue;
        const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
        const Pose3D* pose = frame->TryGet<Pose3D>(entity);
        if (!fsm || !pose || fsm->State == CombatState::Death || (fsm->State == CombatState::Fall && !includeFall))
            continue;
        FixedVector3 toCentre = centre - pose->Position;
        if (toCentre.SqrLength() > radius * radius) continue;
        if (angle < 360 && FixedMath::Angle(toCentre.XZ(), facing) > angle / 2) continue;
        list.push_back(entity);
    }
}

} // namespace sim
