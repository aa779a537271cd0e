#pragma once
#include <array>
#include <vector>

#include "common/enum_names.h"
#include "sim/model/core.h"

// Members of a squad, at most 5. They are computed from the frame on each call.
namespace sim {

// Highest entity index first, then null handles.
using Squad = std::array<EntityHandle, 5>;

enum class TeammateSearchType : int32_t { Nearest, Random, Fall };
ENUM_NAMES(TeammateSearchType, Nearest, Random, Fall)

namespace SquadEx {

Squad SafeGetTeammates(ThreadFrameView frame, int32_t flag); // includes dead members
// Overwrites the list from its start with the members of the entity's squad, and extends it if needed.
void PaddingTeammate(ThreadFrameView frame, EntityHandle entity, std::vector<EntityHandle>& list);
// A living teammate within range. Nearest: standing; Fall: knocked down; Random: either. Null handle: none.
EntityHandle GetNearestTeammate(ThreadFrameView frame, EntityHandle entity, FixedNum searchRange,
                                TeammateSearchType searchType, bool isInBattle);
int32_t GetTeammateValidCount(ThreadFrameView frame, EntityHandle entity); // living members, without the entity
EntityHandle GetTeamLeader(ThreadFrameView frame, EntityHandle entity);

} // namespace SquadEx
} // namespace sim
