#include "client/widgets/duv_adapt_text.h"

#include <cmath>

#include "engine/reflect/register.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text.h"

namespace client {

COMPONENT(DuvAdaptText, engine::Component, copyText, text, rect, adaptWidth, adaptHeight, AdaptText)

void DuvAdaptText::AdaptText() {
    if (!adaptWidth && !adaptHeight) return;
    if (!m_text) m_text = text ? text.Get() : Owner().Get<engine::Text>();
    if (!m_rect) m_rect = rect ? rect.Get() : &Owner();
    if (!m_text || !m_rect || !m_rect->Rect) return;
    if (copyText) m_text->text = copyText->text;
    const glm::vec2 wish = m_text->PreferredSize(), now = m_rect->Rect->Size; // both are cached while nothing changes
    if (adaptWidth && std::abs(wish.x - now.x) > 0.01f) engine::SetWidth(*m_rect, wish.x);
    if (adaptHeight && std::abs(wish.y - now.y) > 0.01f) engine::SetHeight(*m_rect, wish.y);
}

} // namespace client
