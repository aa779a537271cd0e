#pragma once
#include <memory>
#include <vector>

#include "sim/model/core.h"

// How squads fare: what the rules for being knocked down, dying and ending the match ask.
namespace sim::SquadFlagSystem {

// Append the living members, knocked down or not.
void GetTeams(ThreadFrameView frame, EntityHandle entity, std::vector<EntityHandle>& list, bool includeSelf = false);
void GetTeams(ThreadFrameView frame, int32_t flag, std::vector<EntityHandle>& list);
int32_t IdleValue(ThreadFrameView frame, EntityHandle entity); // teammates on their feet
bool IsSquadDead(ThreadFrameView frame, EntityHandle entity);  // none of them is
int32_t SurvivalTeamCount(ThreadFrameView frame);              // squads with somebody on their feet
int32_t UpdateSurvivalTeamCount(Frame& frame);                 // keeps it in the frame

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::SquadFlagSystem
