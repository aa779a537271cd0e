#include "client/widgets/model_parts.h"

#include <algorithm>

#include "client/framework/engine_object_extend.h"
#include "client/widgets/widget_tools.h"
#include "engine/animation/animator.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/random.h"
#include "engine/scene/time.h"

namespace client {

using engine::Animator, engine::Object, engine::Which;

COMPONENT(ModelDelayTrigger, engine::Component, delayTime, node, animator)
COMPONENT(ModelShowTime, engine::Component, animatorTime)
COMPONENT(PlayerShow, engine::Component)
COMPONENT(PlayerIdleForceHide, engine::Component)
COMPONENT(ModelSetBool, engine::Component, defaultBoolName, isTrue, Set)
COMPONENT(ModelSetTrigger, engine::Component, defaultTriggerName, Set)
COMPONENT(ModelLocation, engine::Component, ratio, list, SetLocation)
COMPONENT(DisplayAnimatorItem, engine::Component, animator, das, RandomTrigger)

engine::ComponentTask<> ModelDelayTrigger::Init(bool useDelay) {
    if (useDelay && delayTime > 0) {
        SetShown(node, false);
        co_await common::Delay(delayTime);
    }
    SetShown(node, true);
}

void PlayerShow::Change(bool show) { SetShown(&Owner(), show); }
void PlayerShow::Change(Object& model, bool show) {
    for (PlayerShow* part : model.AllBelow<PlayerShow>(Which::All)) part->Change(show);
}
void PlayerIdleForceHide::Hide() { SetShown(&Owner(), false); }
void PlayerIdleForceHide::Hide(Object& model) {
    for (PlayerIdleForceHide* part : model.AllBelow<PlayerIdleForceHide>()) part->Hide();
}

static Animator* FirstEnabled(const Object& object) {
    for (Animator* animator : object.AllBelow<Animator>())
        if (animator->IsEnabled()) return animator;
    return nullptr;
}
void ModelSetBool::Set(const std::string& boolName) {
    if (Animator* found = FirstEnabled(Owner()))
        found->Set(engine::IdOfParameter(boolName.empty() ? defaultBoolName : boolName), isTrue);
}
void ModelSetTrigger::Set(const std::string& triggerName) {
    if (Animator* found = FirstEnabled(Owner()))
        found->Trigger(engine::IdOfParameter(triggerName.empty() ? defaultTriggerName : triggerName));
}

void ModelLocation::SetLocation(int32_t index) {
    if (index >= 0 && index < int32_t(list.size())) m_index = index;
}
void ModelLocation::OnFrame() {
    if (m_index < 0 || m_index >= int32_t(list.size())) return;
    const ModelLocationData& to = list[size_t(m_index)];
    const float part = std::clamp(engine::Time::Delta() * ratio, 0.f, 1.f);
    Object& object = Owner();
    object.Position += (to.position - object.Position) * part;
    object.SetAngles(object.Angles() + (to.eulerAngles - object.Angles()) * part);
    object.Scale += (to.scale - object.Scale) * part;
}

void DisplayAnimatorItem::OnAwake() {
    m_lastId = -1;
    for (size_t i = 0; i < das.size(); ++i) das[i].id = int32_t(i);
}
void DisplayAnimatorItem::OnFrame() {
    if (m_duration > 0) m_duration -= 1;
}
void DisplayAnimatorItem::RandomTrigger() {
    if (m_duration > 0) return;
    std::vector<const DisplayAnimatorTriggerData*> candidates;
    int32_t sum = 0;
    for (const DisplayAnimatorTriggerData& each : das)
        if (das.size() <= 1 || each.id != m_lastId) {
            candidates.push_back(&each);
            sum += each.weight;
        }
    if (candidates.empty()) return;
    const int32_t drawn = sum - 1 > 0 ? engine::Random::Range(0, sum - 1) : 0;
    const DisplayAnimatorTriggerData* chosen = candidates.back();
    int32_t total = 0;
    for (const auto* each : candidates)
        if ((total += each->weight) >= drawn) {
            chosen = each;
            break;
        }
    m_lastId = chosen->id;
    m_duration = chosen->duration;
    if (animator) animator->Trigger(engine::IdOfParameter(chosen->triggerName));
}

} // namespace client
