#include "sim/combat/kda_record_system.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/sd_core.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/match/challenge_utils.h"
#include "sim/model/effect.h"
#include "sim/model/frame.h"
#include "sim/model/prop.h"
#include "sim/model/weapon.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/challenge_config.h"

// Graph nodes for challenges, the tutorial, and hints to the player.
namespace sim::nodes {
namespace {

using EntityCommandBufferSystem::PushEvent;

struct SdChangeChallengeState : SdAction {
    int32_t ChallengeState = 0; // 2 or higher; state 1 is set when the challenge starts
    SD_NODE(SdChangeChallengeState, SdAction, ChallengeState)

    void Do(const SdContext& context) override {
        if (ChallengeState != 0 && ChallengeState != 1) ChallengeUtils::ChangeState(context.F, ChallengeState);
    }
};

struct SdChallengeProgress : SdAction {
    int32_t cur = 0;
    int32_t total = 0;
    SD_NODE(SdChallengeProgress, SdAction, cur, total)
    void Do(const SdContext& context) override { context.F.Events.ChallengeProgress(cur, total); }
};

struct SdUpdateProgressText : SdAction {
    int32_t textID = 0; // id of the title
    int32_t mainID = 0;
    int32_t param1Field = 0;
    int32_t param2Field = 0;
    SdIn<SdPortInt> param1, param2;
    SD_NODE(SdUpdateProgressText, SdAction, textID, mainID, param1Field, param2Field, param1, param2)

    void Do(const SdContext& context) override {
        context.F.Events.UpdateChallengeProgressText(textID, mainID, param1.Or(param1Field), param2.Or(param2Field));
    }
};

struct SdChallengeCountdown : SdAction {
    int32_t time = 0; // in ticks
    bool animation = false;
    SD_NODE(SdChallengeCountdown, SdAction, time, animation)
    void Do(const SdContext& context) override { context.F.Events.ChallengeCountDown(time, animation); }
};

struct SdFinishChallenge : SdAction {
    bool result = false;
    SD_NODE(SdFinishChallenge, SdAction, result)
    void Do(const SdContext& context) override { context.F.Events.OnChallengeFinish(result, ChallengeConfig::LevelId); }
};

struct SdDispatchNewbieEvent : SdAction {
    std::string KeyName; // key of the tutorial step
    bool IsOpen = true;
    SD_NODE(SdDispatchNewbieEvent, SdAction, KeyName, IsOpen)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdDispatchNewbieEvent Execute");
        context.F.Events.OnNewbie(SdGraphConfig::GetNewbieKey(KeyName), IsOpen);
    }
};

struct SdDispatchNewbieTxtEvent : SdAction {
    int32_t TxtIndex = 0;
    SD_NODE(SdDispatchNewbieTxtEvent, SdAction, TxtIndex)

    void Do(const SdContext& context) override {
        ProfilerScope scope("DispatchNewbieTxtEvent Execute");
        context.F.Events.OnNewbieTxt(TxtIndex);
    }
};
struct SdDispatchNewbieTxtEvent2 : SdAction {
    int32_t TxtIndex = 0;
    SD_NODE(SdDispatchNewbieTxtEvent2, SdAction, TxtIndex)

    void Do(const SdContext& context) override {
        ProfilerScope scope("DispatchNewbieTxtEvent2 Execute");
        context.F.Events.OnNewbieTxt2(TxtIndex);
    }
};

struct SdSetNewbieNum : SdAction {
    SdNeeded<SdPortInt> positionPort; // number of players
    SD_NODE(SdSetNewbieNum, SdAction, positionPort)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SetNewbieNum Execute");
        context.F.Events.SetNewbieNumber(positionPort.Value());
    }
};

struct SdDispatchNewbieLog : SdAction {
    int32_t state = 0;
    SD_NODE(SdDispatchNewbieLog, SdAction, state)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdDispatchNewbieLog Execute");
        PushEvent<EventOnNewbieLog>(context.F, context.Entity, state);
    }
};

struct SdDispatchTip : SdAction {
    int32_t Id = 0; // 0: no tip
    SdIn<SdPortEntity> Target;
    SD_NODE(SdDispatchTip, SdAction, Id, Target)

    void Do(const SdContext& context) override {
        if (Id != 0) context.F.Events.OnTip(Target.Or(context.Entity), Id);
    }
};

struct SdHighLightWorldPos : SdAction {
    int32_t Key = 0; // id of the text
    FixedVector3 position;
    SdIn<SdPortV3> positionPort;
    SD_NODE(SdHighLightWorldPos, SdAction, Key, position, positionPort)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdHighLightWorldPos Execute");
        context.F.Events.HighLightWorldPos(positionPort.Or(position), Key);
    }
};

struct SdDispatchHitTarget : SdAction {
    SdIn<SdPortEntity> Source;
    SdIn<SdPortEntity> Target;
    bool AddHitCount = false; // counts as a hit with the current weapon
    SD_NODE(SdDispatchHitTarget, SdAction, Source, Target, AddHitCount)

    void Do(const SdContext& context) override {
        EntityHandle source = Source.Or(context.Entity);
        PushEvent<EventOnHitTarget>(context.F, source, Target.Or(context.Entity));
        if (AddHitCount && context.F.Has<WeaponContainer>(source))
            KdaRecordSystem::AddWeaponHit(context.F, source, WeaponUtils::Weapon(context.F, source).WeaponId);
    }
};

// Shows an effect that flies to a point; has no effect on the simulation.
struct SdFallingEffectDispatch : SdAction {
    SdIn<SdPortEntity> Target;
    SdIn<SdPortV3> Point; // start position; default: the entity's position
    SdIn<SdPortV3> TargetPos;
    int32_t EffectId = 0;
    SdIn<SdPortInt> InputEffectId;
    int32_t Lasting = 0; // in ticks
    SD_NODE(SdFallingEffectDispatch, SdAction, Target, Point, TargetPos, EffectId, InputEffectId, Lasting)

    void Do(const SdContext& context) override {
        EntityHandle entity = Target.Or(context.Entity);
        FixedVector3 own = context.F.Get<Pose3D>(entity).Position, start = Point.Or(own);
        EffectInst effect;
        effect.EffectId = InputEffectId.Or(EffectId);
        effect.SrcInstId = CommonUtils::EffectInstId(context.F, entity);
        effect.Direction = (own - start).Normalized();
        effect.Position = start;
        PushEvent<EventFallingPropItem>(context.F, entity, effect, context.F.Number(), Lasting, start,
                                        TargetPos.Value(), PropDistributeData());
    }
};

} // namespace
} // namespace sim::nodes
