#pragma once
#include "client/net/packets/service_records.h"
#include "engine/scene/object.h"

// A message in the lobby's chat: the own ones stand on the right.
namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace client {

class UIChatItemView : public engine::Component {
  public:
    engine::Ref<engine::Image> headImg, emojiImg;
    engine::Ref<engine::Text> nameText, msgText;
    int32_t defaultMsgWidth = 600; // the widest text

    void BindData(ChatMessage data, bool isSelf);
    float Height() const; // of the row, with what it shows now
};

} // namespace client
