#include "client/widgets/screen_fit.h"

#include <algorithm>

#include "client/effects/main_camera_control.h"
#include "client/framework/ui_manager.h"
#include "client/widgets/duv_layout.h"
#include "client/widgets/head_follower.h"
#include "client/widgets/image_text_ui_adapter.h"
#include "client/widgets/mask_for_canvas.h"
#include "client/widgets/plain_fields.h"
#include "engine/reflect/register.h"
#include "engine/scene/maths.h"
#include "engine/scene/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/input_field.h"
#include "engine/ui/mask.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text.h"

namespace client {

using glm::vec2;

COMPONENT(UIAdaptImg, engine::Component)
COMPONENT(UIAdaptNode, engine::Component, offset, UpdateOffset)
COMPONENT(BackgroundUIAdapter, engine::Component)
COMPONENT(ScreenPercentage, engine::Component, percentage, offset)
COMPONENT(UIAdaptWidth, engine::Component)
COMPONENT(DUVContentSizeFitter, engine::ContentFit, UpdateContentSize)
COMPONENT(DuvHorizontalLayoutGroup, engine::Stack, UpdateLayout)
COMPONENT(ImageTextUIAdapter, engine::Component, image, text, textMaxWidth, textMinWidth, textDefaultHeight,
          imageLeftAndRightPadding, imageTopAndBottomPadding, UpdateTextAndImageAdapter)
COMPONENT(MaskForCanvas, engine::Graphic, masks)
COMPONENT(HeadFollower, engine::Component)
COMPONENT(Rotate, engine::Component)
COMPONENT(ScoutTest, engine::Component, id, radius, duration, interval, keyName, count, includeInvisible, points)
COMPONENT(InputFieldCursorBlink, engine::Component, inputField, node)
COMPONENT(UISelectAnimationController, engine::Component)
COMPONENT(UISelectAnimationItem, engine::Component)

// --- Fitting the screen

void UIAdaptImg::OnEnable() {
    if (!Owner().Rect) return;
    const vec2 around = MainCameraControl::Instance ? MainCameraControl::UISize() : engine::Screen::Size();
    const vec2 size = engine::SizeOf(Owner());
    if (size.x > 0 && size.y > 0) Owner().Scale = glm::vec3(std::max(around.x / size.x, around.y / size.y));
}

void UIAdaptNode::OnAwake() {
    if (!Owner().Rect) return;
    m_baseMin = Owner().Rect->AnchorMin.x;
    m_baseMax = Owner().Rect->AnchorMax.x;
    UpdateOffset();
}
void UIAdaptNode::UpdateOffset() {
    if (!Owner().Rect) return;
    const glm::vec4 safe = engine::Screen::SafeArea();
    const float inset = safe.z > 0 ? 0.5f * safe.x / safe.z : 0;
    const bool isLeft = engine::Screen::IsLandscapeLeft();
    Owner().Rect->AnchorMin.x = m_baseMin + (isLeft ? inset : 0) + offset;
    Owner().Rect->AnchorMax.x = m_baseMax - (isLeft ? 0 : inset) - offset;
}

void BackgroundUIAdapter::OnStart() {
    auto* image = Owner().Get<engine::Image>();
    if (!image || !Owner().Rect) return;
    const vec2 size = engine::SizeOf(Owner());
    const float width = UIManager::Instance().GetUIRootWidth();
    if (width <= size.x || size.x <= 0) return image->SetNativeSize();
    engine::SetWidth(Owner(), width);
    engine::SetHeight(Owner(), size.y * width / size.x);
}

void ScreenPercentage::OnStart() {
    if (Owner().Rect) engine::SetWidth(Owner(), offset + UIManager::Instance().GetUIRootWidth() * percentage);
}

void UIAdaptWidth::UpdateWidth() {
    const engine::Object* parent = Owner().Parent();
    if (!m_isStarted || !Owner().Rect || !parent || !parent->Rect) return;
    const float width = parent->Rect->Size.x; // from the last layout
    if (width > 0 && !engine::IsSame(Owner().Rect->Size.x, width)) engine::SetWidth(Owner(), width);
}

// --- Fitting the contents

void DUVContentSizeFitter::UpdateContentSize() { engine::LayOut(Owner()); }
void DuvHorizontalLayoutGroup::UpdateLayout() { engine::LayOut(Owner()); }

void ImageTextUIAdapter::UpdateTextAndImageAdapter() {
    if (!text) return;
    constexpr float NoLimit = 1e5f;
    const float wish = text->PreferredSize(NoLimit).x;
    vec2 box(std::clamp(wish, textMinWidth, textMaxWidth), textDefaultHeight);
    if (wish > textMaxWidth) box.y = std::max(text->PreferredHeight(textMaxWidth), textDefaultHeight);
    engine::SetWidth(text->Owner(), box.x);
    engine::SetHeight(text->Owner(), box.y);
    if (!image) return;
    engine::SetWidth(image->Owner(), box.x + 2 * imageLeftAndRightPadding);
    engine::SetHeight(image->Owner(), box.y + 2 * imageTopAndBottomPadding);
}

void MaskForCanvas::Below(engine::DrawState& state) {
    for (const auto& mask : masks)
        if (mask) state.Mask = engine::Intersect(state.Mask, mask->Area());
}

// --- Moving elements

static bool FillsSideways(const engine::Image& image) {
    return image.fillMethod == engine::Fill::Right || image.fillMethod == engine::Fill::Left;
}
void HeadFollower::OnAwake() {
    m_targetImage = Owner().Parent() ? Owner().Parent()->Get<engine::Image>() : nullptr;
    if (!m_targetImage || !FillsSideways(*m_targetImage)) return;
    const float side = m_targetImage->fillMethod == engine::Fill::Right ? 0 : 1;
    Owner().Rect->AnchorMin = Owner().Rect->AnchorMax = {side, 0.5f};
}
void HeadFollower::OnLateFrame() {
    if (!m_targetImage || !FillsSideways(*m_targetImage)) return;
    const float width = m_targetImage->Area().Size.x * std::clamp(m_targetImage->fillAmount, 0.f, 1.f);
    Owner().Rect->Position = {m_targetImage->fillMethod == engine::Fill::Right ? width : -width, 0};
}

void Rotate::OnStart() {
    const glm::vec3 angles = Owner().Angles();
    m_x = angles.x;
    m_y = angles.y;
    m_z = angles.z;
}
void Rotate::OnFrame() {
    constexpr float Speed = 100; // degrees per second
    m_y += engine::Time::Delta() * Speed;
    Owner().SetAngles({m_x, m_y, m_z});
}

} // namespace client
