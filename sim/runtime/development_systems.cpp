#include "sim/runtime/development_systems.h"

#include <optional>

#include "sim/graphs/sd_graph.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/model/systems.h"

namespace sim {
namespace {

class EmptySystem : public MainThreadSystem {
  public:
    using MainThreadSystem::MainThreadSystem;
    void Update(Frame&) override {}
};

} // namespace

std::unique_ptr<lockstep::SystemBase> FirstSystem::Create() { return std::make_unique<EmptySystem>("FirstSystem"); }
std::unique_ptr<lockstep::SystemBase> LastSystem::Create() { return std::make_unique<EmptySystem>("LastSystem"); }
std::unique_ptr<lockstep::SystemBase> BotAddOnSystem::Create() {
    return std::make_unique<SignalOnlySystem>("BotAddOnSystem");
}

namespace TestSystem {

const NavigationMesh* s_NavMesh = nullptr;
StateDevInst test = [] {
    StateDevInst inst;
    inst.Id = 120031;
    return inst;
}();

namespace {

class System : public MainThreadFilterSystem<TestFilter> {
  public:
    System() : MainThreadFilterSystem<TestFilter>("TestSystem") {}
    void Update(Frame& frame, TestFilter& filter) override {
        const SdGraph& graph = SdGraphConfig::GetSdGraph(test.Id);
        std::optional<SdGraph::Lease> first, second;
        std::optional<SdContext> context;
        {
            ProfilerScope scope("StateDevSystem GetGraph 120031------>1");
            first.emplace(graph);
        }
        {
            ProfilerScope scope("StateDevSystem GetGraph 120031------>2");
            second.emplace(graph);
        }
        {
            ProfilerScope scope("StateDevSystem RecycleGraph 120031------>1");
            first.reset();
        }
        {
            ProfilerScope scope("StateDevSystem RecycleGraph 120031------>2");
            second.reset();
        }
        {
            ProfilerScope scope("StateDevSystem GetSdContext");
            context.emplace(frame, filter.Entity, test);
        }
        {
            ProfilerScope scope("StateDevSystem RecycleSdContext");
            context.reset();
        }
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace TestSystem
} // namespace sim
