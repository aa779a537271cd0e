#include "client/widgets/ra_num.h"

#include <algorithm>
#include <cmath>

#include "client/framework/engine_object_extend.h"
#include "client/framework/logger_manager.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/money_text.h"
#include "engine/animation/tween.h"
#include "engine/reflect/register.h"
#include "engine/scene/maths.h"

namespace client {

COMPONENT(RANum, engine::Component, m_Time)
COMPONENT(RAFill, engine::Component)
COMPONENT(RAProgress, engine::Component, singleTime)

static constexpr float MinDuration = 0.1f;

template <class T>
static void AddUnique(std::vector<engine::Ref<T>>& list, T* each) {
    if (std::ranges::find(list, engine::Ref<T>(each)) == list.end()) list.push_back(each);
}

// --- Numbers

void RANum::Play(engine::Object& target, int32_t startNum, int32_t num, float time, Call callback) {
    GetOrAddComponent<RANum>(target).Play(startNum, num, time, std::move(callback));
}

void RANum::Play(int32_t startNum, int32_t num, float time, Call callback) {
    AddUnique(NumList, this);
    if (!m_text) m_text = Owner().Get<engine::Text>();
    if (!m_duvText) m_duvText = Owner().Get<DuvText>();
    if (!m_moneyText) m_moneyText = Owner().Get<MoneyText>();
    m_startNum = startNum;
    m_totalNum = num;
    m_isRolling = true;
    m_callback = std::move(callback);
    if (!m_text && !m_duvText && !m_moneyText) {
        LoggerManager::UError("RANum 不存在文本框：", Owner().Name);
        return CallBack(false);
    }
    engine::KillTweens(*this); // a new animation replaces the current one
    UpdateValue(startNum);
    const float seconds = std::max(time > 0 ? time : m_Time, MinDuration);
    engine::TweenValue(
        0, 1, seconds,
        [this, startNum, num](float part) { UpdateValue(startNum + int32_t(std::lround(double(num) * part))); })
        .EndWith(*this)
        .OnComplete([this] { CallBack(false); });
}

void RANum::UpdateValue(int32_t val) {
    if (m_moneyText)
        m_moneyText->SetValue(val);
    else if (m_duvText)
        m_duvText->SetArgs({val});
    else if (m_text)
        m_text->text = std::to_string(val);
}

void RANum::CallBack(bool isDestroy) {
    if (std::exchange(m_isRolling, false)) { // otherwise the text may already show another value
        engine::KillTweens(*this);
        UpdateValue(m_startNum + m_totalNum);
    }
    if (isDestroy) std::erase(NumList, this);
    if (auto callback = std::exchange(m_callback, nullptr)) callback();
}

// --- Bars

void RAFill::Play(engine::Object& target, float start, float num, float time, Call callback) {
    GetOrAddComponent<RAFill>(target).PlayAc(start, num, time, std::move(callback));
}

void RAFill::PlayAc(float start, float val, float time, Call callback) {
    AddUnique(FillList, this);
    if (!m_image) m_image = Owner().Get<engine::Image>();
    engine::KillTweens(*this);
    m_callCount = callback ? 1 : 0;
    m_callback = std::move(callback);
    m_totalVal = val;
    m_startVal = std::clamp(start, 0.f, 1.f);
    if (!m_image) {
        LoggerManager::UError("RAFill 不存在图片：", Owner().Name);
        return CallBack(false);
    }
    m_image->fillAmount = m_startVal;
    engine::TweenValue(m_startVal, m_startVal + m_totalVal, std::max(time, MinDuration),
                       [this](float value) {
                           if (m_image) m_image->fillAmount = std::clamp(value, 0.f, 1.f);
                       })
        .EndWith(*this)
        .OnComplete([this] { CallBack(false); });
}

void RAFill::CallBack(bool isDestroy) {
    if (m_image) m_image->fillAmount = std::clamp(m_startVal + m_totalVal, 0.f, 1.f);
    if (isDestroy) std::erase(FillList, this);
    if (m_callCount == 0) return;
    --m_callCount;
    if (auto callback = m_callback) callback();
}

// --- Values

static RAProgress& Of(engine::Object& target) { return GetOrAddComponent<RAProgress>(target); }
RAProgress& RAProgress::Init(engine::Object& target, float value) {
    Of(target).Init(value);
    return Of(target);
}
RAProgress& RAProgress::Play(engine::Object& target, float value) {
    Of(target).Play(value);
    return Of(target);
}
RAProgress& RAProgress::SetAc(engine::Object& target, Callback onUpdate, Callback onEnd) {
    Of(target).SetAc(std::move(onUpdate), std::move(onEnd));
    return Of(target);
}
RAProgress& RAProgress::PlayWithAc(engine::Object& target, float value, Callback onUpdate, Callback onEnd) {
    SetAc(target, std::move(onUpdate), std::move(onEnd));
    return Play(target, value);
}

void RAProgress::Init(float currVal) {
    m_currVal = m_targetVal = currVal;
    m_isPlaying = false;
}
void RAProgress::SetAc(Callback onUpdateAc, Callback onCompleteAc) {
    m_onUpdateAc = std::move(onUpdateAc);
    m_onCompleteAc = std::move(onCompleteAc);
}
void RAProgress::Play(float val) {
    m_targetVal += val;
    ToValue();
}

void RAProgress::ToValue() {
    if (m_isPlaying) return; // the target is checked again at the end of the current tween
    m_isPlaying = true;
    const float seconds = std::abs(m_targetVal - m_currVal) * singleTime;
    engine::TweenValue(m_currVal, m_targetVal, seconds,
                       [this](float value) {
                           m_currVal = value;
                           if (m_onUpdateAc) m_onUpdateAc(value);
                       })
        .EndWith(*this)
        .OnComplete([this] {
            m_isPlaying = false;
            if (!engine::IsSame(m_currVal, m_targetVal)) return ToValue();
            if (m_onCompleteAc) m_onCompleteAc(m_targetVal);
        });
}

} // namespace client
