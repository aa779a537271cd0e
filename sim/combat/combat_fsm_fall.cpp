#include "sim/actors/transfer_utils.h"
#include "sim/combat/combat_fsm_death.h"
#include "sim/combat/combat_fsm_states.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/combat/damageable_system.h"
#include "sim/combat/kda_record_system.h"
#include "sim/graphs/sd_events.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/reward_system.h"
#include "sim/match/squad_flag_system.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/frame_events.h"
#include "sim/model/input_link.h"
#include "sim/model/kda.h"
#include "sim/model/reward.h"
#include "sim/model/weapon.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/birth_config.h"

// Combat state Fall: a downed character, until it is rescued or dies.
namespace sim {
namespace {

constexpr int32_t BleedInterval = 30;                  // ticks between two losses of fall health
enum Treated { TreatStarted, TreatBroken, TreatDone }; // values of OnTreatedEvent

bool IsUp(const CombatFsm* fsm) { return fsm && fsm->State != CombatState::Fall && fsm->State != CombatState::Death; }

// Ends the match, or updates its results, after a death.
void CheckMatch(Frame& frame, const CombatCharacter& c, int32_t squads) {
    if (BirthConfig::GameModel1 == GameModel::Reward) {
        const RewardInfo* reward = frame.TryGet<RewardInfo>(frame.Global()->PoisonCircleEntity);
        if (reward && reward->FirstScore >= reward->TargetScore)
            frame.GameEnd();
        else if (c.Link->IsLeave)
            frame.UpdateResultData();
        return;
    }
    if (squads >= 2) {
        frame.UpdateResultData();
        return;
    }
    SdGameStatusEvent::ExecuteOtherEvent(frame, squads == 1 ? 2 : 3);
    if (BirthConfig::GameModel1 == GameModel::Challenge || !CombatFsmFall::IsEnd(frame)) return;
    KdaRecordSystem::GameEnd(frame);
    frame.GameEnd();
}

void Die(Frame& frame, const CombatCharacter& c, KdaRecord& record, int32_t standing) {
    record.DeadTic = frame.Number();
    TransferUtils::StopTransfer(frame, c.Entity); // the final position is needed for the props that drop
    const EntityHandle killer = record.Killer;
    SdKillEvent::ExecuteEvent(frame, killer, c.Entity);
    SdBeingKillEvent::ExecuteEvent(frame, killer, c.Entity);
    if (BirthConfig::GameModel1 == GameModel::Reward) {
        CombatFsmDeath::RefillExtraWeapons(*c.Weapon);
        KdaRecordSystem::UpdateRewardScore(frame, c.Entity, killer);
        KdaRecordSystem::UpdateRewardRank(frame);
        if (killer != c.Entity && frame.Has<Avatar>(killer)) RewardSystem::CheckBounty(frame);
    }
    int32_t squads = SquadFlagSystem::UpdateSurvivalTeamCount(frame);
    bool isSquadDead = standing == 0;
    KdaRecordSystem::UpdateTeamRank(frame, c.Entity, squads + isSquadDead, isSquadDead);
    frame.Events.AvatarKill(c.Entity, killer, record.KillHarm.Source);
    frame.Events.KdaBillboard(c.Entity, killer, record.KillHarm.Source, false);
    if (BirthConfig::GameModel1 != GameModel::Versus) CheckMatch(frame, c, squads);
    CombatFsmFall::CheckBeTreated(frame, c);
}

} // namespace

namespace CombatFsmFall {

CombatState Deal(Frame& frame, const CombatCharacter& c) {
    ProfilerScope scope("CombatFsmFallState Deal");
    c.Weapon->ReloadTime = 0;
    KdaRecord* record = frame.TryGet<KdaRecord>(c.Entity);
    if (!record) return CombatState::Idle;
    auto hasHealth = [&] { return c.Damageable->Health + c.Damageable->ReplyHealth >= 1; };
    if (hasHealth()) {
        CheckBeTreated(frame, c);
        FallToIdle(frame, c.Entity);
        return CombatState::Idle;
    }

    const AvatarData& data = AvatarConfig::GetAvatarData(c.Avatar->AvatarId);
    int32_t standing = SquadFlagSystem::IdleValue(frame, c.Entity);
    if (c.Link->IsLeave || standing == 0 || c.Avatar->RescuedTime >= data.RescuedTime) c.Avatar->FallHealth = 0;
    if (BirthConfig::GameModel1 != GameModel::Versus && c.Avatar->FallHealth >= 1) {
        if (FrameExtensions::InGaming(frame)) {
            Rescue rescue = BeTreated(frame, c);
            if (rescue == Rescue::None) FallHealth(frame, c);
            if (rescue == Rescue::Done && hasHealth()) {
                FallToIdle(frame, c.Entity);
                return CombatState::Idle;
            }
        }
        if (c.Avatar->FallHealth >= 1) return CombatState::Fall;
    }

    KdaRecordSystem::UpdateKill(frame, c.Entity, record->Killer);
    if (c.Avatar->GhostHealth >= 1 && c.Avatar->ReviveTime < data.ReviveTime && !c.Link->IsLeave)
        return CombatState::Ghost;
    Die(frame, c, *record, standing);
    return CombatState::Death;
}

Rescue BeTreated(Frame& frame, const CombatCharacter& c) {
    AvatarBeTreated& treated = frame.Get<AvatarBeTreated>(c.Entity);
    const int32_t flag = SquadUtils::Flag(frame, c.Entity);
    const FixedVector2 position = frame.Get<Pose3D>(c.Entity).Position.XZ();
    for (auto [other, avatar] : frame.All<Avatar>()) {
        if (other == c.Entity || !IsUp(frame.TryGet<CombatFsm>(other)) || SquadUtils::Flag(frame, other) != flag)
            continue;
        const Pose3D* pose = frame.TryGet<Pose3D>(other);
        if (!pose || Distance(pose->Position.XZ(), position) > AvatarConfig::RescuedDistance1) continue;

        if (treated.CurrTreatedTick++ == 0) OnTreatedEvent::ExecuteEvent(frame, c.Entity, TreatStarted);
        const AvatarData& data = AvatarConfig::GetAvatarData(c.Avatar->AvatarId);
        if (treated.CurrTreatedTick < data.TotalRescuedTime) return Rescue::Running;
        c.Avatar->FallHealth = data.FallHealth;
        c.Damageable->Health = std::min(data.RescuedHealth, c.Damageable->MaxHealth);
        c.Damageable->ReplyHealth = 0;
        DamageableSystem::UpdateNextReplyHealthTick(frame, c.Entity);
        ++c.Avatar->RescuedTime;
        treated.CurrTreatedTick = 0;
        OnTreatedEvent::ExecuteEvent(frame, c.Entity, TreatDone);
        return Rescue::Done;
    }
    CheckBeTreated(frame, c);
    return Rescue::None;
}

void CheckBeTreated(Frame& frame, const CombatCharacter& c) {
    AvatarBeTreated* treated = frame.TryGet<AvatarBeTreated>(c.Entity);
    if (!treated || treated->CurrTreatedTick <= 0) return;
    treated->CurrTreatedTick = 0;
    OnTreatedEvent::ExecuteEvent(frame, c.Entity, TreatBroken);
}

void FallHealth(Frame& frame, const CombatCharacter& c) {
    AvatarRecover* recover = frame.TryGet<AvatarRecover>(c.Entity);
    if (!recover || frame.Number() - recover->LastRecoverFallHealthTic < BleedInterval) return;
    const std::vector<int32_t>& steps = AvatarConfig::GetAvatarData(c.Avatar->AvatarId)._FallDeductHealths;
    int32_t val = steps.empty() ? 0 : steps[size_t(std::clamp(c.Avatar->RescuedTime, 0, int32_t(steps.size()) - 1))];
    if (val != 0) {
        RecoverInfo info =
            CombatUtils::CreateRecover(frame, c.Entity, {val, RecoverSource::Base, RecoverType::FallHealth});
        CombatUtils::ReceiveRecover(frame, c.Entity, c.Entity, info, false);
    }
    recover->LastRecoverFallHealthTic = frame.Number();
}

void FallToIdle(Frame& frame, EntityHandle entity) {
    KdaRecordSystem::ResetKiller(frame, entity);
    frame.Get<CombatFsm>(entity).Duration = 0;
}

bool IsEnd(Frame& frame) {
    std::optional<int32_t> unranked;
    for (auto [entity, avatar] : frame.All<Avatar>()) {
        const KdaRecord* record = frame.TryGet<KdaRecord>(entity);
        if (!record) continue;
        if (record->CurrData.Rank == 0) {
            int32_t flag = SquadUtils::Flag(frame, entity);
            if (unranked && *unranked != flag) return false;
            unranked = flag;
        } else if (record->CurrData.PersonalRank == 0) {
            return false;
        }
    }
    return true;
}

} // namespace CombatFsmFall

} // namespace sim
