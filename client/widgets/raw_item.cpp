#include "client/widgets/raw_item.h"

#include "client/effects/render_texture_inst.h"
#include "client/widgets/duv_input_text.h"
#include "engine/reflect/register.h"
#include "engine/render/camera.h"
#include "engine/ui/image.h"

namespace client {

COMPONENT(DuvInputText, engine::InputField)
COMPONENT(RawItem, engine::Component)

void RawItem::Init() {
    if (m_isInit) return;
    m_isInit = true;
    m_image = Owner().Get<engine::RawImage>();
    m_inst = Owner().Get<RenderTextureInst>();
}

void RawItem::SetCamera(engine::Object* target) {
    Init();
    if (engine::Object* found = target ? target->Find("Camera") : nullptr; found && m_inst)
        m_inst->SetRenderCamera(found->Get<engine::Camera>());
}

engine::Object* RawItem::SetCamera(engine::Object* obj, engine::Object* target) {
    RawItem* item = obj ? obj->GetBelow<RawItem>() : nullptr;
    if (!item) return nullptr;
    item->SetCamera(target);
    return &item->Owner();
}

} // namespace client
