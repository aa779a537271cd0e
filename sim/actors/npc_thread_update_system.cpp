#include "sim/actors/npc_thread_update_system.h"

#include "common/errors.h"
#include "common/format.h"
#include "sim/graphs/sd_events.h"
#include "sim/model/ai_agent.h"
#include "sim/model/damageable.h"
#include "sim/model/log_utils.h"
#include "sim/model/movable.h"
#include "sim/model/npc.h"
#include "sim/model/systems.h"
#include "sim/runtime/common_utils.h"
#include "sim/tables/npc_config.h"

namespace sim {
namespace {

struct NpcFilter {
    EntityHandle Entity;
    sim::Npc* Npc;
};

// Called by both NPC systems in each tick, so StatusFrame falls by 2 per tick.
void CountDown(SpellObj& obj) {
    if (obj.StatusFrame >= 1) --obj.StatusFrame;
}

} // namespace

namespace NpcThreadUpdateSystem {
namespace {

// Moves a spell object from its start point with constant acceleration, to arrive when its running time ends.
void Fly(ThreadFrameView frame, SpellObj& obj, const NpcSpell& spell) {
    const SpellParam& param = obj.Param;
    if (param.TargetPos == FixedVector3() && !param.Target) return;
    if ((param.TargetPos - obj.Position).SqrLength().Raw < 655) return;
    FixedVector3 goal = param.TargetPos;
    if (goal == FixedVector3()) {
        const Pose3D* pose = frame->TryGet<Pose3D>(param.Target);
        if (!pose) return;
        goal = pose->Position;
    }
    const FixedVector3 offset = goal - param.Position;
    const FixedNum total = frame->DeltaTime() * spell.RunningFrame,
                   gone = frame->DeltaTime() * (spell.RunningFrame - obj.StatusFrame);
    const FixedNum half = offset.Length() * 2 / (total * total) / 2;
    obj.Position = param.Position + offset.Normalized() * (gone * half * gone);
}

void UpdateSpellObjs(ThreadFrameView frame, const Npc& npc, SpellInfo& spells) {
    for (int32_t i = spells.Count - 1; i >= 0; --i) {
        SpellObj& obj = spells.SpellObjs[size_t(i)];
        const NpcSpell& spell = NpcConfig::GetSpellConfig(npc.Id, obj.SpellId);
        CountDown(obj);
        auto run = [&] {
            obj.StatusFrame = spell.RunningFrame;
            obj.Status = SpellStatus::Running;
        };
        switch (obj.Status) {
        case SpellStatus::Pause:
        case SpellStatus::Notice:
            if (obj.StatusFrame <= 0) run();
            break;
        case SpellStatus::Running:
            Fly(frame, obj, spell);
            break;
        case SpellStatus::Effect:
            if (obj.StatusFrame > 0) break;
            if (obj.Param.EffectTimes >= 2) {
                --obj.Param.EffectTimes;
                run();
            } else {
                obj.Status = SpellStatus::Finish;
            }
            break;
        case SpellStatus::Finish:
            std::swap(obj, spells.SpellObjs[size_t(--spells.Count)]);
            break;
        default:
            throw common::ArgumentOutOfRangeError("Status");
        }
    }
}

class System : public SlicedFilterSystem<NpcFilter> {
  public:
    System() : SlicedFilterSystem<NpcFilter>("NpcThreadUpdateSystem") {}
    int SlicesCount() const override { return 8; }

