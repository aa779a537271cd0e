#include "lockstep/nav/navigation.h"
#include "sim/graphs/events_plain.h"
#include "sim/model/ability.h"
#include "sim/model/ai_agent.h"
#include "sim/model/buff.h"
#include "sim/model/frame.h"

// State-graph events for abilities, and for buffs on the side of their holder and their source.
SD_PLAIN_EVENT(SdAbilityLayerChangeEvent, ExecuteEvent, "StateDevSystem OnAbilityLayerChange Event")

namespace sim {

namespace nodes {
namespace {

FixedVector2 DirectionOf(const SdContext& context) { return context.F.Get<AbilityContainer>(context.Entity).Direction; }

struct SdAbilityStartEvent : SdEvent {
    SdOut<SdPortV2> Direction;
    SD_NODE(SdAbilityStartEvent, SdEvent, Direction)
    SdLink Execute(const SdContext& context) override {
        Direction = DirectionOf(context);
        return SdEvent::Execute(context);
    }
};

struct SdAbilityUpdateEvent : SdEvent {
    SdLink FirstUpdateAc, UpdateAc;
    SdOut<SdPortV2> Direction;
    SD_NODE(SdAbilityUpdateEvent, SdEvent, FirstUpdateAc, UpdateAc, Direction)
    bool IsFirst = false;

