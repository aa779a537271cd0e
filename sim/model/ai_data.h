#pragma once
#include <map>
#include <span>
#include <vector>

#include "lockstep/frame/handles.h"

// The planner assets of a character: per game mode a root, and the blackboard initialisers that go with it.
namespace sim {

class Frame;

struct AIData {
    std::vector<lockstep::AssetId> Roots, Bbis;
    const std::vector<lockstep::AssetId>& RootGUIDs() const { return Roots; }
    const std::vector<lockstep::AssetId>& BbiGUIDs() const { return Bbis; }
};

// What AIData and the avatar and NPC records have in common. Made from any of them, and valid as long as that.
struct IAIData {
    std::span<const lockstep::AssetId> RootGUIDs, BbiGUIDs;
    template <class Data>
    IAIData(const Data& data) : RootGUIDs(data.RootGUIDs()), BbiGUIDs(data.BbiGUIDs()) {}
};

namespace AICoreSystem {

// Gives a character its planner, blackboard and path finder for the scene's game mode. No lists: nothing happens.
void EnableAIManage(Frame& frame, lockstep::EntityHandle entity, const IAIData& data);

} // namespace AICoreSystem

// By user id. Blackboards that only these name come together for each character, never in the shared assets, or a later
// match would start with other ones than its peers.
class AIDataTable : public std::map<int32_t, AIData> {};

} // namespace sim
