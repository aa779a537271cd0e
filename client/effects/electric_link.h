#pragma once
#include <glm/vec3.hpp>

#include "engine/reflect/class_info.h"
#include "engine/render/material.h"
#include "engine/scene/component.h"

namespace client {

using engine::Object, engine::Ref;

// Stretches its object between two others, along its X axis, for as long as both are set.
struct ElectricLink : engine::Component {
    Ref<Object> m_Self, m_Target;
    float m_PosCorrect = 0.5f; // its centre, as a fraction of the distance
    float m_ScaleCorrect = 1;  // length per unit of distance

    void OnEnable() override;
    void OnLateFrame() override;

  private:
    void SetElectricPos(float value); // 0: invisible
    glm::vec3 m_OriginScale{1};
};

} // namespace client
