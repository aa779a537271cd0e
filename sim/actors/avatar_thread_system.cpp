#include "sim/actors/avatar_thread_system.h"

#include "sim/actors/avatar_utils.h"
#include "sim/actors/npc_spawn_system.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/graphs/sd_events.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/squad_ex.h"
#include "sim/match/squad_utils.h"
#include "sim/model/ai_agent.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/movable.h"
#include "sim/model/squad_flag.h"
#include "sim/model/systems.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/npc_spawn_config.h"

namespace sim {
namespace {

struct AvatarParts {
    EntityHandle Entity;
    sim::CombatFsm* CombatFsm;
    Pose3D* Trans;
    sim::SquadFlag* SquadFlag;
    AvatarInvisible* Invisible;
};

constexpr FixedNum MarkReached = 5;  // distance at which the player's map mark disappears
constexpr int32_t VigorInterval = 4; // ticks; stamina recovers when more have passed since the last time

void RecoverVigor(ThreadFrameView frame, EntityHandle entity, const Avatar& avatar) {
    AvatarRecover* recover = frame->TryGet<AvatarRecover>(entity);
    const Movable* movable = frame->TryGet<Movable>(entity);
    const int32_t now = frame->Number();
    if (!recover || !movable || avatar.Vigor >= avatar.MaxVigor || movable->InRunning) return;
    if (now - recover->LastRecoverVigorTic <= VigorInterval) return;
    recover->LastRecoverVigorTic = now;
    RecoverInfo info;
    info.Val = AvatarConfig::GetAvatarData(avatar.AvatarId).ReciverVigor;
    info.Source = RecoverSource::Base;
    info.Type = RecoverType::Vigor;
    CombatUtils::ReceiveRecover(frame, entity, entity, CombatUtils::CreateRecover(frame, entity, info), false);
}

// Sums up the weights of the player's activities at intervals before the next NPC spawn. The higher the sum, the
// likelier an NPC spawns nearby.
void WeighForNpcs(ThreadFrameView frame, EntityHandle entity, Avatar& avatar) {
    const int32_t interval = NpcSpawnConfig::GWeightInterval;
    auto checkPoints = frame->Resolve(frame->Global()->NpcSpawnCheckPoints);
    const int32_t left = checkPoints.Empty() ? -1 : frame->Global()->GameStartTick + checkPoints[0] - frame->Number();
    if (left < 0 || interval < 1 || left > interval * NpcSpawnConfig::GWeightCount)
        avatar.SpawnNpcWeight = 0;
    else if (left % interval == 0)
        avatar.SpawnNpcWeight += NpcSpawnSystem::CalcSpawnCondWeight(frame, entity).ToInt();
}

bool IsAlive(ThreadFrameView frame, EntityHandle entity) {
    const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
    return fsm && fsm->State != CombatState::Death;
}

// Replaces a dead leader by the living squad member with the lowest entity index, preferring people to bots.
void ChooseLeader(ThreadFrameView frame, Avatar& avatar, int32_t flag) {
    if (IsAlive(frame, avatar.Leader)) return;
    auto isBot = [&](EntityHandle entity) {
        const AIAgent* agent = frame->TryGet<AIAgent>(entity);
        return agent && agent->AIType == AvatarAIType::GOAP;
    };
    const Squad squad = SquadEx::SafeGetTeammates(frame, flag);
    EntityHandle leader;
    for (size_t i = squad.size(); i-- > 0;) {
        const EntityHandle mate = squad[i];
        if (!mate || mate == avatar.Leader || !IsAlive(frame, mate)) continue;
        if (!leader || (isBot(leader) && !isBot(mate))) leader = mate;
    }
    avatar.Leader = leader;
}

} // namespace

namespace AvatarThreadSystem {
namespace {

class System : public SlicedFilterSystem<AvatarParts> {
  public:
    System() : SlicedFilterSystem<AvatarParts>("AvatarThreadSystem") {}
    int SlicesCount() const override { return 8; }

