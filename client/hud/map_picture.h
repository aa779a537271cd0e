#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "engine/ui/graphic.h"
#include "lockstep/frame/handles.h"

// Drawing functions shared by the big map and the minimap: the map's picture with the poison circle and the next safe
// zone, and the line that leads into that zone.
namespace sim {
class Frame;
struct PoisonCircle;
} // namespace sim
namespace engine {
struct Image;
}
namespace client::MapPicture {

// NewMaterial copies a material, so that an image can have its own values. SetSprite makes it draw the image's sprite.
engine::MaterialPtr NewMaterial(const char* path);
void SetSprite(engine::Material& material, engine::Image& image);
// length: the edge length of the map in world units. Does nothing if the frame has no poison circle.
void SetCircles(engine::Material& material, sim::Frame& frame, float length);

const sim::PoisonCircle* CircleOf(sim::Frame& frame); // null: the battle has no poison circle
float NextRadius(const sim::PoisonCircle& circle); // radius of the safe zone after the current stage; 0: there is none
bool IsCircleThere(sim::Frame& frame, const sim::PoisonCircle& circle);

// The way of the followed player into the next safe zone, in world units. ToEdge is the distance to the zone's edge.
// FindSafeWay returns false without a poison circle, or if the player is dead.
struct SafeWay {
    glm::vec2 From, Middle;
    float ToEdge;
};
bool FindSafeWay(sim::Frame& frame, SafeWay& way);
// Draws a line from the player towards the safe zone, in map coordinates. Its length changes in steps of 5.
void ShowSafeLine(engine::Object& line, glm::vec2 from, glm::vec2 to, float toEdge);

// Draws a dotted line from a to b, along the image's x axis.
struct Dots {
    float Length, Interval;
    engine::Color Color;
};
void ShowDottedLine(engine::Image& line, engine::MaterialPtr& material, glm::vec2 a, glm::vec2 b, const Dots& dots);

} // namespace client::MapPicture
