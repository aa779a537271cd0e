#pragma once
#include "engine/ui/button.h"

namespace engine {

// A switch. Its child "Mark" is visible while it is on, its child "Off" while it is off.
struct Toggle : Button {
    bool isOn = false;
    std::string group; // at most one toggle of a group is on; the parent object defines the group's scope
    UIEvent<bool> onValueChanged;
    void Set(bool on, bool notify = true);
    void Arrange() override;
    void Click() override; // toggles it; within a group it can only be switched on
};

} // namespace engine
