#include "sim/bots/functions.h"
#include "sim/match/common_ex_fruit.h"
#include "sim/match/common_ex_targets.h"
#include "sim/match/versus_util.h"
#include "sim/model/log_utils.h"

// AI functions for fruit in the versus mode.
namespace sim {
namespace {

struct GetFruitCount : Asks<AILogFunction<int32_t>, Board> {
    AIValueParam<int32_t> FruitId = 0; // below 1: all kinds
    AIValueParam<EntityHandle> Entity;
    AI_ASSET(GetFruitCount, Asks, FruitId, Entity)
    AI_REFS(Entity, FruitId)

    int32_t Ask(const Bot& bot) const override {
        int32_t fruit = bot(FruitId);
        int32_t count = CommonEx::GetFruitCount(bot.View, bot.OrSelf(Entity), fruit);
        if (IsShowLog()) LogUtils::AIInfo(common::Format("[Entity_{0}]GOAP GetFruitCount: {1}", bot.Self.Index, count));
        return count;
    }
};

struct GetFruitGenerator : Asks<AIValueFunction<EntityHandle>> {
    FruitPriceType PriceType = FruitPriceType::High;
    AI_ASSET(GetFruitGenerator, Asks, PriceType)

    EntityHandle Ask(const Bot& bot) const override {
        return VersusUtil::GetFruitGenerator(bot.View, bot.Self, PriceType);
    }
};

struct GetNearestEnemyWithMostFruits : Asks<AIValueFunction<EntityHandle>, Board> {
    AIValueParam<FixedNum> SearchRange;
    StealthType stealthType = StealthType::Default;
    PeculiarType peculiarType = PeculiarType::Ignore;
    AI_ASSET(GetNearestEnemyWithMostFruits, Asks, SearchRange, stealthType, peculiarType)

    EntityHandle Ask(const Bot& bot) const override {
        return CommonEx::GetNearestEnemyWithMostFruits(bot.View, bot.Self, bot(SearchRange), stealthType, peculiarType);
    }
};

struct GetNearestFruitsGenerator : Asks<AIValueFunction<EntityHandle>, Board> {
    AIValueParam<FixedNum> SearchRange;
    AI_ASSET(GetNearestFruitsGenerator, Asks, SearchRange)

    EntityHandle Ask(const Bot& bot) const override {
        return CommonEx::GetNearestFruitsGenerator(bot.View, bot.Self, bot(SearchRange));
    }
};

struct GetNearestFruit : Asks<AIValueFunction<EntityHandle>, Board> {
    AIValueParam<FixedNum> SearchRange;
    AI_ASSET(GetNearestFruit, Asks, SearchRange)

    EntityHandle Ask(const Bot& bot) const override {
        return CommonEx::GetNearestFruit(bot.View, bot.Self, bot(SearchRange));
    }
};

struct GetNearFruitCount : Asks<AIValueFunction<int32_t>, Board> {
    AIValueParam<FixedNum> SearchRange;
    AI_ASSET(GetNearFruitCount, Asks, SearchRange)

    int32_t Ask(const Bot& bot) const override {
        return CommonEx::GetNearFruitCount(bot.View, bot.Self, bot(SearchRange));
    }
};

struct GetFruitId : Asks<AIValueFunction<int32_t>, Board> {
    AIValueParam<EntityHandle> Fruit, Generator;
    AI_ASSET(GetFruitId, Asks, Fruit, Generator)

    int32_t Ask(const Bot& bot) const override {
        EntityHandle fruit = bot(Fruit), generator = bot(Generator);
        return CommonEx::GetFruitId(bot.View, fruit, generator);
    }
};

struct GetFruitLowestPrice : Asks<AIValueFunction<int32_t>> {
    AI_ASSET(GetFruitLowestPrice, Asks)

    int32_t Ask(const Bot& bot) const override { return CommonEx::GetFruitLowestPrice(bot.View); }
};

} // namespace
} // namespace sim
