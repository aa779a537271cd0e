#pragma once
#include <string>
#include <string_view>

#include "sim/model/core.h"

// What a character carries beside its weapons, and weapons by their prop id. sceneCreate: what has to go lies on the
// map then. Bottle contents are given in per mille of the taker's bottle, and kept in health points.
namespace sim::KnapsackUtils {

bool AddProp(Frame& frame, EntityHandle entity, int32_t propId, int32_t val, int32_t skinId, bool sceneCreate);
int32_t AddTac(Frame& frame, EntityHandle entity, int32_t id, int32_t skinId, bool sceneCreate); // 0: refused
// The amount that found room.
int32_t AddTacVolume(Frame& frame, EntityHandle entity, int32_t id, int32_t val, int32_t skinId);
int32_t AddBulletBag(Frame& frame, EntityHandle entity, int32_t val);
int32_t AddBloodBottleVolume(Frame& frame, EntityHandle entity, int32_t val);

void RemoveProp(Frame& frame, EntityHandle entity, int32_t propId, int32_t val); // onto the map; val: a weapon's slot
bool RemoveTac(Frame& frame, EntityHandle entity, bool sceneCreate);
bool RemoveTacVolume(Frame& frame, EntityHandle entity, int32_t val, bool sceneCreate);
bool RemoveBulletBag(Frame& frame, EntityHandle entity, int32_t val, bool sceneCreate);
bool RemoveBloodBottleVolume(Frame& frame, EntityHandle entity, int32_t val, bool sceneCreate); // health points
void Clear(Frame& frame, EntityHandle entity);

bool HasProp(ThreadFrameView frame, EntityHandle entity, int32_t propId);
bool HasTac(ThreadFrameView frame, EntityHandle entity, int32_t id);
bool HasTacVolume(ThreadFrameView frame, EntityHandle entity);
bool HasBulletBag(ThreadFrameView frame, EntityHandle entity);
bool HasBloodBottleVolume(ThreadFrameView frame, EntityHandle entity);
int32_t CanPickVal(ThreadFrameView frame, EntityHandle entity, int32_t id); // how much more of it there is room for
int32_t GetRecoveryTick(ThreadFrameView frame, EntityHandle entity);        // ticks of drinking until healthy

// Disguise. key: handed on to the graphs that hear of it. An empty name resets.
bool ChangePersonalizeModelIndex(Frame& frame, EntityHandle entity, std::string_view key, std::string_view modelName);
bool ChangePersonalizeModelIndex(Frame& frame, EntityHandle entity, std::string_view key, bool isReset);
const std::string* IsDisguise(ThreadFrameView frame, EntityHandle entity); // the model's name; null: none is worn

void OnPickGet(ThreadFrameView frame, EntityHandle entity, int32_t propId, int32_t val);

} // namespace sim::KnapsackUtils
