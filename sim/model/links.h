#pragma once
#include "lockstep/frame/handles.h"

// Typed references to the game's own kinds of assets. Each kind is a class with that name, declared in the code that
// reads it.
#define SIM_ASSET_LINKS(X)     \
    X(AIAction)                \
    X(AIBlackboard)            \
    X(AIBlackboardInitializer) \
    X(AIConfig)                \
    X(AIFunction)              \
    X(BTComposite)             \
    X(BTDecorator)             \
    X(BTNode)                  \
    X(BTRoot)                  \
    X(BTService)               \
    X(Consideration)           \
    X(GOAPAction)              \
    X(GOAPBackValidation)      \
    X(GOAPGoal)                \
    X(GOAPHeuristic)           \
    X(GOAPRoot)                \
    X(HFSMDecision)            \
    X(HFSMRoot)                \
    X(HFSMState)               \
    X(HFSMTransitionSet)       \
    X(SdGraph)                 \
    X(UTRoot)

namespace sim {

#define SIM_LINK(Kind) \
    class Kind;        \
    using AssetRef##Kind = lockstep::AssetRef<Kind>;
SIM_ASSET_LINKS(SIM_LINK)
#undef SIM_LINK

constexpr int32_t HashValue(const AssetRefSdGraph& link) {
    return int32_t(uint32_t(lockstep::HashValue(link.Id)) + 5177u);
}

} // namespace sim
