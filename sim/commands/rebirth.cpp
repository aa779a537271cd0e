#include "sim/commands/rebirth.h"

#include "sim/combat/combat_fsm_death.h"
#include "sim/graphs/sd_events.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/frame_events.h"
#include "sim/model/input_link.h"
#include "sim/runtime/simple_frame.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/prototype_config.h"

namespace sim {

bool CommandRebirth::Check(Frame& frame, EntityHandle entity) {
    // In scenes without rebirth, only training and offline play allow it.
    bool allowed =
        BirthConfig::RebirthType1 != RebirthType::None || BirthConfig::IsAITraining || frame.Context().IsLocal;
    return allowed && FrameExtensions::InGaming(frame) && Get(frame, entity) && Rebirth(frame, entity);
}

bool CommandRebirth::Rebirth(Frame& frame, EntityHandle entity) {
    CombatFsm* fsm = frame.TryGet<CombatFsm>(entity);
    if (!fsm || fsm->State != CombatState::Death) return false;
    if (InputLink* link = frame.TryGet<InputLink>(entity)) link->IsLeave = false;
    if (Damageable* damageable = frame.TryGet<Damageable>(entity)) {
        damageable->Health = damageable->MaxHealth;
        damageable->ReplyHealth = damageable->MaxReplyHealth;
    }
    CombatFsmDeath::DeathToIdle(frame, entity);
    fsm->State = CombatState::Idle;
    OnAvatarRebirthEvent::ExecuteEvent(frame, entity);
    frame.Events.Rebirth(entity, TransformUtils::Position(frame, entity));
    return true;
}

// Removes birth groups that are near a living enemy, but keeps the one that is farthest from its nearest enemy.
static void AvoidFoes(Frame& frame, EntityHandle entity, std::vector<const BirthGroupData*>& groups) {
    constexpr int32_t Near = 30;
    const int32_t flag = SquadUtils::Flag(frame, entity);
    auto toNearestFoe = [&](const BirthGroupData* group) {
        FixedNum nearest = FixedNum::Max();
        for (auto [other, avatar] : frame.All<Avatar>())
            if (SquadUtils::Flag(frame, other) != flag && !IsDead(frame, other))
                nearest = Min(nearest, Distance(frame.Get<Pose3D>(other).Position.XZ(), group->Center));
        return nearest;
    };
    if (groups.empty()) return;
    const BirthGroupData* farthest = *std::ranges::max_element(groups, {}, toNearestFoe);
    std::erase_if(groups, [&](const BirthGroupData* group) { return group != farthest && toNearestFoe(group) < Near; });
}

void CommandRebirth::RandomRebirth(Frame& frame, EntityHandle entity) {
    int32_t group = 0, index = -1;
    switch (BirthConfig::RebirthType1) {
    case RebirthType::Initial:
        if (const Avatar* avatar = frame.TryGet<Avatar>(entity)) {
            group = avatar->BirthId;
            index = avatar->BirthIndex;
        }
        break;
    case RebirthType::Random:
    case RebirthType::SafeRandom: {
        PooledList<const BirthGroupData*> groups;
        BirthConfig::GetGroups(frame, groups, BirthConfig::RebirthType1 == RebirthType::SafeRandom);
        if (BirthConfig::RebirthType1 == RebirthType::SafeRandom) AvoidFoes(frame, entity, groups);
        if (groups.empty()) break;
        PooledList<int32_t> used;
        group = BirthConfig::GetRandomGroupId(frame, used, &groups);
        used.clear();
        index = BirthConfig::GetRandomPointIndex(frame, used, group);
        break;
    }
    default:
        break;
    }
    Pose3D* pose = frame.TryGet<Pose3D>(entity);
    if (pose && group != 0 && index != -1)
        pose->Position = FromXZ(BirthConfig::GetPoint(group, index), PrototypeConfig::GetModelLimitY());
    Rebirth(frame, entity);
    SimpleFrameUtils::InsertPose(frame, entity);
}

} // namespace sim
