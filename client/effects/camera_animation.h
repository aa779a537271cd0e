#pragma once
#include <functional>
#include <glm/vec3.hpp>
#include <vector>

#include "engine/animation/tween.h"
#include "engine/reflect/class_info.h"
#include "engine/scene/component.h"

namespace client {

using namespace engine;
class CameraFollow;

// Flies the battle's camera from one place to another; meanwhile it follows nobody.
class CameraAnimation : public Component {
  public:
    static inline Ref<CameraAnimation> Instance;
    std::vector<Curve> curves; // how a flight speeds up and slows down, by index
    Ref<CameraFollow> cameraFollow;

    void Init(Object& camera) { m_camera = &camera; }
    void DoMove(glm::vec3 start, glm::vec3 end, float seconds, int curveIndex, std::function<void()> callback = {}) {
        DoMove(start, end, seconds, curveIndex, curveIndex, curveIndex, std::move(callback));
    }
    void DoMove(glm::vec3 start, glm::vec3 end, float seconds, int curveXIndex, int curveYIndex, int curveZIndex,
                std::function<void()> callback = {}) {
        DoMove(
            start, [end] { return end; }, seconds, curveXIndex, curveYIndex, curveZIndex, std::move(callback));
    }
    // To what may move meanwhile. Another flight ends without its callback.
    void DoMove(glm::vec3 start, std::function<glm::vec3()> end, float seconds, int curveXIndex, int curveYIndex,
                int curveZIndex, std::function<void()> callback = {});
    void Stop() { m_tween.Kill(); } // on its way, without its callback

    void OnAwake() override { Instance = this; }

  private:
    Ref<Object> m_camera;
    Tween m_tween;
};

} // namespace client
