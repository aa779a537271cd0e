#pragma once
#include <glm/vec4.hpp>

#include "client/widgets/image_material.h"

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
    ImageMaterial m_own;            // used where the image has none
    engine::MaterialPtr m_material; // the image's
    glm::vec4 m_imageSize{0};
};

} // namespace client
