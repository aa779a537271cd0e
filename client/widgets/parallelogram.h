#pragma once
#include "engine/ui/image.h"

namespace client {

// An image skewed to the right at its top edge.
struct Parallelogram : engine::Image {
    float m_SkewAmount = 0;
    float SkewAmount() const { return m_SkewAmount; }
    void SetSkewAmount(float amount) { m_SkewAmount = amount; }
    void Draw(engine::DrawState& state) override;
};

} // namespace client