    void Update(ThreadFrameView frame, NpcFilter& f) override {
        if (f.Npc->LiveFrame != INT32_MAX) --f.Npc->LiveFrame;
        if (NpcElite* elite = frame->TryGet<NpcElite>(f.Entity)) UpdateSpellObjs(frame, *f.Npc, elite->SpellInfo);
    }
};

} // namespace

void InsertThreat(ThreadFrameView frame, EntityHandle entity, EntityHandle attacker) {
    NpcElite* elite = frame->TryGet<NpcElite>(entity);
    if (!elite) return;
    NpcThreat* chosen = nullptr;
    for (NpcThreat& threat : elite->ThreatInfo.ThreatArray) {
        if (threat.Valid < 1) {
            if (!chosen) chosen = &threat;
        } else if (threat.Target == attacker) {
            chosen = &threat;
            break;
        }
    }
    if (chosen) *chosen = {NpcConfig::ThreatValidFrame, attacker};
}

void CreateSpellObj(ThreadFrameView frame, EntityHandle entity, int32_t npcId, int32_t spellId,
                    const SpellParam& param) {
    NpcElite* elite = frame->TryGet<NpcElite>(entity);
    if (!elite || size_t(elite->SpellInfo.Count) >= elite->SpellInfo.SpellObjs.size()) return;
    const NpcSpell& spell = NpcConfig::GetSpellConfig(npcId, spellId);
    SpellObj& obj = elite->SpellInfo.SpellObjs[size_t(elite->SpellInfo.Count)];
    obj.Status = SpellStatus::Notice;
    obj.InstId = CommonUtils::EffectInstId(frame, entity);
    obj.SpellId = spellId;
    obj.StatusFrame = spell.NoticeFrame;
    obj.Direction = param.Direction;
    obj.Position = param.Position;
    obj.Param = param;
    ++elite->SpellInfo.Count;
}

namespace {

NpcState NpcStateOf(ThreadFrameView frame, EntityHandle entity) {
    if (!frame->Exists(entity) || CommonUtils::IsRemove(frame, entity)) return NpcState::Remove;
    const Damageable* d = frame->TryGet<Damageable>(entity);
    if (d && d->Health + d->ReplyHealth < 1) return NpcState::Death;
    const AIAgent* agent = frame->TryGet<AIAgent>(entity);
    if (agent && agent->AIEnvInfo.PursuitInfo.IsValid()) return NpcState::Pursuit;
    const Movable* movable = frame->TryGet<Movable>(entity);
    return movable && movable->MoveSpeed > 0 ? NpcState::Patrol : NpcState::Idle;
}

} // namespace

NpcState GetNpcState(ThreadFrameView frame, EntityHandle entity, bool isShowLog) {
    const NpcState state = NpcStateOf(frame, entity);
    if (isShowLog && LogUtils::EnableAIInfo())
        LogUtils::AIInfo(
            common::Format("[Entity_{0}][{1}]GOAP:Get Npc State->{2}", entity.Index, frame->Number(), state));
    return state;
}

DurableState GetDurableState(ThreadFrameView frame, EntityHandle entity) {
    const AIAgent* agent = frame->TryGet<AIAgent>(entity);
    const int32_t durability = agent ? agent->AIEnvInfo.PursuitInfo.Durability : 0;
    return durability < 1 ? DurableState::Min : durability < 1000 ? DurableState::Middle : DurableState::Max;
}

bool CheckInPursuitRange(ThreadFrameView frame, EntityHandle entity) {
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    if (!pose) return true;
    const AIAgent* agent = frame->TryGet<AIAgent>(entity);
    const FixedVector3 place = agent ? agent->AIEnvInfo.PursuitInfo.Position : FixedVector3();
    const FixedNum range = NpcConfig::GetNpcPursuitRange(frame, entity);
    return (place - pose->Position).SqrLength() <= range * range;
}

void ConsumeNpcBullet(ThreadFrameView frame, EntityHandle entity, int32_t value) {
    if (Npc* npc = frame->TryGet<Npc>(entity)) npc->NpcInfo.BulletCount = std::max(npc->NpcInfo.BulletCount - value, 0);
}
void ReloadNpcBullet(ThreadFrameView frame, EntityHandle entity) {
    if (Npc* npc = frame->TryGet<Npc>(entity)) npc->NpcInfo.BulletCount = NpcConfig::GetNpcBulletSize(npc->Id);
}
int32_t GetNpcBulletCount(ThreadFrameView frame, EntityHandle entity) {
    const Npc* npc = frame->TryGet<Npc>(entity);
    return npc ? npc->NpcInfo.BulletCount : 0;
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace NpcThreadUpdateSystem

namespace NpcMainUpdateSystem {
namespace {

void AgeThreats(Frame& frame, EntityHandle entity, ThreatInfo& threats) {
    threats.Last = threats.Count;
    threats.Count = 0;
    for (NpcThreat& threat : threats.ThreatArray) {
        if (threat.Valid >= 1) --threat.Valid;
        if (threat.Valid < 1)
            threat = {};
        else
            ++threats.Count;
    }
    if (threats.Count != threats.Last) SdThreatChanged::OnThreatChanged(frame, entity, threats.Last, threats.Count);
}

void UpdateSpellObjs(Frame& frame, const NpcFilter& f, SpellInfo& spells) {
    for (int32_t i = spells.Count - 1; i >= 0; --i) {
        SpellObj& obj = spells.SpellObjs[size_t(i)];
        CountDown(obj);
        if (obj.Status != SpellStatus::Running || obj.StatusFrame > 0) continue;
        obj.Status = SpellStatus::Effect;
        obj.StatusFrame = NpcConfig::GetSpellConfig(f.Npc->Id, obj.SpellId).EffectFrame;
        SdSpellObjEffectEvent::OnSpellObjEffect(frame, f.Entity, obj.Param.Target, obj.Param.TargetPos);
    }
}

class System : public MainThreadFilterSystem<NpcFilter> {
  public:
    System() : MainThreadFilterSystem<NpcFilter>("NpcMainUpdateSystem") {}

    void Update(Frame& frame, NpcFilter& f) override {
        if (f.Npc->LiveFrame < 1) return CommonUtils::Remove(frame, f.Entity, {});
        NpcElite* elite = frame.TryGet<NpcElite>(f.Entity);
        if (!elite) return;
        AgeThreats(frame, f.Entity, elite->ThreatInfo);
        UpdateSpellObjs(frame, f, elite->SpellInfo);
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace NpcMainUpdateSystem
} // namespace sim
