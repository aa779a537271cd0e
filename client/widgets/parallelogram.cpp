#include "client/widgets/parallelogram.h"

#include "engine/reflect/register.h"

namespace client {

COMPONENT(Parallelogram, engine::Image, m_SkewAmount)

void Parallelogram::Draw(engine::DrawState& state) {
    skew = m_SkewAmount;
    Image::Draw(state);
}

} // namespace client
