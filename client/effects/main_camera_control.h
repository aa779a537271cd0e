#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "client/bridge/sim_view_callbacks.h"
#include "common/lifetimes.h"
#include "engine/reflect/class_info.h"
#include "engine/scene/object.h"

// Switches the main camera, which survives scene changes, between lobby and battle, depending on the loaded scene.
namespace engine {
struct Camera;
}
namespace client {

using engine::Object, engine::Ref;

class CameraFollow;
class CameraShake;
class CameraAnimation;
class CameraCullController;

class MainCameraControl : public engine::Component {
  public:
    static constexpr const char* GameControlPath = "Assets/Packages/Prefabs/Node/GameControl.prefab";
    static inline Ref<MainCameraControl> Instance;
    // The camera's original far clip distance, to restore it after a change.
    static inline auto& FarClipPlane = common::PerGame<float>(100);
    static glm::vec2 UISize(); // of the lobby's UI

    glm::vec3 mPosition{0}, mAngles{50, 1, 1}, mScale{1}; // the camera's transform outside battles
    Ref<Object> otherUINode, gameUINode;                  // UI of lobby and battle

    void ToGame();
    void ToOther();
    void InitBgmAudio(const std::string& reference); // starts the lobby's music, once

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
