#include "client/framework/game_event.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"
#include "engine/scene/ref.h"
#include "engine/scene/routines.h"

// Small components for screen prefabs.
namespace client {

// Raises events when its object is enabled and when it is disabled.
struct GameEventSender : engine::Component {
    std::vector<std::string> enableEvents, disableEvents;
    void OnEnable() override { Send(enableEvents); }
    void OnDisable() override { Send(disableEvents); }

  private:
    void Send(const std::vector<std::string>& names) {
        for (const std::string& name : std::vector(names))
            GameEvent::DispatchEvent(name, {std::make_shared<engine::AnyRef>(this)});
    }
};
COMPONENT(GameEventSender, engine::Component, enableEvents, disableEvents)

// Hides its object at the start, and shows it after a delay.
struct Delay : engine::Component {
    float delayTime = 1; // s
    void OnStart() override {
        Owner().SetActive(false);
        engine::CallLater(*this, delayTime, [this] { Owner().SetActive(true); });
    }
};
COMPONENT(Delay, engine::Component, delayTime)

} // namespace client
