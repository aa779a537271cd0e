#pragma once
#include <optional>

#include "lockstep/math/conversions.h"
#include "lockstep/math/vector.h"
#include "sim/model/frame.h"

// The character that an agent plays, in whatever battle it fights: the one on the screen, or one of many that nobody
// watches. Sensors, actuators and rewards know nothing else of where they are.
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

// What the character does until it is told otherwise.
struct Sticks {
    Vec2 Move, Attack;
    sim::InputType Type{};
    bool AttackIsDown = false, PropIsDown = false, SkillIsDown = false;
};

// What a person presses, for the heuristic. Requests stay until one is carried out.
struct Controls {
    Vec2 Move, Attack, Throw, Spell; // held sticks
    Vec2 Single;                     // a stick just let go; Type says which
    sim::InputType Type{};
    bool PickProp = false, Cure = false, Reload = false;
    int Switch = -1; // 0 and above: switch the weapon
};

struct Place {
    Vec3 Position, Forward;
};

class Body {
  public:
    virtual ~Body() = default;
    virtual sim::Frame* Frame() const = 0; // null: no battle runs
    virtual EntityHandle Entity() const = 0;
    virtual void Hold(const Sticks& sticks) = 0;
    virtual bool Send(sim::CommandBase& command) = 0; // of the character's player; false: nobody takes it now
    virtual Controls Pressed() const { return {}; }
    virtual void Keep(const Controls&) {}                                   // the requests that still wait
    virtual std::optional<Place> ShownAt(EntityHandle) const { return {}; } // of an entity that has no pose
    virtual void Restart() = 0;                                             // the battle shall begin anew
    virtual double Now() const = 0;                                         // seconds, never running back
    virtual float StepSeconds() const = 0;                                  // between two steps of the agents
    virtual float Random() = 0;                                             // 0 up to 1

    int Slot() const;      // of the character's player; -1: none yet
    bool IsThere() const { // the character exists in a running battle
        const sim::Frame* frame = Frame();
        return frame && Entity() && frame->Exists(Entity());
    }
};

} // namespace training
