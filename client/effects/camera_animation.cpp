#include "client/effects/camera_animation.h"

#include "client/views/camera_follow.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"

namespace client {

COMPONENT(CameraAnimation, Component, curves, cameraFollow)

void CameraAnimation::DoMove(glm::vec3 start, glm::vec3 end, float seconds, int curveXIndex, int curveYIndex,
                             int curveZIndex, std::function<void()> callback) {
    m_tween.Kill();
    CameraFollow::NeedUpdate = false;
    Object& camera = *m_camera;
    camera.SetWorldPosition(start);
    auto axis = [&](const char* name, float to, int curve) {
        return TweenNamed(camera, name, glm::vec4(to), seconds).Ease(curves.at(size_t(curve)));
    };
    Sequence moves;
    moves.Append(axis("Position.x", end.x, curveXIndex))
        .Join(axis("Position.y", end.y, curveYIndex))
        .Join(axis("Position.z", end.z, curveZIndex));
    moves.EndWith(*this).OnComplete([this, callback = std::move(callback)] {
        CameraFollow::NeedUpdate = true;
        if (cameraFollow) cameraFollow->Init(*m_camera);
        if (callback) callback();
    });
    m_tween = moves;
}

} // namespace client
