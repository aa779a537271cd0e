#pragma once
#include "sim/graphs/sd_dispatch.h"
#include "sim/graphs/sd_events.h"

// Defines an event without outputs: its node class and the function that triggers it.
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
