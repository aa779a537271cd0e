#pragma once
#include "lockstep/frame/system.h"

// A minimal game for tests of the framework: a few component types and a session without map and content. The types are
// registered before any test runs.
namespace lockstep::tests {

struct Health {
    int32_t Value = 0;
    int32_t Max = 0;
    RECORD(Health, 11, Value, Max)
};
struct Link {
    EntityHandle Other;
    RECORD(Link, 13, Other)
};
struct Item { // contains padding
    int32_t Id = 0;
    FixedNum Weight;
    RECORD(Item, 17, Id, Weight)
};
struct Bag {
    FrameListRef<int32_t> Numbers;
    FrameDictionaryRef<int32_t, Item> Items;
    FrameDictionaryRef<int32_t, FrameListRef<Item>> Groups;
    RECORD(Bag, 19, Numbers, Items, Groups)
};

// A system that calls a function in each tick.
class StepSystem : public SystemBase {
  public:
    explicit StepSystem(std::function<void(FrameCore&)> step = {}) : SystemBase("StepSystem"), Step(std::move(step)) {}
    void Run(FrameCore& frame) override {
        if (Step) Step(frame);
    }
    using SystemBase::HandleAdded;
    using SystemBase::HandleRemoved;
    std::function<void(FrameCore&)> Step;
};

class Session {
  public:
    explicit Session(std::vector<std::unique_ptr<SystemBase>> systems = {}, int threads = 1, int32_t seed = 7)
        : Context(Make(std::move(systems), threads, seed)) {}
    FrameSharedContext Context;

    static FrameSharedContext::Settings Make(std::vector<std::unique_ptr<SystemBase>> systems, int threads,
                                             int32_t seed) {
        FrameSharedContext::Settings settings;
        settings.Systems = std::move(systems);
        settings.Session.Threads = threads;
        settings.Session.MinParallelMicros = 0;
        settings.Seed = seed;
        return settings;
    }
};

} // namespace lockstep::tests

namespace lockstep {
template <>
inline constexpr int ComponentId<tests::Health> = 20;
template <>
inline constexpr int ComponentId<tests::Link> = 21;
template <>
inline constexpr int ComponentId<tests::Bag> = 22;
} // namespace lockstep
