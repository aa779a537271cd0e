#include <algorithm>
#include <vector>

#include "client/widgets/press_by_key.h"
#include "common/lasting.h"
#include "engine/app/input.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"

namespace client {

// The phone's key for the way back, and a desk's Escape, press the button beside this one. Of several in sight it is
// the one that came last and that nothing covers.
struct BackKey : engine::Component {
    void OnEnable() override { s_shown.push_back(this); }
    void OnDisable() override { std::erase(s_shown, this); }
    void OnFrame() override;

  private:
    static inline std::vector<BackKey*> s_shown;
    static inline auto& s_frame =
        common::PerGame<int>(-1); // of the last press: what it uncovers waits for the next one
};

COMPONENT(BackKey, engine::Component)

void BackKey::OnFrame() {
    using engine::Input::WasPressed;
    if (s_shown.back() != this || s_frame == engine::Time::Frame()) return;
    if (!WasPressed(engine::Key::Escape) && !WasPressed(engine::Key::Back)) return;
    s_frame = engine::Time::Frame();
    const std::vector<BackKey*> shown = s_shown;
    for (size_t i = shown.size(); i-- > 0;)
        if (PressByKey(shown[i]->Owner())) return;
}

} // namespace client
