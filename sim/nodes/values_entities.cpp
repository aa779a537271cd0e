#include "sim/graphs/sd_core.h"
#include "sim/match/obstacle_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/bullet.h"
#include "sim/model/create_container.h"
#include "sim/model/damageable.h"
#include "sim/model/frame.h"
#include "sim/model/kda.h"
#include "sim/model/missile.h"
#include "sim/model/npc.h"
#include "sim/model/poison_circle.h"
#include "sim/model/squad_flag.h"
#include "sim/model/tactical_prop.h"
#include "sim/model/turret.h"
#include "sim/tables/poison_circle_config.h"

// Graph nodes that identify entities: index, type, team and initiator.
namespace sim::nodes {
namespace {

struct SdGetEntityIndex : SdValue {
    SdIn<SdPortEntity> Target;
    SdOut<SdPortInt> Index;
    SD_NODE(SdGetEntityIndex, SdValue, Target, Index)
    void Do(const SdContext& context) override { Index = Target.OrIfNone(context.Entity).Index; }
};

struct SdGetEntityInfo : SdValue {
    SdIn<SdPortEntity> Target;
    SdOut<SdPortInt> Index;
    SdOut<SdPortInt> Type; // as returned by TypeOf
    SD_NODE(SdGetEntityInfo, SdValue, Target, Index, Type)

    void Do(const SdContext& context) override {
        EntityHandle target = Target.OrIfNone(context.Entity);
        Index = target.Index;
        Type = TypeOf(context.F, target);
    }
    static int32_t TypeOf(const Frame& frame, EntityHandle entity) {
        if (frame.Has<Damageable>(entity)) {
            if (frame.Has<Avatar>(entity)) return 2;
            if (!frame.Has<Npc>(entity)) return 1; // other damageable object
            return frame.Has<NpcElite>(entity) ? 7 : 6;
        }
        if (frame.Has<PoisonCircle>(entity)) return 4;
        return frame.Has<TacticalProp>(entity) ? 5 : 0;
    }
};

// Finds an entity by index. If there is none, BackIndex is -1 and Target keeps its value.
struct SdGetEntityByIndex : SdValue {
    SdNeeded<SdPortInt> Index;
    SdOut<SdPortInt> BackIndex;
    SdOut<SdPortEntity> Target;
    SD_NODE(SdGetEntityByIndex, SdValue, Index, BackIndex, Target)

    void Do(const SdContext& context) override {
        int32_t index = Index.Value();
        EntityHandle entity =
            index >= 0 && index < context.F.EntityCapacity() ? context.F.EntityAt(index) : EntityHandle();
        bool isThere = context.F.Exists(entity);
        BackIndex = isThere ? index : -1;
        if (isThere) Target = entity;
    }
};

// Characters with the given rank in the match result.
struct SdGetAvatarsByRank : SdValue {
    int32_t Rank = 1;
    SdOut<SdPortList> Entities;
    SdOut<SdPortInt> Count;
    SD_NODE(SdGetAvatarsByRank, SdValue, Rank, Entities, Count)

    void Do(const SdContext& context) override {
        std::vector<EntityHandle>* list = Entities ? &Entities->Fill<EntityHandle>() : nullptr;
        int32_t count = 0;
        for (auto [entity, avatar] : context.F.All<Avatar>()) {
            const KdaRecord* record = context.F.TryGet<KdaRecord>(entity);
            if (!record || record->ResultData.Rank != Rank) continue;
            ++count;
            if (list) list->push_back(entity);
        }
        Count = count;
    }
};

// Team of an entity: its squad, or else the team of the obstacle; -100: no team.
struct SdGetFlag : SdValue {
    SdIn<SdPortEntity> Target;
    SdOut<SdPortInt> Flag;
    SdOut<SdPortInt> Index; // index within the squad
    SD_NODE(SdGetFlag, SdValue, Target, Flag, Index)

    void Do(const SdContext& context) override {
        EntityHandle target = Target.Or(context.Entity);
        const SquadFlag* squad = context.F.TryGet<SquadFlag>(target);
        Flag = squad ? squad->Flag : ObstacleUtils::Val(context.F, target);
        Index = squad ? squad->Index : 0;
    }
};

// The entity that shot, placed or created the target.
struct SdGetInitiator : SdValue {
    SdIn<SdPortEntity> Target;
    SdOut<SdPortEntity> Initiator;
    SD_NODE(SdGetInitiator, SdValue, Target, Initiator)

