#include "engine/render/mesh.h"

#include <cmath>
#include <glm/gtc/matrix_inverse.hpp>

#include "engine/render/graphics_device.h"

namespace engine {
using glm::vec3;

void MeshData::Add(const MeshData& other, const glm::mat4& place) {
    const uint32_t first = uint32_t(Vertices.size());
    const glm::mat3 normals = glm::inverseTranspose(glm::mat3(place));
    Vertices.reserve(Vertices.size() + other.Vertices.size());
    for (Vertex vertex : other.Vertices) {
        vertex.Pos = vec3(place * glm::vec4(vertex.Pos, 1));
        vec3 normal = glm::normalize(normals * vec3(vertex.Normal[0], vertex.Normal[1], vertex.Normal[2]));
        for (int i = 0; i < 3; ++i) vertex.Normal[i] = int8_t(std::lround(normal[i] * 127));
        Vertices.push_back(vertex);
    }
    const bool isMirrored = glm::determinant(glm::mat3(place)) < 0;
    for (size_t i = 0; i < other.Indices.size(); i += 3) {
        Indices.push_back(first + other.Indices[i]);
        Indices.push_back(first + other.Indices[i + (isMirrored ? 2 : 1)]);
        Indices.push_back(first + other.Indices[i + (isMirrored ? 1 : 2)]);
    }
}

Mesh::Mesh(const MeshData& data)
    : Id(GraphicsDevice::Current().AddMesh(data)),
      Vertices(int(data.Vertices.size())),
      Triangles(int(data.Indices.size() / 3)),
      m_device(GraphicsDevice::Current().Number()) {
    if (data.Vertices.empty()) return;
    vec3 low(1e9f), high(-1e9f);
    for (const Vertex& vertex : data.Vertices) {
        low = glm::min(low, vertex.Pos);
        high = glm::max(high, vertex.Pos);
    }
    Center = (low + high) / 2.f;
    Radius = glm::length(high - low) / 2;
}
Mesh::Mesh(const MeshData& data, const MeshData& low, float lowFrom) : Mesh(data) {
    Low = std::make_unique<Mesh>(low);
    LowFrom = lowFrom;
}
Mesh::~Mesh() {
    if (GraphicsDevice::Current().Number() == m_device)
        GraphicsDevice::Current().FreeMesh(Id); // else it went with its device
}

} // namespace engine
