#include "common/errors.h"
#include "common/log.h"
#include "sim/graphs/sd_dispatch.h"
#include "sim/graphs/sd_graph.h"
#include "sim/graphs/state_dev_parts.h"
#include "sim/model/frame.h"

// Runs the chains of state graphs. An error in a graph only ends its own chain: the code that triggered the event and
// other graphs continue as if it had done nothing. The limits are far above what valid graphs need, and the same on
// every peer, so that all stop at the same node.
namespace sim {
namespace {

constexpr int MaxDepth = 200;       // nested nodes in one chain
constexpr int MaxAllDepth = 1000;   // nested nodes including outer chains; bounded by the stack size
constexpr int MaxSteps = 100'000;   // nodes run by a chain, including events that it triggers
constexpr int MaxOfGraph = 30;      // nested chains of the same graph
constexpr int MaxChains = 150;      // nested chains of all graphs
constexpr int MaxErrorsLogged = 10; // per outermost event

// The nodes that a graph runs for one event. An event that they trigger starts a nested chain.
struct Chain {
    Chain* Outer;
    int32_t GraphId;
    int OuterDepth = Outer ? Outer->OuterDepth + Outer->Depth : 0;
    int Depth = 0;
    int Steps = 0;
    const SdNode* Node = nullptr; // that is running, or has failed
};
thread_local Chain* t_chain = nullptr;
thread_local int t_errors = 0;

struct ChainScope {
    Chain Own;
    explicit ChainScope(int32_t graphId) : Own{t_chain, graphId} { t_chain = &Own; }
    ChainScope(const ChainScope&) = delete;
    ~ChainScope() {
        t_chain = Own.Outer;
        if (Own.Outer) Own.Outer->Steps += Own.Steps;
    }
};

[[noreturn]] void FailEndless() { throw common::InvalidOperationError("an endless chain was stopped"); }

// Checks the limits for nested chains before a chain begins.
void CheckOuter(const Chain& chain) {
    int all = 0, ofGraph = 0, steps = 0;
    for (const Chain* outer = chain.Outer; outer; outer = outer->Outer) {
        ++all;
        ofGraph += outer->GraphId == chain.GraphId;
        steps += outer->Steps;
    }
    // The steps of outer chains only count if one of them belongs to the same graph: other graphs aren't stopped for
    // them.
    if (all >= MaxChains || ofGraph >= MaxOfGraph || (ofGraph > 0 && steps > MaxSteps)) FailEndless();
}

void LogFailure(const SdNodes& nodes, const SdNode& event, const SdNode& failed, const SdContext& context,
                const std::exception& error) {
    if (++t_errors > MaxErrorsLogged) return;
    SimLog::Error("SdGraph {0} failed for {1} at tick {2}, at \"{3}\" behind \"{4}\": {5}", context.Id, context.Entity,
                  context.F.Number(), nodes.NameOf(failed), nodes.NameOf(event), error.what());
}

} // namespace

void SdLink::Run(SdNode& first, const SdContext& context) {
    if (!t_chain) { // not started by an event
        ChainScope chain(context.Id);
        return Run(first, context);
    }
    Chain& chain = *t_chain;
    if (chain.Depth >= MaxDepth || chain.OuterDepth + chain.Depth >= MaxAllDepth) FailEndless();
    struct Level {
        int& Depth;
        ~Level() { --Depth; }
    } level{++chain.Depth};
    const SdNode* outer = chain.Node;
    for (SdNode* node = &first; node; node = node->Execute(context).m_node) {
        chain.Node = node;
        if (++chain.Steps > MaxSteps) FailEndless();
    }
    chain.Node = outer;
}

void sd::RunEvent(const SdNodes& nodes, int event, const SdContext& context, const StateDevSystem::SdEventCall* call) {
    if (!t_chain) t_errors = 0;
    SdNode& node = nodes[event];
    ChainScope chain(context.Id);
    try {
        CheckOuter(chain.Own);
        if (call && call->Write) call->Write(call->Functions, node);
        SdLink::Run(node, context);
    } catch (const std::exception& error) {
        LogFailure(nodes, node, chain.Own.Node ? *chain.Own.Node : node, context, error);
    }
}

} // namespace sim
