#pragma once
#include "engine/render/renderer.h"

// Ribbons along a list of points: beams, paths, bullet trails.
namespace engine {

struct LineRenderer : Renderer {
    std::vector<glm::vec3> points;
    bool worldSpace = true;
    bool flat = false; // lies on the ground instead of facing the camera
    bool closed = false;
    float startWidth = 0.1f, endWidth = 0.1f;
    Color startColor, endColor;
    float paint = 1;                        // 0: additive, 1: opaque
    float dash = 0, gap = 0, dashSpeed = 0; // lengths in units, speed in units per second; dash 0: solid
    void Collect(DrawList& list) override;
    Bounds WorldBounds() const override;

  protected:
    const Material& StandardMaterial() const override;
    void AddRibbon(DrawList& list, std::span<const glm::vec3> line, const glm::mat4& place);

  private:
    std::vector<InstanceData> m_instances;
};

// A trail behind a moving object that fades with time.
struct TrailRenderer : LineRenderer {
    float time = 0.3f;        // seconds until a point disappears
    float minDistance = 0.1f; // between two points, in units
    bool emitting = true;
    void Clear();
    void OnEnable() override;
    void OnLateFrame() override;

  private:
    std::vector<float> m_ages;
};

} // namespace engine
