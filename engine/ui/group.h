#pragma once
#include "engine/ui/graphic.h"

namespace engine {

// Fades its object and everything below, and controls whether they react to presses.
struct Group : Graphic {
    float alpha = 1;
    bool interactable = true;   // false: buttons and other controls below don't react, but still block presses
    bool blocksRaycasts = true; // false: presses pass through to the objects behind
    bool ignoreParentGroups = false;
    void Enter(DrawState& state) override;
};

} // namespace engine
