#include <algorithm>
#include <vector>

#include "client/widgets/press_by_key.h"
#include "common/lasting.h"
#include "engine/app/input.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"

namespace client {

// These keys press the button beside this one. Of several in sight it is the one that came last and that nothing
// covers.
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
    static inline auto& s_frame =
        common::PerGame<int>(-1); // of the last press: what it uncovers waits for the next one
};

// The way back: the phone's key for it, and a desk's Escape.
struct BackKey : PageKey<engine::Key::Escape, engine::Key::Back> {};
// The way on, by the button that is lit.
struct EnterKey : PageKey<engine::Key::Return> {};

COMPONENT(BackKey, engine::Component)
COMPONENT(EnterKey, engine::Component)

} // namespace client
