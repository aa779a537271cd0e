#pragma once
#include <cstdint>
#include <glm/vec3.hpp>

namespace sim {
class Frame;
}
namespace client {

// What lies under one's feet outside houses, as the map's look paints it.
enum class GroundKind : uint8_t { Grass, Stone, Dirt, Wood };
GroundKind GroundAt(const sim::Frame& frame, glm::vec3 place);

} // namespace client
