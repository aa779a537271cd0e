#include "client/effects/camera_animation.h"

#include <array>

#include "client/bridge/camera_follow.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"

namespace client {

using namespace engine;

COMPONENT(CameraAnimation, Component, curves, cameraFollow)

void CameraAnimation::DoMove(glm::vec3 start, std::function<glm::vec3()> end, float seconds, int curveXIndex,
                             int curveYIndex, int curveZIndex, std::function<void()> callback) {
    m_tween.Kill();
    CameraFollow::NeedUpdate = false;
    m_camera->SetWorldPosition(start);
    const Curve axes[] = {curves.at(size_t(curveXIndex)), curves.at(size_t(curveYIndex)),
                          curves.at(size_t(curveZIndex))};
    m_tween =
        TweenValue(0, 1, seconds, [this, start, end = std::move(end), axes = std::to_array(axes)](float progress) {
            if (!m_camera) return;
            const glm::vec3 to = end();
            glm::vec3 at;
            for (int i = 0; i < 3; ++i) at[i] = start[i] + (to[i] - start[i]) * axes[size_t(i)].At(progress);
            m_camera->SetWorldPosition(at);
        });
    m_tween.Ease(Ease::Linear).EndWith(*this).OnComplete([this, callback = std::move(callback)] {
        CameraFollow::NeedUpdate = true;
        if (cameraFollow) cameraFollow->Init(*m_camera);
        if (callback) callback();
    });
}

} // namespace client
