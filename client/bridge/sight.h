#pragma once
#include <vector>

#include "client/bridge/room_data.h"
#include "common/event.h"

namespace sim {
struct Avatar;
}

// Who sees whom: how the followed player's team sees everybody else. The answers stand in each player's RoomData.
namespace client::Sight {

using Entities = std::vector<lockstep::EntityHandle>;

void UpdateVisibility(sim::Frame& frame); // called by the follow camera, after everybody's data

// Its first and its last step: for houses, which open to the team, and for grass, which parts around it.
inline common::Event<sim::Frame&, const Entities&> OnTeamMoved, OnTeamSeen;

// Somebody once found stays so until he is farther away.
bool IsNoticed(const RoomData& data, const sim::Avatar& by, lockstep::FixedNum distance);

// Its single questions, also for what somebody has placed.
bool CheckInScoutRange(sim::Frame& frame, lockstep::EntityHandle entity, const Entities& teams);
InvisibleType UpdateTeamInvisibleType(sim::Frame& frame, lockstep::EntityHandle entity, bool hasFsm);
InvisibleType UpdateOtherInvisibleType(sim::Frame& frame, const Entities& teams, lockstep::EntityHandle entity,
                                       bool hasData);

// For testers: everybody is seen and heard.
bool AutoScout();
void SetAutoScout(bool isOn);

} // namespace client::Sight
