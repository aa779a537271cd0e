#include "sim/combat/ability_utils.h"
#include "sim/combat/buff_main_system.h"
#include "sim/graphs/sd_core.h"
#include "sim/model/ability.h"
#include "sim/model/frame.h"
#include "sim/model/frame_events.h"
#include "sim/tables/buff_config.h"

// Graph nodes for abilities and buffs.
namespace sim::nodes {
namespace {

struct SdChangeAbility : SdAction {
    SdIn<SdPortInt> AbilityIdPort;
    int32_t AbilityId = 0;
    bool EnterCD = false;
    SD_NODE(SdChangeAbility, SdAction, AbilityIdPort, AbilityId, EnterCD)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeAbility Execute");
        AbilityUtils::ChangeAbility(context.F, context.Entity, AbilityIdPort.Or(AbilityId), EnterCD, true);
    }
};

struct SdChangeAbilityCDRate : SdAction {
    int32_t Val = 0; // ticks by which the cooldown is shortened
    SdIn<SdPortInt> InputVal;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeAbilityCDRate, SdAction, Val, InputVal, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeAbilityCDRate Execute");
        AbilityUtils::ChangeStartCoolDownTick(context.F, Target.Or(context.Entity), InputVal.Or(Val));
    }
};

struct SdChangeAbilityJoystickRadius : SdAction {
    FixedNum radius;
    SD_NODE(SdChangeAbilityJoystickRadius, SdAction, radius)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeAbilityJoystickRadius Execute");
        context.F.Events.ChangeAbilityJoystickRadius(context.Entity, radius);
    }
};

struct SdChangeAbilityLayer : SdAction {
    bool IsModifyTick = true;
    int32_t Layer = 1; // number of layers to add
    SdOut<SdPortInt> CurLayer;
    SD_NODE(SdChangeAbilityLayer, SdAction, IsModifyTick, Layer, CurLayer)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeAbilityLayer Execute");
        AbilityContainer* ability = context.F.TryGet<AbilityContainer>(context.Entity);
        if (!ability) return;
        if (ability->MaxLayer > 0) AbilityUtils::ModifyLayer(context.F, context.Entity, *ability, Layer, IsModifyTick);
        CurLayer = ability->CurLayer;
    }
};

struct SdSetAbilityLayer : SdAction {
    bool IsModifyTick = true;
    int32_t Layer = 1;
    SdIn<SdPortInt> InputLayer;
    SdOut<SdPortInt> CurLayer;
    SD_NODE(SdSetAbilityLayer, SdAction, IsModifyTick, Layer, InputLayer, CurLayer)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdSetAbilityLayer Execute");
        AbilityContainer* ability = context.F.TryGet<AbilityContainer>(context.Entity);
        if (!ability) return;
        if (ability->MaxLayer > 0)
            AbilityUtils::SetLayer(context.F, context.Entity, *ability, InputLayer.Or(Layer), IsModifyTick);
        CurLayer = ability->CurLayer;
    }
};

struct SdChangeAbilityLayerRate : SdAction {
    int32_t Val = 0; // ticks by which the next layer's regeneration is shortened
    SdIn<SdPortInt> InputVal;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeAbilityLayerRate, SdAction, Val, InputVal, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeAbilityLayerRate Execute");
        AbilityUtils::ChangeLayerTick(context.F, Target.Or(context.Entity), InputVal.Or(Val));
    }
};

struct SdChangeAbilityLayerTick : SdAction {
    SdOut<SdPortInt> Tick;
    SD_NODE(SdChangeAbilityLayerTick, SdAction, Tick)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeAbilityLayerTick Execute");
        if (AbilityContainer* ability = context.F.TryGet<AbilityContainer>(context.Entity))
            Tick = ability->LastModifyLayerTick = context.F.Number();
    }
};

