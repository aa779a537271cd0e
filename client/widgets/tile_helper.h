#pragma once
#include <glm/vec4.hpp>

#include "engine/ui/graphic.h"

namespace engine {
struct Image;
}
namespace client {

// The picture of the image beside it repeats itself instead of stretching: the material is told how often it fits into
// the rectangle.
class TileHelper : public engine::Component {
  public:
    static constexpr const char* MaterialPath = "Assets/Packages/Shaders/UI/UI_Tile.mat"; // unless the image has one

    void SetMaterial();
    void OnEnable() override;
    void OnFrame() override { SetMaterial(); }
    void OnDestroy() override;

  private:
    engine::Ref<engine::Image> m_image;
    engine::MaterialPtr m_material;
    glm::vec4 m_imageSize{0};
};

} // namespace client
