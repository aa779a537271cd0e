#pragma once
#include "sim/model/record.h"

namespace sim {

// Props on the ground: piles ("nodes"), what lies in them, and loot boxes.
struct PropInst {
    static constexpr EntityHandle Leftover{-1, 0}; // LastOwner of what somebody had no room for: no find either

    int32_t InstId = 0;
    int32_t Picker = 0; // how many pick it now; slices change it atomically
    int32_t PropId = 0; // PropConfig
    int32_t SkinId = 0;
    int32_t Value = 0;           // bullets, volume and the like
    EntityHandle LastOwner = {}; // who has thrown it away: it's nobody's find, and doesn't jump back into his hands
    RECORD(PropInst, 829, InstId, Picker, PropId, SkinId, Value, LastOwner)

    bool IsFind() const { return LastOwner == EntityHandle(); }
};

struct PropNode {
    int32_t NodeId = 0;
    int32_t PropBoxInstId = 0; // 0: a free pile
    FrameListRef<PropInst> Props;
    FixedVector2 Vector2; // where it lies
    RECORD(PropNode, 839, NodeId, PropBoxInstId, Props, Vector2)
};

struct PropBox {
    int32_t CreateTime = 0;
    int32_t Id = 0; // PropBoxConfig
    int32_t InstId = 0;
    int32_t PropNodeId = 0; // what is inside
    int32_t SkinId = 0;
    int32_t StartOpenTime = 0; // 0: nobody opens it
    int32_t Type = 0;          // -1 locked yet, 0 closed, 1 being opened, 2 open
    Bool32 CanPick;
    FixedVector2 Vector2;
    RECORD(PropBox, 853, CreateTime, Id, InstId, PropNodeId, SkinId, StartOpenTime, Type, CanPick, Vector2)
};

// One prop that a drop hands out.
struct PropDistributeData {
    int32_t PropId = 0;
    int32_t SkinId = 0;
    int32_t Value = 0;
    FixedVector2 V2; // where it lands
    RECORD(PropDistributeData, 857, PropId, SkinId, Value, V2)
};

} // namespace sim
