#pragma once
#include "engine/scene/object.h"
#include "wire/service_records.h"

// A message in the lobby's chat; the player's own messages are on the right.
namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace client {

class UIChatItemView : public engine::Component {
  public:
    engine::Ref<engine::Image> headImg, emojiImg;
    engine::Ref<engine::Text> nameText, msgText;
    int32_t defaultMsgWidth = 600; // maximum width of the text

    void BindData(wire::ChatMessage data, bool isSelf);
    float Height() const; // of the row, with its current content
};

} // namespace client
