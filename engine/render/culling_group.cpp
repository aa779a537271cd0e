#include "engine/render/culling_group.h"

#include <algorithm>

#include "engine/render/draw_list.h"

namespace engine {
using glm::vec3;

void CullingGroup::SetSpheres(std::span<const glm::vec4> spheres) {
    m_spheres = spheres;
    m_states.resize(spheres.size());
}

void CullingGroup::Update() {
    const Camera* camera = TargetCamera ? TargetCamera.Get() : Camera::Main;
    if (!camera) return;
    const Frustum frustum(camera->ViewProjection());
    for (size_t i = 0; i < m_states.size(); ++i) { // OnChange may set other spheres
        const vec3 place(m_spheres[i]);
        const float radius = m_spheres[i].w, distance = glm::distance(place, ReferencePoint) - radius;
        const auto band = std::lower_bound(Bands.begin(), Bands.end(), distance);
        State now{frustum.Intersects(place, radius) && (Bands.empty() || band != Bands.end()),
                  int(band - Bands.begin())};
        const bool isChanged = now.IsVisible != m_states[i].IsVisible || now.Band != m_states[i].Band;
        m_states[i] = now;
        if (isChanged && OnChange) OnChange(int(i), now.IsVisible);
    }
}

} // namespace engine
