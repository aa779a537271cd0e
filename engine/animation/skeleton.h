#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "engine/render/joints.h"
#include "engine/scene/component.h"

// Moves the joints of the figure on its object (CharacterModel): it walks by itself as the object moves, forward, aside
// or back, and clips turn single joints beside that:
//     {"value": "Skeleton.armR", "keys": [[0, 0, 0, 0], [0.1, -90, 0, 0]]}
namespace engine {

struct Skeleton : Component {
    // Turns in degrees about x (forward and down; minus: up), y (to the right) and z (over to the left).
    glm::vec3 body{0}, head{0}, armL{0}, armR{0}, legL{0}, legR{0};
    glm::vec3 arms{0};           // both, with what they hold, about the shoulders
    glm::vec3 hand{0};           // what is held, in the right hand
    glm::vec3 turn{0}, shift{0}; // of the whole figure, around its feet
    float eyes = 1;              // open; 0: closed. They blink by themselves
    float mouth = 1;             // smiles; 2: laughs, -1: hurts
    float stride = 1;            // how much of the walk is seen: 0 for one that lies or flies
    bool isArmed = false;        // the arms stay at the weapon
    float recoil = 0;            // 0 to 1
    Ref<Object> ground;          // whose way is walked; none: its own object's

    void OnEnable() override;
    void OnLateFrame() override;

  private:
    const Object& Ground() const { return ground ? *ground : Owner(); }
    void Walk(float seconds);
    void Blink(float seconds);
    void Look(JointPose& pose) const; // with eyes and mouth

    glm::vec3 m_last{0};
    glm::vec2 m_velocity{0}; // as the figure sees it: to the right, forward
    float m_phase = 0, m_hips = 0;
    bool m_isBack = false;
    float m_untilBlink = 0, m_chance = 0; // seconds; 0 to 1
};

} // namespace engine
