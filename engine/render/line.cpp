#include "engine/render/line.h"

#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/flat_meshes.h"
#include "engine/scene/scene.h"

namespace engine {
using glm::mat4, glm::vec3, glm::vec4;

COMPONENT(LineRenderer, Renderer, points, worldSpace, flat, closed, startWidth, endWidth, startColor, endColor, paint,
          dash, gap, dashSpeed)
COMPONENT(TrailRenderer, LineRenderer, time, minDistance, emitting)

const Material& LineRenderer::StandardMaterial() const {
    static const Material line("Line");
    return line;
}

// Adds one quad per segment, or one per dash.
void LineRenderer::AddRibbon(DrawList& list, std::span<const vec3> line, const mat4& place) {
    m_instances.clear();
    const size_t count = line.size();
    if (count < 2) return;
    auto at = [&](size_t i) { return vec3(place * vec4(line[i % count], 1)); };
    const size_t pieces = closed ? count : count - 1;
    float length = 0;
    for (size_t i = 0; i < pieces; ++i) length += glm::distance(at(i), at(i + 1));
    if (length <= 0) return;
    const vec4 first = ToVector(startColor), last = ToVector(endColor);
    auto add = [&](vec3 from, vec3 to, vec3 before, vec3 after, float start, float end) {
        InstanceData piece;
        piece.Row[0] = vec4(from, glm::mix(startWidth, endWidth, start / length));
        piece.Row[1] = vec4(to, glm::mix(startWidth, endWidth, end / length));
        piece.Row[2] = vec4(before, 0);
        piece.Fx = vec4(after, flat ? 1 : 0);
        piece.Base = ToColor(glm::mix(first, last, start / length));
        piece.Glow = ToColor(glm::mix(first, last, end / length));
        piece.Blink.R = uint8_t(glm::clamp(paint, 0.f, 1.f) * 255);
        m_instances.push_back(piece);
    };
    const float period = std::max(dash + gap, length / 1000); // limits the number of dashes
    const float shift = float(std::fmod(Time::Now() * dashSpeed, period));
    float gone = 0;
    vec3 low(1e9f), high(-1e9f);
    for (size_t i = 0; i < pieces; ++i) {
        const vec3 from = at(i), to = at(i + 1);
        const float far = glm::distance(from, to);
        low = glm::min(low, glm::min(from, to));
        high = glm::max(high, glm::max(from, to));
        if (far < 1e-5f) continue;
        if (dash <= 0) {
            const vec3 before = i || closed ? at(i + count - 1) : from,
                       after = i + 2 < count || closed ? at(i + 2) : to;
            add(from, to, before, after, gone, gone + far);
        } else {
            for (float start = shift - period + std::floor(gone / period) * period; start < gone + far;
                 start += period) {
                const float a = std::max(start, gone), b = std::min(start + dash, gone + far);
                if (b <= a) continue;
                const vec3 p = glm::mix(from, to, (a - gone) / far), q = glm::mix(from, to, (b - gone) / far);
                add(p, q, p, q, a, b);
            }
        }
        gone += far;
    }
    const float wide = std::max(startWidth, endWidth);
    list.Add(Square(), SharedMaterial(), m_instances, (low + high) / 2.f, glm::length(high - low) / 2 + wide);
}

void LineRenderer::Collect(DrawList& list) { AddRibbon(list, points, worldSpace ? mat4(1) : Owner().World()); }
Bounds LineRenderer::WorldBounds() const {
    if (points.empty()) return Renderer::WorldBounds();
    const mat4 place = worldSpace ? mat4(1) : Owner().World();
    vec3 low(1e9f), high(-1e9f);
    for (vec3 point : points) {
        const vec3 at(place * vec4(point, 1));
        low = glm::min(low, at);
        high = glm::max(high, at);
    }
    return {(low + high) / 2.f, glm::length(high - low) / 2};
}

void TrailRenderer::Clear() {
    points.clear();
    m_ages.clear();
}
void TrailRenderer::OnEnable() {
    LineRenderer::OnEnable();
    Clear();
}
// The last point is the object's current position.
void TrailRenderer::OnLateFrame() {
    const float seconds = Time::Delta();
    for (float& age : m_ages) age += seconds;
    size_t gone = 0;
    while (gone < m_ages.size() && m_ages[gone] > time) ++gone;
    points.erase(points.begin(), points.begin() + long(gone));
    m_ages.erase(m_ages.begin(), m_ages.begin() + long(gone));
    if (!emitting) return;
    const vec3 here = Owner().WorldPosition();
    const bool isFar = points.size() < 2 || glm::distance(points[points.size() - 2], here) >= minDistance;
    if (isFar) {
        points.push_back(here);
        m_ages.push_back(0);
    } else {
        points.back() = here;
        m_ages.back() = 0;
    }
}

} // namespace engine
