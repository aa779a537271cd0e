#include "sim/actors/avatar_thread_system.h"
#include "sim/actors/avatar_utils.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/graphs/sd_core.h"
#include "sim/model/frame.h"

// Graph nodes that change the visibility and appearance of characters.
namespace sim::nodes {
namespace {

struct SdChangeCanBeingScout : SdAction {
    bool CanBeingScout = false;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeCanBeingScout, SdAction, CanBeingScout, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeCanBeingScout Execute");
        AvatarUtils::ChangeCanBeingScout(context.F, Target.OrIfNone(context.Entity), CanBeingScout);
    }
};

struct SdChangeInvisible : SdAction {
    int32_t Time = 0; // duration in ticks
    SdIn<SdPortInt> InputTime;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeInvisible, SdAction, Time, InputTime, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeInvisible Execute");
        AvatarThreadSystem::OpenInvisible(context.F, Target.OrIfNone(context.Entity), InputTime.Or(Time));
    }
};

struct SdChangeManifest : SdAction {
    bool IsOpen = false;
    SD_NODE(SdChangeManifest, SdAction, IsOpen)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeManifest Execute");
        AvatarThreadSystem::ChangeManifest(context.F, context.Entity, IsOpen);
    }
};

// Disguises the target as a random model. Key is passed to the graph events for a changed or reset model.
struct SdChangeModel : SdAction {
    bool IsReset = false;
    SdIn<SdPortEntity> Target;
    std::string Key;
    SD_NODE(SdChangeModel, SdAction, IsReset, Target, Key)

    void Do(const SdContext& context) override {
        KnapsackUtils::ChangePersonalizeModelIndex(context.F, Target.OrIfNone(context.Entity), Key, IsReset);
    }
};
// Disguises the target as the given model. Key is passed to the graph events for a changed or reset model.
struct SdChangePersonalize : SdAction {
    std::string ModelName; // empty: removes the disguise
    SdIn<SdPortEntity> Target;
    std::string Key;
    SD_NODE(SdChangePersonalize, SdAction, ModelName, Target, Key)

    void Do(const SdContext& context) override {
        KnapsackUtils::ChangePersonalizeModelIndex(context.F, Target.OrIfNone(context.Entity), Key, ModelName);
    }
};

} // namespace
} // namespace sim::nodes
