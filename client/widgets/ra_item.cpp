#include "client/widgets/ra_item.h"

#include <algorithm>
#include <cmath>

#include "client/framework/engine_object_extend.h"
#include "client/widgets/ra_an.h"
#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"
#include "engine/scene/random.h"
#include "engine/scene/routines.h"
#include "engine/ui/rectangle.h"

namespace client {

using engine::Random::Range, glm::vec2;

COMPONENT(RAView, engine::Component, scale1, scale1Time, scale1EaseType, scale2, scale2Time, scale2EaseType, blastTime,
          blastEff)
COMPONENT(RAItem, engine::Component, minNum, maxNum, unitNum, minCreateTime, maxCreateTime, minRadius, maxRadius,
          scatterTime, scatterEaseType, isScatterScale, scatterScaleEaseType, minStopTime, maxStopTime, minMoveTime,
          maxMoveTime, moveEaseType)

// --- One icon

void RAView::Play(RAItem& item, float radius, float scatterTime, float stopTime, float moveTime, vec2 target,
                  Call callback) {
    SetShown(&Owner(), true);
    SetShown(blastEff, false);
    m_item = &item;
    m_callback = std::move(callback);
    const float x = Range(-radius, radius), y = std::sqrt(std::max(0.f, radius * radius - x * x));
    engine::KillTweens(Owner());
    engine::SetLocalPosition(Owner(), vec2(0));
    Owner().Scale = glm::vec3(item.isScatterScale ? 0 : 1);
    DoScatter({x, Range(0, 1000) < 500 ? -y : y}, scatterTime, stopTime, moveTime, target);
}

void RAView::DoScatter(vec2 point, float scatterTime, float stopTime, float moveTime, vec2 target) {
    if (m_item->isScatterScale)
        engine::TweenScale(Owner(), glm::vec3(1), scatterTime).Ease(m_item->scatterScaleEaseType);
    TweenLocalPosition(Owner(), point, scatterTime).Ease(m_item->scatterEaseType).OnComplete([=, this] {
        engine::CallLater(*this, stopTime, [=, this] { DoMove(target, moveTime); });
    });
}
void RAView::DoMove(vec2 target, float moveTime) {
    if (!m_item) return;
    TweenLocalPosition(Owner(), target, moveTime).Ease(m_item->moveEaseType).OnComplete([this] { DoScale1(); });
}
void RAView::DoScale1() {
    Owner().MoveToFront();
    if (scale1Time <= 0) return DoScale2();
    engine::TweenScale(Owner(), glm::vec3(scale1), scale1Time).Ease(scale1EaseType).OnComplete([this] { DoScale2(); });
}
void RAView::DoScale2() {
    if (scale2Time <= 0) return DoBlast();
    engine::TweenScale(Owner(), glm::vec3(scale2), scale2Time).Ease(scale2EaseType).OnComplete([this] { DoBlast(); });
}
void RAView::DoBlast() {
    if (!blastEff) return End();
    SetShown(blastEff, true);
    engine::CallLater(*this, blastTime, [this] { End(); });
}
void RAView::End() {
    if (auto callback = std::exchange(m_callback, nullptr)) callback();
    Hide();
}
void RAView::Hide() { SetShown(&Owner(), false); }
void RAView::OnDisable() { SetShown(blastEff, false); }

// --- All icons of an animation

RAView& RAItem::baseView() {
    if (!m_baseView) m_baseView = Owner().GetBelow<RAView>();
    if (!m_baseView) throw common::KeyNotFoundError("RAItem子节点没有RAView组件：" + Owner().Name);
    return *m_baseView;
}
engine::Object* RAItem::Flicker() {
    if (!m_flicker && !m_withoutFlicker) {
        RAAn* found = Owner().GetBelow<RAAn>();
        m_withoutFlicker = !found;
        if (found) m_flicker = &found->Owner();
    }
    return m_flicker.Get();
}
void RAItem::OnEnable() {
    baseView().Hide();
    UpdateFlicker(false, false);
}

int32_t RAItem::Num(int32_t value) const {
    return std::min(std::max(minNum, unitNum == 0 ? 0 : value / unitNum), maxNum);
}

void RAItem::Init(int32_t num) {
    engine::Object& original = baseView().Owner();
    while (int32_t(m_childList.size()) < num)
        m_childList.push_back(engine::Instantiate(original, original.Parent()).Get<RAView>());
    for (const auto& view : m_childList) view->Hide();
}

void RAItem::Play(int32_t val, glm::vec3 point, ItemCallback itemCallback, Call endCallback) {
    m_totalNum = Num(val);
    Init(m_totalNum);
    m_currIndex = 0;
    ++m_play;
    m_itemCallback = std::move(itemCallback);
    m_endCallback = std::move(endCallback);
    m_target = engine::ToLocal(Owner(), point);
    StartView(0);
}

void RAItem::StartView(size_t index) {
    if (int32_t(index) >= m_totalNum) return;
    engine::CallLater(*this, Range(minCreateTime, maxCreateTime), [this, index, play = m_play] {
        if (play != m_play || !m_childList[index]) return;
        const float radius = Range(minRadius, maxRadius), stop = Range(minStopTime, maxStopTime);
        const float move = Range(minMoveTime, maxMoveTime);
        m_childList[index]->Play(*this, radius, scatterTime, stop, move, m_target, [this] { Callback(); });
        StartView(index + 1);
    });
}

void RAItem::Callback() {
    const int32_t index = m_currIndex++;
    if (index >= m_totalNum) return;
    UpdateFlicker(true, true);
    if (auto callback = m_itemCallback) callback(index, m_totalNum);
    if (index + 1 < m_totalNum) return;
    m_itemCallback = nullptr;
    if (auto callback = std::exchange(m_endCallback, nullptr)) callback();
    UpdateFlicker(false, false);
}

void RAItem::UpdateFlicker(bool show, bool isPlay) {
    engine::Object* flicker = Flicker();
    if (!flicker) return;
    const bool hasChanged = flicker->IsActive() != show;
    if (hasChanged) flicker->SetActive(show);
    if (!show) return;
    if (hasChanged) engine::SetLocalPosition(*flicker, m_target);
    if (isPlay)
        RAAn::Play(*flicker, RAAnType::Change, false);
    else
        RAAn::Restore(*flicker);
}

void RAItem::Hide() {
    ++m_play;
    m_itemCallback = nullptr;
    m_endCallback = nullptr;
    UpdateFlicker(false, false);
    for (const auto& view : m_childList)
        if (view) view->Hide();
}

} // namespace client
