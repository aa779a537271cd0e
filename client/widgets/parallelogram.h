#pragma once
#include "engine/ui/image.h"

namespace client {

// An image whose upper edge stands further to the right.
struct Parallelogram : engine::Image {
    float m_SkewAmount = 0;
    float SkewAmount() const { return m_SkewAmount; }
    void SetSkewAmount(float amount) { m_SkewAmount = amount; }
    void Draw(engine::DrawState& state) override;
};

} // namespace client
