#include "client/views/model_views.h"

#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/material.h"
#include "engine/scene/maths.h"
#include "engine/scene/time.h"

namespace client {

COMPONENT(ModelSkinView, Component, render, type, materials, colors)
COMPONENT(ModelDelayShow, Component, delayTime, delayNode)
COMPONENT(ModelLockDirection, Component, direction)

void ModelSkinView::UpdateData(int32_t level) {
    if (level <= 0 || level == m_level) return;
    m_level = level;
    if (!render) render = Owner().Get<Renderer>();
    if (!render) return;
    const size_t at = size_t(level) - 1;
    if (type == ModelSkinType::Color && at < colors.size()) {
        if (auto* model = dynamic_cast<ModelRenderer*>(render.Get())) model->outline = colors[at];
    } else if (type == ModelSkinType::Material && at < materials.size()) {
        render->materials = {materials[at]};
    }
}
void ModelSkinView::Update(Object& model, int32_t level) {
    for (ModelSkinView* each : model.AllBelow<ModelSkinView>(Which::All)) each->UpdateData(level);
}

void ModelDelayShow::OnEnable() {
    m_currTime = 0;
    if (delayNode) delayNode->SetActive(false);
}
void ModelDelayShow::OnFrame() {
    if (!delayNode || delayNode->IsActive()) return;
    m_currTime += Time::Delta();
    if (m_currTime >= delayTime) delayNode->SetActive(true);
}

void ModelLockDirection::OnFrame() { Owner().SetWorldRotation(FromAngles(direction)); }

} // namespace client
