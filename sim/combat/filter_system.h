#pragma once
#include "sim/model/core.h"
#include "sim/model/filter.h"

// The modifiers (filters) that an entity holds, each with a count. Those for the avatar, weapons and tactical props are
// applied at once; the others whenever the value that they change is used.
namespace sim {

struct FilterContainer;

namespace FilterSystem {

// Raises the count of a modifier, or lowers it if isAdd is false. Ignores id 0 and entities without a FilterContainer.
void ChangeFilter(Frame& frame, EntityHandle entity, FilterType type, int32_t id, bool isAdd);
void ChangeFilter(Frame& frame, EntityHandle entity, FilterContainer& container, FilterType type, int32_t id,
                  bool isAdd);
void ChangeSdVarFilter(Frame& frame, FilterContainer& container, int32_t id, bool isAdd);
void ChangeTacFilter(Frame& frame, EntityHandle entity, FilterContainer& container, int32_t id, bool isAdd);
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace FilterSystem
} // namespace sim
