#include "engine/app/input.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/ui/pointer.h"
#include "engine/ui/rectangle.h"

// Adapts an element to players who use keyboard and mouse.
//     "OnDesk": {"isGone": true}        only for touch: hidden and not clickable, but its code keeps running
//     "OnDesk": {"moves": [40, -60]}    offset from the position that is comfortable for touch
namespace client {

class OnDesk : public engine::Component {
  public:
    bool isGone = false;
    glm::vec2 moves{0};

    void OnEnable() override {
        // Updates at once, since the first touch may be meant for it.
        engine::Input::OnUsesTouchChanged.Add([this] { Follow(); }, this);
        Follow();
    }
    void OnDisable() override { engine::Input::OnUsesTouchChanged.RemoveOwner(this); }
    void OnFrame() override { Follow(); }

  private:
    void Follow() {
        const bool isDesk = !engine::Input::UsesTouch();
        if (isDesk == m_isDesk || engine::Pointers::Hold(Owner())) return; // never moves while it is pressed
        m_isDesk = isDesk;
        engine::Rect& place = *Owner().Rect;
        place.Visible = !(isDesk && isGone);
        place.Position += isDesk ? moves : -moves;
        engine::LayOut(Owner());
    }
    bool m_isDesk = false;
};
COMPONENT(OnDesk, engine::Component, isGone, moves)

} // namespace client
