#pragma once
#include <glm/vec4.hpp>

#include "engine/ui/graphic.h"

namespace engine {
struct Image;
}
namespace client {

// Tells the material of the image beside it how often its picture fits into the rectangle.
class TileHelper : public engine::Component {
  public:
    void SetMaterial();
    void OnEnable() override;
    void OnFrame() override { SetMaterial(); }

  private:
    engine::Ref<engine::Image> m_image;
    engine::MaterialPtr m_material;
    glm::vec4 m_imageSize{0};
};

} // namespace client
