#pragma once
#include "sim/graphs/sd_core.h"

// Carries an event into the graphs that run on an entity. Only the .cpp files with event nodes need this; everybody
// else raises events through sd_events.h.
//
//     StateDevSystem::ExecuteEvent<nodes::SdKillEvent>(frame, source, [&](auto& node) { node.Target = target; });
//
// The nodes of that class run one after the other: graphs in the order in which the entity got them, nodes as in the
// file. `write` puts the event's values into a node right before it runs. `accepts` may refuse a node by its fields and
// inputs; a graph none of whose nodes accept costs no copy.
namespace sim::StateDevSystem {

// A function object without its type, so that the dispatch is compiled once.
struct SdEventCall {
    const SdNodeClass& Class;
    const void* Functions = nullptr;
    bool (*Accepts)(const void* functions, const SdNode& node) = nullptr; // null: every node
    void (*Write)(const void* functions, SdNode& node) = nullptr;
    bool IsForce = false; // also on a dead entity
};
void ExecuteEvent(Frame& frame, EntityHandle entity, const SdEventCall& call);
// Only in one graph instance, dead entities included. False: there is no such instance, or no graph knows the event.
bool ExecuteSdNode(Frame& frame, EntityHandle entity, int32_t instId, const SdEventCall& call);

namespace detail {
struct Nothing {};
template <class E, class Accepts, class Write>
struct Functions {
    const Accepts& AcceptsFn;
    const Write& WriteFn;

    SdEventCall Call(bool isForce = false) const {
        SdEventCall call{E::Class, this, nullptr, nullptr, isForce};
        if constexpr (!std::is_same_v<Accepts, Nothing>)
            call.Accepts = [](const void* functions, const SdNode& node) -> bool {
                return static_cast<const Functions*>(functions)->AcceptsFn(static_cast<const E&>(node));
            };
        if constexpr (!std::is_same_v<Write, Nothing>)
            call.Write = [](const void* functions, SdNode& node) {
                static_cast<const Functions*>(functions)->WriteFn(static_cast<E&>(node));
            };
        return call;
    }
};
} // namespace detail

template <class E>
void ExecuteEvent(Frame& frame, EntityHandle entity) {
    ExecuteEvent(frame, entity, SdEventCall{E::Class});
}
template <class E, class Write>
void ExecuteEvent(Frame& frame, EntityHandle entity, const Write& write) {
    detail::Nothing all;
    ExecuteEvent(frame, entity, detail::Functions<E, detail::Nothing, Write>{all, write}.Call());
}
template <class E, class Accepts, class Write>
void ExecuteEvent(Frame& frame, EntityHandle entity, const Accepts& accepts, const Write& write) {
    ExecuteEvent(frame, entity, detail::Functions<E, Accepts, Write>{accepts, write}.Call());
}
template <class E>
bool ExecuteSdNode(Frame& frame, EntityHandle entity, int32_t instId) {
    return ExecuteSdNode(frame, entity, instId, SdEventCall{E::Class});
}
template <class E, class Write>
bool ExecuteSdNode(Frame& frame, EntityHandle entity, int32_t instId, const Write& write) {
    detail::Nothing all;
    return ExecuteSdNode(frame, entity, instId, detail::Functions<E, detail::Nothing, Write>{all, write}.Call());
}

} // namespace sim::StateDevSystem
