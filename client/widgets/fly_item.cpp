#include "client/widgets/fly_item.h"

#include <algorithm>

#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"
#include "engine/scene/routines.h"
#include "engine/ui/group.h"
#include "engine/ui/rectangle.h"

namespace client {

COMPONENT(FlyItem, engine::Component, duration, delay, endDelay, curve, OnAnPlayEnd)
COMPONENT(FlyCoinController, FlyItem)

static void SetAlpha(const engine::Object& object, float alpha) {
    if (auto* group = object.Get<engine::Group>()) group->alpha = alpha;
}

void FlyItem::OnAwake() {
    for (engine::Object* each : Owner().AllObjects())
        if (each != &Owner() && each->IsActiveInScene()) m_childList.push_back(each);
}

void FlyItem::Play(glm::vec3 target, Call firstCallback, Call callback) {
    Play(target, duration, std::move(firstCallback), std::move(callback), delay, endDelay);
}
void FlyItem::Play(glm::vec3 target, float seconds, Call firstCallback, Call callback, int32_t gap, int32_t endGap) {
    m_duration = seconds;
    m_delay = gap;
    m_endDelay = endGap;
    m_targetPoint = engine::ToLocal(Owner(), target);
    m_firstCallback = std::move(firstCallback);
    m_callback = std::move(callback);
    SetAlpha(Owner(), 1);
    auto* an = Owner().Get<engine::Animation>();
    if (!an) return OnAnPlayEnd();
    an->Rewind();
    if (!an->Play()) OnAnPlayEnd(); // without a clip, the children fly at once
}

void FlyItem::OnAnPlayEnd() {
    m_targetList = m_childList;
    std::erase(m_targetList, nullptr);
    auto distance = [this](const engine::Ref<engine::Object>& child) {
        return glm::distance(engine::LocalPosition(*child), m_targetPoint);
    };
    std::ranges::stable_sort(m_targetList, {}, distance);
    StartFlight(0);
}

void FlyItem::StartFlight(size_t index) {
    if (index >= m_targetList.size()) return;
    const bool isLast = index + 1 == m_targetList.size();
    if (engine::Object* child = m_targetList[index].Get())
        TweenLocalPosition(*child, m_targetPoint, m_duration)
            .Ease(curve)
            .OnComplete([self = engine::Ref<FlyItem>(this), index, isLast] {
                if (!self) return;
                if (isLast)
                    self->EndInvoke();
                else if (index == 0)
                    self->FirstInvoke();
            });
    if (isLast) return;
    if (m_delay < 1) return StartFlight(index + 1);
    engine::CallLater(*this, float(m_delay) / 1000, [this, index] { StartFlight(index + 1); });
}

void FlyItem::FirstInvoke() {
    if (auto callback = std::exchange(m_firstCallback, nullptr)) callback();
}
void FlyItem::EndInvoke() {
    SetAlpha(Owner(), 0);
    auto tell = [this] {
        Call callback = m_callback;
        if (!KeepsCallback()) m_callback = nullptr;
        if (callback) callback();
    };
    if (m_endDelay > 0)
        engine::CallLater(*this, float(m_endDelay) / 1000, tell);
    else
        tell();
}

} // namespace client
