#pragma once
#include <vector>

#include "engine/scene/component.h"

namespace client {

class UIAlphaBlend;
struct Parallelogram;

// A skewed health bar. The higher the maximum health, the closer its marks.
class UIHealthPoint : public engine::Component {
  public:
    float m_SkewAmount = 0, m_ScaleAmount = 1;

    void UpdateScaleAmountValue(float scaleAmount, bool force);
    void UpdateScaleAmount(bool force);
    void UpdateSkewAmount();
    void SetSkewAmount(float skewAmount);

    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;

  private:
    std::vector<engine::Ref<Parallelogram>> m_Parallelograms;
    std::vector<engine::Ref<UIAlphaBlend>> m_AlphaBlends;
    float m_CurSkewAmount = 0, m_CurScaleAmount = 0;
};

} // namespace client
