#pragma once
#include <functional>
#include <glm/vec4.hpp>
#include <span>
#include <vector>

#include "engine/render/camera.h"

// Tells when spheres come into a camera's view or leave it, and in which distance band they lie, without renderers.
//     m_group.SetSpheres(m_spheres);                     // read anew each time: they may move
//     m_group.OnChange = [this](int index, bool isVisible) { ... };
//     m_group.Update();                                  // once a frame
namespace engine {

class CullingGroup {
  public:
    Ref<Camera> TargetCamera; // null: the main one
    glm::vec3 ReferencePoint{0};
    std::vector<float> Bands; // distances from the reference point, growing; beyond the last one nothing is visible
    std::function<void(int index, bool isVisible)> OnChange;

    void SetSpheres(std::span<const glm::vec4> spheres); // place and radius; their owner keeps them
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
