#pragma once
#include "engine/render/renderer.h"

// Ribbons through points: beams, paths, what a bullet leaves behind.
namespace engine {

struct LineRenderer : Renderer {
    std::vector<glm::vec3> points;
    bool worldSpace = true;
    bool flat = false; // lies on the ground instead of facing the camera
    bool closed = false;
    float startWidth = 0.1f, endWidth = 0.1f;
    Color startColor, endColor;
    float paint = 1;                        // 0 adds light, 1 covers
    float dash = 0, gap = 0, dashSpeed = 0; // units; 0: whole
    void Collect(DrawList& list) override;
    Bounds WorldBounds() const override;

  protected:
    const Material& StandardMaterial() const override;
    void AddRibbon(DrawList& list, std::span<const glm::vec3> line, const glm::mat4& place);

  private:
    std::vector<InstanceData> m_instances;
};

// Follows its object and fades behind it.
struct TrailRenderer : LineRenderer {
    float time = 0.3f; // seconds that a point stays
    float minDistance = 0.1f;
    bool emitting = true;
    void Clear();
    void OnEnable() override;
    void OnLateFrame() override;

  private:
    std::vector<float> m_ages;
};

} // namespace engine
