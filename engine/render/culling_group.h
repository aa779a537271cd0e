#pragma once
#include <functional>
#include <glm/vec4.hpp>
#include <span>
#include <vector>

#include "engine/render/camera.h"

// Reports which spheres are visible to a camera, and their distance band, without needing renderers.
//     m_group.SetSpheres(m_spheres);                     // keeps a reference: positions may change
//     m_group.OnChange = [this](int index, bool isVisible) { ... };
//     m_group.Update();                                  // once a frame
namespace engine {

class CullingGroup {
  public:
    Ref<Camera> TargetCamera; // null: Camera::Main
    glm::vec3 ReferencePoint{0};
    std::vector<float> Bands; // ascending distances from ReferencePoint; beyond the last one, nothing is visible
    std::function<void(int index, bool isVisible)> OnChange;

    void SetSpheres(std::span<const glm::vec4> spheres); // position and radius; the caller keeps the data alive
    void Update();
    bool IsVisible(int index) const { return size_t(index) < m_states.size() && m_states[size_t(index)].IsVisible; }
    int Band(int index) const { return size_t(index) < m_states.size() ? m_states[size_t(index)].Band : 0; }

  private:
    struct State {
        bool IsVisible = false;
        int Band = 0;
    };
    std::span<const glm::vec4> m_spheres;
    std::vector<State> m_states;
};

} // namespace engine
