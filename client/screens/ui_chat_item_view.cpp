#include "client/screens/ui_chat_item_view.h"

#include <algorithm>

#include "client/framework/engine_object_extend.h"
#include "client/widgets/marks.h"
#include "engine/script/bind.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "engine/ui/utf8.h"

namespace client {

using namespace wire;
using glm::vec2;

COMPONENT(UIChatItemView, engine::Component, headImg, nameText, emojiImg, msgText, defaultMsgWidth, BindData, Height)
SCRIPT_RECORD(ChatMessage);

// Places a part at the left edge, or mirrored at the right one.
static void Place(engine::Component& part, bool isRight, float anchorY, float pivotY, vec2 position) {
    engine::Rect& rect = *part.Owner().Rect;
    const float side = isRight ? 1 : 0;
    rect.AnchorMin = rect.AnchorMax = {side, anchorY};
    rect.Pivot = {side, pivotY};
    rect.Position = {isRight ? -position.x : position.x, position.y};
}

void UIChatItemView::BindData(ChatMessage data, bool isSelf) {
    Place(*headImg, isSelf, 1, 0.5f, {10, -50});
    Place(*msgText, isSelf, 1, 1, {100, -50});
    Place(*emojiImg, isSelf, 0.5f, 0.5f, {10, 0});
    nameText->align = isSelf ? engine::Align::Right : engine::Align::Left;
    nameText->text = "Sender: " + std::to_string(data.SenderId);

    const bool isText = data.ContentType() == ChatContentType::Text;
    SetShown(emojiImg, !isText);
    SetShown(msgText, isText);
    if (!isText) return;
    // The length that this client can send: other clients may send more, which would take too long to lay out.
    constexpr int MaxCharacters = 120;
    const std::string words = data.ContentValue();
    size_t end = 0;
    for (int i = 0; i < MaxCharacters && end < words.size(); ++i) engine::NextCodePoint(words, end);
    msgText->text = words.substr(0, end);
    const auto widest = float(defaultMsgWidth);
    const float width = std::min(msgText->PreferredSize(widest).x, widest); // rows are reused for other messages
    msgText->Owner().Rect->SizeDelta = {width, msgText->PreferredHeight(width)};
}

float UIChatItemView::Height() const {
    constexpr float MinHeight = 64, Below = 8;
    if (!msgText->Owner().IsActive()) return MinHeight;
    const engine::Object& words = msgText->Owner();
    const float bottom = words.Rect->SizeDelta.y - words.Rect->Position.y;
    return std::max(MinHeight, bottom * words.Parent()->Scale.y + Below);
}

} // namespace client
