#pragma once
#include <string>
#include <string_view>

#include "sim/model/core.h"

// A character's backpack: tactical props, ammunition and the healing bottle; weapons are added and removed by their
// prop id. sceneCreate: removed props are dropped onto the map. Bottle contents are given in per mille of the
// character's bottle when adding, and stored in health points.
namespace sim::KnapsackUtils {

bool AddProp(Frame& frame, EntityHandle entity, int32_t propId, int32_t val, int32_t skinId, bool sceneCreate);
int32_t AddTac(Frame& frame, EntityHandle entity, int32_t id, int32_t skinId, bool sceneCreate); // 0: refused
// These return the amount added; what doesn't fit is left out.
int32_t AddTacVolume(Frame& frame, EntityHandle entity, int32_t id, int32_t val, int32_t skinId);
int32_t AddBulletBag(Frame& frame, EntityHandle entity, int32_t val);
int32_t AddBloodBottleVolume(Frame& frame, EntityHandle entity, int32_t val);

// Drops the prop onto the map. For a weapon, val is its slot.
void RemoveProp(Frame& frame, EntityHandle entity, int32_t propId, int32_t val);
bool RemoveTac(Frame& frame, EntityHandle entity, bool sceneCreate);
bool RemoveTacVolume(Frame& frame, EntityHandle entity, int32_t val, bool sceneCreate);
bool RemoveBulletBag(Frame& frame, EntityHandle entity, int32_t val, bool sceneCreate);
bool RemoveBloodBottleVolume(Frame& frame, EntityHandle entity, int32_t val, bool sceneCreate); // val in health points
void Clear(Frame& frame, EntityHandle entity);

bool HasProp(ThreadFrameView frame, EntityHandle entity, int32_t propId);
bool HasTac(ThreadFrameView frame, EntityHandle entity, int32_t id);
bool HasTacVolume(ThreadFrameView frame, EntityHandle entity);
bool HasBulletBag(ThreadFrameView frame, EntityHandle entity);
bool HasBloodBottleVolume(ThreadFrameView frame, EntityHandle entity);
int32_t CanPickVal(ThreadFrameView frame, EntityHandle entity, int32_t id); // amount that still fits
int32_t GetRecoveryTick(ThreadFrameView frame, EntityHandle entity); // ticks that healing from the bottle will take

// Disguise as a model, by name or random. An empty name or isReset ends it. key is passed on to the state graphs'
// events.
bool ChangePersonalizeModelIndex(Frame& frame, EntityHandle entity, std::string_view key, std::string_view modelName);
bool ChangePersonalizeModelIndex(Frame& frame, EntityHandle entity, std::string_view key, bool isReset);
const std::string* IsDisguise(ThreadFrameView frame, EntityHandle entity); // the model's name; null: not disguised

void OnPickGet(ThreadFrameView frame, EntityHandle entity, int32_t propId, int32_t val);

} // namespace sim::KnapsackUtils
