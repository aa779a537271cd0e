#pragma once
#include "sim/model/record.h"

namespace sim {

// What a character carries. Tactical volume is what tactical props cost.
struct Knapsack {
    int32_t BulletBagVal = 0;
    int32_t CoolDown = 0;              // ticks between two tactical props
    int32_t PersonalizeModelIndex = 0; // disguise; 0: none
    int32_t TacId = 0;                 // the tactical prop in hand; 0: none
    int32_t TacMaxVal = 0;
    int32_t TacSkinId = 0;
    int32_t TacVal = 0;
    int32_t TacValSkinId = 0;
    int32_t lastTacId = 0; // stays when the slot is emptied
    int32_t lastTacSkinId = 0;
    Bool32 CanUpgradeProp;
    Bool32 CanUpgradeWeapon;
    Bool32 IsCreateSceneProp; // leaves its belongings behind
    Bool32 NoCostTacVal;
    FrameDictionaryRef<int32_t, int32_t> Fruits; // number by fruit id
    FixedNum ThrowDistance;
    RECORD(Knapsack, 811, BulletBagVal, CoolDown, PersonalizeModelIndex, TacId, TacMaxVal, TacSkinId, TacVal,
           TacValSkinId, lastTacId, lastTacSkinId, CanUpgradeProp, CanUpgradeWeapon, IsCreateSceneProp, NoCostTacVal,
           Fruits, ThrowDistance)
};

} // namespace sim
