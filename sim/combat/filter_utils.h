#pragma once
#include "sim/model/core.h"
#include "sim/model/harm_source.h"

// What held modifiers do. An id that its table lacks is an error. To add and remove them: filter_system.h.
namespace sim {

struct FilterContainer;
struct HarmInfo;
struct RecoverInfo;
struct WeaponInst;

namespace FilterUtils {

// Harm and recoveries, at the giver (Create) and at the receiver (Receive). A harm stays at least 1.
HarmInfo ExecuteHarmFilter(ThreadFrameView frame, EntityHandle entity, const HarmInfo& harmInfo, UseState state);
RecoverInfo ExecuteRecoverFilter(ThreadFrameView frame, EntityHandle entity, const RecoverInfo& recoverInfo,
                                 UseState state);
int32_t ExecutePickCostFilter(ThreadFrameView frame, EntityHandle entity, int32_t cost); // may become 0

void ChangeHarmFilter(Frame& frame, FilterContainer& container, int32_t id, bool isAdd);
void ChangeRecoverFilter(Frame& frame, FilterContainer& container, int32_t id, bool isAdd);
void ChangePickCostFilter(Frame& frame, FilterContainer& container, int32_t id, bool isAdd);
void ChangeAvatarFilter(Frame& frame, EntityHandle entity, FilterContainer& container, int32_t id, bool isAdd);
void ChangeWeaponFilter(Frame& frame, EntityHandle entity, FilterContainer& container, int32_t id, bool isAdd);

// Work the properties out anew: the one that this modifier is about, or all.
void UpdateAvatarWithChangeFilter(ThreadFrameView frame, EntityHandle entity, int32_t id);
void UpdateWeaponsWithChangeFilter(ThreadFrameView frame, EntityHandle entity, int32_t id);
void UpdateWeaponWithFilter(ThreadFrameView frame, EntityHandle entity, WeaponInst& weapon); // a new weapon
void UpdateWeaponAllFilter(ThreadFrameView frame, EntityHandle entity);                      // all three slots

int32_t GetMaxBloodBottleVal(ThreadFrameView frame, EntityHandle entity); // 0 without a bottle

} // namespace FilterUtils
} // namespace sim
