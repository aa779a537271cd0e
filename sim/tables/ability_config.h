#pragma once
#include "sim/model/combat_state.h"
#include "sim/tables/table.h"

// Abilities of avatars.
namespace sim {

// Combat states in which an ability may be cast.
struct AbilitySpellState {
    bool Idle = false, Aim = false, Attack = false, Reload = false, Throwing = false, Switch = false,
         ReplenishBlood = false, Pick = false, Fall = false, Ghost = false;
    RECORD(AbilitySpellState, 0, Idle, Aim, Attack, Reload, Throwing, Switch, ReplenishBlood, Pick, Fall, Ghost)

    bool Allows(CombatState state, bool other) const; // other: result for states without a field here
};

struct AbilityData {
    int32_t Id = 0;
    std::string Name;
    int32_t Cooldown = 0; // in ticks
    int32_t MaxLayer = 0; // maximum number of charges; 0: the ability doesn't use charges
    bool NeedConsumeLayer = true;
    int32_t BeforeActTick = 0;
    int32_t ActTick = 0;
    int32_t AfterActTick = 0;
    int32_t Rage = 0;
    bool Directional = false;
    bool NeedRotation = false;
    bool PreNeedRotation = false;
    AbilitySpellState CanSpellState;
    int32_t GraphId = 0;
    int32_t AbilityAnimationType = 0;
    int32_t ConditionId = 1;
    int32_t IndicatorID = 1;
    FixedNum AICastRange = 1;
    bool AuxiliarySpell = false;
    FixedNum Range;
    FixedNum MaxExtraRange;
    FixedNum GrowRange; // range added per tick of aiming
    bool canInPreSpell = false;
    FixedNum RangeThreshold = 1000;
    FixedVector2 RangeCorrectV2;
    RECORD(AbilityData, 0, Id, Name, Cooldown, MaxLayer, NeedConsumeLayer, BeforeActTick, ActTick, AfterActTick, Rage,
           Directional, NeedRotation, PreNeedRotation, CanSpellState, GraphId, AbilityAnimationType, ConditionId,
           IndicatorID, AICastRange, AuxiliarySpell, Range, MaxExtraRange, GrowRange, canInPreSpell, RangeThreshold,
           RangeCorrectV2)
};

class AbilityConfig : public SimAsset {
  public:
    int32_t GCd = 15; // global cooldown, in ticks
    std::vector<AbilityData> Abilitys;
    TABLE(AbilityConfig, GCd, Abilitys)

    static void InitConfig(FrameCore& f);
    static const AbilityData& GetAbilityDataById(int32_t abilityId);
    static int32_t GetGCd();
    // Ticks for which a cast blocks the next one.
    static int32_t GetCd(int32_t maxLayer, int32_t cd);
};

} // namespace sim
