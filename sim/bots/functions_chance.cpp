#include "sim/bots/functions.h"
#include "sim/match/avatar_ex.h"
#include "sim/match/env_info_system.h"
#include "sim/model/env_info.h"
#include "sim/model/qrandom.h"
#include "sim/tables/ai_level_config.h"

// AI functions for time, chance, view ranges and match phases.
namespace sim {

// Match phases as flags: bit n stands for the GameStatus n * 100.
enum class EGameStatus : int32_t {
    UnInit = 1,
    Matching = 2,
    Waiting = 4,
    Birthing = 8,
    InPlane = 16,
    BanInteracting = 32,
    Gaming = 64,
    End = 128
};
ENUM_NAMES(EGameStatus, UnInit, Matching, Waiting, Birthing, InPlane, BanInteracting, Gaming, End)

namespace {

// Resolves a number of ticks. Without a blackboard, the asset's default is used.
int32_t Ticks(const Bot& bot, const AIValueParam<int32_t>& input) {
    return bot.Blackboard ? bot(input) : input.DefaultValue;
}

// True at most once in Interval ticks.
struct CheckFrameInterval : BotFunction<AIValueFunction<bool>, Started, AIAgent> {
    AIValueParam<int32_t> Interval = 0;
    AI_ASSET(CheckFrameInterval, BotFunction, Interval)

    bool Evaluate(const Bot& bot) const override {
        if (bot.Tick() < bot.Remembered(&AIFrameControlNode::Interval, Id, 0)) return false;
        // Resolve this first: it may store values and invalidate references.
        int32_t next = bot.Tick() + Ticks(bot, Interval);
        bot.Remembered(&AIFrameControlNode::Interval, Id, 0) = next;
        return true;
    }
};

// True once Delay ticks have passed since the first call. The next call starts a new delay.
struct CheckFrameDelay : BotFunction<AIValueFunction<bool>, Started, AIAgent> {
    AIValueParam<int32_t> Delay = 10;
    AI_ASSET(CheckFrameDelay, BotFunction, Delay)
    AI_REFS()

    bool Evaluate(const Bot& bot) const override {
        int32_t delay = Ticks(bot, Delay);
        int32_t& opens = bot.Remembered(&AIFrameControlNode::Delay, Id, 0);
        if (opens == 0) opens = bot.Tick() + delay;
        if (bot.Tick() < opens) return false;
        opens = 0;
        return true;
    }
};

struct RandomFP : BotFunction<AIValueFunction<FixedNum>, Started, QRandom> {
    FixedNum Min, Max;
    AI_ASSET(RandomFP, BotFunction, Min, Max)

    FixedNum Evaluate(const Bot& bot) const override { return bot.TryGet<QRandom>()->Next(Min, Max); }
    FixedNum Default(const Bot&) const override { return Min; }
};

struct RandomInt : BotFunction<AIValueFunction<int32_t>, Started, QRandom> {
    int32_t Min = 0, Max = 0;
    AI_ASSET(RandomInt, BotFunction, Min, Max)

    int32_t Evaluate(const Bot& bot) const override { return bot.TryGet<QRandom>()->Next(Min, Max); }
    int32_t Default(const Bot&) const override { return Min; }
};

// True with a probability of Val per mille, times the factor for Type of the bot's level.
struct CheckRandomByProb : BotFunction<AIValueFunction<bool>, Board> {
    int32_t Val = 0;
    RandomProbType Type = RandomProbType::Invalid;
    AI_ASSET(CheckRandomByProb, BotFunction, Val, Type)

    bool Evaluate(const Bot& bot) const override {
        QRandom* random = nullptr;
        QRandom::Check(bot.View, bot.Self, random);
        if (!random) return false;
        int32_t draw = random->Next(0, 1000);
        return AILevelConfig::GetAIRandomProb(bot.View, bot.Self, Type) * Val >= FixedNum(draw);
    }
};

struct CheckPosInView : BotFunction<AIValueFunction<bool>, Board, Pose3D> {
    AIValueParam<FixedVector3> Position;
    AIValueParam<FixedVector2> Size;
    AI_ASSET(CheckPosInView, BotFunction, Position, Size)
    AI_REFS(Size, Position)

    bool Evaluate(const Bot& bot) const override {
        FixedVector3 position = bot(Position);
        FixedVector2 size = bot(Size);
        return AvatarEx::CheckInRectRange(position, bot.TryGet<Pose3D>()->Position, FromXZ(size));
    }
};

struct CheckEntityInView : BotFunction<AIValueFunction<bool>, Board, Pose3D> {
    AIValueParam<EntityHandle> Target;
    AIValueParam<FixedVector2> Size;
    AI_ASSET(CheckEntityInView, BotFunction, Target, Size)
    AI_REFS(Size, Target)

    bool Evaluate(const Bot& bot) const override {
        EntityHandle target = bot(Target);
        if (!target) return false;
        EnvEntity seen = EnvInfoSystem::GetEnvRangeEntity(bot.View, bot.Self, target, EnvEntityType::Enemy, true,
                                                          StealthType::Default, PeculiarType::Ignore, true);
        FixedVector2 size = bot(Size);
        return seen.InFov && AvatarEx::CheckInRectRange(bot.View, bot.Self, target, FromXZ(size), false);
    }
};

struct CheckGameState : BotFunction<AIValueFunction<bool>> {
    EGameStatus Status{};
    AI_ASSET(CheckGameState, BotFunction, Status)

    bool Evaluate(const Bot& bot) const override {
        return int32_t(Status) >> (int32_t(bot.View->GameStatus()) / 100 & 31) & 1;
    }
};

struct CheckEntityIsSame : BotFunction<AIValueFunction<bool>, Board> {
    AIValueParam<EntityHandle> EntityA, EntityB;
    AI_ASSET(CheckEntityIsSame, BotFunction, EntityA, EntityB)

    // An empty handle equals any entity.
    bool Evaluate(const Bot& bot) const override {
        EntityHandle a = bot(EntityA);
        if (!a) return true;
        EntityHandle b = bot(EntityB);
        return !b || a == b;
    }
};

} // namespace
} // namespace sim
