#pragma once
#include "engine/scene/component.h"

namespace client {

// Beside a camera and a light: from there the battle's shadows are seen, in place of the sun. The rig enabled last
// counts.
class ShadowMap : public engine::Component {
  public:
    static inline int Count = 0; // enabled rigs
    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;
};

} // namespace client
