#include "engine/render/ground_mark.h"

#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/flat_meshes.h"

namespace engine {
using glm::mat4, glm::vec3, glm::vec4;

COMPONENT(GroundMark, Renderer, shape, size, edge, fill, angle, pieces, color, edgeColor, height)

const Material& GroundMark::StandardMaterial() const {
    static const Material mark("Mark");
    return mark;
}
Bounds GroundMark::WorldBounds() const {
    return {Owner().WorldPosition(), glm::length(size) / 2 * glm::length(vec3(Owner().World()[0]))};
}
void GroundMark::Collect(DrawList& list) {
    const mat4 place = Owner().World();
    // Always horizontal, whatever the object's rotation. The matrix's second column is unused and carries shader
    // parameters.
    const vec3 right = vec3(place[0].x, 0, place[0].z) * size.x, along = vec3(place[2].x, 0, place[2].z) * size.y;
    const vec3 at = vec3(place[3]) + vec3(0, height, 0);
    InstanceData instance;
    instance.Row[0] = {right.x, float(shape), along.x, at.x};
    instance.Row[1] = {0, edge, 0, at.y};
    instance.Row[2] = {right.z, shape == MarkShape::Clock ? float(pieces) : angle, along.z, at.z};
    instance.Fx = {1, fill, 0, -1};
    instance.Base = color;
    instance.Outline = edgeColor;
    DrawItem& item = list.Add(Square(), SharedMaterial(), instance, &GetPropertyBlock());
    item.Center = at;
    item.Radius = (glm::length(right) + glm::length(along)) / 2;
}

} // namespace engine
