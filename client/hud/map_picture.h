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

// Returns a copy of the material, so that an image can have its own values. Null: there is no such material.
engine::MaterialPtr NewMaterial(const char* path);
// Makes the material draw the image's sprite.
void SetSprite(engine::Material& material, engine::Image& image);
// Shows the poison circle and the next safe zone in the map's material. length: edge length of the map in world units.
// Does nothing if the frame has no poison circle.
void SetCircles(engine::Material& material, sim::Frame& frame, float length);

const sim::PoisonCircle* CircleOf(sim::Frame& frame); // null: the battle has no poison circle
float NextRadius(const sim::PoisonCircle& circle); // radius of the safe zone after the current stage; 0: there is none
bool HasCircleAppeared(sim::Frame& frame, const sim::PoisonCircle& circle);

// The way of the followed player into the next safe zone, in world units.
struct PathToSafety {
    glm::vec2 From, Middle; // positions of the player and of the zone's centre
    float ToEdge;           // distance to the zone's edge
};
// Returns false if there is no poison circle, the player is dead, or the fight hasn't begun or is over.
bool FindPathToSafety(sim::Frame& frame, PathToSafety& path);
// Draws a line from the player towards the safe zone, in map coordinates. Its length changes in steps of 5.
void ShowSafeLine(engine::Object& line, glm::vec2 from, glm::vec2 to, float toEdge);

struct Dots {
    float Length, Interval; // of the dashes and of the gaps between them, in UI units
    engine::Color Color;
};
// Draws a dotted line from a to b, along the image's x axis.
void ShowDottedLine(engine::Image& line, engine::MaterialPtr& material, glm::vec2 a, glm::vec2 b, const Dots& dots);

} // namespace client::MapPicture
