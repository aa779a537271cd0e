#pragma once
#include <cstdint>

#include "common/enum_names.h"

// Enumerations used in event payloads.
namespace sim {

enum class EffectEventType : int32_t { Add, Remove, Auto };
ENUM_NAMES(EffectEventType, Add, Remove, Auto)
enum class EffectVisibleType : int32_t { All, Self, Other };
ENUM_NAMES(EffectVisibleType, All, Self, Other)
// Preset parameters that every animator has.
enum class AcPresetFlag : int32_t {
    Idle = 1,
    Move = 2,
    Attack = 4,
    Death = 8,
    Run = 16,
    Alarm = 32,
    Spell = 64,
    Win = 128,
    Jump = 256,
    GraGun = 512
};
ENUM_NAMES(AcPresetFlag, Idle, Move, Attack, Death, Run, Alarm, Spell, Win, Jump, GraGun)
enum class VibrateParam : uint8_t { Preset, Custom };
ENUM_NAMES(VibrateParam, Preset, Custom)
enum class VibrateType : uint8_t {
    Selection,
    Success,
    Warning,
    Failure,
    LightImpact,
    MediumImpact,
    HeavyImpact,
    RigidImpact,
    SoftImpact,
    Simple,
};
ENUM_NAMES(VibrateType, Selection, Success, Warning, Failure, LightImpact, MediumImpact, HeavyImpact, RigidImpact,
           SoftImpact, Simple)
enum class ShakeReceiver : uint8_t { All, Self };
ENUM_NAMES(ShakeReceiver, All, Self)
enum class MountPoint : int32_t { Default, Top, Middle, Bottom };
ENUM_NAMES(MountPoint, Default, Top, Middle, Bottom)

} // namespace sim
