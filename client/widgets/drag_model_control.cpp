#include "client/widgets/drag_model_control.h"

#include <algorithm>
#include <cmath>

#include "client/framework/engine_object_extend.h"
#include "client/framework/time_utils.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/skin_asset_config.h"
#include "client/widgets/model_parts.h"
#include "client/widgets/widget_tools.h"
#include "engine/animation/animator.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/maths.h"
#include "engine/scene/random.h"
#include "engine/scene/routines.h"
#include "engine/scene/time.h"
#include "engine/ui/rectangle.h"

namespace client {

using engine::Animator, engine::Object;

COMPONENT(DragModelControl, engine::Component, isCanDrag, modelRotationNode, modelContent, delayTime, speed, _lightNode,
          clickMaxDis, onClick, HideModel, SetRotationNode, ShowLight, InitTime)

static constexpr const char* MidParts[] = {"PAOtai00"};
static constexpr const char* LateParts[] = {"Bone002", "Bip001", "football"}; // hidden 1.5 s after MidParts

void DragModelControl::OnAwake() {
    m_radius = engine::SizeOf(Owner()).x / 2;
    isDown = false;
}
void DragModelControl::OnDestroy() {
    HideModel();
    onClick.Handlers.Clear();
}
void DragModelControl::HideModel() {
    ++m_request;
    m_lastRoleId = -1;
    m_currTime = 0;
    if (m_model) m_model->Destroy();
    m_model = nullptr;
}
void DragModelControl::SetRotationNode(Object* rotationNode, Object* content, Object*) {
    modelRotationNode = rotationNode;
    modelContent = content;
}
void DragModelControl::ShowLight(bool isShow) { SetShown(_lightNode, isShow); }

// --- The model

int DragModelControl::ResetModel(int32_t roleId, int32_t skinId) {
    m_lastRoleId = roleId;
    m_lastSkinId = skinId;
    if (modelRotationNode) modelRotationNode->SetAngles(glm::vec3(0));
    m_lastAngles = glm::vec3(0);
    if (m_model) m_model->Destroy();
    m_model = nullptr;
    return ++m_request;
}

engine::ComponentTask<int32_t> DragModelControl::UpdateModel(int32_t roleId, int32_t skinId, bool isShow,
                                                             bool useDelay) {
    if (roleId != m_lastRoleId || skinId != m_lastSkinId) {
        const int request = ResetModel(roleId, skinId);
        Object* made = skinId != 0 ? SkinAssetConfig::Instance().GetSkinModel(skinId, modelContent.Get())
                                   : co_await AvatarAssetConfig::GetDisplayModel(roleId, modelContent.Get());
        if (request != m_request) { // another model was requested in the meantime
            if (made) made->Destroy();
            co_return 0;
        }
        m_model = made;
    }
    if (!m_model) co_return 0;
    co_return co_await ShowModel(isShow, true, useDelay);
}

engine::ComponentTask<int32_t> DragModelControl::UpdateSpecialModel(ModelAsset assetRef, bool isShow,
                                                                    bool setDamageCircle, bool useDelay) {
    constexpr int32_t Any = 99999;
    const int32_t roleId = engine::Random::Range(0, Any), skinId = engine::Random::Range(0, Any);
    if (roleId == m_lastRoleId && skinId == m_lastSkinId) co_return 0;
    const int request = ResetModel(roleId, skinId);
    Object* made = co_await BattleAssetConfig::GetModelAsync(assetRef, modelContent.Get(), false);
    if (request != m_request) {
        if (made) made->Destroy();
        co_return 0;
    }
    m_model = made;
    if (!m_model) co_return 0;
    if (setDamageCircle) AvatarAssetConfig::SetDamageCircle(m_model.Get());
    co_return co_await ShowModel(isShow, false, useDelay);
}

Animator* DragModelControl::FindAnimator() const {
    if (auto* trigger = m_model->GetBelow<ModelDelayTrigger>()) return trigger->animator.Get();
    return m_model->Children().empty() ? nullptr : m_model->Children()[0]->Get<Animator>();
}

engine::ComponentTask<int32_t> DragModelControl::ShowModel(bool isShow, bool isHero, bool useDelay) {
    m_isShow = isShow;
    m_model->Position = glm::vec3(0);
    engine::Ref<Animator> animator = FindAnimator();
    if (!animator) co_return 0;
    if (auto* trigger = m_model->GetBelow<ModelDelayTrigger>()) co_await trigger->Init(useDelay);
    if (!animator || !m_model) co_return 0; // the model was replaced in the meantime
    const int32_t seconds = GetShowDuration(animator.Get());
    if (isShow || isHero) animator->Trigger(engine::IdOfParameter(isShow ? "Show" : "Idle"));
    if (isHero) PlayerShow::Change(*m_model, isShow);
    const auto* lock = animator->Owner().Get<ModelShowTime>();
    const float locked = !isShow ? 0 : lock ? lock->animatorTime : engine::Time::Delta() * float(seconds);
    m_canDragTick = TimeUtils::PassedTime() + int64_t(locked * 1000);
    TriggerModelEffect(isShow);
    co_return seconds;
}

int32_t DragModelControl::GetShowDuration(Animator* animator) {
    constexpr int32_t DefaultSeconds = 5;
    if (!animator) return 0;
    for (const engine::ClipRef& clip : animator->Clips())
        if (clip && clip->name.find("show") != std::string::npos) return int32_t(std::ceil(clip->length));
    return DefaultSeconds;
}

engine::ComponentTask<> DragModelControl::TriggerModelEffect(bool isShow) {
    if (!m_model) co_return;
    Object* body = m_model->Children().empty() ? nullptr : m_model->Children()[0];
    const int32_t seconds = GetShowDuration(body ? body->Get<Animator>() : nullptr);
    auto find = [this](const auto& names) {
        std::vector<engine::Ref<Object>> parts;
        for (const char* name : names) parts.emplace_back(FindChild(m_model.Get(), name, true));
        return parts;
    };
    const std::vector<engine::Ref<Object>> mid = find(MidParts), late = find(LateParts);
    for (const auto& parts : {mid, late})
        for (const auto& part : parts) SetShown(part, isShow);
    if (!isShow) co_return;
    constexpr int32_t Gap = 1500; // delay between hiding both lists of parts, in ms
    if (const int32_t wait = seconds * 1000 - Gap; wait > 0) co_await common::Delay(wait);
    for (const auto& part : mid) SetShown(part, false);
    co_await common::Delay(Gap);
    for (const auto& part : late) SetShown(part, false);
    m_isShow = false;
}

// --- Dragging

void DragModelControl::OnPointerDown(engine::Pointer& pointer) {
    if (!isCanDrag || TimeUtils::PassedTime() < m_canDragTick) return;
    m_downPos = m_lastV2 = pointer.In(Owner());
    isDown = true;
    m_dis = 0;
}
void DragModelControl::OnDrag(engine::Pointer& pointer) {
    if (!isDown) return;
    const glm::vec2 at = pointer.In(Owner());
    if (m_radius > 0) axis = (at - m_downPos) / m_radius;
    m_dis += glm::distance(m_lastV2, at);
    m_lastV2 = at;
}
void DragModelControl::OnPointerUp(engine::Pointer&) {
    if (!std::exchange(isDown, false)) return; // the press was ignored
    axis = glm::vec2(0);
    if (m_dis < clickMaxDis) onClick.Raise();
}

void DragModelControl::OnLateFrame() {
    if (!modelRotationNode) return;
    if (isDown) {
        modelRotationNode->SetAngles({m_lastAngles.x, m_lastAngles.y - axis.x * speed, m_lastAngles.z});
        m_currTime = 0;
        return;
    }
    m_lastAngles = modelRotationNode->Angles();
    m_currTime += engine::Time::Delta();
    if (m_currTime < delayTime || m_lastAngles.y == 0) return;
    const float turned = engine::LerpAngle(m_lastAngles.y, 0, std::clamp(engine::Time::Delta(), 0.f, 1.f));
    modelRotationNode->SetAngles({m_lastAngles.x, turned, m_lastAngles.z});
}

} // namespace client
