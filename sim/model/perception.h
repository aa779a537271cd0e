#pragma once
#include <cstdint>

#include "common/enum_names.h"
#include "sim/model/enum_flags.h"

// Types that describe what characters perceive, and filters of such queries.
namespace sim {

enum class ECollectPropType : uint8_t {
    None = 0,
    Weapon = 1,
    Armor = 2,
    TacticalProp = 4,
    EnhancedCard = 8,
    BulletBag = 16,
    BloodBottle = 32,
    BloodBottleVolume = 64,
    TacVolume = 128,
    All = 255,
};
ENUM_NAMES(ECollectPropType, None, Weapon, Armor, TacticalProp, EnhancedCard, BulletBag, BloodBottle, BloodBottleVolume,
           TacVolume, All)
SIM_FLAGS(ECollectPropType)
enum class PropBoxState : uint8_t { None = 0, Unopened = 1, Opened = 2, All = 3 };
ENUM_NAMES(PropBoxState, None, Unopened, Opened, All)
SIM_FLAGS(PropBoxState)
enum class StealthType : uint8_t { Default = 0, Avatar = 1, Grass = 2, All = 255 };
ENUM_NAMES(StealthType, Default, Avatar, Grass, All)
SIM_FLAGS(StealthType)
enum class PeculiarType : uint8_t { Ignore, Cancel, InState };
ENUM_NAMES(PeculiarType, Ignore, Cancel, InState)
enum class EnvWidgetType : uint8_t { Teleport, Fruit };
ENUM_NAMES(EnvWidgetType, Teleport, Fruit)

} // namespace sim
