#include "sim/actors/forbidden_system.h"
#include "sim/combat/filter_system.h"
#include "sim/graphs/sd_core.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/frame.h"

// Graph nodes that add and remove bans, modifiers, graphs and timers. Bans and modifiers are counted: each must be
// removed as often as it was added.
namespace sim::nodes {
namespace {

#define SD_BAN(Node, Type, Field, Function)                                               \
    struct Node : SdAction {                                                              \
        Type Field{};                                                                     \
        SdIn<SdPortEntity> Target;                                                        \
        SD_NODE(Node, SdAction, Field, Target)                                            \
        void Do(const SdContext& context) override {                                      \
            ProfilerScope scope(#Node " Execute");                                        \
            ForbiddenSystem::Function(context.F, Target.OrIfNone(context.Entity), Field); \
        }                                                                                 \
    };
SD_BAN(SdAddForbiddenAction, ForbiddenType, Type, AddForbiddenAction)
SD_BAN(SdRemoveForbiddenAction, ForbiddenType, Type, RemoveForbiddenAction)
SD_BAN(SdResetForbiddenAction, ForbiddenType, Type, ResetForbiddenAction)
SD_BAN(SdAddForbiddenBuff, int32_t, BuffId, AddForbiddenBuff)
SD_BAN(SdRemoveForbiddenBuff, int32_t, BuffId, RemoveForbiddenBuff)
SD_BAN(SdResetForbiddenBuff, int32_t, BuffId, ResetForbiddenBuff)
#undef SD_BAN

// Adds or removes bans on several kinds of actions at once.
struct SdGatherBans : SdAction {
    bool Move = false, Rotate = false, Aim = false, Attack = false, ReloadBullet = false, SwitchWeapon = false;
    bool ActiveSkills = false, PassiveSkills = false, ReplenishBlood = false, UseTacticalProp = false, Pick = false;
    SdIn<SdPortEntity> Target;
    SD_FIELDS(SdAction, Move, Rotate, Aim, Attack, ReloadBullet, SwitchWeapon, ActiveSkills, PassiveSkills,
              ReplenishBlood, UseTacticalProp, Pick, Target)

    void ForEach(const SdContext& context, bool (*change)(ThreadFrameView, EntityHandle, ForbiddenType)) const {
        const bool isSet[] = {Move,           Rotate,          Aim,          Attack,
                              ReloadBullet,   SwitchWeapon,    ActiveSkills, PassiveSkills,
                              ReplenishBlood, UseTacticalProp, Pick};
        for (size_t i = 0; i < std::size(isSet); ++i)
            if (isSet[i]) change(context.F, Target.OrIfNone(context.Entity), ForbiddenType(i + 1));
    }
};
struct SdAddGatherForbiddenAction : SdGatherBans {
    SD_NODE(SdAddGatherForbiddenAction, SdGatherBans)
    void Do(const SdContext& context) override {
        ProfilerScope scope("SdAddGatherForbiddenAction Execute");
        ForEach(context, &ForbiddenSystem::AddForbiddenAction);
    }
};
struct SdRemoveGatherForbiddenAction : SdGatherBans {
    SD_NODE(SdRemoveGatherForbiddenAction, SdGatherBans)
    void Do(const SdContext& context) override {
        ProfilerScope scope("SdRemoveGatherForbiddenAction Execute");
        ForEach(context, &ForbiddenSystem::RemoveForbiddenAction);
    }
};

// Adds or removes modifiers from the filter tables.
struct SdFilterAction : SdAction {
    int32_t id = 0;
    SdIn<SdPortInt> InputId;
    FilterType Type{};
    SdIn<SdPortEntity> Target;
    SD_FIELDS(SdAction, id, InputId, Type, Target)

    void Change(const SdContext& context, bool isAdd) const {
        FilterSystem::ChangeFilter(context.F, Target.OrIfNone(context.Entity), Type, InputId.Or(id), isAdd);
    }
};
struct SdAddFilter : SdFilterAction {
    SD_NODE(SdAddFilter, SdFilterAction)
    void Do(const SdContext& context) override {
        ProfilerScope scope("SdAddFilter Execute");
        Change(context, true);
    }
};
struct SdRemoveFilter : SdFilterAction {
    SD_NODE(SdRemoveFilter, SdFilterAction)
    void Do(const SdContext& context) override {
        ProfilerScope scope("SdRemoveFilter Execute");
        Change(context, false);
    }
};

struct SdAddGraph : SdAction {
    int32_t Id = 0;
    SdIn<SdPortEntity> Target;
    SdIn<SdPortInt> InputDuration;
    SdIn<SdPortInt> GraphID;
    int32_t Duration = 0; // ticks; 0: until removed
    SD_NODE(SdAddGraph, SdAction, Id, Target, InputDuration, GraphID, Duration)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdAddGraph Execute");
        StateDevSystem::AddStateDev(context.F, Target.OrIfNone(context.Entity), GraphID.Or(Id),
                                    InputDuration.Or(Duration));
    }
};

// Removes the first instance of the graph.
struct SdRemoveGraph : SdAction {
    int32_t Id = 0;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdRemoveGraph, SdAction, Id, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdRemoveGraph Execute");
        StateDevSystem::RemoveStateDev(context.F, Target.OrIfNone(context.Entity), Id);
    }
};

struct SdOpenOnceTimerAction : SdAction {
    SdVarKey KeyName;
    int32_t Time = 0; // ticks, at least 1
    SdIn<SdPortInt> InputTime;
    SD_NODE(SdOpenOnceTimerAction, SdAction, KeyName, Time, InputTime)

    void Do(const SdContext& context) override {
        StateDevMainSystem::OpenOnceTimer(context.F, context.Entity, KeyName.Key(), std::max(1, InputTime.Or(Time)));
    }
};

struct SdCloseOnceTimerAction : SdAction {
    SdVarKey KeyName;
    SD_NODE(SdCloseOnceTimerAction, SdAction, KeyName)

    void Do(const SdContext& context) override {
        StateDevMainSystem::CloseOnceTimer(context.F, context.Entity, KeyName.Key());
    }
};

} // namespace
} // namespace sim::nodes
