#pragma once
#include <functional>
#include <glm/vec3.hpp>
#include <vector>

#include "engine/animation/tween.h"
#include "engine/reflect/class_info.h"
#include "engine/scene/component.h"

namespace client {

using engine::Object, engine::Ref;

class CameraFollow;

// Moves the battle's camera from one position to another. CameraFollow is paused during the flight.
class CameraAnimation : public engine::Component {
  public:
    static inline Ref<CameraAnimation> Instance;
    std::vector<engine::Curve> curves; // easing curves, chosen by index
    Ref<CameraFollow> cameraFollow;

    void Init(Object& camera) { m_camera = &camera; }
    void DoMove(glm::vec3 start, glm::vec3 end, float seconds, int curveIndex, std::function<void()> callback = {}) {
        DoMove(start, end, seconds, curveIndex, curveIndex, curveIndex, std::move(callback));
    }
    void DoMove(glm::vec3 start, glm::vec3 end, float seconds, int curveXIndex, int curveYIndex, int curveZIndex,
                std::function<void()> callback = {}) {
        DoMove(start, [end] { return end; }, seconds, curveXIndex, curveYIndex, curveZIndex, std::move(callback));
    }
    // The end is a function, since the target may move during the flight. Replaces a running flight, whose callback
    // isn't called.
    void DoMove(glm::vec3 start, std::function<glm::vec3()> end, float seconds, int curveXIndex, int curveYIndex,
                int curveZIndex, std::function<void()> callback = {});
    void Stop() { m_tween.Kill(); } // leaves the camera where it is; the callback isn't called

    void OnAwake() override { Instance = this; }

  private:
    Ref<Object> m_camera;
    engine::Tween m_tween;
};

} // namespace client
