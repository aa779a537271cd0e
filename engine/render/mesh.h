#pragma once
#include <cstdint>
#include <glm/mat4x4.hpp>
#include <glm/vec3.hpp>
#include <memory>
#include <vector>

// Triangles, as data and as the device keeps them.
namespace engine {

struct Vertex {
    glm::vec3 Pos;
    int8_t Normal[3];
    uint8_t Joint; // which of the model's joints it follows
    uint8_t Color[3];
    uint8_t Glow;                     // 255: its colour shines by itself
    void SetNormal(glm::vec3 normal); // of length 1
};
struct MeshData {
    std::vector<Vertex> Vertices;
    std::vector<uint32_t> Indices; // clockwise seen from outside
    void Add(const MeshData& other, const glm::mat4& place);
};

class Mesh {
  public:
    explicit Mesh(const MeshData& data);
    // Low: the same with fewer triangles, for shadows and from this distance on.
    Mesh(const MeshData& data, const MeshData& low, float lowFrom = 24);
    Mesh(const Mesh&) = delete;
    Mesh& operator=(const Mesh&) = delete;
    ~Mesh();

    const uint32_t Id; // the device's
    const int Vertices, Triangles;
    glm::vec3 Center{0}; // of the sphere that holds it
    float Radius = 0;
    std::unique_ptr<const Mesh> Low;
    float LowFrom = 0;

  private:
    const int m_device;
};

} // namespace engine
