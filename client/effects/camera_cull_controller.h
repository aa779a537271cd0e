#pragma once
#include <vector>

#include "engine/render/culling_group.h"

namespace client {

using engine::Object, engine::Ref;

struct CullInfo {
    float radius = 1.5f;
    Ref<Object> transform; // the sphere's centre, and the object that is deactivated
    bool operator==(const CullInfo&) const = default;
};

// Deactivates objects that are far from the battle's camera or outside its view.
class CameraCullController : public engine::Component {
  public:
    std::vector<float> cullDistance{20}; // ascending, in units; objects beyond the last one are deactivated

    void Init(engine::Camera& camera);
    void UpdateCull();
    // With `update` the change takes effect immediately, else within ten frames.
    void RegisterCulling(const CullInfo& info, bool update);
    void UnregisterCulling(const CullInfo& info, bool update);
    void ClearCameraCull();

    void OnFrame() override;
    void OnDisable() override { ClearCameraCull(); }

  private:
    void OnStateChanged(int index, bool isVisible);
    std::vector<CullInfo> m_targets;
    std::vector<glm::vec4> m_bounds;
    std::unique_ptr<engine::CullingGroup> m_group;
    Ref<engine::Camera> m_camera;
    int m_updateFrame = 1;
    size_t m_targetsCount = 0;
};

} // namespace client
