#include <algorithm>
#include <vector>

#include "client/widgets/press_by_key.h"
#include "common/lifetimes.h"
#include "engine/app/input.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"

namespace client {

// Presses the button on the same object when one of these keys is pressed. If several are visible, only the most recent
// one reacts, unless something covers it.
template <engine::Key... Keys>
struct PageKey : engine::Component {
    void OnEnable() override { s_shown.push_back(this); }
    void OnDisable() override { std::erase(s_shown, this); }
    void OnFrame() override {
        if (s_shown.back() != this || s_frame == engine::Time::Frame()) return;
        if (!(engine::Input::WasPressed(Keys) || ...)) return;
        s_frame = engine::Time::Frame();
        const std::vector<PageKey*> shown = s_shown;
        for (size_t i = shown.size(); i-- > 0;)
            if (PressByKey(shown[i]->Owner())) return;
    }

  private:
    static inline std::vector<PageKey*> s_shown;
    // Frame of the last press: a button uncovered by it must not react to the same press.
    static inline auto& s_frame = common::PerGame<int>(-1);
};

// Goes back: the back button of phones, and Escape on desktops.
struct BackKey : PageKey<engine::Key::Escape, engine::Key::Back> {};
// Confirms, by the highlighted button.
struct EnterKey : PageKey<engine::Key::Return> {};
// Goes to a text field if none has the focus.
struct TabKey : PageKey<engine::Key::Tab> {};

COMPONENT(BackKey, engine::Component)
COMPONENT(EnterKey, engine::Component)
COMPONENT(TabKey, engine::Component)

} // namespace client
