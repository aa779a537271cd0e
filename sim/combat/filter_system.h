#pragma once
#include "sim/model/core.h"
#include "sim/model/filter.h"

// The modifiers that an entity holds, each as often as it was added. What they change of avatar, weapons and tactical
// prop is worked out at once; the others count whenever their quantity is used.
namespace sim {

struct FilterContainer;

namespace FilterSystem {

// isAdd: hold it once more, else once less. Nothing for id 0, or an entity without a container.
void ChangeFilter(Frame& frame, EntityHandle entity, FilterType type, int32_t id, bool isAdd);
void ChangeFilter(Frame& frame, EntityHandle entity, FilterContainer& container, FilterType type, int32_t id,
                  bool isAdd);
void ChangeSdVarFilter(Frame& frame, FilterContainer& container, int32_t id, bool isAdd);
void ChangeTacFilter(Frame& frame, EntityHandle entity, FilterContainer& container, int32_t id, bool isAdd);
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace FilterSystem
} // namespace sim
