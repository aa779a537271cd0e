#include "client/widgets/ui_head.h"

#include "client/framework/engine_object_extend.h"
#include "client/tables/item_config.h"
#include "client/widgets/duv_button.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"

namespace client {

COMPONENT(UIHead, engine::Component, headImage, frameImage, btn, InitHead, UpdateImg, OnClick)

void UIHead::InitHead(std::function<void()> clickAc) {
    m_clickAc = std::move(clickAc);
    if (btn) btn->SetForbidden(!m_clickAc);
}
void UIHead::OnClick() {
    if (auto action = m_clickAc) action();
}

void UIHead::UpdateImg(int32_t headId, int32_t frameId) {
    if (headId != m_headId) {
        m_headId = headId;
        if (headImage) SetSprite(*headImage, ItemConfig::GetSprite(headId, ItemSpriteType::Info));
    }
    if (frameId == m_frameId) return;
    m_frameId = frameId;
    if (!frameImage) return;
    SetShown(&frameImage->Owner(), frameId != 0);
    if (frameId != 0) SetSprite(*frameImage, ItemConfig::GetSprite(frameId, ItemSpriteType::Info));
}

} // namespace client
