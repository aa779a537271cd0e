#pragma once
#include "sim/graphs/sd_core.h"

// Dispatches an event to the state graphs that run on an entity. Only .cpp files with event nodes need this header;
// other code triggers events through sd_events.h.
//
//     StateDevSystem::ExecuteEvent<nodes::SdKillEvent>(frame, source, [&](auto& node) { node.Target = target; });
//
// The nodes of this class run in order: graphs as they were added to the entity, nodes as in the file. `write` sets the
// outputs of a node right before it runs. `accepts` selects nodes by their fields and inputs; a graph without a
// selected node isn't copied.
namespace sim::StateDevSystem {

// An event and its two functions, type-erased so that the dispatch is compiled only once.
struct SdEventCall {
    const SdNodeClass& Class;
    const void* Functions = nullptr;
    bool (*Accepts)(const void* functions, const SdNode& node) = nullptr; // null: every node
    void (*Write)(const void* functions, SdNode& node) = nullptr;
    bool IsForce = false; // also on a dead entity
};
void ExecuteEvent(Frame& frame, EntityHandle entity, const SdEventCall& call);
// Runs the event in one graph instance only, even on a dead entity. Returns false if there is no such instance, or the
// graph table doesn't list the event.
bool ExecuteSdNode(Frame& frame, EntityHandle entity, int32_t instId, const SdEventCall& call);

template <class E, class Accepts, class Write>
struct SdEventFunctions {
    const Accepts& AcceptsFn;
    const Write& WriteFn;

    SdEventCall Call(bool isForce = false) const {
        SdEventCall call{E::Class, this, nullptr, nullptr, isForce};
        if constexpr (!std::is_null_pointer_v<Accepts>)
            call.Accepts = [](const void* functions, const SdNode& node) -> bool {
                return static_cast<const SdEventFunctions*>(functions)->AcceptsFn(static_cast<const E&>(node));
            };
        if constexpr (!std::is_null_pointer_v<Write>)
            call.Write = [](const void* functions, SdNode& node) {
                static_cast<const SdEventFunctions*>(functions)->WriteFn(static_cast<E&>(node));
            };
        return call;
    }
};

template <class E, class Write = std::nullptr_t>
void ExecuteEvent(Frame& frame, EntityHandle entity, const Write& write = {}) {
    ExecuteEvent(frame, entity, SdEventFunctions<E, std::nullptr_t, Write>{nullptr, write}.Call());
}
template <class E, class Accepts, class Write = std::nullptr_t>
void ExecuteEventIf(Frame& frame, EntityHandle entity, const Accepts& accepts, const Write& write = {},
                    bool isForce = false) {
    ExecuteEvent(frame, entity, SdEventFunctions<E, Accepts, Write>{accepts, write}.Call(isForce));
}
template <class E, class Write = std::nullptr_t>
bool ExecuteSdNode(Frame& frame, EntityHandle entity, int32_t instId, const Write& write = {}) {
    return ExecuteSdNode(frame, entity, instId, SdEventFunctions<E, std::nullptr_t, Write>{nullptr, write}.Call());
}

} // namespace sim::StateDevSystem
