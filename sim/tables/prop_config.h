#pragma once
#include "sim/model/prop_type.h"
#include "sim/tables/table.h"

// Props: everything that can lie on the map and be picked up.
namespace sim {

// Combat states in which picking up is allowed.
struct PickableState {
    bool Idle = false, Aim = false, Attack = false, Reload = false, Throwing = false, Switch = false,
         ReplenishBlood = false, Spell = false, Pick = false, Fall = false, Death = false, PreSpell = false,
         Ghost = false;
    RECORD(PickableState, 0, Idle, Aim, Attack, Reload, Throwing, Switch, ReplenishBlood, Spell, Pick, Fall, Death,
           PreSpell, Ghost)
};

struct PropData {
    int32_t Id = 0; // for weapons, also the weapon id
    std::string Name;
    sim::PropType PropType{};
    int32_t KId = 0;   // kind: always Id / 10
    int32_t Level = 0; // 0 in the file: Id % 10
    int32_t DropVal = 0;
    int32_t TopLimit = 0; // maximum amount in a backpack
    int32_t EffectId = 0;
    int32_t StealEffectId = 0;
    int32_t PickGrade = 0;
    int32_t SkinId = 0; // for weapons, also the id of their bullets' view
    int32_t PickCost = 0;
    bool IsBurst = false;
    RECORD(PropData, 0, Id, Name, PropType, KId, Level, DropVal, TopLimit, EffectId, StealEffectId, PickGrade, SkinId,
           PickCost, IsBurst)
};

class PropConfig : public SimAsset {
  public:
    FixedNum CommonPropDistance = FixedNum(3) / 2;
    int32_t PickTime = 10;
    FixedNum StealPropDistance = FixedNum(3) / 2;
    int32_t StealPropInterval = 10;
    int32_t MinBloodVolumeVal = 0;
    int32_t TacVolumeVal = 0;
    int32_t UpgradePropCost = 3;
    int32_t UpgradePropLevel = 3;
    int32_t PickMinCost = 0;
    PickableState CanPickState;
    std::vector<PropData> Props;
    TABLE(PropConfig, CommonPropDistance, PickTime, StealPropDistance, StealPropInterval, MinBloodVolumeVal,
          TacVolumeVal, UpgradePropCost, UpgradePropLevel, PickMinCost, CanPickState, Props)

    static inline int32_t MinBloodVolumeVal1 = 0;
    static inline int32_t TacVolumeVal1 = 0;
    static inline FixedNum StealPropDistance1;
    static inline int32_t StealPropInterval1 = 0; // at least 1 once loaded
    static inline int32_t UpgradePropCost1 = 0;
    static inline int32_t UpgradePropLevel1 = 0; // at least 1 once loaded
    static inline int32_t PickMinCost1 = 0;
    static inline PickableState CanPickState1;
    static int32_t GetPickTime();
    static FixedNum GetCommonPropDistance();
    // Id of the prop with that type; -1 if there is none.
    static int32_t GetBulletBagId();
    static int32_t GetTacVolumeId();
    static int32_t GetBloodBottleVolumeId();

    static void InitConfig(FrameCore& f);
    static const PropData& GetPropDataById(int32_t propId);
    static const PropData* TryGet(int32_t propId); // null: not found
    // A random landing position for a prop dropped around the entity. Simulation thread only.
    static FixedVector3 GetPoint(Frame& f, EntityHandle entity, FixedNum minRadius, FixedNum maxRadius);
};

} // namespace sim