// Enables or disables the regeneration of layers.
struct SdChangeModifyLayerSwitch : SdAction {
    bool IsOpen = true;
    SD_NODE(SdChangeModifyLayerSwitch, SdAction, IsOpen)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeModifyLayerSwitch Execute");
        AbilityContainer* ability = context.F.TryGet<AbilityContainer>(context.Entity);
        if (!ability || ability->MaxLayer <= 0) return;
        ability->IsCloseModifyLayer = !IsOpen;
        ability->LastModifyLayerTick = context.F.Number();
    }
};

struct SdSpellSignCoolDown : SdAction {
    int32_t Val = 0; // ticks until the cooldown begins
    SdIn<SdPortInt> InputVal;
    SD_NODE(SdSpellSignCoolDown, SdAction, Val, InputVal)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SpellSignCoolDown Execute");
        AbilityUtils::SignSpellStartCoolDownTick(context.F, context.Entity, InputVal.Or(Val));
    }
};

struct SdSpellSignStartTick : SdAction {
    SD_NODE(SdSpellSignStartTick, SdAction)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdSpellSignStartTick Execute");
        AbilityUtils::SignSpellStartTick(context.F, context.Entity);
    }
};

struct SdAddBuff : SdAction {
    int32_t BuffId = 0;
    int32_t Duration = -1; // ticks; -1: the value from the table
    int32_t Level = 1;     // number of layers, for buffs that stack
    SdIn<SdPortEntity> Source;
    SdIn<SdPortEntity> Target;
    SdIn<SdPortInt> InputDuration;
    SdIn<SdPortInt> InputLevel;
    SdOut<SdPortInt> InstId;
    SD_NODE(SdAddBuff, SdAction, BuffId, Duration, Level, Source, Target, InputDuration, InputLevel, InstId)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdAddBuff Execute");
        EntityHandle source = Source.OrIfNone(context.Entity), target = Target.OrIfNone(context.Entity);
        int32_t duration = InputDuration.Or(Duration), count = 1;
        const BuffData& data = BuffConfig::GetBuffDataById(BuffId);
        if (data.ReplaceType == BuffReplaceType::Superposition)
            // Further layers would have no effect.
            count = std::max(1, std::min(InputLevel.Or(Level), data.MaxLayerVal));
        for (int32_t i = 0; i < count; ++i)
            if (int32_t instId = BuffMainSystem::AddBuff(context.F, source, target, BuffId, duration)) InstId = instId;
    }
};

struct SdRemoveBuff : SdAction {
    int32_t BuffId = 0;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdRemoveBuff, SdAction, BuffId, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdRemoveBuff Execute");
        BuffMainSystem::RemoveBuffById(context.F, Target.OrIfNone(context.Entity), BuffId);
    }
};

// Removes the buffs with a tag, except for those where "Level Op <level of the buff>" holds.
struct SdRemoveBuffGather : SdAction {
    int32_t Tag = 0; // -1: any tag; 0: removes nothing
    SdIn<SdPortInt> InputTag;
    int32_t Level = 0;
    SdIn<SdPortInt> InputLevel;
    SdIn<SdPortEntity> Target;
    SdBranchOp Op{};
    SD_NODE(SdRemoveBuffGather, SdAction, Tag, InputTag, Level, InputLevel, Target, Op)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdRemoveBuffGather Execute");
        if (int32_t tag = InputTag.Or(Tag))
            BuffMainSystem::RemoveBuffGather(context.F, Target.OrIfNone(context.Entity), tag, InputLevel.Or(Level), Op);
    }
};

struct SdRemoveBuffLayer : SdAction {
    int32_t BuffId = 0;
    int32_t Layer = 0;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdRemoveBuffLayer, SdAction, BuffId, Layer, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdRemoveBuffLayer Execute");
        BuffMainSystem::RemoveBuffLayer(context.F, Target.OrIfNone(context.Entity), BuffId, Layer, true);
    }
};

} // namespace
} // namespace sim::nodes