    void Do(const SdContext& context) override { Initiator = Find(context.F, Target.Or(context.Entity)); }
    static EntityHandle Find(const Frame& frame, EntityHandle entity) {
        if (const Bullet* bullet = frame.TryGet<Bullet>(entity)) return bullet->Initiator;
        if (const Turret* turret = frame.TryGet<Turret>(entity)) return turret->Initiator;
        if (const Missile* missile = frame.TryGet<Missile>(entity)) return missile->Initiator;
        if (const CreateContainer* made = frame.TryGet<CreateContainer>(entity)) return made->Initiator;
        return {};
    }
};

// Index of the first turret that the target has placed; 0: none.
struct SdGetTurret : SdValue {
    SdIn<SdPortEntity> Target;
    SdOut<SdPortInt> TurretIndex;
    SD_NODE(SdGetTurret, SdValue, Target, TurretIndex)

    void Do(const SdContext& context) override {
        EntityHandle target = Target.Or(context.Entity);
        int32_t index = 0;
        for (auto [entity, turret] : context.F.All<Turret>())
            if (turret->Initiator == target) {
                index = entity.Index;
                break;
            }
        TurretIndex = index;
    }
};

// Who placed the turret that runs the graph. On other entities, the output keeps its value.
struct SdGetTurretInitiator : SdValue {
    SdOut<SdPortEntity> Initiator;
    SD_NODE(SdGetTurretInitiator, SdValue, Initiator)

    void Do(const SdContext& context) override {
        if (const Turret* turret = context.F.TryGet<Turret>(context.Entity)) Initiator = turret->Initiator;
    }
};

// Data of the thrown prop that runs the graph. On other entities, the outputs keep their values.
struct SdGetTacticalProp : SdValue {
    SdOut<SdPortInt> CreateTime, LandingTime;
    SdOut<SdPortEntity> Initiator;
    SD_NODE(SdGetTacticalProp, SdValue, CreateTime, LandingTime, Initiator)

    void Do(const SdContext& context) override {
        const TacticalProp* prop = context.F.TryGet<TacticalProp>(context.Entity);
        if (!prop) return;
        CreateTime = prop->CreateTime;
        LandingTime = prop->LandingTime;
        Initiator = prop->Initiator;
    }
};

// The poison circle's entity, and whether Source is outside the current and the next circle.
struct SdGetPoisonCircleEntity : SdValue {
    SdIn<SdPortEntity> Source;
    SdOut<SdPortEntity> Target;
    SdOut<SdPortInt> SourceInPoisonCircle; // 1: outside the current circle, where the poison is
    SdOut<SdPortInt> SourceInSafe;         // 1: outside the next circle, despite the name
    SD_NODE(SdGetPoisonCircleEntity, SdValue, Source, Target, SourceInPoisonCircle, SourceInSafe)

    void Do(const SdContext& context) override {
        Frame& frame = context.F;
        EntityHandle circleEntity = frame.Global()->PoisonCircleEntity;
        bool isInPoison = false, isOutsideNext = false;
        if (const PoisonCircle* circle = frame.TryGet<PoisonCircle>(circleEntity)) {
            FixedVector2 place = frame.Get<Pose3D>(Source.OrIfNone(context.Entity)).Position.XZ();
            FixedVector2 centre = frame.Get<Pose3D>(circleEntity).Position.XZ();
            const PoisonCircleData* stage = PoisonCircleConfig::GetPoisonCircleDataByIndex(circle->CurrIndex);
            isInPoison = Distance(place, centre) > circle->CurrRadius;
            isOutsideNext = stage && Distance(place, circle->EndPosition.XZ()) > stage->MinRadius;
        }
        Target = circleEntity;
        SourceInPoisonCircle = isInPoison ? 1 : 0;
        SourceInSafe = isOutsideNext ? 1 : 0;
    }
};

} // namespace
} // namespace sim::nodes
