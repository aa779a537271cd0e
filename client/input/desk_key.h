#pragma once
#include <string>
#include <vector>

#include "common/event.h"
#include "common/lifetimes.h"
#include "engine/app/input.h"
#include "engine/scene/object.h"

// Assigns a key to the button or stick beside it, for desktop players.
//     "DeskKey": {"key": "Q"}
// The key presses the button, or holds the stick, which then follows the mouse until the key is released. It is
// displayed on the control, except to touch players.
namespace client {

class DeskKey : public engine::Component {
  public:
    std::string key;     // a letter or a digit
    bool isHeard = true; // false: only displayed, other code handles the key
    glm::vec2 place{0};  // position of the displayed key, from the control's lower left corner

    // Raised before the control is pressed: a text that covers it closes.
    static inline auto& OnPress = common::PerGame<common::Event<>>();
    static void Step(); // once a frame

    void OnEnable() override { s_shown.push_back(this); }
    void OnDisable() override;
    void OnFrame() override;

  private:
    engine::Key Code() const;
    void Hold();
    static inline std::vector<DeskKey*> s_shown;
    engine::Ref<engine::Object> m_sign;
    glm::vec2 m_from{0}; // where the mouse pointed at the press; for sticks that follow the mouse's movement
};

// The vector from the player's hero to the point under the mouse, in world units, at the height of the hero's gun.
glm::vec2 VectorToMouse();

} // namespace client
