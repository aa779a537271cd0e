/*
 * Answers questions about fruit from several sources in the frame. Prices come from the
 * VersusInfo, carried counts from the entity's Knapsack, and the value of a load joins the two by
 * fruit id. Generators are searched through a ranking, while lying fruit is found through the
 * widget queries of the entity's perception.
 */
#include "sim/match/common_ex_fruit.h"

#include "sim/match/avatar_ex.h"
#include "sim/match/common_ex_targets.h"
#include "sim/match/common_ex_widgets.h"
#include "sim/match/env_info_system.h"
#include "sim/match/versus_util.h"
#include "sim/model/env_info.h"
#include "sim/model/frame.h"
#include "sim/model/knapsack.h"
#include "sim/model/versus.h"

// Fruit prices, carried fruit and fruit generators.
namespace sim::CommonEx {
namespace {

// Null when the poison circle's entity carries no VersusInfo; the price and value queries then
// return 0.
const VersusInfo* Versus(ThreadFrameView frame) {
    return frame->TryGet<VersusInfo>(frame->Global()->PoisonCircleEntity);
}
// Callers loop over the result unchecked, so the default dictionary has to behave as an empty one.
FrameDictionary<int32_t, int32_t> FruitsOf(ThreadFrameView frame, EntityHandle entity) {
    const Knapsack* knapsack = frame->TryGet<Knapsack>(entity);
    return knapsack ? frame->Resolve(knapsack->Fruits) : FrameDictionary<int32_t, int32_t>();
}

} // namespace

int32_t GetFruitPrice(ThreadFrameView frame, int32_t fruitId) {
    const VersusInfo* versus = Versus(frame);
    return versus ? frame->Resolve(versus->FruitsPrice)[fruitId] : 0;
}
int32_t GetFruitId(ThreadFrameView frame, EntityHandle fruit, EntityHandle generator) {
    // Fruit that lies on the ground takes precedence over the generator; 0 means that neither
    // handle led to a fruit id.
    if (const Fruit* lying = frame->TryGet<Fruit>(fruit)) return lying->FruitID;
    const FruitGenerator* source = frame->TryGet<FruitGenerator>(generator);
    return source ? source->FruitID : 0;
}
int32_t GetFruitCount(ThreadFrameView frame, EntityHandle entity, int32_t fruitId) {
    int32_t sum = 0;
    // With 2 of id 3 and 4 of id 5, asking for id 5 gives 4 and asking for 0 gives 6.
    for (auto [id, count] : FruitsOf(frame, entity))
        if (fruitId < 1 || id == fruitId) sum += count;
    return sum;
}
int32_t GetFruitLowestPrice(ThreadFrameView frame) {
    // 0 stands for "nothing found yet", so it is also the result without generators. Prices 7, 4
    // and 9 give 4.
    int32_t lowest = 0;
    for (const FruitGeneratorWeight& generator : VersusUtil::FruitGenerators(frame))
        if (lowest == 0 || generator.Price < lowest) lowest = generator.Price;
    return lowest;
}
int32_t CalcFruitValue(ThreadFrameView frame, EntityHandle entity) {
    const VersusInfo* versus = Versus(frame);
    if (!versus) return 0;
    auto prices = frame->Resolve(versus->FruitsPrice);
    int32_t value = 0;
    // 2 fruits at price 3 and 1 at price 10 give 16.
    for (auto [id, count] : FruitsOf(frame, entity)) value += count * prices[id];
    return value;
}

EntityHandle GetNearestFruitsGenerator(ThreadFrameView frame, EntityHandle entity, FixedNum searchRange) {
    EntityHandle nearest;
    FixedNum best = FixedNum::Max();
    // This is a local copy: a ranking computed because the global one is empty serves this call
    // and is not stored here.
    FruitRanking ranking = frame->Global()->FruitRanking;
    if (ranking.Count == 0) ranking = VersusUtil::RankFruitGenerators(frame);
    for (int32_t i = 0; i < ranking.Count; ++i) {
        EntityHandle generator = ranking.Generators[size_t(i)].Generator;
        FixedNum distance = AvatarEx::CalcSqrDistanceToEntity(frame, entity, generator);
        // Distances are squared, so a range of 5 is compared as 25 and a generator exactly at the
        // range still counts. On a tie the one ranked earlier stays.
        if (distance > searchRange * searchRange || distance >= best) continue;
        best = distance;
        nearest = generator;
    }
    return nearest;
}
EntityHandle GetNearestFruit(ThreadFrameView frame, EntityHandle entity, FixedNum searchRange) {
    PooledList<EnvEntity> fruits;
    EnvInfoSystem::GetEnvRangeWidgets(frame, entity, EnvWidgetType::Fruit, searchRange.ToInt(), fruits, true);
    // Taking the first entry as the nearest relies on the order in which the query fills the list.
    return fruits.empty() ? EntityHandle::None() : fruits[0].Entity;
}
int32_t GetNearFruitCount(ThreadFrameView frame, EntityHandle entity, FixedNum searchRange) {
    const EnvInfo* info = frame->TryGet<EnvInfo>(entity);
    if (!info) return 0;
    // Reads the stored record without asking for a new one. The key must match in entity, whole
    // range and type, so 0 can also mean that this question has no record yet.
    const EnvWidgetInfo* known = frame->Resolve(info->EnvWidgetInfoDict)
                                     .TryGet(GenEnvWidgetQueryId(entity, searchRange.ToInt(), EnvWidgetType::Fruit));
    return known ? known->Count : 0;
}

} // namespace sim::CommonEx
