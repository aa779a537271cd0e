#include "sim/graphs/sd_core.h"
#include "sim/match/squad_utils.h"
#include "sim/model/exclude_collision.h"
#include "sim/model/frame.h"
#include "sim/model/obstacle.h"

// Graph nodes that change collisions.
namespace sim::nodes {
namespace {

// Lets a team pass through the target. Flag: the team; if not wired, that of the entity that runs the graph.
struct SdExcludeCollision : SdAction {
    bool Enabled = false;
    SdIn<SdPortInt> Flag;
    SdIn<SdPortEntity> Target;
    SdOut<SdPortEntity> BackTarget;
    SD_FIELDS(SdAction, Enabled, Flag, Target, BackTarget)

    template <class Component>
    void Change(const SdContext& context) const {
        EntityHandle target = Target.Or(context.Entity);
        if (Component* exclude = context.F.TryGet<Component>(target)) {
            exclude->Enabled = Enabled;
            if (Enabled) exclude->Flag = Flag ? Flag.Value() : SquadUtils::Flag(context.F, context.Entity);
        }
        BackTarget = target;
    }
};
struct SdChangeAvatarExcludeCollision : SdExcludeCollision {
    SD_NODE(SdChangeAvatarExcludeCollision, SdExcludeCollision)
    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeAvatarExcludeCollision Execute");
        Change<AvatarExcludeCollision>(context);
    }
};
struct SdChangeFactorExcludeCollision : SdExcludeCollision {
    SD_NODE(SdChangeFactorExcludeCollision, SdExcludeCollision)
    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeFactorCollision Execute");
        Change<FactorExcludeCollision>(context);
    }
};

struct SdChangeObstacle : SdAction {
    SdIn<SdPortInt> Val;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeObstacle, SdAction, Val, Target)

    void Do(const SdContext& context) override {
        if (Obstacle* obstacle = context.F.TryGet<Obstacle>(Target.Or(context.Entity))) obstacle->Val = Val.Value();
    }
};

} // namespace
} // namespace sim::nodes
