#pragma once
#include "engine/scene/component.h"

namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace client {

// Makes a bubble fit its words: it widens up to a limit, then it grows downwards.
class ImageTextUIAdapter : public engine::Component {
  public:
    engine::Ref<engine::Image> image; // the bubble around the text
    engine::Ref<engine::Text> text;
    float textMaxWidth = 360, textMinWidth = 180, textDefaultHeight = 80;
    float imageLeftAndRightPadding = 8, imageTopAndBottomPadding = 6; // on each side

    void UpdateTextAndImageAdapter();
};

} // namespace client
