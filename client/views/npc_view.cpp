#include "client/views/npc_view.h"

#include "client/bridge/entity_view_base.h"
#include "client/bridge/vorlan_tools.h"
#include "client/bridge/world_camera.h"
#include "client/effects/animation_triggers.h"
#include "client/effects/effect_controller.h"
#include "client/effects/effect_trigger.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/logger_manager.h"
#include "client/hud/shoot_text.h"
#include "client/input/indicator.h"
#include "client/input/ui_attack_control.h"
#include "client/tables/battle_asset_config.h"
#include "client/views/building_view.h"
#include "client/views/model_pools.h"
#include "client/views/player_hurt_effect.h"
#include "engine/animation/animator.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/ui/canvas.h"
#include "engine/ui/group.h"
#include "sim/actors/npc_thread_update_system.h"
#include "sim/graphs/param_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

namespace client {

using namespace engine;
using lockstep::EntityHandle;

COMPONENT(NpcView, SimViewCallbacks, _offset, modelParent, m_AimTarget)

// --- The model

static ModelPools& NpcPools() {
    constexpr int MaxParked = 10;
    static ModelPools pools("ModelCaches", MaxParked, [](int32_t npcId, Object* parent) {
        return BattleAssetConfig::GetModelAsync(BattleAssetConfig::Instance().GetNpcModel(npcId), parent, false);
    });
    return pools;
}

void NpcView::DropModel() {
    if (m_model) NpcPools().Recycle(m_npcId, m_model.Get());
    m_model = nullptr;
    m_effects = nullptr;
    m_hurt = nullptr;
    m_visibility = nullptr;
    m_parts.clear();
    m_npcId = 0;
}

ComponentTask<> NpcView::Bind(EntityHandle entity, int32_t npcId) {
    const int binding = ++m_binding;
    if (LoggerManager::IsOpenUInfo) LoggerManager::UInfo("Npc view last npc id:", m_npcId, " Entity npc id:", npcId);
    m_entity = entity;
    if (npcId != m_npcId || !m_model) {
        DropModel();
        Object* model = co_await NpcPools().Get(npcId, modelParent);
        if (binding != m_binding) {
            NpcPools().Recycle(npcId, model);
            co_return;
        }
        if (!model) co_return;
        m_model = model;
        m_npcId = npcId;
    } else { // resets its components
        m_model->SetActive(false);
        m_model->SetActive(true);
    }
    m_model->Scale = glm::vec3(1);
    m_isModelShow = true;
    m_effects = m_model->GetBelow<EffectController>(Which::All);
    m_hurt = m_model->GetBelow<PlayerHurtEffect>(Which::All);
    m_parts.clear();
    for (const Object* each : m_model->AllObjects())
        for (Component* part : each->Components()) {
            if (part->Class().IsA(ClassOf<Animator>)) static_cast<Animator*>(part)->Rebind();
            if (part->Class().IsA(ClassOf<AnimatorTrigger>) || part->Class().IsA(ClassOf<EffectTrigger>) ||
                part == m_hurt.Get() || dynamic_cast<IVisibility*>(part))
                m_parts.push_back(part);
        }
    const CameraVisibility* visible = Visible();
    ShowNpcInfo(!visible || visible->IsVisible());
    if (LoggerManager::IsOpenUInfo) LoggerManager::UInfo("Create Npc", npcId, " OK!");
}

void NpcView::Unbind() {
    ++m_binding;
    m_entity = {};
    m_isInfoShown = false;
    NpcInfo::Recycle(m_npcInfo);
    m_spells.Clear();
}
void NpcView::OnDisable() {
    SimViewCallbacks::OnDisable();
    m_shown = {};
    Unbind();
    DropModel();
}

CameraVisibility* NpcView::Visible() {
    if (m_visibility || !m_model) return m_visibility.Get();
    m_visibility = m_model->GetBelow<CameraVisibility>(Which::All);
    if (!m_visibility)
        if (auto* renderer = m_model->GetBelow<Renderer>(Which::All))
            m_visibility = &renderer->Owner().Add<CameraVisibility>();
    return m_visibility.Get();
}

// --- Updates from the simulation

void NpcView::OnGameResync(SimGame& game) {
    if (m_effects) m_effects->ResetEffects(); // events that end effects may have been missed
    const auto* npc = VorlanTools::FrameOf(game).TryGet<sim::Npc>(m_entity);
    if (npc && npc->Id != m_npcId) Unbind(); // another NPC has the same handle
}
void NpcView::OnUpdateView(sim::Frame& frame) {
    const EntityHandle entity = Owner().Get<EntityViewBase>()->EntityHandle;
    const sim::Npc* npc = frame.TryGet<sim::Npc>(entity);
    if (frame.Exists(entity) && std::exchange(m_shown, entity) != entity && !npc)
        LoggerManager::UInfo("Create Npc Failed!");
    if (!npc) {
        if (m_entity) Unbind();
        return;
    }
    if (entity != m_entity) Bind(entity, npc->Id);
    if (sim::NpcThreadUpdateSystem::GetNpcState(frame, entity, false) != sim::NpcState::Remove) {
        if (m_npcInfo && frame.Has<sim::Damageable>(entity)) m_npcInfo->SetEntity(frame, entity);
        if (const auto* elite = frame.TryGet<sim::NpcElite>(entity)) m_spells.Update(npc->Id, elite->SpellInfo);
    }
    if (m_npcInfo)
        m_npcInfo->ShowAssistNode(UIAttackControl::Instance &&
                                  UIAttackControl::Instance->LastAutoAimTarget() == entity);
    UpdateModelShowState(frame);
}

void NpcView::UpdateModelShowState(sim::Frame& frame) {
    const bool isShown = sim::ParamUtils::GetIsModelShow(frame, m_entity);
    if (!m_model || isShown == m_isModelShow) return;
    m_isModelShow = isShown;
    m_model->Scale = glm::vec3(isShown ? 1 : 0);
    SetShown(m_npcInfo, isShown);
}

// --- The panel

void NpcView::ShowNpcInfo(bool isShown) {
    m_isInfoShown = isShown;
    if (!isShown) {
        NpcInfo::Recycle(m_npcInfo);
    } else if (!m_npcInfo && (m_npcInfo = NpcInfo::Get())) {
        sim::Frame* frame = VorlanTools::GetFrameVerified();
        const auto* npc = frame ? frame->TryGet<sim::Npc>(m_entity) : nullptr;
        m_npcInfo->SetIsElite(npc && npc->IsElite);
        if (npc) m_npcInfo->SetEntity(*frame, m_entity);
        if (!m_isModelShow) SetShown(m_npcInfo, false);
        if (m_effects) m_effects->Init(m_entity, m_npcInfo->Owner().Get<Group>());
        if (auto* numbers = m_npcInfo->Owner().GetBelow<ShootTextController>(Which::All))
            numbers->SetEntityView(Owner().Get<EntityViewBase>());
    }
    for (const auto& part : m_parts)
        if (part && part->IsEnabled() != isShown && !dynamic_cast<IVisibility*>(part.Get())) part->SetEnabled(isShown);
    if (m_hurt && isShown) m_hurt->Init(m_entity); // disabling has cleared its entity
}

void NpcView::OnFrame() {
    const CameraVisibility* visible = Visible();
    for (const auto& part : m_parts)
        if (auto* resting = dynamic_cast<IVisibility*>(part.Get()); resting && visible)
            resting->UpdateVisibility(visible->IsVisible(), false);
}

void NpcView::OnLateFrame() {
    if (!m_model || !m_entity) return;
    const CameraVisibility* visible = Visible();
    const bool isShown = (!visible || visible->IsVisible()) && !BuildingView::IsCovered(Owner().WorldPosition());
    if (isShown != m_isInfoShown) ShowNpcInfo(isShown);
    Camera* camera = WorldCamera.Get();
    if (m_npcInfo && camera) {
        const Object* top = m_effects ? m_effects->GetMountPoint(EffectMountPoint::Top) : nullptr;
        if (Canvas* canvas = m_npcInfo->Owner().GetAbove<Canvas>())
            IFollowInfo::UpdateFollowPosition(*camera, m_npcInfo->Owner(), *canvas, top ? *top : *m_model, _offset,
                                              0.5f);
    }
    SetShown(m_AimTarget, IIndicator::IsAimTarget(m_entity));
}

} // namespace client
