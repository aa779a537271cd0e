#pragma once
#include <glm/vec2.hpp>

#include "sim/model/prop_type.h"

namespace sim {
class Frame;
struct PropNode;
} // namespace sim
namespace client {

// The nearest place where something of the kind lies in the open, and how far it is. Null: none within the distance.
const sim::PropNode* NearestThing(sim::Frame& frame, glm::vec2 from, sim::PropType type, float& distance);

} // namespace client
