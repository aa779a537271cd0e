#pragma once
#include <cstdint>
#include <glm/vec3.hpp>

#include "common/lasting.h"
#include "engine/reflect/class_info.h"
#include "engine/scene/component.h"

namespace engine {
struct Camera;
}
namespace client {

using namespace engine;

// The camera of the interface. The lobby's scripts let it look at models in perspective.
class UICameraControl : public Component {
  public:
    static inline Ref<UICameraControl> Instance;
    static engine::Camera& UiCamera();

    static inline auto& IsInGame = common::PerBattle<bool>(); // for the figures at the edge and the governor of quality
    static void ToGame();
    static void ToOther();
    static void SetPerspective(bool isOn);     // with its own place and field of view
    static void SetOnlyPerspective(bool isOn); // leaves place and field of view
    static void SetUiCameraPosition(float x, float y, float z);
    static void SetUiCameraAngles(float x, float y, float z);
    static void SetUiCameraFieldOfView(float degrees);
    static void PlayOpenBoxAnimation();

    glm::vec3 mPosition{1000, 1000, 0}, mAngles{1, 1, 1};
    float mFieldOfView = 20;

    void OnAwake() override;

  private:
    Ref<engine::Camera> m_uiCamera;
    uint32_t m_uiLayerMask = 0, m_defaultLayerMask = 0;
};

} // namespace client
