#pragma once
#include <vector>

#include "engine/ui/graphic.h"

namespace engine {
struct Mask;
}
namespace client {

// Clips everything below it to the intersection of several masks, which can be anywhere in the interface.
struct MaskForCanvas : engine::Graphic {
    std::vector<engine::Ref<engine::Mask>> masks;
    void Below(engine::DrawState& state) override;
};

} // namespace client
