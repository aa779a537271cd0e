#pragma once
#include "client/effects/camera_cull_controller.h"

// Components of scene objects that depend on the battle's camera.
namespace client {

using engine::Object, engine::Ref;

// Deactivates its object while it is far from the camera or outside its view.
class CameraCull : public engine::Component {
  public:
    float radius = 1.5f;
    Ref<Object> transform; // none: its own

    const client::CullInfo& CullInfo() const { return m_cullInfo; }
    void SetCullInfo(const client::CullInfo& info) {
        m_cullInfo = info;
        m_isRegister = false;
    }
    engine::Camera* MainCamera();
    void UnregisterCulling();

    void OnAwake() override;
    void OnFrame() override;
    void OnDestroy() override { UnregisterCulling(); }

  private:
    void Register();
    client::CullInfo m_cullInfo;
    Ref<engine::Camera> m_mainCamera;
    bool m_isRegister = false;
};

namespace CameraExtensions { // false: the camera has no controller
bool RegisterCulling(engine::Camera* camera, const CullInfo& info, bool update);
bool UnregisterCulling(engine::Camera* camera, const CullInfo& info, bool update);
} // namespace CameraExtensions

// Shifts its object sideways from the parent, so that it looks upright anywhere on the screen.
struct PerspectiveCorrect : engine::Component {
    void OnLateFrame() override;
};

} // namespace client
