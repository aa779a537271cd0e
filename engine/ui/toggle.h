#pragma once
#include "engine/ui/button.h"

namespace engine {

// A switch. Its child "Mark" shows while it is on, its child "Off" while it isn't.
struct Toggle : Button {
    bool isOn = false;
    std::string group; // of those with the same group below the same object, one is on
    UIEvent<bool> onValueChanged;
    void Set(bool on, bool notify = true);
    void Arrange() override;
    void Click() override; // switches it; of a group, one stays on
};

} // namespace engine
