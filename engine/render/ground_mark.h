#pragma once
#include "engine/render/renderer.h"

// A vector shape on the ground: area warnings, ranges, rings below fighters, scorch marks. It is scaled with its
// object, lies horizontally and points along Z.
namespace engine {

enum class MarkShape : uint8_t { Disc, Ring, Sector, Box, Arrow, Scorch, Clock };
ENUM_NAMES(MarkShape, Disc, Ring, Sector, Box, Arrow, Scorch, Clock)

struct GroundMark : Renderer {
    MarkShape shape = MarkShape::Ring;
    glm::vec2 size{1, 1}; // width and length in units
    float edge = 0.08f;   // width of the rim in units
    // Progress from 0 to 1, from the centre (disc, sector) or the start (box, arrow), for timed warnings.
    float fill = 1;
    float angle = 60; // opening angle of a sector in degrees
    // For clocks: number of segments of the ring; the filled part has the edge's colour and grows clockwise from Z.
    int pieces = 1;
    Color color, edgeColor;
    float height = 0.04f; // above the object, in units
    void Collect(DrawList& list) override;
    Bounds WorldBounds() const override;

  protected:
    const Material& StandardMaterial() const override;
};

} // namespace engine
