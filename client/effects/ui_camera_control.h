#pragma once
#include <cstdint>
#include <glm/mat4x4.hpp>
#include <glm/vec3.hpp>

#include "common/lifetimes.h"
#include "engine/reflect/class_info.h"
#include "engine/scene/component.h"

namespace engine {
struct Camera;
}
namespace client {

using engine::Ref;

// The camera of the UI, which is normally flat on the screen. The lobby's scripts can show it in perspective, together
// with models: then the UI is a plane that fills the screen until the camera moves.
class UICameraControl : public engine::Component {
  public:
    static inline Ref<UICameraControl> Instance;
    static engine::Camera& UiCamera();

    static inline auto& IsInGame = common::PerBattle<bool>(); // a battle's scene is open
    static void ToGame();
    static void ToOther();
    static void SetPerspective(bool isOn);     // sets position and field of view, too
    static void SetOnlyPerspective(bool isOn); // leaves position and field of view unchanged
    static void SetUiCameraPosition(float x, float y, float z);
    static void SetUiCameraAngles(float x, float y, float z);
    static void SetUiCameraFieldOfView(float degrees);
    static void PlayOpenBoxAnimation();

    glm::vec3 mPosition{1000, 1000, 0}, mAngles{1, 1, 1};
    float mFieldOfView = 20;

    void OnAwake() override;
    void OnLateFrame() override;
    void OnDestroy() override;

  private:
    void PlacePlane(); // places the UI's plane before the camera
    Ref<engine::Camera> m_uiCamera;
    glm::mat4 m_plane{1}; // from the flat UI, -1 to 1, to the scene
    uint32_t m_uiLayerMask = 0, m_defaultLayerMask = 0;
};

} // namespace client
