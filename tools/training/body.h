#pragma once
#include <optional>

#include "lockstep/math/conversions.h"
#include "lockstep/math/vector.h"
#include "sim/model/frame.h"

// The character that an agent plays. Sensors, actuators and rewards access the battle only through this interface, so
// they work in headless battles and in the client.
namespace training {

using sim::EntityHandle;

struct Vec2 { // on the ground: world X and Z
    float X = 0, Y = 0;
    bool IsZero() const { return X * X + Y * Y < 1e-10f; }
    bool operator==(const Vec2&) const = default;
};
struct Vec3 {
    float X = 0, Y = 0, Z = 0;
};
inline Vec3 ToFloats(sim::FixedVector3 v) {
    using lockstep::ToFloat;
    return {ToFloat(v.X), ToFloat(v.Y), ToFloat(v.Z)};
}
inline sim::FixedVector2 ToSim(Vec2 v) { return {lockstep::FromFloat(v.X), lockstep::FromFloat(v.Y)}; }

// Inputs that are held until the next decision.
struct Sticks {
    Vec2 Move, Attack;
    sim::InputType Type{};
    bool AttackIsDown = false, PropIsDown = false, SkillIsDown = false;
};

// The player's inputs, for the heuristic. Requests (from Single on) are kept until one decision uses them.
struct Controls {
    Vec2 Move, Attack, Throw, Spell; // held sticks
    Vec2 Single;                     // direction of a stick that was just released; Type says which
    sim::InputType Type{};
    bool PickProp = false, Cure = false, Reload = false;
    int Switch = -1; // 0 and above: switch weapons
};

struct Place {
    Vec3 Position, Forward;
};

class Body {
  public:
    virtual ~Body() = default;
    virtual sim::Frame* Frame() const = 0; // null: no battle
    virtual EntityHandle Entity() const = 0;
    virtual void Hold(const Sticks& sticks) = 0;
    virtual bool Send(sim::CommandBase& command) = 0; // as the character's player; false: not accepted
    virtual Controls Pressed() const { return {}; }
    virtual void Keep(const Controls&) {} // stores the requests that weren't used
    // Where the client shows an entity that has no pose.
    virtual std::optional<Place> ShownAt(EntityHandle) const { return {}; }
    virtual void Restart() = 0;            // requests a restart of the battle
    virtual double Now() const = 0;        // seconds, monotonic
    virtual float StepSeconds() const = 0; // between two agent steps
    virtual float Random() = 0;            // in [0, 1)

    int Slot() const;           // the player's index; -1: none yet
    bool HasCharacter() const { // in a running battle
        const sim::Frame* frame = Frame();
        return frame && Entity() && frame->Exists(Entity());
    }
};

} // namespace training
