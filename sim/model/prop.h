#pragma once
#include "sim/model/record.h"

namespace sim {

// Props on the ground: prop nodes, the props in them, and loot boxes.
struct PropInst {
    // LastOwner of the remainder of a prop that was picked up in part, so that it isn't counted in the statistics twice
    static constexpr EntityHandle Leftover{-1, 0};

    int32_t InstId = 0;
    int32_t Picker = 0; // number of characters picking it up; worker slices change it atomically
    int32_t PropId = 0; // id in PropConfig
    int32_t SkinId = 0;
    int32_t Value = 0; // amount, such as bullets or volume
    // Character that dropped the prop, and whose auto-pick ignores it; null: found on the map or in a loot box, so
    // picking it up counts in the statistics.
    EntityHandle LastOwner = {};
    RECORD(PropInst, 829, InstId, Picker, PropId, SkinId, Value, LastOwner)

    bool IsFind() const { return LastOwner == EntityHandle(); }
};

struct PropNode {
    int32_t NodeId = 0;
    int32_t PropBoxInstId = 0; // loot box that the node belongs to; 0: none
    FrameListRef<PropInst> Props;
    FixedVector2 Vector2; // position on the ground
    RECORD(PropNode, 839, NodeId, PropBoxInstId, Props, Vector2)
};

struct PropBox {
    int32_t CreateTime = 0;
    int32_t Id = 0; // id in PropBoxConfig
    int32_t InstId = 0;
    int32_t PropNodeId = 0; // prop node with the contents
    int32_t SkinId = 0;
    int32_t StartOpenTime = 0; // tick at which opening began; 0: not being opened
    int32_t Type = 0;          // -1: locked, 0: closed, 1: being opened, 2: open
    Bool32 CanPick;
    FixedVector2 Vector2;
    RECORD(PropBox, 853, CreateTime, Id, InstId, PropNodeId, SkinId, StartOpenTime, Type, CanPick, Vector2)
};

// One prop of a drop.
struct PropDistributeData {
    int32_t PropId = 0;
    int32_t SkinId = 0;
    int32_t Value = 0;
    FixedVector2 V2; // landing position
    RECORD(PropDistributeData, 857, PropId, SkinId, Value, V2)
};

} // namespace sim
