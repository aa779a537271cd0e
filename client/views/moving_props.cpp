#include "client/views/moving_props.h"

#include <charconv>

#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/effect_controller.h"
#include "client/framework/content_ticks.h"
#include "client/tables/prop_asset_config.h"
#include "client/views/world_objects.h"
#include "engine/reflect/register.h"
#include "engine/render/line.h"
#include "engine/render/particles.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/prop_config.h"

namespace client {

using namespace engine;
using lockstep::EntityHandle;
using lockstep::SimEventDispatcher::Subscribe;

COMPONENT(FallingProp, EffectControllerInvoker)
COMPONENT(StealProp, EffectControllerInvoker)
COMPONENT(FlyingEffect, Component, pcs, delayTime, trailNode)
COMPONENT(EffectFallingProp, FlyingEffect)
COMPONENT(EffectStealProp, FlyingEffect, totalTime)

static FlyingEffect::EndAction Remover(EffectController& controller) {
    return [controller = Ref<EffectController>(&controller)](EntityHandle entity, const sim::EffectInst& inst) {
        if (controller) controller->RemoveEffect(entity, inst);
    };
}

static bool IsBottle(int propId) {
    return propId > 0 && sim::PropConfig::GetPropDataById(propId).PropType == sim::PropType::BloodBottleVolume;
}

void FallingProp::OnEnable() {
    EffectControllerInvoker::OnEnable();
    Subscribe<sim::EventFallingPropItem>(this, [this](sim::EventFallingPropItem& event) {
        EffectController* controller = Controller();
        const EntityViewBase* view = EntityView();
        sim::Frame* frame = VorlanTools::GetFrameVerified();
        if (!view || !frame) return;
        // Bottles have an effect for each fill level.
        int32_t& effect = event.EffectInst.EffectId;
        if (IsBottle(event.PropInfo.PropId))
            effect = effect / 10 * 10 + PropAssetConfig::GetBottleVolumeLevel(event.PropInfo.Value) + 1;
        const EntityHandle circle = frame->Global()->PoisonCircleEntity;
        if (view->EntityHandle != circle) return;
        Object* made = controller->AddEffectSync(circle, event.EffectInst, 0, {});
        if (!made) return controller->RemoveEffect(circle, event.EffectInst);
        if (auto* falling = made->Get<EffectFallingProp>()) {
            falling->SetModel(event.PropInfo);
            falling->Play(circle, event, Remover(*controller));
        }
    });
}

void StealProp::OnEnable() {
    EffectControllerInvoker::OnEnable();
    Subscribe<sim::EventOnStealProp>(this, [this](sim::EventOnStealProp& event) {
        EffectController* controller = Controller();
        const EntityViewBase* view = EntityView();
        sim::Frame* frame = VorlanTools::GetFrameVerified();
        if (!view || !frame || event.Entity != view->EntityHandle) return;
        Object* made = controller->AddEffectSync(event.Entity, event.EffectInst, 0, {});
        if (!made) return controller->RemoveEffect(event.Entity, event.EffectInst);
        if (auto* stolen = made->Get<EffectStealProp>())
            stolen->Play(*frame, event.Entity, event.EffectInst, event.TargetPos, Remover(*controller));
    });
}

// --- Movement

void FlyingEffect::OnEnable() {
    m_currTime = 0;
    if (!trailNode) return;
    for (TrailRenderer* trail : trailNode->AllBelow<TrailRenderer>()) trail->Clear();
    trailNode->SetActive(false);
}
void FlyingEffect::Start(EntityHandle entity, const sim::EffectInst& inst, EndAction onEnd) {
    SetEnabled(true);
    m_entityRef = entity;
    m_effectInst = inst;
    m_endAc = std::move(onEnd);
    m_isStart = true;
    for (const auto& each : pcs)
        if (each && !each->IsPlaying()) each->Play();
    Owner().SetWorldPosition(m_startV3);
}
void FlyingEffect::Move(float totalTime) {
    m_currTime += Time::Delta();
    if (trailNode && !trailNode->IsActive() && m_currTime > delayTime) trailNode->SetActive(true);
    Owner().SetWorldPosition(m_startV3 + (m_endV3 - m_startV3) * (m_currTime / totalTime));
}
void FlyingEffect::PlayEnd() {
    m_isStart = false;
    Owner().SetWorldPosition(m_endV3);
    if (const EndAction end = std::exchange(m_endAc, nullptr)) end(m_entityRef, m_effectInst);
    for (const auto& each : pcs)
        if (each && each->IsPlaying()) each->Stop();
    SetEnabled(false);
}

// --- Falling props

static constexpr const char* PropModelName = "PropModel";

Object& EffectFallingProp::PropModelNode() {
    if (!m_animTran) m_animTran = Owner().Children().empty() ? &NewObject("Anim", &Owner()) : Owner().Children()[0];
    if (!m_propNode && !m_animTran->Children().empty()) m_propNode = m_animTran->Children()[0];
    if (!m_propNode || m_propNode->Name != PropModelName) {
        m_propNode = &NewObject(PropModelName, m_animTran.Get());
        m_propNode->SetSiblingIndex(0);
    }
    return *m_propNode;
}

void EffectFallingProp::SetModel(const sim::PropDistributeData& prop) {
    if (prop.PropId < 1) return;
    const sim::PropData& record = sim::PropConfig::GetPropDataById(prop.PropId);
    int key = prop.SkinId >= 1 ? prop.SkinId : record.SkinId, level = record.Level;
    if (IsBottle(prop.PropId)) {
        level = PropAssetConfig::GetBottleVolumeLevel(prop.Value);
        constexpr int Bottles = 100000; // first key of a bottle in PropModelPool
        key = Bottles + record.KId * 10 + level;
    }
    PropModelPool& pool = PropModelPool::Instance();
    Object& node = PropModelNode();
    const std::vector<Object*> old(node.Children().begin(), node.Children().end());
    for (Object* child : old) {
        int shown = 0;
        const char* end = child->Name.data() + child->Name.size();
        if (std::from_chars(child->Name.data(), end, shown).ptr == end && !child->Name.empty()) {
            child->SetParent(pool.RootObj());
            pool.RecycleItem(child, shown);
        }
        child->SetActive(false);
    }
    const Ref<Object> model = pool.GetItem(key, 5000);
    if (!model) return;
    model->SetParent(&node);
    model->Position = glm::vec3(0);
    model->Scale = glm::vec3(1);
    model->Name = std::to_string(key);
    model->SetActive(true);
    if (PropAssetConfig::ShowSkinLevel) PropAssetConfig::ShowSkinLevel(*model, level);
}

void EffectFallingProp::Play(EntityHandle entity, const sim::EventFallingPropItem& event, EndAction onEnd) {
    m_startV3 = ToScene(event.StartPoint);
    m_endV3 = ToScene(event.EndPoint);
    m_startNum = event.StartTime;
    m_time = event.Time;
    Start(entity, event.EffectInst, std::move(onEnd));
    if (m_time < 1) PlayEnd();
}
void EffectFallingProp::OnFrame() {
    const sim::Frame* frame = IsFlying() ? VorlanTools::GetFrameVerified() : nullptr;
    if (!frame) return;
    frame->Number() - m_startNum > m_time ? PlayEnd() : Move(float(m_time) / ContentTicks);
}

// --- Props that a character pulls to itself

void EffectStealProp::FollowEntity(sim::Frame* frame) {
    const auto* pose = frame ? frame->TryGet<lockstep::Pose3D>(m_entityRef) : nullptr;
    if (pose) m_endV3 = ToScene(pose->Position);
}
void EffectStealProp::Play(sim::Frame& frame, EntityHandle entity, const sim::EffectInst& inst,
                           lockstep::FixedVector3 targetPos, EndAction onEnd) {
    m_startV3 = m_endV3 = ToScene(inst.Position);
    Start(entity, inst, std::move(onEnd));
    m_currTime = 0;
    m_setTargetPos = targetPos != lockstep::FixedVector3();
    if (m_setTargetPos)
        m_endV3 = ToScene(targetPos);
    else
        FollowEntity(&frame);
}
void EffectStealProp::OnFrame() {
    if (!IsFlying()) return;
    if (!m_setTargetPos) FollowEntity(VorlanTools::GetFrameVerified());
    if (m_currTime + Time::Delta() > totalTime) return PlayEnd();
    Move(totalTime);
}

} // namespace client
