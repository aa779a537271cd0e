#pragma once
#include "sim/model/core.h"

// Queries about fruit in the versus mode: prices, carried fruit and generators. A fruit without a price raises a
// KeyNotFoundError.
namespace sim::CommonEx {

int32_t GetFruitPrice(ThreadFrameView frame, int32_t fruitId);
int32_t GetFruitId(ThreadFrameView frame, EntityHandle fruit, EntityHandle generator);
int32_t GetFruitCount(ThreadFrameView frame, EntityHandle entity, int32_t fruitId); // fruitId below 1: all kinds
int32_t GetFruitLowestPrice(ThreadFrameView frame);
int32_t CalcFruitValue(ThreadFrameView frame, EntityHandle entity); // total price of the carried fruit
EntityHandle GetNearestFruitsGenerator(ThreadFrameView frame, EntityHandle entity, FixedNum searchRange);
EntityHandle GetNearestFruit(ThreadFrameView frame, EntityHandle entity, FixedNum searchRange);
int32_t GetNearFruitCount(ThreadFrameView frame, EntityHandle entity, FixedNum searchRange);

} // namespace sim::CommonEx
