#include <algorithm>

#include "sim/graphs/sd_dispatch.h"
#include "sim/graphs/sd_graph.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/state_dev_parts.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/frame.h"
#include "sim/model/frame_pools.h"

// Scheduling in state graphs: delayed nodes, one-shot timers, and loops. Delays and timers are stored by the tick at
// which they are due, so that all other ticks only cost a look-up.
namespace sim {
namespace nodes {
namespace {

// Runs `DelayTime` + 1 ticks after its graph has started, and again every `IntervalTime` ticks, `ExecuteNum` times in
// all but at least once. `ExecutionEnd` follows the last run.
struct OnSdDelayExecutionEvent : SdEvent {
    int32_t DelayTime = 0;
    int32_t IntervalTime = 30;
    int32_t ExecuteNum = 0;
    SdLink ExecutionEnd;
    SD_NODE(OnSdDelayExecutionEvent, SdEvent, DelayTime, IntervalTime, ExecuteNum, ExecutionEnd)

    // Tick of the run after the one at `now`; 0: that was the last one.
    int32_t GetNextDelNumber(int32_t now, int32_t createdAt) const {
        int32_t interval = std::max(1, IntervalTime);
        int32_t elapsed = now - (createdAt + std::max(0, DelayTime) + 1);
        if (elapsed < 0 || elapsed / interval + 1 >= std::max(0, ExecuteNum)) return 0;
        return now + interval;
    }
    SdLink Execute(const SdContext& context) override {
        Next.Execute(context);
        return GetNextDelNumber(context.F.Number(), context.CreatedAt) == 0 ? ExecutionEnd : SdLink();
    }
};

struct OnSdOnceTimerEvent : SdEvent {
    SdVarKey KeyName;
    SD_NODE(OnSdOnceTimerEvent, SdEvent, KeyName)
};

// Runs in ticks where tick % Interval is Remainder.
struct SdLoopEvent : SdEvent {
    int32_t Interval = 1;
    int32_t Remainder = 0;
    SD_NODE(SdLoopEvent, SdEvent, Interval, Remainder)

