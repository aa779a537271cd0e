#pragma once
#include "sim/model/core.h"
#include "sim/model/harm_source.h"

// Applies the modifiers (filters) that entities hold. Throws for ids that aren't in the tables. filter_system.h adds
// and removes modifiers.
namespace sim {

struct FilterContainer;
struct HarmInfo;
struct RecoverInfo;
struct WeaponInst;

namespace FilterUtils {

// Modify damage and recovery at the source (UseState::Create) or the target (Receive). Damage stays at least 1.
HarmInfo ExecuteHarmFilter(ThreadFrameView frame, EntityHandle entity, const HarmInfo& harmInfo, UseState state);
RecoverInfo ExecuteRecoverFilter(ThreadFrameView frame, EntityHandle entity, const RecoverInfo& recoverInfo,
                                 UseState state);
int32_t ExecutePickCostFilter(ThreadFrameView frame, EntityHandle entity, int32_t cost); // may become 0

void ChangeHarmFilter(Frame& frame, FilterContainer& container, int32_t id, bool isAdd);
void ChangeRecoverFilter(Frame& frame, FilterContainer& container, int32_t id, bool isAdd);
void ChangePickCostFilter(Frame& frame, FilterContainer& container, int32_t id, bool isAdd);
void ChangeAvatarFilter(Frame& frame, EntityHandle entity, FilterContainer& container, int32_t id, bool isAdd);
void ChangeWeaponFilter(Frame& frame, EntityHandle entity, FilterContainer& container, int32_t id, bool isAdd);

// Recompute the property that modifier id changes.
void UpdateAvatarWithChangeFilter(ThreadFrameView frame, EntityHandle entity, int32_t id);
void UpdateWeaponsWithChangeFilter(ThreadFrameView frame, EntityHandle entity, int32_t id);
void UpdateWeaponWithFilter(ThreadFrameView frame, EntityHandle entity, WeaponInst& weapon); // all properties
void UpdateWeaponAllFilter(ThreadFrameView frame, EntityHandle entity); // all properties of the weapons in all slots

int32_t GetMaxBloodBottleVal(ThreadFrameView frame, EntityHandle entity); // 0 without a bottle

} // namespace FilterUtils
} // namespace sim
