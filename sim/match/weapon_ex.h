#pragma once
#include "sim/model/core.h"
#include "sim/model/enums.h"

// What bots ask about weapons.
namespace sim {

struct PropInst;
struct WeaponInst;

enum class WeaponHoldType : uint8_t { Default, Current, Another };
ENUM_NAMES(WeaponHoldType, Default, Current, Another)

namespace WeaponEx {

const WeaponInst& GetWeaponInst(ThreadFrameView frame, EntityHandle entity, WeaponHoldType holdType); // empty: none
int32_t GetWeaponPickCount(ThreadFrameView frame, EntityHandle entity, const PropInst& propInst);     // 1: worth taking

} // namespace WeaponEx
} // namespace sim
