#pragma once
#include <array>
#include <vector>

#include "common/enum_names.h"
#include "sim/model/core.h"

// The members of squads. They are read off the frame asked, so there is nothing to keep up to date; at most 5 count.
namespace sim {

// Highest entity index first, none behind them.
using Squad = std::array<EntityHandle, 5>;

enum class TeammateSearchType : int32_t { Nearest, Random, Fall };
ENUM_NAMES(TeammateSearchType, Nearest, Random, Fall)

namespace SquadEx {

Squad SafeGetTeammates(ThreadFrameView frame, int32_t flag); // dead ones too
// Writes the entity's whole squad over the list's first elements, and behind them as needed.
void PaddingTeammate(ThreadFrameView frame, EntityHandle entity, std::vector<EntityHandle>& list);
// Living teammates: Nearest on their feet, Fall knocked down, Random either. None: nobody in range.
EntityHandle GetNearestTeammate(ThreadFrameView frame, EntityHandle entity, FixedNum searchRange,
                                TeammateSearchType searchType, bool isInBattle);
int32_t GetTeammateValidCount(ThreadFrameView frame, EntityHandle entity); // living, without the entity
EntityHandle GetTeamLeader(ThreadFrameView frame, EntityHandle entity);

} // namespace SquadEx
} // namespace sim
