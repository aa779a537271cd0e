#include "sim/graphs/sd_dispatch.h"
#include "sim/graphs/sd_graph.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/state_dev_parts.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/frame.h"
#include "sim/model/frame_pools.h"

namespace sim {
namespace nodes {
namespace {

struct SdAddStateDevEvent : SdEvent {
    SD_NODE(SdAddStateDevEvent, SdEvent)
};
struct SdRemoveStateDevEvent : SdEvent {
    SD_NODE(SdRemoveStateDevEvent, SdEvent)
};

} // namespace
} // namespace nodes

namespace {

void AddEvent(Frame& frame, StateDevContainer& container, const SdGraph& graph, int32_t instId) {
    FrameDictionary<int32_t, StateEventInst> eventDict = frame.Resolve(container.EventDict);
    for (auto [key, node] : graph.Listeners()) {
        StateEventInst* listeners = eventDict.TryGet(key);
        if (!listeners) listeners = &eventDict.Add(key, {StateDev::NodeDictPool.GetDictPtr(frame)});
        FrameDictionary<int32_t, EventNode> nodeDict = frame.Resolve(listeners->NodeDict);
        EventNode* nodes = nodeDict.TryGet(instId);
        if (!nodes) nodes = &nodeDict.Add(instId, {StateDev::NodeIndexesPool.GetListPtr(frame)});
        frame.Resolve(nodes->NodeIndexes).Add(node);
        StateDevMainSystem::Schedule(frame, container, graph.Nodes(), node, instId);
    }
}

void RemoveEventDict(Frame& frame, StateDevContainer& container, int32_t instId) {
    for (auto [key, listeners] : frame.Resolve(container.EventDict)) {
        FrameDictionary<int32_t, EventNode> nodeDict = frame.Resolve(listeners.NodeDict);
        if (EventNode* nodes = nodeDict.TryGet(instId)) {
            StateDev::NodeIndexesPool.RecycleItem(nodes->NodeIndexes, frame);
            nodeDict.Remove(instId);
        }
    }
    for (auto [tick, delay] : frame.Resolve(container.DelayDict)) {
        FrameList<EventNodeRef> nodes = frame.Resolve(delay.EventNodes);
        for (int i = nodes.Count() - 1; i >= 0; --i)
            if (nodes[i].InstId == instId) nodes.RemoveAt(i);
    }
}

// Limits graphs that start themselves on an event, which would soon fill the frame's memory.
constexpr int MaxInstances = 100; // of one graph on one entity
bool IsFull(Frame& frame, const StateDevContainer& container, int32_t graphId) {
    int count = 0;
    for (auto [id, inst] : frame.Resolve(container.StateDevDict)) count += inst.Id == graphId;
    return count >= MaxInstances;
}

// Sends an instance its removal event, then marks it as done, after which it gets no more events.
void End(Frame& frame, EntityHandle entity, int32_t instId) {
    {
        ProfilerScope scope("StateDevSystem Remove StateDev Event");
        StateDevSystem::ExecuteSdNode<nodes::SdRemoveStateDevEvent>(frame, entity, instId);
    }
    auto* container = frame.TryGet<StateDevContainer>(entity);
    if (!container) return;
    if (StateDevInst* inst = frame.Resolve(container->StateDevDict).TryGet(instId)) inst->IsDone = true;
}

void FreeVariables(Frame& frame, StateDevInst& inst) {
    StateDev::VarDictPool.RecycleItem(inst.VarDict, frame);
    StateDev::V3DictPool.RecycleItem(inst.V3Dict, frame);
}

// Copies the instance ids, to iterate over them while chains start and end instances.
PooledList<int32_t> InstIds(Frame& frame, const StateDevContainer& container) {
    PooledList<int32_t> ids;
    for (auto [id, inst] : frame.Resolve(container.StateDevDict)) ids.push_back(id);
    return ids;
}

} // namespace

bool StateDevInst::IsEnd(Frame& frame, EntityHandle entity) {
    if (!IsDone && Duration != 0 && frame.Number() - CreatedAt > Duration) {
        StateDevSystem::RemoveStateDevByInstId(frame, entity, InstId);
        IsDone = true;
    }
    return IsDone;
}

namespace StateDevSystem {

int32_t AddStateDev(Frame& frame, EntityHandle entity, int32_t graphId, int32_t duration) {
    if (graphId == 0) return 0;
    ProfilerScope scope("StateDevSystem AddStateDev");
    const SdGraph& graph = SdGraphConfig::GetSdGraph(graphId);
    auto& container = frame.Get<StateDevContainer>(entity);
    if (IsFull(frame, container, graphId)) {
        SimLog::Error("SdGraph {0} runs {1} times on {2} already and isn't started again", graphId, MaxInstances,
                      entity);
        return 0;
    }

    StateDevInst inst;
    inst.InstId = ++container.InstId;
    inst.CreatedAt = frame.Number();
    inst.Duration = duration;
    inst.Id = graph.ID;
    inst.KeyId = graph.KeyId;
    inst.VarDict = StateDev::VarDictPool.GetDictPtr(frame);
    inst.V3Dict = StateDev::V3DictPool.GetDictPtr(frame);
    AddEvent(frame, container, graph, inst.InstId);
    frame.Resolve(container.StateDevDict).Add(inst.InstId, inst);

    ProfilerScope event("StateDevSystem Add StateDev Event");
    ExecuteSdNode<nodes::SdAddStateDevEvent>(frame, entity, inst.InstId);
    return inst.InstId;
}

void RemoveStateDevByInstId(Frame& frame, EntityHandle entity, int32_t instId) {
    if (instId == 0) return;
    if (frame.Resolve(frame.Get<StateDevContainer>(entity).StateDevDict).Contains(instId)) End(frame, entity, instId);
}

void RemoveStateDev(Frame& frame, EntityHandle entity, int32_t graphId) {
    for (auto [id, inst] : frame.Resolve(frame.Get<StateDevContainer>(entity).StateDevDict))
        if (inst.Id == graphId) return End(frame, entity, int32_t(id));
}

void RemoveAllStateDev(Frame& frame, EntityHandle entity) {
    const auto* container = frame.TryGet<StateDevContainer>(entity);
    if (!container) return;
    for (int32_t id : InstIds(frame, *container)) {
        if (!frame.Has<StateDevContainer>(entity)) return;
        const StateDevInst* inst = frame.Resolve(container->StateDevDict).TryGet(id);
        if (inst && !inst->IsDone) End(frame, entity, id);
    }
}

} // namespace StateDevSystem

namespace StateDevMainSystem {

void CheckRemoveStateDev(Frame& frame, EntityHandle entity) {
    ProfilerScope scope("StateDevSystem CheckRemoveStateDev");
    auto* container = &frame.Get<StateDevContainer>(entity);
    bool hasEnded = false;
    for (auto [id, inst] : frame.Resolve(container->StateDevDict))
        hasEnded |= inst.IsDone || (inst.Duration != 0 && frame.Number() - inst.CreatedAt > inst.Duration);
    if (!hasEnded) return;

    for (int32_t id : InstIds(frame, *container)) {
        StateDevInst* found = frame.Resolve(container->StateDevDict).TryGet(id);
        if (!found) continue;
        StateDevInst inst = *found; // copied: the removal event may move the entry
        if (!inst.IsEnd(frame, entity)) continue;
        if (!frame.Has<StateDevContainer>(entity)) return;
        RemoveEventDict(frame, *container, id);
        FreeVariables(frame, inst);
        frame.Resolve(container->StateDevDict).Remove(id);
    }
}

void RemoveAllStateDev(Frame& frame, EntityHandle entity) {
    auto& container = frame.Get<StateDevContainer>(entity);
    StateDevSystem::RemoveAllStateDev(frame, entity);

    // Instances that were started by removal events are freed without an event.
    for (auto [id, inst] : frame.Resolve(container.StateDevDict)) FreeVariables(frame, inst);
    StateDev::StateDevDictPool.RecycleItem(container.StateDevDict, frame);
    RemoveAllTimer(frame, container);
    RemoveAllDelay(frame, container);
    for (auto [key, listeners] : frame.Resolve(container.EventDict)) {
        for (auto [id, nodes] : frame.Resolve(listeners.NodeDict))
            StateDev::NodeIndexesPool.RecycleItem(nodes.NodeIndexes, frame);
        StateDev::NodeDictPool.RecycleItem(listeners.NodeDict, frame);
    }
    StateDev::EventDictPool.RecycleItem(container.EventDict, frame);
    StateDev::VarDictPool.RecycleItem(container.VarDict, frame);
    StateDev::V3DictPool.RecycleItem(container.V3Dict, frame);
    for (auto [key, queue] : frame.Resolve(container.QueueDict)) frame.Free(queue.data);
    StateDev::QueueDictPool.RecycleItem(container.QueueDict, frame);
}

} // namespace StateDevMainSystem
} // namespace sim
