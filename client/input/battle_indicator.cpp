#include "client/input/battle_indicator.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "client/bridge/aim_assist.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_base.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/local_input.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/link_initiator.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/object_tools.h"
#include "client/input/stick_control.h"
#include "client/input/ui_attack_control.h"
#include "client/input/ui_input_control.h"
#include "client/input/ui_prop_control.h"
#include "client/net/match_utils.h"
#include "client/tables/battle_asset_config.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene.h"
#include "lockstep/math/conversions.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/ability_ex.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/tactical_prop_config.h"
#include "sim/tables/weapon_config.h"

namespace client {
using glm::vec2, glm::vec3;
using lockstep::EntityHandle;
using sim::RenderType;

COMPONENT(BattleIndicator, engine::Component, universal, enemy, self, selfArrow, teammate, teammateArrow, range, circle,
          rect, anchor, locus, angle)

static bool Shows(const engine::Component* part) { return part && part->Owner().IsActive(); }

engine::Object* BattleIndicator::Root() {
    if (!s_instance) {
        engine::Object* root = ObjectTools::AddGameObject(RootPath, nullptr, true);
        s_instance = root ? root->GetBelow<BattleIndicator>(engine::Which::All) : nullptr;
    }
    return s_instance ? &s_instance->Owner() : nullptr;
}
void BattleIndicator::Hide() {
    if (s_instance) s_instance->Owner().SetActive(false);
}
BattleIndicator* BattleIndicator::Instance() { return Root() ? s_instance.Get() : nullptr; }

void BattleIndicator::OnAwake() {
    AimAssist::GetIndicatorOffset = [](sim::Frame& frame, EntityHandle shooter) {
        return s_instance ? s_instance->m_CurIndicatorData.GetOffset(frame, shooter) : lockstep::FixedVector3();
    };
    CameraFollow::OnSelfEntity.Add([this](EntityHandle) { SetID(0); }, this);
    range->Angle = 360;
    HideAim();
}
void BattleIndicator::OnDestroy() {
    CameraFollow::OnSelfEntity.RemoveOwner(this);
    AimAssist::GetIndicatorOffset = nullptr;
}
void BattleIndicator::OnDisable() {
    IIndicator::ClearAimTarget();
    HideAim();
    m_EntityView = nullptr;
    m_Entity = {};
    m_ID = 0;
}

void BattleIndicator::SetID(int id) {
    m_refresh = id == m_ID;
    m_ID = id;
}
EntityHandle BattleIndicator::Entity() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return {};
    if (!frame->Exists(m_Entity) || !CameraFollow::IsSelf(m_Entity)) {
        m_refresh = m_refresh && m_Entity == CameraFollow::Self();
        m_Entity = CameraFollow::Self();
    }
    return m_Entity;
}
EntityViewBase* BattleIndicator::EntityView() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || sim::FrameExtensions::InEnd(*frame) || frame->Number() < frame->Global()->GameInitTick)
        return nullptr;
    if (!m_EntityView || m_EntityView->EntityHandle != Entity()) m_EntityView = EntityViewUpdaterPool::ViewOf(Entity());
    return m_EntityView.Get();
}
vec3 BattleIndicator::Dir() const { return universal->Forward(); }
void BattleIndicator::SetDir(vec3 dir) {
    m_Dir = dir;
    universal->SetForward(dir);
}

void BattleIndicator::OnLateFrame() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const EntityViewBase* view = EntityView();
    if (!frame || !view || !frame->Exists(view->EntityHandle) || MatchUtils::NetWorkIsError) {
        IIndicator::ClearAimTarget();
        return;
    }
    SetID(0);
    IIndicator::ClearAimTarget();
    ReadControl(*frame);
    if (!m_refresh) Refresh(*frame);
    if (m_ID != 0 && m_refresh) {
        RefreshRange(*frame);
        Place(*frame);
        ShowSpread(*frame);
        Tint();
        // Each shape casts its rays once per frame, after all are placed.
        for (IIndicator* shape : Shapes())
            if (Shows(shape)) shape->Cast(*frame);
        if (Shows(angle.Get())) {
            if (m_Effect == rect.Get()) angle->Distance = std::min(angle->Distance, rect->Length); // walls stop shots
            angle->Cast(*frame);
        }
    } else
        ShowSpread(*frame);
    ShowEnemy(*frame);
    ShowSelf(*frame);
    ShowTeammate(*frame);
}

// --- Reading the controls

