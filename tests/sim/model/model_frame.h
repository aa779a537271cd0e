#pragma once
#include "lockstep/frame/frame.h"
#include "sim/model/component_list.h"
#include "sim/model/frame_events.h"
#include "sim/model/register_components.h"

namespace sim::tests {

// A frame with the game's components and events, but without systems.
struct BareFrame {
    FrameSharedContext Context;
    FrameCore Frame;

    BareFrame() : Context(Settings()), Frame(Context) {}
    static FrameSharedContext::Settings Settings() {
        ComponentRegistry::Initialize(&RegisterComponents);
        FrameSharedContext::Settings settings;
        settings.Events = FrameEvents::Factories();
        return settings;
    }
    void Tick(int number, bool predicted) {
        TickInputs inputs;
        inputs.Tick = number;
        Frame.Simulate(inputs, predicted);
    }
};

} // namespace sim::tests
