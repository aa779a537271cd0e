#pragma once
#include <functional>

#include "engine/ui/button.h"

namespace client {

// A button that also tells which finger clicked it, and where.
struct ButtonEx : engine::Button {
    std::function<void(engine::Pointer&)> onPointerDownAction;
    void OnPointerClick(engine::Pointer& pointer) override;
};

} // namespace client
