#pragma once
#include "sim/graphs/sd_dispatch.h"
#include "sim/graphs/sd_events.h"

// Events that say nothing but that they happened: the node class and the function that raises it.
#define SD_PLAIN_EVENT(Name, Function, Scope)                     \
    namespace sim {                                               \
    namespace nodes {                                             \
    namespace {                                                   \
    struct Name : SdEvent {                                       \
        SD_NODE(Name, SdEvent)                                    \
    };                                                            \
    }                                                             \
    }                                                             \
    void Name::Function(Frame& frame, EntityHandle entity) {      \
        ProfilerScope scope(Scope);                               \
        StateDevSystem::ExecuteEvent<nodes::Name>(frame, entity); \
    }                                                             \
    }
