#pragma once
#include <array>
#include <span>

#include "sim/model/frame.h"
#include "sim/model/prop.h"

// Prop nodes and loot boxes of the match, stored in the frame's globals. A prop node holds at least one prop; the
// contents of a loot box are a node too.
namespace sim::FrameExtensions {

constexpr int MaxPropNodes = 350; // in each of the two dictionaries
constexpr int MaxPropBoxes = 350;

void InitProp(Frame& frame);
// Returns the id of the new node; 0: the map is full. A prop without an instance id or skin gets one.
int32_t AddPropNode(Frame& frame, FixedVector2 point, const PropInst& prop, int32_t propBoxInstId = 0);
int32_t AddPropNode(Frame& frame, FixedVector2 point, std::span<const PropInst> props, int32_t propBoxInstId = 0);
void RemovePropNode(Frame& frame, PropNode& node); // node can be the stored one; its NodeId is set to 0

// Usage: for (const auto& nodes : AllPropNode(frame)) for (auto [id, node] : nodes) ...
std::array<FrameDictionary<int32_t, PropNode>, 2> AllPropNode(ThreadFrameView frame);
PropNode* GetPropNode(ThreadFrameView frame, int32_t nodeId); // null: not found
FrameList<PropInst> GetAllPropInst(ThreadFrameView frame, const PropNode& node);
PropInst* GetPropInst(ThreadFrameView frame, int32_t nodeId, int32_t instId); // null: not found or already picked
PropInst GetPropInstByIndex(ThreadFrameView frame, int32_t nodeId, int32_t index);

void InitPropBox(Frame& frame);
void AddPropBox(Frame& frame, int32_t id, int32_t instId, FixedVector2 point, int32_t propNodeId, int32_t skinId);
PropBox* GetPropBox(ThreadFrameView frame, int32_t instId); // null: not found
FrameDictionary<int32_t, PropBox> GetAllPropBox(ThreadFrameView frame);

} // namespace sim::FrameExtensions
