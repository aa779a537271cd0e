#include "engine/render/mesh.h"

#include <glm/gtc/matrix_inverse.hpp>

#include "engine/render/graphics_device.h"

namespace engine {
using glm::vec3;

void Vertex::SetNormal(vec3 normal) {
    // Rounded to nearest.
    for (int i = 0; i < 3; ++i) Normal[i] = int8_t(normal[i] * 127 + (normal[i] < 0 ? -.5f : .5f));
}

void MeshData::Add(const MeshData& other, const glm::mat4& place) {
    const size_t vertices = Vertices.size(), indices = Indices.size();
    Vertices.insert(Vertices.end(), other.Vertices.begin(), other.Vertices.end());
    Indices.insert(Indices.end(), other.Indices.begin(), other.Indices.end());
    const glm::mat3 normals = glm::inverseTranspose(glm::mat3(place));
    for (size_t i = vertices; i < Vertices.size(); ++i) {
        Vertex& vertex = Vertices[i];
        vertex.Pos = vec3(place * glm::vec4(vertex.Pos, 1));
        vertex.SetNormal(glm::normalize(normals * vec3(vertex.Normal[0], vertex.Normal[1], vertex.Normal[2])));
    }
    for (size_t i = indices; i < Indices.size(); ++i) Indices[i] += uint32_t(vertices);
    if (glm::determinant(glm::mat3(place)) < 0) // mirrored: reverses the winding order
        for (size_t i = indices; i < Indices.size(); i += 3) std::swap(Indices[i + 1], Indices[i + 2]);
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
        GraphicsDevice::Current().FreeMesh(Id); // otherwise it was freed with its device
}

} // namespace engine
