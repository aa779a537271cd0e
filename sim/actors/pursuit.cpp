#include "sim/actors/pursuit.h"

#include "sim/actors/npc_thread_update_system.h"
#include "sim/combat/kda_record_system.h"
#include "sim/match/avatar_ex.h"
#include "sim/model/ai_agent.h"
#include "sim/model/avatar.h"
#include "sim/model/common_container.h"
#include "sim/model/damageable.h"
#include "sim/model/exclude_collision.h"
#include "sim/model/frame.h"
#include "sim/model/npc.h"
#include "sim/tables/npc_config.h"

namespace sim::AICoreSystem {

static constexpr int32_t MaxDurability = 1000;

void OnEntityDamaged(ThreadFrameView frame, EntityHandle target, EntityHandle source, const HarmInfo&) {
    const Damageable* damageable = frame->TryGet<Damageable>(target);
    if (!source || !damageable) return;
    if (damageable->Health >= 1) {
        SetPursuitAttacker(frame, target, source);
        NpcThreadUpdateSystem::InsertThreat(frame, target, source);
        return;
    }
    FactorExcludeCollision* exclude = frame->TryGet<FactorExcludeCollision>(target);
    if (exclude && !frame->Has<Avatar>(target)) exclude->Enabled = true;
    if (CommonContainer* common = frame->TryGet<CommonContainer>(target)) common->Killer = source;
    if (const Npc* npc = frame->TryGet<Npc>(target)) KdaRecordSystem::UpdateKillNpc(frame, source, npc->IsElite);
}

void OnCombatFsmChanged(ThreadFrameView frame, EntityHandle entity, CombatState state, CombatState previousState) {
    if (AIAgent* agent = frame->TryGet<AIAgent>(entity)) {
        agent->AIInfo.CurState = state;
        agent->AIInfo.LastState = previousState;
    }
}

namespace {

PursuitInfo* PursuitOf(ThreadFrameView frame, EntityHandle entity) {
    AIAgent* agent = frame->TryGet<AIAgent>(entity);
    return agent ? &agent->AIEnvInfo.PursuitInfo : nullptr;
}

} // namespace

bool SetPursuitAttacker(ThreadFrameView frame, EntityHandle entity, EntityHandle attacker) {
    PursuitInfo* pursuit = PursuitOf(frame, entity);
    if (pursuit) pursuit->Attker = attacker;
    return pursuit != nullptr;
}
EntityHandle GetPursuitAttacker(ThreadFrameView frame, EntityHandle entity) {
    const PursuitInfo* pursuit = PursuitOf(frame, entity);
    return pursuit ? pursuit->Attker : EntityHandle();
}
bool SetPursuitTarget(ThreadFrameView frame, EntityHandle entity, EntityHandle target) {
    PursuitInfo* pursuit = PursuitOf(frame, entity);
    if (!pursuit) return false;
    pursuit->Target = target ? target : pursuit->Attker;
    if (const Npc* npc = frame->TryGet<Npc>(entity); npc && target)
        AvatarEx::SetMoveSpeed(frame, entity, NpcConfig::GetMoveSpeed(npc->Id));
    return true;
}
EntityHandle GetPursuitTarget(ThreadFrameView frame, EntityHandle entity) {
    const PursuitInfo* pursuit = PursuitOf(frame, entity);
    return pursuit ? pursuit->Target : EntityHandle();
}
bool SetPursuitPosition(ThreadFrameView frame, EntityHandle entity, FixedVector3 position) {
    PursuitInfo* pursuit = PursuitOf(frame, entity);
    if (pursuit) pursuit->Position = position;
    return pursuit != nullptr;
}
FixedVector3 GetPursuitPosition(ThreadFrameView frame, EntityHandle entity) {
    const PursuitInfo* pursuit = PursuitOf(frame, entity);
    return pursuit ? pursuit->Position : FixedVector3();
}
int32_t GetDurability(ThreadFrameView frame, EntityHandle entity) {
    const PursuitInfo* pursuit = PursuitOf(frame, entity);
    return pursuit ? pursuit->Durability : 0;
}
bool CostDurability(ThreadFrameView frame, EntityHandle entity, int32_t cost) {
    PursuitInfo* pursuit = PursuitOf(frame, entity);
    if (pursuit) pursuit->Durability = std::max(pursuit->Durability - UpdateInterval * cost, 0);
    return pursuit != nullptr;
}
bool RecoverDurability(ThreadFrameView frame, EntityHandle entity, int32_t recover) {
    PursuitInfo* pursuit = PursuitOf(frame, entity);
    if (pursuit) pursuit->Durability = std::min(pursuit->Durability + UpdateInterval * recover, MaxDurability);
    return pursuit != nullptr;
}

} // namespace sim::AICoreSystem
