#include "common/errors.h"
#include "common/log.h"
#include "sim/graphs/sd_dispatch.h"
#include "sim/graphs/sd_graph.h"
#include "sim/graphs/state_dev_parts.h"
#include "sim/model/frame.h"

// How chains run. Whatever a graph does wrong ends its own chain and nothing else: whoever raised the event and the
// others who hear it go on as if it had done nothing. The limits lie far beyond what sound graphs need, and are the
// same everywhere: every peer stops at the same node.
namespace sim {
namespace {

constexpr int MaxDepth = 200;       // nodes that run within each other's work, in one chain
constexpr int MaxAllDepth = 1000;   // with those of the chains that wait for it: the stack has to hold them
constexpr int MaxSteps = 100'000;   // nodes that a chain runs, with those of the events it raises
constexpr int MaxOfGraph = 30;      // chains of one graph that wait for each other
constexpr int MaxChains = 150;      // chains of all graphs that do
constexpr int MaxErrorsLogged = 10; // of what one event sets off

// What a graph runs because of one event. An event raised meanwhile has its own, within this one.
struct Chain {
    Chain* Outer;
    int32_t GraphId;
    int OuterDepth = Outer ? Outer->OuterDepth + Outer->Depth : 0;
    int Depth = 0;
    int Steps = 0;
    const SdNode* Node = nullptr; // that runs now, or has failed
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

[[noreturn]] void FailEndless() { throw common::InvalidOperationError("it never ends and is stopped"); }

// Before a chain begins, within the ones that wait for it.
void CheckOuter(const Chain& chain) {
    int all = 0, ofGraph = 0, steps = 0;
    for (const Chain* outer = chain.Outer; outer; outer = outer->Outer) {
        ++all;
        ofGraph += outer->GraphId == chain.GraphId;
        steps += outer->Steps;
    }
    // Long work that others have begun stops nobody who has no part in it.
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
    if (!t_chain) { // not from an event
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
