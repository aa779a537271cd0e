#include "sim/graphs/state_dev_system.h"

#include "lockstep/assets/asset.h"
#include "lockstep/frame/sim_log.h"
#include "sim/graphs/sd_graph.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/state_dev_parts.h"
#include "sim/model/frame_pools.h"
#include "sim/model/systems.h"

namespace sim {
namespace {

struct StateDevFilter {
    EntityHandle Entity;
    StateDevContainer* StateDev;
};

} // namespace

namespace StateDevSystem {
namespace {

constexpr int PreloadCount = 6;

class System : public MainThreadFilterSystem<StateDevFilter> {
  public:
    System() : MainThreadFilterSystem<StateDevFilter>("StateDevSystem") {}
    void OnInit(FrameCore& core) override {
        SystemBase::OnInit(core);
        auto& frame = static_cast<Frame&>(core);
        if (frame.GameStatus() == GameStatus::UnInit) frame.GameInit();
        size_t bytes = 0;
        for (const SdGraph* graph : SdGraphConfig::AllGraphs()) bytes += graph->CopiesInBytes();
        lockstep::SimLog::Info("SdGraphPools count: {0}!", SdGraphConfig::Count);
        lockstep::SimLog::Info("Graph cache total size[{0}M]!", float(bytes) / 1024 / 1024);
    }
    void Update(Frame& frame, StateDevFilter& filter) override {
        if (frame.GameStatus() == GameStatus::UnInit) return;
        LoopEvent(frame, filter.Entity);
        TimerEvent(frame, filter.Entity);
    }
};

} // namespace

int32_t PreloadSdGraph(const SdGraph& graph) { return graph.Preload(PreloadCount); }

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace StateDevSystem

namespace StateDevMainSystem {
namespace {

class System : public MainThreadFilterSystem<StateDevFilter> {
  public:
    System() : MainThreadFilterSystem<StateDevFilter>("StateDevMainSystem") {
        HandleAdded<StateDevContainer>([](Frame& frame, EntityHandle, StateDevContainer& container) {
            if (frame.GameStatus() == GameStatus::UnInit) frame.GameInit();
            container.VarDict = StateDev::VarDictPool.GetDictPtr(frame);
            container.V3Dict = StateDev::V3DictPool.GetDictPtr(frame);
            container.EventDict = StateDev::EventDictPool.GetDictPtr(frame);
            container.StateDevDict = StateDev::StateDevDictPool.GetDictPtr(frame);
            container.TimerParamDict = StateDev::TimerParamDictPool.GetDictPtr(frame);
            container.DelayDict = StateDev::DelayDictPool.GetDictPtr(frame);
            container.QueueDict = StateDev::QueueDictPool.GetDictPtr(frame);
        });
    }
    void Update(Frame& frame, StateDevFilter& filter) override {
        DelayExecutionEvent(frame, filter.Entity);
        CheckRemoveStateDev(frame, filter.Entity);
        auto* container = frame.TryGet<StateDevContainer>(filter.Entity);
        if (!container) return; // removed by a chain
        if (!container->IsInit) {
            container->IsInit = true;
            StateDevSystem::AddStateDev(frame, filter.Entity, container->DefaultGraphId, 0);
            if (!frame.Has<StateDevContainer>(filter.Entity)) return;
        }
        FreeTick(frame, *container);
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace StateDevMainSystem

namespace StateDevRemoveSystem {
namespace {

class System : public SignalOnlySystem {
  public:
    System() : SignalOnlySystem("StateDevRemoveSystem") {
        HandleRemoved<StateDevContainer>([](Frame& frame, EntityHandle entity, StateDevContainer&) {
            StateDevMainSystem::RemoveAllStateDev(frame, entity);
        });
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace StateDevRemoveSystem
} // namespace sim
