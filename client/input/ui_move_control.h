#pragma once
#include "client/input/stick_control.h"

namespace engine {
class Animation;
}
namespace client {

// The move stick. While it rests, W, A, S and D move as well.
class UIMoveControl : public StickControl {
  public:
    static inline Ref<UIMoveControl> Instance;

    Ref<Object> back2Node; // shown while the stick rests
    Ref<engine::Animation> an;

    bool IsDown() const { return m_isDown; }
    vec2 Axis() const;          // unit length, or zero
    static vec2 TestMoveAxis(); // the stick's axis, or that of the keys while the stick rests
    static bool IsPushed();     // the player steers; a resting thumb may roll a little

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnFrame() override;

  private:
    void Hold(bool isDown, vec2 axis);
    void End(vec2 origin);
    vec2 m_axis{0};
    bool m_isDown = false;
};

} // namespace client
