#pragma once
#include "sim/model/core.h"
#include "sim/tables/filter_terms.h"
#include "sim/tables/table.h"

// Modifiers of avatar properties, and the recomputation of those properties from the tables and the modifiers held.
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
    std::string Name; // by which graphs mean it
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

    // Every property, after the avatar was made or changed its ability.
    static void UpdateAllFilter(ThreadFrameView f, EntityHandle entity);
    // One property, after a modifier of it came or went. Components that the entity lacks are left out.
    static void UpdateFilter(ThreadFrameView f, EntityHandle entity, AvatarPropertyType type);
    // What a dictionary of held modifiers (id, count) adds up to for one property.
    static FilterTerms UpdateParams(const FrameDictionary<int32_t, int32_t>& held, AvatarPropertyType type);
    // The value with the entity's modifiers of one property applied.
    static int32_t GetVal(ThreadFrameView f, EntityHandle entity, int32_t val, AvatarPropertyType type);
};

} // namespace sim
