#pragma once
#include "engine/scene/component.h"

namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace client {

// Resizes a speech bubble to fit its text: first its width up to a limit, then its height.
class ImageTextUIAdapter : public engine::Component {
  public:
    engine::Ref<engine::Image> image; // the bubble
    engine::Ref<engine::Text> text;
    float textMaxWidth = 360, textMinWidth = 180, textDefaultHeight = 80;
    float imageLeftAndRightPadding = 8, imageTopAndBottomPadding = 6; // on each side

    void UpdateTextAndImageAdapter();
};

} // namespace client
