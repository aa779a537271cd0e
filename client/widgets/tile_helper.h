#pragma once
#include <glm/vec4.hpp>

#include "client/widgets/image_material.h"

namespace client {

// Tiles the sprite of the image on the same object instead of stretching it. The number of tiles follows the
// rectangle's size.
class TileHelper : public engine::Component {
  public:
    // Used if the image has no material.
    static constexpr const char* MaterialPath = "Assets/Packages/Shaders/UI/UI_Tile.mat";

    void SetMaterial();
    void OnEnable() override;
    void OnFrame() override { SetMaterial(); }
    void OnDestroy() override;

  private:
    engine::Ref<engine::Image> m_image;
    ImageMaterial m_own;            // used if the image has no material
    engine::MaterialPtr m_material; // the one in use
    glm::vec4 m_imageSize{0};
};

} // namespace client
