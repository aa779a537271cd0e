#pragma once
#include "sim/model/record.h"

namespace sim {

// What a character carries besides weapons. Using a tactical prop costs tactical volume (TacVal).
struct Knapsack {
    int32_t BulletBagVal = 0;
    int32_t CoolDown = 0;              // ticks between two uses of tactical props
    int32_t PersonalizeModelIndex = 0; // model that the character is disguised as; 0: none
    int32_t TacId = 0;                 // tactical prop in the slot; 0: none
    int32_t TacMaxVal = 0;
    int32_t TacSkinId = 0;
    int32_t TacVal = 0;
    int32_t TacValSkinId = 0;
    int32_t lastTacId = 0; // keeps its value when the slot is emptied
    int32_t lastTacSkinId = 0;
    Bool32 CanUpgradeProp;
    Bool32 CanUpgradeWeapon;
    Bool32 IsCreateSceneProp; // items that the character drops appear on the map
    Bool32 NoCostTacVal;
    FrameDictionaryRef<int32_t, int32_t> Fruits; // fruit count by fruit id
    FixedNum ThrowDistance;
    RECORD(Knapsack, 811, BulletBagVal, CoolDown, PersonalizeModelIndex, TacId, TacMaxVal, TacSkinId, TacVal,
           TacValSkinId, lastTacId, lastTacSkinId, CanUpgradeProp, CanUpgradeWeapon, IsCreateSceneProp, NoCostTacVal,
           Fruits, ThrowDistance)
};

} // namespace sim
