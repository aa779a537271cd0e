#pragma once
#include <string>
#include <vector>

#include "engine/app/input.h"
#include "engine/scene/object.h"

// Beside a button or a stick: on a desk this key works it as a finger would.
//     "DeskKey": {"key": "Q"}
// A key that is held holds the stick, which the mouse points; when it is let go, so is the stick. Each key shows on its
// control, but for who plays by touch.
namespace client {

class DeskKey : public engine::Component {
  public:
    std::string key;     // a letter or a digit
    bool isHeard = true; // false: it only shows, somebody else hears it
    glm::vec2 place{0};  // of the sign, from the control's lower left corner

    static void Step(); // once a frame

    void OnEnable() override { s_shown.push_back(this); }
    void OnDisable() override;
    void OnFrame() override;

  private:
    engine::Key Code() const;
    void Hold();
    static inline std::vector<DeskKey*> s_shown;
    engine::Ref<engine::Object> m_sign;
    glm::vec2 m_from{0}; // where the mouse pointed, for a stick that aims at nothing
};

// From the own hero to where the mouse points, in units, at the height of his gun.
glm::vec2 PointedWay();

} // namespace client
