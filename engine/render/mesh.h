#pragma once
#include <cstdint>
#include <glm/mat4x4.hpp>
#include <glm/vec3.hpp>
#include <memory>
#include <vector>

// Triangle meshes, in memory and on the graphics device.
namespace engine {

struct Vertex {
    glm::vec3 Pos;
    int8_t Normal[3];
    uint8_t Joint; // index of the joint that it follows
    uint8_t Color[3];
    uint8_t Glow;                     // 255: fully self-illuminated
    void SetNormal(glm::vec3 normal); // must have length 1
};
struct MeshData {
    std::vector<Vertex> Vertices;
    std::vector<uint32_t> Indices; // clockwise front faces
    void Add(const MeshData& other, const glm::mat4& place);
};

class Mesh {
  public:
    explicit Mesh(const MeshData& data);
    // low: a version with fewer triangles (a lower level of detail, LOD), for shadows and for distances from lowFrom
    // on.
    Mesh(const MeshData& data, const MeshData& low, float lowFrom = 24);
    Mesh(const Mesh&) = delete;
    Mesh& operator=(const Mesh&) = delete;
    ~Mesh();

    const uint32_t Id; // on the graphics device
    const int Vertices, Triangles;
    glm::vec3 Center{0}; // of the bounding sphere
    float Radius = 0;
    std::unique_ptr<const Mesh> Low;
    float LowFrom = 0;

  private:
    const int m_device;
};

} // namespace engine
