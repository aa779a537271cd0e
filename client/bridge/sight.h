#pragma once
#include <vector>

#include "client/bridge/room_data.h"
#include "common/event.h"

namespace sim {
struct Avatar;
}

// Visibility: how the followed player's team sees all other characters. The results are stored in each player's
// RoomData.
namespace client::Sight {

using Entities = std::vector<lockstep::EntityHandle>;

void UpdateVisibility(sim::Frame& frame); // called by CameraFollow, after all RoomData is updated

// Raised as the first and the last step of UpdateVisibility, for buildings that open to the team, and for grass that
// parts around it.
inline common::Event<sim::Frame&, const Entities&> OnTeamMoved, OnTeamSeen;

// Whether a character is noticed at this distance. Once noticed, it stays so up to a larger distance.
bool IsNoticed(const RoomData& data, const sim::Avatar& by, lockstep::FixedNum distance);

// Steps of UpdateVisibility, which also work for props that a player has placed.
bool CheckInScoutRange(sim::Frame& frame, lockstep::EntityHandle entity, const Entities& teams);
InvisibleType UpdateTeamInvisibleType(sim::Frame& frame, lockstep::EntityHandle entity, bool hasFsm);
InvisibleType UpdateOtherInvisibleType(sim::Frame& frame, const Entities& teams, lockstep::EntityHandle entity,
                                       bool hasData);

// For testers: all characters are visible and audible.
bool AutoScout();
void SetAutoScout(bool isOn);

} // namespace client::Sight
