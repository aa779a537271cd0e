#include "engine/render/shapes.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/matrix_transform.hpp>

namespace engine::shapes {
using glm::mat4, glm::vec2, glm::vec3;

namespace {

struct Builder {
    MeshData Made;
    uint32_t Put(vec3 at, vec3 normal) {
        float length = glm::length(normal);
        normal = length > 1e-6f ? normal / length : vec3(0, 1, 0);
        Vertex vertex{at, {}, 0, {255, 255, 255}, 0};
        vertex.SetNormal(normal);
        Made.Vertices.push_back(vertex);
        return uint32_t(Made.Vertices.size()) - 1;
    }
    // Orders the corners so that the front face matches their normals.
    void Triangle(uint32_t a, uint32_t b, uint32_t c) {
        const Vertex &u = Made.Vertices[a], &v = Made.Vertices[b], &w = Made.Vertices[c];
        vec3 face = glm::cross(v.Pos - u.Pos, w.Pos - u.Pos);
        if (glm::dot(face, face) < 1e-14f) return;
        vec3 normal(0);
        for (const Vertex* each : {&u, &v, &w}) normal += vec3(each->Normal[0], each->Normal[1], each->Normal[2]);
        if (glm::dot(face, normal) < 0) std::swap(b, c);
        for (uint32_t corner : {a, b, c}) Made.Indices.push_back(corner);
    }
};

} // namespace

// 24 vertices, 44 triangles: each corner has one vertex per face, and the triangles between them form the bevel.
// Interpolated normals make it look round, and the mesh is closed, as outlines require.
MeshData Box(vec3 size, float bevel, vec2 taper) {
    Builder out;
    vec3 half = size * .5f;
    bevel = std::min(bevel, .98f * std::min(half.x, std::min(half.y, half.z)));
    auto vertex = [](int corner, int face) { return uint32_t(corner * 3 + face); };
    for (int corner = 0; corner < 8; ++corner)
        for (int face = 0; face < 3; ++face) {
            vec3 side(corner & 1 ? 1 : -1, corner & 2 ? 1 : -1, corner & 4 ? 1 : -1);
            vec3 normal(0), at = side * (half - bevel);
            normal[face] = side[face];
            at[face] = side[face] * half[face];
            // Tapered towards the top: scales the position and tilts the normal with the slope.
            float up = at.y / size.y + .5f;
            vec2 wide = glm::max(glm::mix(vec2(1), taper, up), vec2(.001f)), slope = (taper - 1.f) / size.y;
            normal = vec3(normal.x / wide.x,
                          normal.y - at.x * slope.x / wide.x * normal.x - at.z * slope.y / wide.y * normal.z,
                          normal.z / wide.y);
            out.Put({at.x * wide.x, at.y, at.z * wide.y}, normal);
        }
    for (int face = 0; face < 3; ++face) {
        int u = 1 << (face + 1) % 3, v = 1 << (face + 2) % 3;
        for (int side = 0; side < 2; ++side) {
            int from = side << face;
            out.Triangle(vertex(from, face), vertex(from | u, face), vertex(from | u | v, face));
            out.Triangle(vertex(from, face), vertex(from | u | v, face), vertex(from | v, face));
        }
        if (bevel <= 0) continue;
        // The bevels of the four edges along this axis connect the two other faces.
        int faceU = (face + 1) % 3, faceV = (face + 2) % 3;
        for (int edge = 0; edge < 4; ++edge) {
            int from = (edge & 1 ? u : 0) | (edge & 2 ? v : 0), to = from | 1 << face;
            out.Triangle(vertex(from, faceU), vertex(from, faceV), vertex(to, faceV));
            out.Triangle(vertex(from, faceU), vertex(to, faceV), vertex(to, faceU));
        }
    }
    if (bevel > 0)
        for (int corner = 0; corner < 8; ++corner)
            out.Triangle(vertex(corner, 0), vertex(corner, 1), vertex(corner, 2));
    return std::move(out.Made);
}

// Adjacent segments share normals unless the angle between them is sharp.
MeshData Lathe(const std::vector<vec2>& line, int sides) {
    Builder out;
    auto normal = [&](size_t i) {
        vec2 along = line[i + 1] - line[i];
        return glm::length(along) < 1e-5f ? vec2(1, 0) : glm::normalize(vec2(along.y, -along.x));
    };
    for (size_t i = 0; i + 1 < line.size(); ++i) {
        vec2 own = normal(i), below = own, above = own;
        if (i > 0 && glm::dot(own, normal(i - 1)) > .35f) below += normal(i - 1);
        if (i + 2 < line.size() && glm::dot(own, normal(i + 1)) > .35f) above += normal(i + 1);
        uint32_t first = uint32_t(out.Made.Vertices.size());
        for (int side = 0; side <= sides; ++side) {
            float angle = float(side % sides) / float(sides) * 6.2831853f, x = std::cos(angle), z = std::sin(angle);
            out.Put({x * line[i].x, line[i].y, z * line[i].x}, {x * below.x, below.y, z * below.x});
            out.Put({x * line[i + 1].x, line[i + 1].y, z * line[i + 1].x}, {x * above.x, above.y, z * above.x});
        }
        for (uint32_t side = 0; side < uint32_t(sides); ++side) {
            uint32_t at = first + side * 2;
            out.Triangle(at, at + 1, at + 3);
            out.Triangle(at, at + 3, at + 2);
        }
    }
    return std::move(out.Made);
}

MeshData Ball(vec3 radii, int sides) {
    std::vector<vec2> line;
    int rings = std::max(3, sides * 3 / 5);
    for (int i = 0; i <= rings; ++i) {
        float angle = float(i) / float(rings) * 3.14159265f;
        line.push_back({std::max(0.f, std::sin(angle)), -std::cos(angle)});
    }
    MeshData out;
    out.Add(Lathe(line, sides), glm::scale(mat4(1), radii));
    return out;
}

MeshData Tube(float below, float above, float length, float bevel, int sides) {
    float half = length / 2, low = std::min({bevel, below, half}), high = std::min({bevel, above, half});
    std::vector<vec2> line{{0, -half}};
    if (below > 0) {
        line.push_back({below - low, -half});
        if (low > 0) {
            line.push_back({below - low * .3f, -half + low * .3f});
            line.push_back({below, -half + low});
        }
    }
    if (above > 0) {
        if (high > 0) {
            line.push_back({above, half - high});
            line.push_back({above - high * .3f, half - high * .3f});
        }
        line.push_back({above - high, half});
    }
    line.push_back({0, half});
    return Lathe(line, sides);
}

MeshData Limb(vec3 from, vec3 to, float fromRadius, float toRadius, int sides, int arcs) {
    vec3 along = to - from;
    float length = glm::length(along), part = 1.5708f / float(arcs);
    std::vector<vec2> line;
    for (int i = 0; i <= arcs; ++i)
        line.push_back({fromRadius * std::sin(float(i) * part), -fromRadius * std::cos(float(i) * part)});
    for (int i = arcs; i >= 0; --i)
        line.push_back({toRadius * std::sin(float(i) * part), length + toRadius * std::cos(float(i) * part)});
    along = length > 1e-5f ? along / length : vec3(0, 1, 0);
    vec3 x = std::abs(along.y) > .99f ? vec3(1, 0, 0) : glm::cross(along, vec3(0, 1, 0));
    x = glm::normalize(x - along * glm::dot(x, along));
    vec3 z = glm::cross(x, along);
    MeshData out;
    out.Add(Lathe(line, sides), mat4(glm::vec4(x, 0), glm::vec4(along, 0), glm::vec4(z, 0), glm::vec4(from, 1)));
    return out;
}

MeshData Slab(const std::vector<vec2>& outline, float height, float bevel, float taper) {
    Builder out;
    const uint32_t count = uint32_t(outline.size());
    vec2 middle(0);
    for (vec2 point : outline) middle += point / float(count);
    const float half = height / 2;
    for (int ring = 0; ring < 4; ++ring)
        for (uint32_t i = 0; i < count; ++i) {
            vec2 before = outline[i] - outline[(i + count - 1) % count], after = outline[(i + 1) % count] - outline[i];
            vec2 away = glm::normalize(vec2(before.y, -before.x)) + glm::normalize(vec2(after.y, -after.x));
            away = glm::length(away) < .01f ? glm::normalize(outline[i] - middle) : glm::normalize(away);
            if (glm::dot(away, outline[i] - middle) < 0) away = -away;
            bool isCap = ring == 0 || ring == 3, isTop = ring > 1;
            vec2 at = (outline[i] - away * (isCap ? bevel : 0)) * (isTop ? taper : 1.f);
            float y = (isTop ? 1.f : -1.f) * (isCap ? half : half - bevel);
            out.Put({at.x, y, at.y}, isCap ? vec3(0, isTop ? 1 : -1, 0) : vec3(away.x, 0, away.y));
        }
    for (uint32_t ring = 0; ring < 3; ++ring)
        for (uint32_t i = 0; i < count; ++i) {
            uint32_t a = ring * count + i, b = ring * count + (i + 1) % count;
            out.Triangle(a, b, b + count);
            out.Triangle(a, b + count, a + count);
        }
    for (uint32_t ring : {0u, 3u}) {
        float y = ring ? half : -half;
        uint32_t center = out.Put({middle.x, y, middle.y}, {0, y, 0});
        for (uint32_t i = 0; i < count; ++i) out.Triangle(center, ring * count + i, ring * count + (i + 1) % count);
    }
    return std::move(out.Made);
}

} // namespace engine::shapes
