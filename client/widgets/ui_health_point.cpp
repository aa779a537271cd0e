#include "client/widgets/ui_health_point.h"

#include "client/widgets/parallelogram.h"
#include "client/widgets/ui_alpha_blend.h"
#include "engine/reflect/register.h"
#include "engine/scene/maths.h"

namespace client {

COMPONENT(UIHealthPoint, engine::Component, m_SkewAmount, m_ScaleAmount, UpdateScaleAmountValue)

void UIHealthPoint::OnEnable() {
    if (m_Parallelograms.empty())
        for (Parallelogram* each : Owner().AllBelow<Parallelogram>(engine::Which::All))
            m_Parallelograms.push_back(each);
    if (m_AlphaBlends.empty())
        for (UIAlphaBlend* each : Owner().AllBelow<UIAlphaBlend>(engine::Which::All)) m_AlphaBlends.push_back(each);
    UpdateScaleAmount(true);
}
void UIHealthPoint::OnDisable() {
    m_Parallelograms.clear();
    m_AlphaBlends.clear();
}
void UIHealthPoint::OnFrame() {
    UpdateScaleAmount(false);
    UpdateSkewAmount();
}
void UIHealthPoint::UpdateScaleAmountValue(float scaleAmount, bool force) {
    m_ScaleAmount = scaleAmount;
    UpdateScaleAmount(force);
}
void UIHealthPoint::UpdateScaleAmount(bool force) {
    if (!force && engine::IsSame(m_ScaleAmount, m_CurScaleAmount)) return;
    m_CurScaleAmount = m_ScaleAmount;
    for (const auto& each : m_AlphaBlends)
        if (each) each->SetScaleAmount(m_ScaleAmount);
}
void UIHealthPoint::UpdateSkewAmount() {
    if (engine::IsSame(m_SkewAmount, m_CurSkewAmount)) return;
    m_CurSkewAmount = m_SkewAmount;
    SetSkewAmount(m_SkewAmount);
}
void UIHealthPoint::SetSkewAmount(float skewAmount) {
    for (const auto& each : m_Parallelograms)
        if (each) each->SetSkewAmount(skewAmount);
}

} // namespace client