    bool IsDue(int32_t tick) const {
        return tick % std::max(1, Interval) == std::min(std::max(0, Remainder), Interval - 1);
    }
};

} // namespace
} // namespace nodes

namespace StateDevSystem {

void LoopEvent(Frame& frame, EntityHandle entity) {
    ProfilerScope scope("StateDevSystem LoopEvent Start");
    int32_t tick = frame.Number();
    ExecuteEventIf<nodes::SdLoopEvent>(frame, entity, [&](const auto& node) { return node.IsDue(tick); });
}

void TimerEvent(Frame& frame, EntityHandle entity) {
    ProfilerScope scope("StateDevSystem TimerEvent");
    const auto* container = frame.TryGet<StateDevContainer>(entity);
    if (!container) return;
    const TimerParam* timers = frame.Resolve(container->TimerParamDict).TryGet(frame.Number());
    if (!timers) return;
    for (auto [timerKey, isOpen] : frame.Resolve(timers->TimeKeyDict)) {
        int32_t key = timerKey;
        if (isOpen != 1 || key < 1) continue; // keys below 1 have no name
        ExecuteEventIf<nodes::OnSdOnceTimerEvent>(frame, entity,
                                                  [&](const auto& node) { return node.KeyName.Key() == key; });
        if (!frame.Has<StateDevContainer>(entity)) return;
    }
}

} // namespace StateDevSystem

namespace StateDevMainSystem {
namespace {

void AddDelay(Frame& frame, StateDevContainer& container, int32_t tick, EventNodeRef node) {
    FrameDictionary<int32_t, DelayParam> delays = frame.Resolve(container.DelayDict);
    DelayParam* due = delays.TryGet(tick);
    if (!due) due = &delays.Add(tick, {StateDev::DelayParamPool.GetListPtr(frame)});
    frame.Resolve(due->EventNodes).Add(node);
}

} // namespace

void Schedule(Frame& frame, StateDevContainer& container, const SdNodes& nodes, int node, int32_t instId) {
    if (&nodes.ClassAt(node) != &nodes::OnSdDelayExecutionEvent::Class) return;
    int32_t delay = static_cast<const nodes::OnSdDelayExecutionEvent&>(nodes[node]).DelayTime;
    if (delay >= 0) AddDelay(frame, container, frame.Number() + delay + 1, {instId, node}); // a negative delay: never
}

void DelayExecutionEvent(Frame& frame, EntityHandle entity) {
    auto* container = frame.TryGet<StateDevContainer>(entity);
    if (!container) return;
    const DelayParam* due = frame.Resolve(container->DelayDict).TryGet(frame.Number());
    if (!due) return;
    ProfilerScope scope("StateDevSystem DelayExecutionEvent");
    FrameList<EventNodeRef> refs = frame.Resolve(due->EventNodes);
    for (int i = 0; i < refs.Count(); ++i) {
        EventNodeRef ref = refs[i];
        const StateDevInst* found = frame.Resolve(container->StateDevDict).TryGet(ref.InstId);
        if (!found || found->IsDone || found->CreatedAt == frame.Number()) continue;
        StateDevInst inst = *found;
        const SdGraph& graph = SdGraphConfig::GetSdGraph(inst.Id);
        if (uint32_t(ref.NodeIndex) >= uint32_t(graph.Nodes().Count()) ||
            &graph.Nodes().ClassAt(ref.NodeIndex) != &nodes::OnSdDelayExecutionEvent::Class)
            continue;

        SdGraph::Lease copy(graph);
        auto& node = static_cast<nodes::OnSdDelayExecutionEvent&>((*copy)[ref.NodeIndex]);
        sd::RunEvent(*copy, ref.NodeIndex, SdContext(frame, entity, inst));
        if (!frame.Has<StateDevContainer>(entity)) return;
        if (int32_t next = node.GetNextDelNumber(frame.Number(), inst.CreatedAt))
            AddDelay(frame, *container, next, ref);
    }
}

void OpenOnceTimer(Frame& frame, EntityHandle entity, int32_t key, int32_t time) {
    auto timers = frame.Resolve(frame.Get<StateDevContainer>(entity).TimerParamDict);
    int32_t tick = frame.Number() + std::max(1, time);
    TimerParam* due = timers.TryGet(tick);
    if (!due) due = &timers.Add(tick, {StateDev::TimeKeyDictPool.GetDictPtr(frame)});
    frame.Resolve(due->TimeKeyDict).Set(key, 1);
}

void CloseOnceTimer(Frame& frame, EntityHandle entity, int32_t key) {
    for (auto [tick, timers] : frame.Resolve(frame.Get<StateDevContainer>(entity).TimerParamDict))
        if (int32_t* isOpen = frame.Resolve(timers.TimeKeyDict).TryGet(key)) *isOpen = 0;
}

void FreeTick(Frame& frame, StateDevContainer& container) {
    int32_t tick = frame.Number();
    FrameDictionary<int32_t, DelayParam> delays = frame.Resolve(container.DelayDict);
    if (DelayParam* due = delays.TryGet(tick)) {
        StateDev::DelayParamPool.RecycleItem(due->EventNodes, frame);
        delays.Remove(tick);
    }
    FrameDictionary<int32_t, TimerParam> timers = frame.Resolve(container.TimerParamDict);
    if (TimerParam* due = timers.TryGet(tick)) {
        StateDev::TimeKeyDictPool.RecycleItem(due->TimeKeyDict, frame);
        timers.Remove(tick);
    }
}

void RemoveAllTimer(Frame& frame, StateDevContainer& container) {
    for (auto [tick, timers] : frame.Resolve(container.TimerParamDict))
        StateDev::TimeKeyDictPool.RecycleItem(timers.TimeKeyDict, frame);
    StateDev::TimerParamDictPool.RecycleItem(container.TimerParamDict, frame);
}

void RemoveAllDelay(Frame& frame, StateDevContainer& container) {
    for (auto [tick, delay] : frame.Resolve(container.DelayDict))
        StateDev::DelayParamPool.RecycleItem(delay.EventNodes, frame);
    StateDev::DelayDictPool.RecycleItem(container.DelayDict, frame);
}

} // namespace StateDevMainSystem
} // namespace sim
