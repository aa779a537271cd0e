#include "sim/bots/functions.h"
#include "sim/match/common_ex_fruit.h"
#include "sim/match/common_ex_targets.h"
#include "sim/match/versus_util.h"
#include "sim/model/log_utils.h"

// AI functions for fruit in the versus mode.
namespace sim {
namespace {

struct GetFruitCount : BotFunction<AILogFunction<int32_t>, Board> {
    AIValueParam<int32_t> FruitId = 0; // below 1: all kinds
    AIValueParam<EntityHandle> Entity;
    AI_ASSET(GetFruitCount, BotFunction, FruitId, Entity)
    AI_REFS(Entity, FruitId)

    int32_t Evaluate(const Bot& bot) const override {
        int32_t fruit = bot(FruitId);
        int32_t count = CommonEx::GetFruitCount(bot.View, bot.OrSelf(Entity), fruit);
        if (IsShowLog()) LogUtils::AIInfo(common::Format("[Entity_{0}]GOAP GetFruitCount: {1}", bot.Self.Index, count));
        return count;
    }
};

struct GetFruitGenerator : BotFunction<AIValueFunction<EntityHandle>> {
    FruitPriceType PriceType = FruitPriceType::High;
    AI_ASSET(GetFruitGenerator, BotFunction, PriceType)

    EntityHandle Evaluate(const Bot& bot) const override {
        return VersusUtil::GetFruitGenerator(bot.View, bot.Self, PriceType);
    }
};

struct GetNearestEnemyWithMostFruits : BotFunction<AIValueFunction<EntityHandle>, Board> {
    AIValueParam<FixedNum> SearchRange;
    StealthType stealthType = StealthType::Default;
    PeculiarType peculiarType = PeculiarType::Ignore;
    AI_ASSET(GetNearestEnemyWithMostFruits, BotFunction, SearchRange, stealthType, peculiarType)

    EntityHandle Evaluate(const Bot& bot) const override {
        return CommonEx::GetNearestEnemyWithMostFruits(bot.View, bot.Self, bot(SearchRange), stealthType, peculiarType);
    }
};

struct GetNearestFruitsGenerator : BotFunction<AIValueFunction<EntityHandle>, Board> {
    AIValueParam<FixedNum> SearchRange;
    AI_ASSET(GetNearestFruitsGenerator, BotFunction, SearchRange)

    EntityHandle Evaluate(const Bot& bot) const override {
        return CommonEx::GetNearestFruitsGenerator(bot.View, bot.Self, bot(SearchRange));
    }
};

struct GetNearestFruit : BotFunction<AIValueFunction<EntityHandle>, Board> {
    AIValueParam<FixedNum> SearchRange;
    AI_ASSET(GetNearestFruit, BotFunction, SearchRange)

    EntityHandle Evaluate(const Bot& bot) const override {
        return CommonEx::GetNearestFruit(bot.View, bot.Self, bot(SearchRange));
    }
};

struct GetNearFruitCount : BotFunction<AIValueFunction<int32_t>, Board> {
    AIValueParam<FixedNum> SearchRange;
    AI_ASSET(GetNearFruitCount, BotFunction, SearchRange)

    int32_t Evaluate(const Bot& bot) const override {
        return CommonEx::GetNearFruitCount(bot.View, bot.Self, bot(SearchRange));
    }
};

struct GetFruitId : BotFunction<AIValueFunction<int32_t>, Board> {
    AIValueParam<EntityHandle> Fruit, Generator;
    AI_ASSET(GetFruitId, BotFunction, Fruit, Generator)

    int32_t Evaluate(const Bot& bot) const override {
        EntityHandle fruit = bot(Fruit), generator = bot(Generator);
        return CommonEx::GetFruitId(bot.View, fruit, generator);
    }
};

struct GetFruitLowestPrice : BotFunction<AIValueFunction<int32_t>> {
    AI_ASSET(GetFruitLowestPrice, BotFunction)

    int32_t Evaluate(const Bot& bot) const override { return CommonEx::GetFruitLowestPrice(bot.View); }
};

} // namespace
} // namespace sim