    bool HasWork(bool isFirst) const { return Next || UpdateAc || (isFirst && FirstUpdateAc); }
    SdLink Execute(const SdContext& context) override {
        if (IsFirst) {
            Direction = DirectionOf(context);
            ProfilerScope scope("SdAbilityUpdateEvent FirstUpdate Execute");
            FirstUpdateAc.Execute(context);
        }
        Direction = DirectionOf(context); // FirstUpdateAc may have changed it
        {
            ProfilerScope scope("SdAbilityUpdateEvent Update Execute");
            UpdateAc.Execute(context);
        }
        return SdEvent::Execute(context);
    }
};

struct SdAbilityEndEvent : SdEvent {
    SdLink InterruptAc, End;
    SD_NODE(SdAbilityEndEvent, SdEvent, InterruptAc, End)
    bool IsInterruptEnd = false;
    SdLink Execute(const SdContext& context) override {
        (IsInterruptEnd ? InterruptAc : End).Execute(context);
        return SdEvent::Execute(context);
    }
};

struct SdAbilityEnterCDEvent : SdEvent {
    SdOut<SdPortInt> CD;
    SD_NODE(SdAbilityEnterCDEvent, SdEvent, CD)
    SdLink Execute(const SdContext& context) override {
        CD = context.F.Get<AbilityContainer>(context.Entity).Cooldown;
        return SdEvent::Execute(context);
    }
};

struct SdEnhancedCardChangeEvent : SdEvent {
    SdLink Add, Remove;
    SD_NODE(SdEnhancedCardChangeEvent, SdEvent, Add, Remove)
    bool IsAdd = false;
    SdLink Execute(const SdContext& context) override {
        (IsAdd ? Add : Remove).Execute(context);
        return SdEvent::Execute(context);
    }
};

struct BuffEvent : SdEvent {
    SdOut<SdPortInt> InstId, CreateTime, Layer;
    SdOut<SdPortEntity> Source;
    void ListFields(SdFieldList& list) override {
        SdEvent::ListFields(list);
        list.Add("InstId", InstId);
        list.Add("CreateTime", CreateTime);
        list.Add("Layer", Layer);
        list.Add("Source", Source);
    }
    void Set(const BuffInst& buff) const {
        InstId = buff.InstId;
        CreateTime = buff.RefreshTick;
        Layer = buff.LayerVal;
        Source = buff.Source;
    }
};
struct SdBuffAddEvent : BuffEvent {
    SD_NODE(SdBuffAddEvent, BuffEvent)
};
struct SdBuffRefreshEvent : BuffEvent {
    SD_NODE(SdBuffRefreshEvent, BuffEvent)
};
struct SdBuffSuperpositionEvent : BuffEvent {
    SD_NODE(SdBuffSuperpositionEvent, BuffEvent)
};
struct SdBuffUpdateEvent : BuffEvent {
    SD_NODE(SdBuffUpdateEvent, BuffEvent)
};
struct SdBuffRemoveEvent : BuffEvent {
    SdOut<SdPortInt> Interrupt;
    SD_NODE(SdBuffRemoveEvent, BuffEvent, Interrupt)
    void Set(const BuffInst& buff) const {
        BuffEvent::Set(buff);
        Interrupt = buff.IsInterrupt ? 1 : 0;
    }
};

struct SdAddBuffToEvent : SdEvent {
    int32_t buffID = 0;
    SdOut<SdPortEntity> target;
    SD_NODE(SdAddBuffToEvent, SdEvent, buffID, target)
};
struct SdAddedBuffRemoveEvent : SdEvent {
    int32_t buffID = 0;
    SdOut<SdPortEntity> target;
    SD_NODE(SdAddedBuffRemoveEvent, SdEvent, buffID, target)
};

} // namespace
} // namespace nodes

namespace {

template <class E>
bool RaiseOnBuff(Frame& frame, EntityHandle holder, const BuffInst& buff) {
    return StateDevSystem::ExecuteSdNode<E>(frame, holder, buff.GraphInstId, [&](auto& node) { node.Set(buff); });
}
template <class E>
void RaiseOnGiver(Frame& frame, EntityHandle source, int32_t buffId, EntityHandle target) {
    StateDevSystem::ExecuteEventIf<E>(
        frame, source, [&](const auto& node) { return node.buffID == buffId; },
        [&](auto& node) { node.target = target; });
}

// After an ability, which may have moved the bot, its path is searched again.
void OnAbilityEndEvent(ThreadFrameView frame, EntityHandle entity) {
    const AIAgent* agent = frame->TryGet<AIAgent>(entity);
    if (agent && agent->AIType > AvatarAIType::Unmanaged && frame->Has<PathfinderComponent>(entity))
        Pathfinder::ForceRepath(*frame, entity);
}

} // namespace

void SdAbilityStartEvent::ExecuteEvent(Frame& frame, EntityHandle entity) {
    ProfilerScope scope("StateDevSystem Ability Start Event");
    StateDevSystem::ExecuteEvent<nodes::SdAbilityStartEvent>(frame, entity);
}
void SdAbilityUpdateEvent::ExecuteEvent(Frame& frame, EntityHandle entity, bool isFirst) {
    ProfilerScope scope("StateDevSystem Ability Update Event");
    StateDevSystem::ExecuteEventIf<nodes::SdAbilityUpdateEvent>(
        frame, entity, [&](const auto& node) { return node.HasWork(isFirst); },
        [&](auto& node) { node.IsFirst = isFirst; });
}
void SdAbilityEndEvent::ExecuteEvent(Frame& frame, EntityHandle entity, bool isInterruptEnd) {
    ProfilerScope scope("StateDevSystem Ability End Event");
    OnAbilityEndEvent(frame, entity);
    StateDevSystem::ExecuteEvent<nodes::SdAbilityEndEvent>(frame, entity,
                                                           [&](auto& node) { node.IsInterruptEnd = isInterruptEnd; });
}
void SdAbilityEnterCDEvent::ExecuteEvent(Frame& frame, EntityHandle entity) {
    StateDevSystem::ExecuteEvent<nodes::SdAbilityEnterCDEvent>(frame, entity);
}
void SdEnhancedCardChangeEvent::ExecuteEvent(Frame& frame, EntityHandle entity, int32_t instId, bool isAdd) {
    ProfilerScope scope("StateDevSystem Enhanced Card Event");
    StateDevSystem::ExecuteSdNode<nodes::SdEnhancedCardChangeEvent>(frame, entity, instId,
                                                                    [&](auto& node) { node.IsAdd = isAdd; });
}

bool SdBuffAddEvent::ExecuteEvent(Frame& frame, EntityHandle holder, BuffInst buff) {
    ProfilerScope scope("StateDevSystem Add Buff Event");
    return RaiseOnBuff<nodes::SdBuffAddEvent>(frame, holder, buff);
}
bool SdBuffRefreshEvent::ExecuteEvent(Frame& frame, EntityHandle holder, BuffInst buff) {
    ProfilerScope scope("StateDevSystem Refresh Buff Event");
    return RaiseOnBuff<nodes::SdBuffRefreshEvent>(frame, holder, buff);
}
bool SdBuffSuperpositionEvent::ExecuteEvent(Frame& frame, EntityHandle holder, BuffInst buff) {
    ProfilerScope scope("StateDevSystem Refresh Buff Event");
    return RaiseOnBuff<nodes::SdBuffSuperpositionEvent>(frame, holder, buff);
}
bool SdBuffUpdateEvent::ExecuteEvent(Frame& frame, EntityHandle holder, BuffInst buff) {
    return RaiseOnBuff<nodes::SdBuffUpdateEvent>(frame, holder, buff);
}
bool SdBuffRemoveEvent::ExecuteEvent(Frame& frame, EntityHandle holder, BuffInst buff) {
    ProfilerScope scope("StateDevSystem Remove Buff Event");
    return RaiseOnBuff<nodes::SdBuffRemoveEvent>(frame, holder, buff);
}
void SdAddBuffToEvent::On(Frame& frame, EntityHandle source, int32_t buffId, EntityHandle target) {
    RaiseOnGiver<nodes::SdAddBuffToEvent>(frame, source, buffId, target);
}
void SdAddedBuffRemoveEvent::On(Frame& frame, EntityHandle source, int32_t buffId, EntityHandle target) {
    RaiseOnGiver<nodes::SdAddedBuffRemoveEvent>(frame, source, buffId, target);
}

} // namespace sim
