#pragma once
#include <string>
#include <vector>

#include "engine/scene/object.h"

// Components without behaviour, whose stored fields are used by templates.
namespace engine {
struct InputField;
}
namespace client {

struct ScoutTest : engine::Component {
    int32_t id = 0;
    float radius = 0, duration = 30, interval = 5;
    std::string keyName;
    int32_t count = 0;
    bool includeInvisible = true;
    std::vector<engine::Ref<engine::Object>> points;
};
struct InputFieldCursorBlink : engine::Component {
    engine::Ref<engine::InputField> inputField;
    engine::Ref<engine::Object> node;
};
struct UISelectAnimationController : engine::Component {};
struct UISelectAnimationItem : engine::Component {};

} // namespace client
