#pragma once
#include "engine/scene/component.h"

namespace client {

// Beside a camera and a light, from which the battle's shadows are rendered instead of the sun's. The component that
// was enabled last is used.
class ShadowMap : public engine::Component {
  public:
    static inline int Count = 0; // enabled components
    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;
};

} // namespace client
