#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "client/bridge/sim_view_callbacks.h"
#include "common/lasting.h"
#include "engine/reflect/class_info.h"
#include "engine/scene/object.h"

// The two cameras that survive every scene. Which scene was loaded decides whether they show the lobby or the battle.
namespace engine {
struct Camera;
}
namespace client {

class CameraFollow;
class CameraShake;
class CameraAnimation;
class CameraCullController;

class MainCameraControl : public Component {
  public:
    static constexpr const char* GameControlPath = "Assets/Packages/Prefabs/Node/GameControl.prefab";
    static inline Ref<MainCameraControl> Instance;
    static inline auto& FarClipPlane =
        common::PerGame<float>(100); // as the scene has it, for whoever changed the camera's
    static glm::vec2 UISize();       // of the lobby's interface

    glm::vec3 mPosition{0}, mAngles{50, 1, 1}, mScale{1}; // outside battles
    Ref<Object> otherUINode, gameUINode;                  // lobby and battle

    void ToGame();
    void ToOther();
    void InitBgmAudio(const std::string& reference); // the lobby's music: once

    void OnAwake() override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    Ref<Object> m_gameNode;
    Ref<CameraFollow> m_cameraFollow;
    Ref<CameraShake> m_cameraShake;
    Ref<CameraAnimation> m_cameraAnimation;
    Ref<CameraCullController> m_cameraCullController;
    bool m_isInitBgmAudio = false, m_isReported = false;
};

} // namespace client
