#pragma once
#include <functional>

#include "engine/ui/button.h"

namespace client {

// A button that passes the pointer of the click to its callback.
struct ButtonEx : engine::Button {
    std::function<void(engine::Pointer&)> onPointerDownAction;
    void OnPointerClick(engine::Pointer& pointer) override;
};

} // namespace client
