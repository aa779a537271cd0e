#pragma once
#include <vector>

#include "engine/ui/graphic.h"

namespace engine {
struct Mask;
}
namespace client {

// Cuts all below it to where several masks overlap, which may stand anywhere.
struct MaskForCanvas : engine::Graphic {
    std::vector<engine::Ref<engine::Mask>> masks;
    void Below(engine::DrawState& state) override;
};

} // namespace client
