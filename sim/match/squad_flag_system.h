#pragma once
#include <memory>
#include <vector>

#include "sim/model/core.h"

// State of squads, for the rules on knock-downs, deaths and the end of the match.
namespace sim::SquadFlagSystem {

// Append the living members, including those knocked down.
void GetTeams(ThreadFrameView frame, EntityHandle entity, std::vector<EntityHandle>& list, bool includeSelf = false);
void GetTeams(ThreadFrameView frame, int32_t flag, std::vector<EntityHandle>& list);
int32_t IdleValue(ThreadFrameView frame, EntityHandle entity); // number of standing teammates
bool IsSquadDead(ThreadFrameView frame, EntityHandle entity);  // no teammate of the entity is standing
int32_t SurvivalTeamCount(ThreadFrameView frame);              // number of squads with a standing member
int32_t UpdateSurvivalTeamCount(Frame& frame);                 // stores the count in the frame

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::SquadFlagSystem
