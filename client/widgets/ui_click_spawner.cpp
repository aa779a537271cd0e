#include "client/widgets/ui_click_spawner.h"

#include "client/effects/ui_camera_control.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_event.h"
#include "client/framework/time_utils.h"
#include "client/widgets/widget_tools.h"
#include "engine/app/input.h"
#include "engine/reflect/register.h"
#include "engine/render/camera.h"
#include "engine/scene/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/rectangle.h"

namespace client {

COMPONENT(UIClickSpawner, engine::Component, OpenClick, SetOpenClick)
COMPONENT(UIClickEffectItem, engine::Component, showTime, node1, node2)
COMPONENT(UIClickSpawnerControl, engine::Component, baseItem, toucheInterval, SetToucheInterval)

static constexpr const char* TouchEvent = "UIClickSpawner_OnTouch";
static constexpr int MaxKept = 30;

void UIClickSpawner::UpdatePoint() {
    if (!s_openClick) return;
    for (const engine::Press& press : engine::Input::Presses()) {
        if (press.Phase != engine::PressPhase::Began) continue;
        const common::Value::Vector screen{press.At.x * float(engine::Screen::Width()),
                                           (1 - press.At.y) * float(engine::Screen::Height()), 0};
        return GameEvent::DispatchEvent(TouchEvent, {screen});
    }
}

// --- A single effect

void UIClickEffectItem::Show(std::function<void()> callback) {
    m_callback = std::move(callback);
    m_showTime = showTime;
    const bool isFlat = !UICameraControl::Instance || UICameraControl::UiCamera().orthographic;
    SetShown(node1, isFlat);
    SetShown(node2, !isFlat);
    Owner().SetActive(true);
}
void UIClickEffectItem::Hide() {
    m_callback = nullptr;
    m_showTime = -1;
    Owner().SetActive(false);
}
void UIClickEffectItem::OnFrame() {
    if (m_showTime < 0) return;
    if (m_showTime > 0) m_showTime -= engine::Time::Delta();
    if (m_showTime > 0) return;
    if (auto callback = m_callback) callback();
    Hide();
}

// --- Spawner

void UIClickSpawnerControl::OnAwake() {
    m_interval = int32_t(toucheInterval * 1000);
    GameEvent::RegEvent(TouchEvent, this, [this](const GameEvent::Args& args) {
        const auto screen = args.at(0).As<common::Value::Vector>();
        OnClickSpawner({screen.X, screen.Y});
    });
}
void UIClickSpawnerControl::OnDestroy() { GameEvent::UnRegAllEvent(this); }

void UIClickSpawnerControl::SetToucheInterval(float interval) {
    if (interval > 0) m_interval = int32_t(interval * 1000);
}

common::ObjectPool<UIClickSpawnerControl::Item>& UIClickSpawnerControl::Pool() {
    if (!m_infoPool)
        m_infoPool = std::make_unique<common::ObjectPool<Item>>(
            MaxKept, [this] { return CreateObj(); }, [this](Item item) { DestroyObj(item); });
    return *m_infoPool;
}
UIClickSpawnerControl::Item UIClickSpawnerControl::CreateObj() {
    return engine::Instantiate(baseItem->Owner(), &Owner()).Get<UIClickEffectItem>();
}
void UIClickSpawnerControl::DestroyObj(Item obj) {
    if (obj) obj->Owner().Destroy();
}
UIClickSpawnerControl::Item UIClickSpawnerControl::GetObj() { return Pool().Get(); }
void UIClickSpawnerControl::RecycleInfo(Item obj) {
    if (!obj) return;
    obj->Hide();
    Pool().Recycle(obj);
}

void UIClickSpawnerControl::OnClickSpawner(glm::vec2 screen) {
    const int64_t now = TimeUtils::PassedTime();
    if (now - m_lastTouchTime < m_interval) return;
    m_lastTouchTime = now;
    Item item = GetObj();
    if (!item) return;
    engine::SetLocalPosition(item->Owner(), engine::ScreenToLocal(Owner(), screen));
    item->Show([this, item] { RecycleInfo(item); });
}

} // namespace client
