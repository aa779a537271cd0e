#include "engine/render/flat_meshes.h"

#include "engine/render/graphics_device.h"

namespace engine {

const Mesh& Square() {
    static std::unique_ptr<Mesh> mesh;
    static int device = 0;
    if (device != GraphicsDevice::Current().Number()) {
        device = GraphicsDevice::Current().Number();
        MeshData square;
        for (glm::vec3 at : {glm::vec3(-1, -1, 0), glm::vec3(1, -1, 0), glm::vec3(1, 1, 0), glm::vec3(-1, 1, 0)})
            square.Vertices.push_back({at, {0, 0, 127}, 0, {255, 255, 255}, 0});
        square.Indices = {0, 1, 2, 0, 2, 3};
        mesh = std::make_unique<Mesh>(square);
    }
    return *mesh;
}

} // namespace engine
