#include "engine/app/input.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/ui/pointer.h"
#include "engine/ui/rectangle.h"

// What stands otherwise for who plays by keys and mouse.
//     "OnDesk": {"isGone": true}        only thumbs need it: it is neither seen nor pressed, but its code runs on
//     "OnDesk": {"moves": [40, -60]}    from where a thumb reaches it
namespace client {

class OnDesk : public engine::Component {
  public:
    bool isGone = false;
    glm::vec2 moves{0};

    void OnEnable() override {
        engine::Input::OnByTouch.Add([this] { Follow(); }, this); // at once: the first touch may mean it
        Follow();
    }
    void OnDisable() override { engine::Input::OnByTouch.RemoveOwner(this); }
    void OnFrame() override { Follow(); }

  private:
    void Follow() {
        const bool isDesk = !engine::Input::IsByTouch();
        if (isDesk == m_isDesk || engine::Pointers::Hold(Owner())) return; // it stays below the finger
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
