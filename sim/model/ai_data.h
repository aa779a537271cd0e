#pragma once
#include <map>
#include <span>
#include <vector>

#include "lockstep/frame/handles.h"

// The planner assets of a character: for each game mode a GOAP root, and the blackboard initializers that belong to it.
namespace sim {

class Frame;

struct AIData {
    std::vector<lockstep::AssetId> Roots, Bbis;
    const std::vector<lockstep::AssetId>& RootGUIDs() const { return Roots; }
    const std::vector<lockstep::AssetId>& BbiGUIDs() const { return Bbis; }
};

// View of the planner assets of an AIData, avatar or NPC record. Valid as long as that record.
struct IAIData {
    std::span<const lockstep::AssetId> RootGUIDs, BbiGUIDs;
    template <class Data>
    IAIData(const Data& data) : RootGUIDs(data.RootGUIDs()), BbiGUIDs(data.BbiGUIDs()) {}
};

namespace AICoreSystem {

// Gives a character its planner, blackboard and path finder for the scene's game mode. Does nothing if the lists are
// empty.
void EnableAIManage(Frame& frame, lockstep::EntityHandle entity, const IAIData& data);

} // namespace AICoreSystem

// Planner assets by user id. Blackboards that are named only here are merged for each character, never into the shared
// assets: the change would carry over into later matches, and peers would differ.
class AIDataTable : public std::map<int32_t, AIData> {};

} // namespace sim