void BattleIndicator::ReadControl(sim::Frame& frame) {
    const EntityViewBase* view = EntityView();
    universal->SetWorldPosition(view->Owner().WorldPosition());
    const vec3 forward = view->Owner().Forward();
    const vec2 facing{forward.x, forward.z};
    if (UIAttackControl::Instance && UIAttackControl::Instance->IsDown()) return ReadWeapon(frame, facing);

    const UIInputJoystickData stick = UIInputControl::TempJoystickData();
    Valid = !stick.ExtraData.IsCancel && stick.ExtraData.CanUse;
    m_Category = Category::None;
    if (stick.Type == sim::InputType::Prop) {
        const int prop = UIPropControl::Instance ? UIPropControl::Instance->propId : 0;
        if (prop >= 1) {
            const sim::TacticalPropData& data = sim::TacticalPropConfig::GetData(prop);
            Aim(data.IndicatorID, data.Directional, stick.Vector2, facing, ToFloat(data.SituGenerate));
            common::SimLog::Info("[Indicator]Show TacticalProp Indicator: {0}, Direction: [{1}]{2}", data.IndicatorID,
                                 glm::length(m_Dir), ToSim(m_Dir));
        }
        m_Category = Category::Tactical;
    } else if (stick.Type == sim::InputType::Ability) {
        if (const sim::AbilityData* data = sim::AbilityEx::GetAbilityData(frame, Entity()))
            Aim(data->IndicatorID, data->Directional, stick.Vector2, facing);
        m_Category = Category::Ability;
    }
}

void BattleIndicator::ReadWeapon(sim::Frame& frame, vec2 facing) {
    const sim::WeaponInst& gun = sim::WeaponUtils::Weapon(frame, Entity());
    if (gun.IsNull()) return;
    const UIAttackControl& control = *UIAttackControl::Instance;
    const vec2 direction = control.IndicatorDirection();
    SetID(sim::WeaponConfig::GetData(gun.WeaponId).IndicatorID);
    SetDir(Flat(glm::length(direction) > DeadZone ? direction : facing));
    m_Category = Category::Weapon;
    Valid = !control.IsCancel && gun.BulletNum >= sim::WeaponConfig::GetNeedBulletCount(gun);
}

// A directional action always has its full range; any other goes as far as the stick is pushed. Without a push it lands
// ahead of the character, at the given share of the range.
void BattleIndicator::Aim(int id, bool isDirectional, vec2 axis, vec2 facing, float ahead) {
    const bool isPushed = glm::length(axis) >= DeadZone;
    SetID(id);
    SetDir(Flat(isDirectional ? Normalized(isPushed ? axis : facing)
                : isPushed    ? axis
                              : facing * std::max(ahead, .01f)));
}

// --- Shapes

std::array<IIndicator*, 4> BattleIndicator::Shapes() const {
    return {range.Get(), m_Effect.Get(), locus.Get(), anchor.Get()};
}

void BattleIndicator::HideAim() {
    for (engine::Component* part : std::initializer_list<engine::Component*>{range.Get(), circle.Get(), rect.Get(),
                                                                             locus.Get(), anchor.Get(), angle.Get()})
        if (part) part->Owner().SetActive(false);
    SetShown(m_CurRenderModel, false);
    m_CurRenderModel = nullptr;
    m_Effect = nullptr;
}

void BattleIndicator::Refresh(sim::Frame& frame) {
    if (m_ID < 1) return HideAim();
    m_CurIndicatorData = sim::IndicatorConfig::GetIndicatorDataById(m_ID);
    if (!Entity()) return;
    RefreshRange(frame);
    RefreshEffect(frame);
    const float height = ToFloat(m_CurIndicatorData.GetLocusHeight(frame, Entity()));
    const float speed = ToFloat(m_CurIndicatorData.GetLocusVelocity(frame, Entity()));
    SetShown(locus, height > 0 && speed > 0);
    if (locus) {
        locus->Height = height;
        locus->Velocity = speed;
    }
    SetShown(anchor, !m_CurIndicatorData.AnchorEnable.empty() && !m_CurIndicatorData.AnchorDisable.empty());
    if (anchor) anchor->Offset = {0, ToFloat(m_CurIndicatorData.IndicatorHeight) + AnchorHeight, 0};
    m_refresh = true;
}

void BattleIndicator::RefreshRange(sim::Frame& frame) {
    const float reach = ToFloat(m_CurIndicatorData.GetCastRange(frame, Entity()));
    SetShown(range, reach > 0);
    range->Scale = {reach * 2, reach * 2, 1};
    range->Offset = {0, ToFloat(m_CurIndicatorData.IndicatorHeight), 0};
    range->SetPos(universal->WorldPosition());
}

