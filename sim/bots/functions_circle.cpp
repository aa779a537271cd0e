#include "lockstep/nav/navigation.h"
#include "sim/bots/functions.h"
#include "sim/match/poison_circle_ex.h"
#include "sim/model/poison_circle.h"
#include "sim/model/qrandom.h"
#include "sim/tables/poison_circle_config.h"

// AI functions for the poison circle and its safe area.
namespace sim {
namespace {

struct CheckPoisonCircleState : BotFunction<AILogFunction<bool>> {
    PoisonCircleState value = PoisonCircleState::Waiting;
    AI_ASSET(CheckPoisonCircleState, BotFunction, value)

    bool Evaluate(const Bot& bot) const override {
        return PoisonCircleEx::GetPoisonCircleState(bot.View, bot.Self, IsShowLog()) == value;
    }
};

struct GetPoisonCircleDistance : BotFunction<AILogFunction<FixedNum>, Board> {
    AIValueParam<EntityHandle> Target;
    AI_ASSET(GetPoisonCircleDistance, BotFunction, Target)

    FixedNum Evaluate(const Bot& bot) const override {
        return PoisonCircleEx::GetPoisonCircleDistance(bot.View, bot.OrSelf(Target), IsShowLog());
    }
    FixedNum Default(const Bot&) const override { return FixedNum::Max(); }
};

struct CheckInFinalSafeArea : BotFunction<AILogFunction<bool>, Board> {
    AIValueParam<EntityHandle> Target;
    AI_ASSET(CheckInFinalSafeArea, BotFunction, Target)

    bool Evaluate(const Bot& bot) const override {
        return PoisonCircleEx::CheckInFinalSafeArea(bot.View, bot.OrSelf(Target), IsShowLog());
    }
};

// A random position in the half of the next circle that faces the bot.
struct GetSafeAreaPosition : BotFunction<AIValueFunction<FixedVector3>, Pose3D> {
    AI_ASSET(GetSafeAreaPosition, BotFunction)

    FixedVector3 Evaluate(const Bot& bot) const override {
        FixedVector3 position = bot.TryGet<Pose3D>()->Position;
        const PoisonCircle* circle = PoisonCircleEx::GetPoisonCircle(bot.View);
        const PoisonCircleData* stage = PoisonCircleEx::GetPoisonCircleData(bot.View);
        if (!circle || !stage) return position;

        const NavigationMesh* mesh = bot.NavMesh();
        auto* random = bot.TryGet<QRandom>();
        auto* pathfinder = bot.TryGet<PathfinderComponent>();
        if (!mesh || !random || !pathfinder) return position;
        FixedNum half = stage->MinRadius * FixedNum::Half();
        FixedVector3 centre = circle->EndPosition + (position - circle->EndPosition).Normalized() * half, found;
        return mesh->FindRandomPoint(centre, half, random->RNG, pathfinder->RegionMask, &found) ? found
                                                                                                : FixedVector3();
    }
};

struct GetPosInFinalSafeArea : BotFunction<AIValueFunction<FixedVector3>> {
    AI_ASSET(GetPosInFinalSafeArea, BotFunction)
    FixedVector3 Evaluate(const Bot& bot) const override {
        return PoisonCircleEx::GetPosInFinalSafeArea(bot.View, bot.Self);
    }
};
struct GetPoisonCircleCenter : BotFunction<AIValueFunction<FixedVector3>> {
    AI_ASSET(GetPoisonCircleCenter, BotFunction)
    FixedVector3 Evaluate(const Bot& bot) const override { return PoisonCircleEx::GetPoisonCirclePos(bot.View); }
};
struct GetPoisonCircleRadius : BotFunction<AIValueFunction<FixedNum>> {
    AI_ASSET(GetPoisonCircleRadius, BotFunction)
    FixedNum Evaluate(const Bot& bot) const override { return PoisonCircleEx::GetPoisonCircleRadius(bot.View); }
};
struct GetSafeAreaCenter : BotFunction<AIValueFunction<FixedVector3>> {
    AI_ASSET(GetSafeAreaCenter, BotFunction)
    FixedVector3 Evaluate(const Bot& bot) const override { return PoisonCircleEx::GetSafeAreaCenter(bot.View); }
};
struct GetSafeAreaRadius : BotFunction<AIValueFunction<FixedNum>> {
    AI_ASSET(GetSafeAreaRadius, BotFunction)
    FixedNum Evaluate(const Bot& bot) const override { return PoisonCircleEx::GetSafeAreaRadius(bot.View); }
};

} // namespace
} // namespace sim
