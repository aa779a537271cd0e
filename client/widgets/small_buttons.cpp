#include <algorithm>
#include <cmath>

#include "client/framework/engine_object_extend.h"
#include "client/widgets/button_ex.h"
#include "client/widgets/cc_button.h"
#include "client/widgets/lock_button.h"
#include "client/widgets/of_button.h"
#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"

namespace client {

COMPONENT(ButtonEx, engine::Button)
COMPONENT(LockButton, engine::Component, greyImg, lockTime, isGrow, Lock)
COMPONENT(OfButton, engine::Component, onNode, offNode, SetValue, IsOn, AddListener, OnClick)
COMPONENT(CcButton, engine::Component, time, onPressEvent, onClickEvent, onLongPressEvent, onDragEvent, onReleaseEvent)

void ButtonEx::OnPointerClick(engine::Pointer& pointer) {
    Button::OnPointerClick(pointer);
    if (onPointerDownAction) onPointerDownAction(pointer);
}

// --- LockButton

void LockButton::OnAwake() { m_btn = Owner().Get<engine::Button>(); }

void LockButton::SetLocked(bool isLocked) {
    if (m_btn) {
        m_btn->interactable = !isLocked;
        m_btn->SetEnabled(!isLocked);
    }
    if (greyImg) SetShown(&greyImg->Owner(), isLocked);
}
void LockButton::Lock(float delay) {
    m_lockTime = m_totalTime = delay == 0 ? lockTime : delay;
    SetLocked(m_lockTime > 0);
}
void LockButton::OnFrame() {
    if (m_lockTime <= 0) return;
    m_lockTime = std::max(0.f, m_lockTime - engine::Time::Delta());
    const float left = m_lockTime / m_totalTime;
    if (greyImg) greyImg->fillAmount = isGrow ? 1 - left : left;
    if (m_lockTime == 0) SetLocked(false);
}

// --- OfButton

void OfButton::Init() {
    if (m_isInit) return;
    m_isInit = true;
    ShowState();
    m_btn = Owner().Get<engine::Button>();
    if (m_btn) m_btn->onClick.Handlers.Add([this] { OnClick(); }, this);
}
void OfButton::ShowState() {
    SetShown(onNode, m_isOn);
    SetShown(offNode, !m_isOn);
}
void OfButton::SetValue(bool isOn) {
    Init();
    if (m_isOn == isOn) return;
    m_isOn = isOn;
    ShowState();
    m_onValueChanged.Raise(isOn);
}
void OfButton::AddListener(std::function<void(bool)> action) { m_onValueChanged.Add(std::move(action)); }
void OfButton::OnDestroy() {
    if (m_btn) m_btn->onClick.Handlers.RemoveOwner(this);
    m_onValueChanged.Clear();
}

// --- CcButton

void CcButton::OnAwake() { m_size = engine::SizeOf(Owner()); }
void CcButton::Reset() {
    m_tempTime = -1;
    m_isLongPress = false;
}
void CcButton::OnFrame() {
    if (m_tempTime < 0) return;
    m_tempTime += engine::Time::Delta();
    if (m_tempTime < time || m_isLongPress) return;
    m_isLongPress = true;
    onLongPressEvent.Raise();
}
void CcButton::OnPointerDown(engine::Pointer&) {
    m_tempTime = 0;
    m_isLongPress = false;
    onPressEvent.Raise();
}
void CcButton::OnDrag(engine::Pointer&) { onDragEvent.Raise(); }
void CcButton::OnPointerUp(engine::Pointer& pointer) {
    const glm::vec2 at = glm::abs(pointer.In(Owner()));
    const bool isLong = m_isLongPress, isOutside = at.x > m_size.x / 2 || at.y > m_size.y / 2;
    Reset();
    onClickEvent.Raise();
    onReleaseEvent.Raise(isLong, isOutside);
}

} // namespace client
