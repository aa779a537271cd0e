#include "client/views/model_views.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/effect_controller.h"
#include "client/framework/engine_object_extend.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/prop_asset_config.h"
#include "client/tables/skin_asset_config.h"
#include "common/format.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/line.h"
#include "engine/render/material.h"
#include "engine/scene/maths.h"
#include "engine/scene/random.h"
#include "engine/scene/time.h"
#include "sim/graphs/param_utils.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/create_container.h"
#include "sim/model/frame.h"

namespace client {

using namespace engine;
using lockstep::EntityHandle;

COMPONENT(ModelHideView, Component)
COMPONENT(ModelNodeItem, Component, nodes, keyName, onlySelf, onlyTeam, fromPoison)
COMPONENT(PlayerDeathView, SimViewCallbacks, keyName, minY, maxY)
COMPONENT(UIModelView, SimViewCallbacks, modelContent, modelKey)
COMPONENT(ModelSkinView, Component, render, type, materials, colors)
COMPONENT(ModelDelayShow, Component, delayTime, delayNode)
COMPONENT(ModelLockDirection, Component, direction)

void ModelSkinView::UpdateData(int32_t level) {
    if (level <= 0 || level == m_level) return;
    m_level = level;
    if (!render) render = Owner().Get<Renderer>();
    if (!render) return;
    const size_t at = size_t(level) - 1;
    if (type == ModelSkinType::Color && at < colors.size()) {
        if (auto* model = dynamic_cast<ModelRenderer*>(render.Get())) model->outline = colors[at];
    } else if (type == ModelSkinType::Material && at < materials.size()) {
        render->materials = {materials[at]};
    }
}
void ModelSkinView::Update(Object& model, int32_t level) {
    for (ModelSkinView* each : model.AllBelow<ModelSkinView>(Which::All)) each->UpdateData(level);
}

[[maybe_unused]] static const bool s_showsLevels = [] {
    PropAssetConfig::ShowSkinLevel = &ModelSkinView::Update;
    return true;
}();

// --- Selected by state graphs

static bool FindKey(int32_t& key, const std::string& name) {
    if (key < 1 && !name.empty()) key = sim::SdGraphConfig::GetVarKey(name);
    return key >= 1;
}

static int32_t ValueOf(sim::Frame& frame, EntityHandle entity, int32_t key) {
    return sim::ParamUtils::GetNodeValue(frame, entity, key).ToInt();
}

void ModelNodeItem::SetNode(int32_t index) {
    if (nodes.empty() || index == m_lastIndex) return;
    m_lastIndex = index;
    for (size_t i = 0; i < nodes.size(); ++i) SetShown(nodes[i], int32_t(i) == index);
}
bool ModelNodeItem::Applies(sim::Frame& frame, EntityHandle entity) const {
    if (onlyTeam) {
        const RoomData* own = RoomData::MainData();
        return own && sim::SquadUtils::Flag(frame, entity) == own->Flag;
    }
    if (!onlySelf || CameraFollow::IsFollow(entity)) return true;
    const auto* made = frame.TryGet<sim::CreateContainer>(entity);
    return made && CameraFollow::IsFollow(made->Initiator);
}
void ModelNodeItem::OnFrame() {
    if (!FindKey(m_key, keyName)) return;
    if (!fromPoison && !m_entityView) {
        m_entityView = Owner().GetAbove<EntityViewBase>();
        if (!m_entityView) {
            m_entityView = EntityViewUpdaterPool::ViewOf(CameraFollow::Followed());
            return;
        }
    }
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || frame->GameStatus() == sim::GameStatus::UnInit) return;
    const EntityHandle entity = fromPoison ? frame->Global()->PoisonCircleEntity : m_entityView->EntityHandle;
    if (!frame->Exists(entity)) return;
    SetNode(Applies(*frame, entity) ? ValueOf(*frame, entity, m_key) : 0);
}

void PlayerDeathView::OnUpdateView(sim::Frame& frame) {
    const auto* view = FindKey(m_key, keyName) ? Owner().GetAbove<EntityViewBase>() : nullptr;
    if (!view || !frame.Exists(view->EntityHandle)) return;
    const int32_t index = ValueOf(frame, view->EntityHandle, m_key);
    if (index == m_modelIndex) return;
    m_modelIndex = index;
    if (m_model) m_model->Destroy();
    m_model = nullptr;
    if (index == 0) return;
    const auto* avatar = frame.TryGet<sim::Avatar>(view->EntityHandle);
    const ModelAsset* mark =
        avatar ? &SkinAssetConfig::GetSkinData(SkinAssetConfig::SkinOf(*avatar)).markReference : nullptr;
    if (!mark || !mark->IsSet()) mark = &BattleAssetConfig::GetBattleModel(common::Format("DeathPoint_{0}", index));
    m_model = BattleAssetConfig::GetModel(*mark, &Owner(), false);
    if (auto* effects = Owner().GetAbove<EffectController>()) effects->OnEnterDeath(view->EntityHandle, m_model.Get());
    Owner().Position.y = Random::Range(minY, maxY);
}

// --- Models of BattleAssetConfig

void UIModelView::OnStart() {
    if (!modelKey.empty())
        m_model = BattleAssetConfig::GetModel(BattleAssetConfig::GetBattleModel(modelKey),
                                              modelContent ? modelContent.Get() : &Owner(), false);
    if (m_model)
        for (ModelHideView* part : m_model->AllBelow<ModelHideView>(Which::All)) m_hideViews.push_back(part);
    UpdateEffectControllerGlow();
}
void UIModelView::OnEnable() {
    SimViewCallbacks::OnEnable();
    m_entityView = Owner().GetAbove<EntityViewBase>();
    if (EntityViewUpdaterPool* views = EntityViewUpdaterPool::Instance())
        views->OnEntityInstantiated.Add(
            [this](EntityViewBase& view) {
                if (m_entityView == &view) UpdateEffectControllerGlow();
            },
            this);
    UpdateEffectControllerGlow();
}
void UIModelView::OnDisable() {
    SimViewCallbacks::OnDisable();
    if (EntityViewUpdaterPool* views = EntityViewUpdaterPool::Instance()) views->OnEntityInstantiated.RemoveOwner(this);
}
void UIModelView::UpdateEffectControllerGlow() {
    auto* effects = m_model ? m_model->GetBelow<EffectController>() : nullptr;
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!effects || !m_entityView || !frame) return;
    effects->Init(m_entityView->EntityHandle);
    effects->OnUpdateCamera(*frame);
}
void UIModelView::OnUpdateView(sim::Frame& frame) {
    const EntityHandle entity = m_entityView ? m_entityView->EntityHandle : EntityHandle();
    const bool isShown = frame.Exists(entity) && sim::ParamUtils::GetIsModelShow(frame, entity);
    for (const auto& part : m_hideViews) SetShown(part, isShown);
}

// --- Delay and rotation

void ModelDelayShow::OnEnable() {
    m_currTime = 0;
    if (!delayNode) return;
    for (TrailRenderer* trail : delayNode->AllBelow<TrailRenderer>(Which::All)) trail->Clear();
    delayNode->SetActive(false);
}
void ModelDelayShow::OnFrame() {
    if (!delayNode || delayNode->IsActive()) return;
    m_currTime += Time::Delta();
    if (m_currTime >= delayTime) delayNode->SetActive(true);
}

void ModelLockDirection::OnFrame() { Owner().SetWorldRotation(FromAngles(direction)); }

} // namespace client
