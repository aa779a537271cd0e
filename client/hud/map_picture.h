#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "engine/ui/graphic.h"
#include "lockstep/frame/handles.h"

// What the big map and the minimap draw alike: the map's picture with the poison and the next safe zone on it, and the
// way into that zone.
namespace sim {
class Frame;
struct PoisonCircle;
} // namespace sim
namespace engine {
struct Image;
}
namespace client::MapPicture {

// A material of its own for the image; it shows the image's sprite.
engine::MaterialPtr NewMaterial(const char* path);
void SetSprite(engine::Material& material, engine::Image& image);
// The length: of the map's edge in the world. Nothing while the frame has no circle.
void SetCircles(engine::Material& material, sim::Frame& frame, float length);

const sim::PoisonCircle* CircleOf(sim::Frame& frame); // null: none
float NextRadius(const sim::PoisonCircle& circle);    // of the safe zone after this stage; 0: there is none
bool IsCircleThere(sim::Frame& frame, const sim::PoisonCircle& circle);

// Whether the followed player has a way to go, from where and how far it is to the zone's edge, in the world.
struct SafeWay {
    glm::vec2 From, Middle;
    float ToEdge;
};
bool FindSafeWay(sim::Frame& frame, SafeWay& way);
// Both ends on the map; the line grows in steps of 5.
void ShowSafeLine(engine::Object& line, glm::vec2 from, glm::vec2 to, float toEdge);

// A dotted line from a to b. It lies along its own x axis.
struct Dots {
    float Length, Interval;
    engine::Color Color;
};
void ShowDottedLine(engine::Image& line, engine::MaterialPtr& material, glm::vec2 a, glm::vec2 b, const Dots& dots);

} // namespace client::MapPicture
