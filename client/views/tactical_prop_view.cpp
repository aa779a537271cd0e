#include "client/views/tactical_prop_view.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/duv_entity_view.h"
#include "client/bridge/numbers.h"
#include "client/framework/engine_object_extend.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/prop_skin_asset_config.h"
#include "engine/reflect/register.h"
#include "engine/scene/maths.h"
#include "engine/scene/object.h"
#include "engine/scene/time.h"
#include "sim/graphs/param_utils.h"
#include "sim/match/squad_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/model_container.h"
#include "sim/model/tactical_prop.h"
#include "sim/tables/tactical_prop_config.h"

namespace client {

using namespace engine;
using lockstep::EntityHandle;

COMPONENT(UIGeneralModelView, SimViewCallbacks)
COMPONENT(TacticalPropView, SimViewCallbacks, invisibleObj, rotationNode, indicatorRender, rotationAngle,
          rotationAngle2, groundAngle, groundTime)

static EntityHandle EntityOf(const Component& part) {
    const auto* view = part.Owner().GetAbove<EntityViewBase>();
    return view ? view->EntityHandle : EntityHandle();
}

void UIGeneralModelView::OnDisable() {
    SimViewCallbacks::OnDisable();
    if (m_model) m_model->Destroy();
    m_model = nullptr;
    m_hideViews.clear();
    m_modelId = 0;
}
void UIGeneralModelView::OnUpdateView(sim::Frame& frame) {
    const EntityHandle entity = EntityOf(*this);
    const bool exists = frame.Exists(entity);
    if (exists) InitModel(frame, entity);
    const bool isShown = exists && sim::ParamUtils::GetIsModelShow(frame, entity);
    for (const auto& part : m_hideViews) SetShown(part, isShown);
}
void UIGeneralModelView::InitModel(sim::Frame& frame, EntityHandle entity) {
    const auto* container = frame.TryGet<sim::ModelContainer>(entity);
    if (!container) return;
    const bool isSameKind = m_model && container->Type == m_type;
    if (isSameKind && (m_type == sim::ModelType::Bullet || container->ModelId == m_modelId)) return;
    m_type = container->Type;
    m_modelId = container->ModelId;
    if (m_model) m_model->Destroy();
    m_model = nullptr;
    m_hideViews.clear();
    const ModelAsset& model = m_type == sim::ModelType::TacticalProp
                                  ? PropSkinAssetConfig::GetPropSkinAssetData(m_modelId).useModel
                                  : BattleAssetConfig::GetBattleModel(m_type == sim::ModelType::Bullet ? 1 : m_modelId);
    m_model = BattleAssetConfig::GetModel(model, &Owner(), false);
    if (!m_model) return;
    for (ModelHideView* part : m_model->AllBelow<ModelHideView>(Which::All)) m_hideViews.push_back(part);
}

// --- Thrown props

void TacticalPropView::OnEnable() {
    SimViewCallbacks::OnEnable();
    m_ground = Ground::Flying;
    m_angle = m_groundTime = 0;
    m_isThrow = true;
    if (rotationNode) rotationNode->Rotation = glm::quat(1, 0, 0, 0);
    if (indicatorRender) indicatorRender->SetActive(false);
}

glm::vec3 TacticalPropView::FlightPoint(const sim::TacticalProp& prop, const sim::TacticalPropData& data,
                                        glm::vec3 start, float tick) {
    const int32_t total = prop.LandingTime2 - prop.CreateTime;
    const float gone = tick - float(prop.CreateTime + 1);
    if (gone <= 0) return start;
    if (tick >= float(std::min(prop.LandingTime2, prop.LandingTime + 1)) || total <= 0) return glm::vec3(0);
    glm::vec3 point = start * (1 - gone / float(total));
    const float high = ToFloat(prop.MaxHeight), half = float(total / 2);
    if (data.CurveType == sim::CurveType::Parabola && start.y < high && half > 0) {
        const float fromTop = gone - half;
        point.y = gone < half ? start.y + (2 * half - gone) * gone * (high - start.y) / (half * half)
                              : high - fromTop * fromTop * high / (half * half);
    }
    return point;
}

// The time for which the entity view interpolates the position on the ground. The height must be of the same time.
float TacticalPropView::ShownTick(const sim::TacticalProp& prop) const {
    const auto* view = Owner().GetAbove<DUVEntityView>();
    return std::max(view ? float(view->ShownTime()) : 0, float(prop.CreateTime));
}

void TacticalPropView::OnUpdateView(sim::Frame& frame) {
    const EntityHandle entity = EntityOf(*this);
    const auto* prop = frame.TryGet<sim::TacticalProp>(entity);
    if (!prop) m_isThrow = false; // fired, not thrown: it doesn't rotate
    if (!prop || !invisibleObj) return;
    const sim::TacticalPropData& data = sim::TacticalPropConfig::GetData(prop->Id);
    m_isThrow = data.IsThrow;
    const float tick = m_isThrow ? ShownTick(*prop) : float(frame.Number());
    m_ground = tick > float(prop->LandingTime)    ? Ground::Lying
               : tick > float(prop->LandingTime2) ? Ground::Landed
                                                  : Ground::Flying;
    invisibleObj->Position = m_isThrow ? FlightPoint(*prop, data, HandOf(frame, *prop), tick) : glm::vec3(0);

    const bool isHidden = m_ground == Ground::Lying && !data.LandingVisible &&
                          !frame.Has<sim::AvatarInvisible>(entity) &&
                          !CameraFollow::IsFlag(sim::SquadUtils::Flag(frame, prop->Initiator), false);
    if (invisibleObj->IsActive() == isHidden) invisibleObj->SetActive(!isHidden);
    ShowReach(data, !isHidden && m_ground == Ground::Lying);
}

glm::vec3 TacticalPropView::HandOf(sim::Frame& frame, const sim::TacticalProp& prop) {
    const auto* thrower = frame.TryGet<sim::Avatar>(prop.Initiator);
    const glm::vec3 hand = thrower ? AvatarAssetConfig::GetData(thrower->AvatarId).tacticalPoint : glm::vec3(0, 1, 0);
    return hand - glm::vec3(ToFloat(prop.Direction.X), 0, ToFloat(prop.Direction.Y));
}

void TacticalPropView::ShowReach(const sim::TacticalPropData& data, bool isShown) {
    if (!indicatorRender) return;
    if (indicatorRender->IsActive() != isShown) indicatorRender->SetActive(isShown);
    indicatorRender->Scale = glm::vec3(2 * ToFloat(data.DamageRange));
}

void TacticalPropView::OnFrame() {
    const float seconds = Time::Delta();
    if (m_ground == Ground::Lying) {
        m_groundTime += seconds;
        if (m_groundTime <= groundTime) m_angle += groundAngle * seconds;
    } else {
        m_angle += (m_ground == Ground::Landed ? rotationAngle2 : rotationAngle) * seconds;
    }
    if (rotationNode) rotationNode->Rotation = FromAngles({m_isThrow ? m_angle : 0, 0, 0});
}

} // namespace client
