#include "sim/graphs/events_plain.h"
#include "sim/model/combat_state.h"
#include "sim/model/harm.h"

// State-graph events for damage dealt and taken, death, rescue and healing.
SD_PLAIN_EVENT(SdBaseArmorChangeEvent, OnBaseArmorChange, "StateDevSystem OnBaseArmorChange Event")

namespace sim {
namespace nodes {
namespace {

struct SdReceiveHarmEvent : SdEvent {
    SdOut<SdPortEntity> SourceEntity, TargetEntity;
    SdOut<SdPortObj<HarmInfo>> OutHarmInfo;
    SD_NODE(SdReceiveHarmEvent, SdEvent, SourceEntity, TargetEntity, OutHarmInfo)
};
struct SdSufferHarmEvent : SdEvent {
    SdOut<SdPortEntity> SourceEntity, TargetEntity;
    SdOut<SdPortObj<HarmInfo>> OutHarmInfo;
    SD_NODE(SdSufferHarmEvent, SdEvent, SourceEntity, TargetEntity, OutHarmInfo)
};
// Never triggered, but graphs may contain it.
struct SdImmuneHarmEvent : SdEvent {
    SD_NODE(SdImmuneHarmEvent, SdEvent)
};

struct SdHealthChangeEvent : SdEvent {
    SdLink Health, ReplyHealth, Armor;
    SD_NODE(SdHealthChangeEvent, SdEvent, Health, ReplyHealth, Armor)
    int32_t Changed = -1;
    SdLink Execute(const SdContext& context) override {
        if (Changed == 0) Health.Execute(context);
        if (Changed == 1) ReplyHealth.Execute(context);
        if (Changed == 2) Armor.Execute(context);
        return SdEvent::Execute(context);
    }
};

struct SdKillEvent : SdEvent {
    SdOut<SdPortEntity> Target;
    SD_NODE(SdKillEvent, SdEvent, Target)
};
struct SdBeingKillEvent : SdEvent {
    SdOut<SdPortEntity> Source;
    SD_NODE(SdBeingKillEvent, SdEvent, Source)
};
struct OnKillDamageableEvent : SdEvent {
    SdOut<SdPortEntity> Target;
    SD_NODE(OnKillDamageableEvent, SdEvent, Target)
};
struct OnFlattenTargetEvent : SdEvent {
    SdOut<SdPortEntity> Target;
    SD_NODE(OnFlattenTargetEvent, SdEvent, Target)
};
struct OnAvatarRebirthEvent : SdEvent {
    SD_NODE(OnAvatarRebirthEvent, SdEvent)
};

struct OnTreatedEvent : SdEvent {
    SdLink Start, End, Success;
    SD_NODE(OnTreatedEvent, SdEvent, Start, End, Success)
    int32_t Step = 0;
    SdLink Execute(const SdContext& context) override {
        if (Step == 0) Start.Execute(context);
        if (Step >= 1) End.Execute(context);
        if (Step >= 2) Success.Execute(context);
        return SdEvent::Execute(context);
    }
};
struct SdReplenishBloodEvent : SdEvent {
    SdLink Start, Success, End;
    SD_NODE(SdReplenishBloodEvent, SdEvent, Start, Success, End)
    ReplenishBloodState State{};
    SdLink Execute(const SdContext& context) override {
        if (State == ReplenishBloodState::Start) Start.Execute(context);
        if (State == ReplenishBloodState::Success) Success.Execute(context);
        if (State == ReplenishBloodState::End) End.Execute(context);
        return SdEvent::Execute(context);
    }
};

} // namespace
} // namespace nodes

void SdReceiveHarmEvent::ExecuteEvent(Frame& frame, EntityHandle target, EntityHandle source, HarmInfo harmInfo) {
    ProfilerScope scope("StateDevSystem ReceiveHarm Event");
    StateDevSystem::ExecuteEvent<nodes::SdReceiveHarmEvent>(frame, target, [&](auto& node) {
        node.SourceEntity = source;
        node.TargetEntity = target;
        node.OutHarmInfo = harmInfo;
    });
}
void SdSufferHarmEvent::ExecuteEvent(Frame& frame, EntityHandle target, EntityHandle source, HarmInfo harmInfo) {
    ProfilerScope scope("StateDevSystem Suffer Harm Event");
    StateDevSystem::ExecuteEvent<nodes::SdSufferHarmEvent>(frame, source, [&](auto& node) {
        node.SourceEntity = source;
        node.TargetEntity = target;
        node.OutHarmInfo = harmInfo;
    });
}
void SdHealthChangeEvent::Execute(Frame& frame, EntityHandle entity, int32_t t) {
    ProfilerScope scope("StateDevSystem HealthChange Event");
    StateDevSystem::ExecuteEvent<nodes::SdHealthChangeEvent>(frame, entity, [&](auto& node) { node.Changed = t; });
}
void SdKillEvent::ExecuteEvent(Frame& frame, EntityHandle source, EntityHandle target) {
    ProfilerScope scope("StateDevSystem Kill Attack Event");
    StateDevSystem::ExecuteEvent<nodes::SdKillEvent>(frame, source, [&](auto& node) { node.Target = target; });
}
void SdBeingKillEvent::ExecuteEvent(Frame& frame, EntityHandle source, EntityHandle target) {
    ProfilerScope scope("StateDevSystem being Kill Event");
    StateDevSystem::ExecuteEvent<nodes::SdBeingKillEvent>(frame, target, [&](auto& node) { node.Source = source; });
}
void OnKillDamageableEvent::ExecuteEvent(Frame& frame, EntityHandle entity, EntityHandle target) {
    StateDevSystem::ExecuteEvent<nodes::OnKillDamageableEvent>(frame, entity,
                                                               [&](auto& node) { node.Target = target; });
}
void OnFlattenTargetEvent::ExecuteEvent(Frame& frame, EntityHandle entity, EntityHandle target) {
    StateDevSystem::ExecuteEvent<nodes::OnFlattenTargetEvent>(frame, entity, [&](auto& node) { node.Target = target; });
}
void OnAvatarRebirthEvent::ExecuteEvent(Frame& frame, EntityHandle entity) {
    ProfilerScope scope("StateDevSystem Avatar Rebirth Event");
    StateDevSystem::SdEventCall call{nodes::OnAvatarRebirthEvent::Class};
    call.IsForce = true; // the entity still counts as dead, and would be skipped
    StateDevSystem::ExecuteEvent(frame, entity, call);
}
void OnTreatedEvent::ExecuteEvent(Frame& frame, EntityHandle entity, int32_t t) {
    StateDevSystem::ExecuteEvent<nodes::OnTreatedEvent>(frame, entity, [&](auto& node) { node.Step = t; });
}
void SdReplenishBloodEvent::ExecuteEvent(Frame& frame, EntityHandle entity, ReplenishBloodState state) {
    ProfilerScope scope("StateDevSystem Replenish Blood Event");
    StateDevSystem::ExecuteEvent<nodes::SdReplenishBloodEvent>(frame, entity, [&](auto& node) { node.State = state; });
}

} // namespace sim