void BattleIndicator::RefreshEffect(sim::Frame& frame) {
    IIndicator* effect = nullptr;
    switch (m_CurIndicatorData.RenderType) {
    case RenderType::Sector:
    case RenderType::Model:
        effect = circle.Get();
        break;
    case RenderType::Point:
    case RenderType::Rect:
        effect = rect.Get();
        break;
    case RenderType::None:
        break;
    }
    if (m_Effect && m_Effect != effect) SetShown(m_Effect, false);
    m_Effect = effect;
    if (!effect) return;
    SetShown(m_Effect, true);
    effect->Offset = ToScene(m_CurIndicatorData.GetOffset(frame, Entity()));
    effect->Display = ToScene(m_CurIndicatorData.GetDisplay()) + vec3(0, .1f, 0);
    effect->AimCount = m_CurIndicatorData.AimCount;
    effect->BaseMap = m_CurIndicatorData.RenderBase;
}

void BattleIndicator::Place(sim::Frame& frame) {
    const sim::IndicatorData& data = m_CurIndicatorData;
    const vec3 from = universal->WorldPosition(), direction = Dir();
    const float reach = ToFloat(data.GetCastRange(frame, Entity())) * glm::length(m_Dir);
    const vec3 target = from + direction * reach;
    if (locus) {
        locus->From = from + vec3(0, 1, 0);
        locus->To = target;
        locus->Height = ToFloat(data.GetLocusHeight(frame, Entity())) * glm::length(m_Dir); // short throws fly low
    }
    if (anchor) {
        anchor->SetPos(target);
        anchor->Scale = {1, 1, 1};
    }
    if (!m_Effect) return;

    const float size = ToFloat(data.GetEffectRange(frame, Entity()));
    const float width = ToFloat(data.GetEffectWidth(frame, Entity()));
    const bool isRound = data.RenderType == RenderType::Sector || data.RenderType == RenderType::Model;
    m_Effect->Scale = isRound ? vec3(size * 2, size * 2, 1)
                              : vec3(data.DisplayWidth != 0 ? ToFloat(data.DisplayWidth) : width, size, 1);
    if (rect) rect->RayWidth = width;
    m_Effect->RayCount =
        data.EffectCheckType == sim::EffectCheckType::Sector ? data.RayCastCount
        : data.EffectCheckType == sim::EffectCheckType::Bullet && !(IsWeapon() && UIAttackControl::IsPenetrateWall())
            ? (data.RayCastCount < 2 ? 1 : 3)
            : 0;
    const float middle = reach + (data.AnchorType == sim::AnchorType::Edge ? m_Effect->Scale.y / 2 : 0);
    m_Effect->SetDir(direction * middle);
    m_Effect->SetPos(from + direction * middle);
    m_Effect->Angle = ToFloat(data.GetEffectAngle(frame, Entity()));
    RefreshModel();
}

void BattleIndicator::RefreshModel() {
    const int id = m_CurIndicatorData.RenderType == RenderType::Model ? m_CurIndicatorData.Model : 0;
    engine::Object* model = nullptr;
    if (id > 0) {
        engine::Ref<engine::Object>& known = m_models[id];
        if (!known)
            known = BattleAssetConfig::GetModel(BattleAssetConfig::Instance().GetIndicatorModel(id), universal.Get(),
                                                false);
        model = known.Get();
    }
    if (m_CurRenderModel && m_CurRenderModel != model) m_CurRenderModel->SetActive(false);
    m_CurRenderModel = model;
    if (!model) return;
    const vec3 at = m_Effect->Pos();
    model->SetWorldPosition({at.x, universal->WorldPosition().y, at.z});
    SetShown(m_CurRenderModel, true);
}

void BattleIndicator::Tint() {
    const engine::Color color = Valid ? IIndicator::White : IIndicator::Red;
    for (IIndicator* shape : Shapes())
        if (shape) shape->Tint = color;
    if (angle) angle->Tint = color;
    if (auto* model = m_CurRenderModel ? m_CurRenderModel->Get<engine::ModelRenderer>() : nullptr)
        model->color = color.Faded(0.5f);
    if (anchor) anchor->BaseMap = Valid ? m_CurIndicatorData.AnchorEnable : m_CurIndicatorData.AnchorDisable;
}

void BattleIndicator::ShowSpread(sim::Frame& frame) {
    if (!angle) return;
    const bool isAttacking = m_Effect && m_Category == Category::Weapon && m_ID != 0;
    const float now = isAttacking ? ToFloat(sim::WeaponUtils::GetOffsetAngle(frame, Entity(), true)) : 0;
    SetShown(angle, now > 0);
    if (now <= 0) return;
    angle->MaxAngle = ToFloat(sim::WeaponUtils::GetMaxOffsetAngle(frame, Entity(), true));
    angle->Angle = now;
    angle->Offset = m_Effect->Offset + m_Effect->Display;
    angle->Distance = m_CurIndicatorData.RenderType == RenderType::Sector ? m_Effect->Scale.y / 2 : m_Effect->Scale.y;
    angle->SetPos(universal->WorldPosition());
}

} // namespace client
