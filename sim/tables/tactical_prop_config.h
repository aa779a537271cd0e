#pragma once
#include "common/enum_names.h"
#include "sim/tables/table.h"
#include "sim/tables/weapon_type.h"

// Tactical props, which are thrown, drunk or aimed, and the models for disguises.
namespace sim {

enum class CurveType : int32_t { Parabola, Line };
ENUM_NAMES(CurveType, Parabola, Line)
enum class TacticalType : int32_t { Normal, Throw, Drink, Aim };
ENUM_NAMES(TacticalType, Normal, Throw, Drink, Aim)

struct TacticalPropData {
    int32_t Id = 0;
    std::string Name;
    FixedNum ThrowDistance;
    FixedNum HorizontalSpeed = 4;
    FixedNum MaxHeight;
    sim::CurveType CurveType{};
    FixedNum DamageRange = 3;
    bool LandingVisible = false;
    TacticalType type{};
    WeaponType AimAnimation{};
    bool IsThrow = false;
    bool UseInCoolDown = true;
    int32_t LandingDuration = 5;
    bool NeedCreateEntity = true;
    std::string PrototypeKey;
    int32_t RollTime = 0;
    FixedNum RollDistanceRadio;
    int32_t GraphId = 0;
    int32_t ConditionId = 1;
    int32_t IndicatorID = 1;
    FixedNum RangeThreshold = 1000;
    FixedVector2 RangeCorrectV2;
    int32_t CoolDown = 0;
    int32_t UseVal = 1;
    int32_t KeepTime = 20;
    FixedNum SituGenerate;
    bool Directional = false;
    bool NeedInThrow = false;
    bool IsAuxiliary = false;
    bool NeedRotation = true;
    RECORD(TacticalPropData, 0, Id, Name, ThrowDistance, HorizontalSpeed, MaxHeight, CurveType, DamageRange,
           LandingVisible, type, AimAnimation, IsThrow, UseInCoolDown, LandingDuration, NeedCreateEntity, PrototypeKey,
           RollTime, RollDistanceRadio, GraphId, ConditionId, IndicatorID, RangeThreshold, RangeCorrectV2, CoolDown,
           UseVal, KeepTime, SituGenerate, Directional, NeedInThrow, IsAuxiliary, NeedRotation)
};

struct Kv {
    int32_t key = 0;
    std::string value;
    RECORD(Kv, 0, key, value)
};

class TacticalPropConfig : public SimAsset {
  public:
    int32_t UseInterval = 0;
    int32_t ShieldTime = 5;
    std::vector<TacticalPropData> TacticalProps;
    std::vector<std::string> ModelKeyNames; // model numbers start at 1
    std::vector<Kv> ModelKeyNames2;         // with explicit model numbers
    TABLE(TacticalPropConfig, UseInterval, ShieldTime, TacticalProps, ModelKeyNames, ModelKeyNames2)

    static int32_t GetShieldTime();
    static int32_t GetUseInterval();

    static void InitConfig(FrameCore& f);
    static const TacticalPropData& GetData(int32_t tacId);
    // A model number from 1 to the size of ModelKeyNames, drawn from the entity's generator. Simulation thread only.
    static int32_t GetRandomModelIndex(Frame& f, EntityHandle entity);
    static const std::string& GetModelKeyName(int32_t index);
    static int32_t GetModelIndexByName(std::string_view name); // 0: not found
};

} // namespace sim
