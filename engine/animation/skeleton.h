#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "engine/render/joints.h"
#include "engine/scene/component.h"

// Poses the joints of the CharacterModel on its object. It walks automatically when the object moves, in any direction;
// clips can rotate single joints in addition:
//     {"value": "Skeleton.armR", "keys": [[0, 0, 0, 0], [0.1, -90, 0, 0]]}
namespace engine {

struct Skeleton : Component {
    // Rotations in degrees. Positive x tilts the top forwards, y turns to the right, z tilts the top to the left.
    glm::vec3 body{0}, head{0}, armL{0}, armR{0}, legL{0}, legR{0};
    glm::vec3 arms{0};           // both arms with the held weapon, about the shoulders
    glm::vec3 hand{0};           // the object held in the right hand
    glm::vec3 turn{0}, shift{0}; // of the whole character: rotation about its feet, offset
    float eyes = 1;              // 1: open, 0: closed; blinking is automatic
    float mouth = 1;             // 1: smile, 2: laugh, -1: pain
    float stride = 1;            // weight of the walk animation; 0 for characters that lie or fly
    bool isArmed = false;        // the arms hold the weapon instead of swinging
    float recoil = 0;            // 0 to 1
    Ref<Object> ground;          // the object whose movement drives the walk; unset: its own object

    void OnEnable() override;
    void OnLateFrame() override;

  private:
    const Object& Ground() const { return ground ? *ground : Owner(); }
    void Walk(float seconds);
    void Blink(float seconds);
    void Look(JointPose& pose) const; // applies eyes and mouth

    glm::vec3 m_last{0};
    glm::vec2 m_velocity{0};              // in the character's own space: right, forward
    float m_phase = 0, m_hips = 0;        // of the walk cycle; turn of the hips; both in radians
    bool m_isBack = false;                // walks backwards
    float m_untilBlink = 0, m_chance = 0; // seconds until the next blink; random number from 0 to 1
};

} // namespace engine
