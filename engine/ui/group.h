#pragma once
#include "engine/ui/graphic.h"

namespace engine {

// Fades its object and all below, and decides whether they can be pressed.
struct Group : Graphic {
    float alpha = 1;
    bool interactable = true;   // false: buttons and the like below don't react, but still stand in the way
    bool blocksRaycasts = true; // false: presses go through to what lies behind
    bool ignoreParentGroups = false;
    void Enter(DrawState& state) override;
};

} // namespace engine
