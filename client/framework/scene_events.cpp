#include "client/framework/game_event.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"
#include "engine/scene/ref.h"
#include "engine/scene/routines.h"

// Two small components for those who make screens.
namespace client {

// Raises events when its object appears and when it goes.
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

// Shows its object a while after it has come.
struct Delay : engine::Component {
    float delayTime = 1; // s
    void OnStart() override {
        Owner().SetActive(false);
        engine::CallLater(*this, delayTime, [this] { Owner().SetActive(true); });
    }
};
COMPONENT(Delay, engine::Component, delayTime)

} // namespace client
