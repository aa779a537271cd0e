#include "sim/graphs/sd_dispatch.h"

#include <optional>

#include "sim/graphs/sd_graph.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/sd_scopes.h"
#include "sim/graphs/state_dev_parts.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"

namespace sim::StateDevSystem {
namespace {

// Runs an event's nodes on one entity. Chains may change anything in the frame, so collections are resolved again after
// each one, and the walk ends if the entity's container is gone.
struct Walk {
    Frame& F;
    EntityHandle Entity;
    const StateDevContainer* Container;
    FrameDictionaryRef<int32_t, StateEventInst> EventDict = Container->EventDict;

    bool IsAlive() const {
        return F.TryGet<StateDevContainer>(Entity) == Container && Container->EventDict == EventDict;
    }

    // Returns false if the walk has to end.
    bool RunNodes(const StateDevInst& inst, FrameListRef<int32_t> nodeIndexes, const SdEventCall& call) const {
        const SdGraph& graph = SdGraphConfig::GetSdGraph(inst.Id);
        const SdNodes& master = graph.Nodes();
        std::optional<SdGraph::Lease> copy;
        FrameList<int32_t> indexes = F.Resolve(nodeIndexes);
        for (int i = 0; i < indexes.Count(); ++i) {
            int index = indexes[i];
            if (uint32_t(index) >= uint32_t(master.Count()) || &master.ClassAt(index) != &call.Class) continue;
            if (call.Accepts && !call.Accepts(call.Functions, (copy ? **copy : master)[index])) continue;
            if (!copy) copy.emplace(graph);
            sd::RunEvent(**copy, index, SdContext(F, Entity, inst), &call);
            if (!IsAlive()) return false;
        }
        return true;
    }
};

bool CheckNotExecute(Frame& frame, EntityHandle entity, int32_t key, const StateDevContainer*& container,
                     bool isForce) {
    if (key == -1) return true;
    ProfilerScope scope("StateDevSystem CheckExecute");
    container = key < 1 ? nullptr : frame.TryGet<StateDevContainer>(entity);
    if (!container) return true;
    const CombatFsm* fsm = isForce ? nullptr : frame.TryGet<CombatFsm>(entity);
    return fsm && fsm->IsDeath;
}

} // namespace

void ExecuteEvent(Frame& frame, EntityHandle entity, const SdEventCall& call) {
    int32_t key = call.Class.EventKey();
    const StateDevContainer* container = nullptr;
    if (CheckNotExecute(frame, entity, key, container, call.IsForce)) return;
    ProfilerScope scope(common::SimProfiler::On ? sd::ExecuteEventScope(call.Class) : "");
    const StateEventInst* listeners = frame.Resolve(container->EventDict).TryGet(key);
    if (!listeners) return;
    Walk walk{frame, entity, container};
    FrameDictionary<int32_t, EventNode> nodeDict = frame.Resolve(listeners->NodeDict);
    for (auto [instId, eventNode] : nodeDict) {
        const StateDevInst* inst = frame.Resolve(container->StateDevDict).TryGet(instId);
        if (!inst || inst->IsDone) continue;
        if (!walk.RunNodes(StateDevInst(*inst), eventNode.NodeIndexes, call)) return;
    }
}

bool ExecuteSdNode(Frame& frame, EntityHandle entity, int32_t instId, const SdEventCall& call) {
    const auto* container = frame.TryGet<StateDevContainer>(entity);
    if (!container) return false;
    int32_t key = call.Class.EventKey();
    const StateDevInst* inst = frame.Resolve(container->StateDevDict).TryGet(instId);
    if (key < 1 || !inst) return false;
    if (inst->IsDone) return true;

    ProfilerScope scope(sd::ExecuteSdNodeScope(call.Write != nullptr));
    const StateEventInst* listeners = frame.Resolve(container->EventDict).TryGet(key);
    const EventNode* nodes = listeners ? frame.Resolve(listeners->NodeDict).TryGet(instId) : nullptr;
    if (nodes) Walk{frame, entity, container}.RunNodes(StateDevInst(*inst), nodes->NodeIndexes, call);
    return true;
}

} // namespace sim::StateDevSystem