    void Update(ThreadFrameView frame, AvatarParts& f) override {
        if (FrameExtensions::InEnd(frame) || f.CombatFsm->State == CombatState::Death) {
            f.SquadFlag->showMark = false;
            return;
        }
        if (f.SquadFlag->showMark && Distance(f.Trans->Position.XZ(), f.SquadFlag->MarkPoint.XZ()) < MarkReached)
            f.SquadFlag->showMark = false;

        Avatar* avatar = frame->TryGet<Avatar>(f.Entity);
        if (avatar) RecoverVigor(frame, f.Entity, *avatar);

        const int32_t now = frame->Number();
        f.Invisible->TestTick2 = now;
        if (bool isInvisible = CheckInvisible(frame, f.Entity); isInvisible != f.Invisible->IsInvisible) {
            f.Invisible->IsInvisible = isInvisible;
            f.Invisible->LastTick = now;
            f.Invisible->InvisibleChange = true;
        }
        if (!avatar || !FrameExtensions::InGaming(frame)) return;
        WeighForNpcs(frame, f.Entity, *avatar);
        if (f.Entity.Index % 3 != now % 3) ChooseLeader(frame, *avatar, f.SquadFlag->Flag);
    }
};

} // namespace

bool CheckInvisible(ThreadFrameView frame, EntityHandle entity) {
    const AvatarInvisible* v = frame->TryGet<AvatarInvisible>(entity);
    if (!v || v->IsManifest) return false;
    const int32_t now = frame->Number();
    return now < v->InvisibleDuration || (now >= v->ManifestDuration && v->IsGrassInvisible);
}

bool IsInvisible(ThreadFrameView frame, EntityHandle entity) {
    const AvatarInvisible* v = frame->TryGet<AvatarInvisible>(entity);
    return v && v->IsInvisible;
}

void OpenInvisible(ThreadFrameView frame, EntityHandle entity, int32_t ticks) {
    if (AvatarInvisible* v = frame->TryGet<AvatarInvisible>(entity)) v->InvisibleDuration = frame->Number() + ticks;
}
void CloseInvisible(ThreadFrameView frame, EntityHandle entity) {
    if (AvatarInvisible* v = frame->TryGet<AvatarInvisible>(entity)) v->InvisibleDuration = 0;
}
void OpenManifest(ThreadFrameView frame, EntityHandle entity, int32_t ticks) {
    if (AvatarInvisible* v = frame->TryGet<AvatarInvisible>(entity)) v->ManifestDuration = frame->Number() + ticks;
}
void ChangeManifest(ThreadFrameView frame, EntityHandle entity, bool isManifest) {
    if (AvatarInvisible* v = frame->TryGet<AvatarInvisible>(entity)) v->IsManifest = isManifest;
}

void UpdateGrassInvisible(ThreadFrameView frame, EntityHandle entity, int32_t grassId, int32_t enterEffectId) {
    AvatarInvisible* v = frame->TryGet<AvatarInvisible>(entity);
    if (!v || v->IsGrassInvisible == (grassId != 0)) return;
    v->IsGrassInvisible = grassId != 0;
    v->GrassInvisibleChange = true;
    v->GrassEffectId = enterEffectId;
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace AvatarThreadSystem

namespace AvatarMainSystem {
namespace {

class System : public MainThreadFilterSystem<AvatarParts> {
  public:
    System() : MainThreadFilterSystem<AvatarParts>("AvatarMainSystem") {
        HandleAdded<AvatarInvisible>(
            [](Frame&, EntityHandle, AvatarInvisible& v) { v.DetectDistance = FixedNum::Max(); });
    }

    void Update(Frame& frame, AvatarParts& f) override {
        if (f.Invisible->InvisibleChange) {
            f.Invisible->InvisibleChange = false;
            SdInvisibleChangeEvent::ExecuteEvent(frame, f.Entity);
        }
        if (f.Invisible->GrassInvisibleChange) {
            const int32_t effectId = std::exchange(f.Invisible->GrassEffectId, 0);
            f.Invisible->GrassInvisibleChange = false;
            if (f.Invisible->IsGrassInvisible)
                SdEnterGrasslandEvent::OnEnterGrassland(frame, f.Entity, effectId);
            else
                SdOutGrasslandEvent::OnOutGrassland(frame, f.Entity);
        }
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace AvatarMainSystem

} // namespace sim
