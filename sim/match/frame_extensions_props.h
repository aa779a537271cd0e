#pragma once
#include <array>
#include <span>

#include "sim/model/frame.h"
#include "sim/model/prop.h"

// The piles of props and the loot boxes of the match, in the frame's globals. A pile is a node with at least one prop;
// a loot box's contents are a node too.
namespace sim::FrameExtensions {

constexpr int MaxPropNodes = 350; // of each of the two dictionaries
constexpr int MaxPropBoxes = 350;

void InitProp(Frame& frame);
// The new node's id. On a full map something goes for it that a character has thrown away; 0: there is nothing such. A
// prop without an instance id or a skin gets one.
int32_t AddPropNode(Frame& frame, FixedVector2 point, const PropInst& prop, int32_t propBoxInstId = 0);
int32_t AddPropNode(Frame& frame, FixedVector2 point, std::span<const PropInst> props, int32_t propBoxInstId = 0);
void RemovePropNode(Frame& frame, PropNode& node); // node may be the stored one; its NodeId is 0 afterwards

// for (const auto& nodes : AllPropNode(frame)) for (auto [id, node] : nodes) ...
std::array<FrameDictionary<int32_t, PropNode>, 2> AllPropNode(ThreadFrameView frame);
PropNode* GetPropNode(ThreadFrameView frame, int32_t nodeId); // null: none
FrameList<PropInst> GetAllPropInst(ThreadFrameView frame, const PropNode& node);
PropInst* GetPropInst(ThreadFrameView frame, int32_t nodeId, int32_t instId); // null: none, or already taken
PropInst GetPropInstByIndex(ThreadFrameView frame, int32_t nodeId, int32_t index);

void InitPropBox(Frame& frame);
void AddPropBox(Frame& frame, int32_t id, int32_t instId, FixedVector2 point, int32_t propNodeId, int32_t skinId);
PropBox* GetPropBox(ThreadFrameView frame, int32_t instId); // null: none
FrameDictionary<int32_t, PropBox> GetAllPropBox(ThreadFrameView frame);

} // namespace sim::FrameExtensions
