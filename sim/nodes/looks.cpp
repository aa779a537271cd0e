#include "sim/actors/avatar_thread_system.h"
#include "sim/actors/avatar_utils.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/graphs/sd_core.h"
#include "sim/model/frame.h"

// Nodes that say whether and how a character is seen.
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
    int32_t Time = 0; // ticks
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

// Disguise: as one of the key's models, or as a certain one.
struct SdChangeModel : SdAction {
    bool IsReset = false;
    SdIn<SdPortEntity> Target;
    std::string Key;
    SD_NODE(SdChangeModel, SdAction, IsReset, Target, Key)

    void Do(const SdContext& context) override {
        KnapsackUtils::ChangePersonalizeModelIndex(context.F, Target.OrIfNone(context.Entity), Key, IsReset);
    }
};
struct SdChangePersonalize : SdAction {
    std::string ModelName; // empty: none
    SdIn<SdPortEntity> Target;
    std::string Key;
    SD_NODE(SdChangePersonalize, SdAction, ModelName, Target, Key)

    void Do(const SdContext& context) override {
        KnapsackUtils::ChangePersonalizeModelIndex(context.F, Target.OrIfNone(context.Entity), Key, ModelName);
    }
};

} // namespace
} // namespace sim::nodes
