#pragma once
#include "engine/render/renderer.h"

// A sharp sign on the ground at any size: warnings, ranges, rings under fighters, scorch marks. Its size is the
// object's scale; it lies level and points along Z.
namespace engine {

enum class MarkShape : uint8_t { Disc, Ring, Sector, Box, Arrow, Scorch, Clock };
ENUM_NAMES(MarkShape, Disc, Ring, Sector, Box, Arrow, Scorch, Clock)

struct GroundMark : Renderer {
    MarkShape shape = MarkShape::Ring;
    glm::vec2 size{1, 1}; // width and length, in units
    float edge = 0.08f;   // of the rim, in units
    float fill = 1;       // 0 to 1, from the middle (disc, sector) or the start (box, arrow): a warning that runs down
    float angle = 60;     // of a sector, in degrees
    int pieces = 1;       // that a clock's ring is cut into; its filling is the edge's colour, from the north on
    Color color, edgeColor;
    float height = 0.04f; // above the object
    void Collect(DrawList& list) override;
    Bounds WorldBounds() const override;

  protected:
    const Material& StandardMaterial() const override;
};

} // namespace engine
