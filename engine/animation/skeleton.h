#pragma once
#include <glm/vec3.hpp>

#include "engine/scene/component.h"

// Moves the joints of the figure on its object (CharacterModel): it walks by itself as the object moves, and clips turn
// single joints beside that:
//     {"value": "Skeleton.armR", "keys": [[0, 0, 0, 0], [0.1, -90, 0, 0]]}
namespace engine {

struct Skeleton : Component {
    // Turns in degrees about x (forward and back), y (aside) and z (over).
    glm::vec3 body{0}, head{0}, armL{0}, armR{0}, legL{0}, legR{0}, hand{0};
    glm::vec3 turn{0}, shift{0}; // of the whole figure, around its feet
    float stride = 1;            // how much of the walk is seen: 0 for one that lies or flies
    bool isArmed = false;        // the arms stay at the weapon
    float recoil = 0;            // 0 to 1

    void OnEnable() override;
    void OnLateFrame() override;

  private:
    glm::vec3 m_last{0};
    float m_phase = 0, m_speed = 0;
};

} // namespace engine
