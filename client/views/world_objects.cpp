#include "client/views/world_objects.h"

#include "client/bridge/entity_view_base.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/effect_controller.h"
#include "client/tables/prop_asset_config.h"
#include "client/tables/prop_skin_asset_config.h"
#include "client/views/interactables.h"
#include "common/lifetimes.h"
#include "engine/animation/animator.h"
#include "engine/reflect/register.h"
#include "lockstep/session/dispatcher.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/model/machine.h"

namespace client {

using engine::Object, engine::Ref;
using lockstep::SimEventDispatcher::Subscribe;

COMPONENT(DilapidatedNode, engine::Component, particles)
COMPONENT(DilapidatedDamageable, engine::Component, intactNode, dilNode)
COMPONENT(SufferHarmView, engine::Component, root, effectID)
COMPONENT(MoleView, engine::Component, machineView, animator)
COMPONENT(PropBoxDotTest, engine::Component, id, createType)
COMPONENT(PropDotTest, engine::Component, ResourceId, createType)
COMPONENT(TeleporterOutPointTest, engine::Component, weight)

void DilapidatedNode::PlayParticles() {
    for (const auto& dust : particles)
        if (dust && !dust->IsPlaying()) dust->Play();
}

void DilapidatedDamageable::OnStart() {
    m_isDilNodeNull = !dilNode || !intactNode;
    if (!m_isDilNodeNull) m_dilapidated = intactNode->Get<DilapidatedNode>();
}
void DilapidatedDamageable::OnLateFrame() {
    if (m_isDilNodeNull || !intactNode || !dilNode || intactNode->IsActive() != dilNode->IsActive()) return;
    if (dilNode->IsActive()) return dilNode->SetActive(false);
    dilNode->SetActive(true);
    if (m_dilapidated) m_dilapidated->PlayParticles();
    Destroy();
}

void SufferHarmView::OnEnable() {
    if (root && root->Parent()) m_View = Owner().GetAbove<EntityViewBase>();
    m_effectController = Owner().GetAbove<EffectController>();
    Subscribe<sim::EventCauseHarm>(this, [this](auto& event) {
        if (!m_View || event.Entity != m_View->EntityHandle || !m_effectController || effectID == 0) return;
        sim::EffectInst inst;
        inst.EffectId = effectID;
        inst.SrcInstId = 1;
        inst.Position = ToSim(Owner().WorldPosition());
        m_effectController->AutoEffectAsync(event.Entity, inst, 1, {});
    });
}
void SufferHarmView::OnDisable() { lockstep::SimEventDispatcher::UnsubscribeAll(this); }

static const auto Run = engine::IdOfParameter("run");
void MoleView::OnEnable() {
    if (!machineView) machineView = Owner().GetAbove<MachineView>();
    Subscribe<sim::EventOnMachineTrigger>(this, [this](auto& event) {
        if (!machineView || event.MachineId != machineView->id) return;
        if (animator) animator->Set(Run, true);
        m_isRunning = true;
        const sim::Frame* frame = VorlanTools::GetFrameVerified();
        m_lastEnd = frame ? frame->Number() + LastRun : 0;
    });
}
void MoleView::OnDisable() { lockstep::SimEventDispatcher::UnsubscribeAll(this); }
void MoleView::OnLateFrame() {
    if (!m_isRunning) return;
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const sim::MachineC* machine = frame ? sim::FrameExtensions::TryGetMachine(*frame, machineView->id) : nullptr;
    if (!frame || frame->Number() < (machine ? machine->CanUseTick : m_lastEnd)) return;
    if (animator) animator->Set(Run, false);
    m_isRunning = false;
}

PropModelPool& PropModelPool::Instance() {
    static auto& pool = common::PerGame<PropModelPool>();
    return pool;
}
Ref<Object> PropModelPool::CreateItem(const int32_t& propId) {
    constexpr int32_t FirstBottle = 100000;
    if (propId >= FirstBottle)
        return PropAssetConfig::GetModel(PropAssetConfig::GetAssetBloodBottleVolumeData(propId % 10).model, RootObj(),
                                         false);
    return PropSkinAssetConfig::GetModel(PropSkinAssetConfig::GetPropSkinAssetData(propId).sceneModel, RootObj(),
                                         false);
}
void PropModelPool::DeleteItem(const Ref<Object>& item, const int32_t&) {
    if (item) item->Destroy();
}

} // namespace client
