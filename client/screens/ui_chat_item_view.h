#pragma once
#include "engine/scene/object.h"
#include "wire/service_records.h"

// A message in the lobby's chat: the own ones stand on the right.
namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace client {

using namespace wire;

class UIChatItemView : public engine::Component {
  public:
    engine::Ref<engine::Image> headImg, emojiImg;
    engine::Ref<engine::Text> nameText, msgText;
    int32_t defaultMsgWidth = 600; // the widest text

    void BindData(ChatMessage data, bool isSelf);
    float Height() const; // of the row, with what it shows now
};

} // namespace client
