#include "sim/graphs/events_plain.h"
#include "sim/model/avatar_state.h"
#include "sim/model/frame.h"

// State-graph events for a character's visibility, model and parameters.
SD_PLAIN_EVENT(SdOutGrasslandEvent, OnOutGrassland, "StateDevSystem SdOutGrasslandEvent ")
SD_PLAIN_EVENT(SdInPeculiarStateEvent, OnInPeculiarState, "StateDevSystem OnInPeculiarState Event")
SD_PLAIN_EVENT(SdOutPeculiarStateEvent, OnOutPeculiarState, "StateDevSystem OnOutPeculiarState Event")
SD_PLAIN_EVENT(SdOnParamTimeEnd, OnParamTimeEnd, "StateDevSystem SdOnParamTimeEnd Event")
SD_PLAIN_EVENT(SdOnEntityInstantiatedEvent, ExecuteEvent, "StateDevSystem Entity Instantiated Event")

namespace sim {
namespace nodes {
namespace {

struct SdEnterGrasslandEvent : SdEvent {
    SdOut<SdPortInt> EnterEffectId;
    SD_NODE(SdEnterGrasslandEvent, SdEvent, EnterEffectId)
};

struct SdInvisibleChangeEvent : SdEvent {
    SdLink True, False;
    SdOut<SdPortInt> LastTick;
    SD_NODE(SdInvisibleChangeEvent, SdEvent, True, False, LastTick)
    SdLink Execute(const SdContext& context) override {
        const auto& invisible = context.F.Get<AvatarInvisible>(context.Entity);
        LastTick = invisible.LastTick;
        (invisible.IsInvisible ? True : False).Execute(context);
        return SdEvent::Execute(context);
    }
};

// An empty Key matches every change of the model.
struct OnSdModelChangeEvent : SdEvent {
    std::string Key;
    SD_NODE(OnSdModelChangeEvent, SdEvent, Key)
};
struct OnSdModelResetEvent : SdEvent {
    std::string Key;
    SD_NODE(OnSdModelResetEvent, SdEvent, Key)
};

} // namespace
} // namespace nodes

void SdEnterGrasslandEvent::OnEnterGrassland(Frame& frame, EntityHandle entity, int32_t enterEffectId) {
    ProfilerScope scope("StateDevSystem Enter Grassland Event");
    StateDevSystem::ExecuteEvent<nodes::SdEnterGrasslandEvent>(frame, entity,
                                                               [&](auto& node) { node.EnterEffectId = enterEffectId; });
}
void SdInvisibleChangeEvent::ExecuteEvent(Frame& frame, EntityHandle entity) {
    ProfilerScope scope("StateDevSystem Invisible Change Event");
    StateDevSystem::ExecuteEvent<nodes::SdInvisibleChangeEvent>(frame, entity);
}
void OnSdModelChangeEvent::ExecuteEvent(Frame& frame, EntityHandle entity, std::string_view key) {
    StateDevSystem::ExecuteEventIf<nodes::OnSdModelChangeEvent>(
        frame, entity, [&](const auto& node) { return node.Key.empty() || node.Key == key; });
}
void OnSdModelResetEvent::ExecuteEvent(Frame& frame, EntityHandle entity, std::string_view key) {
    StateDevSystem::ExecuteEventIf<nodes::OnSdModelResetEvent>(
        frame, entity, [&](const auto& node) { return node.Key.empty() || node.Key == key; });
}

} // namespace sim
