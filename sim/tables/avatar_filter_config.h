#pragma once
#include "sim/model/core.h"
#include "sim/tables/filter_terms.h"
#include "sim/tables/table.h"

// Modifiers of avatar properties. Recomputes those properties from the tables and the held modifiers.
namespace sim {

enum class AvatarPropertyType : int32_t {
    Health = 0,
    ViewRadius = 1,
    MoveSpeed = 2,
    ViewHeight = 3,
    ScoutDistance = 4,
    SeparationDistance = 5,
    AbilityCoolDown = 6,
    RangeThreshold = 7,
    Vigor = 8,
    RunSpeed = 9,
    ViewBlockRadius = 10,
    BattleTick = 21,
    TacVolumeMax = 22,
    AbilityMaxLayer = 23,
    AbilityRange = 24,
    BaseArmor = 30,
    Armor = 31,
    ReplyHealth = 32,
    Mass = 33,
    PickRange = 34,
    MaxBloodBValue = 100,
    BloodUnitValue = 101
};
ENUM_NAMES(AvatarPropertyType, Health, ViewRadius, MoveSpeed, ViewHeight, ScoutDistance, SeparationDistance,
           AbilityCoolDown, RangeThreshold, Vigor, RunSpeed, ViewBlockRadius, BattleTick, TacVolumeMax, AbilityMaxLayer,
           AbilityRange, BaseArmor, Armor, ReplyHealth, Mass, PickRange, MaxBloodBValue, BloodUnitValue)

struct AvatarFilter {
    int32_t Id = 0;
    std::string Name; // for references in state graphs
    AvatarPropertyType Type{};
    FixedNum FixedValue, Ratio, CorrectedValue;
    RECORD(AvatarFilter, 0, Id, Name, Type, FixedValue, Ratio, CorrectedValue)
};

class AvatarFilterConfig : public SimAsset {
  public:
    std::vector<AvatarFilter> AvatarFilters;
    TABLE(AvatarFilterConfig, AvatarFilters)

    static void InitConfig(FrameCore& f);
    static void InitConfig(const AvatarFilterConfig& asset);
    static const AvatarFilter& GetFilter(int32_t id);
    static void AddFilter(int32_t id, const AvatarFilter& filter);

    // Recomputes all properties, after the avatar was created or its ability changed.
    static void UpdateAllFilter(ThreadFrameView f, EntityHandle entity);
    // Recomputes one property, after a modifier of it was added or removed. Missing components are skipped.
    static void UpdateFilter(ThreadFrameView f, EntityHandle entity, AvatarPropertyType type);
    // Sums up the held modifiers (id, count) of one property.
    static FilterTerms UpdateParams(const FrameDictionary<int32_t, int32_t>& held, AvatarPropertyType type);
    // Applies the entity's modifiers of one property to a value.
    static int32_t GetVal(ThreadFrameView f, EntityHandle entity, int32_t val, AvatarPropertyType type);
};

} // namespace sim
