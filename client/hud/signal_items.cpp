#include "client/hud/signal_items.h"

#include <cmath>
#include <string>
#include <utility>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/view_tools.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/tables/avatar_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/marks.h"
#include "client/widgets/ui_color_item.h"
#include "engine/animation/animation.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/time.h"
#include "engine/ui/image.h"
#include "sim/combat/weapon_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"

namespace client {

using glm::vec2, glm::vec3;

COMPONENT(SignalItem, engine::Component, width, arrowTrans)
COMPONENT(UIShotItem, SignalItem, showTime)
COMPONENT(UIGunSoundItem, engine::Component, arrowTrans, killAn, v3, correctRadius, correctLeft, correctUp, radio,
          uiCorrectRadius)
COMPONENT(UITeamFootItem, engine::Component, icon, bgColorItem, fallNode)
COMPONENT(UIFootItem, SignalItem, arrow1Node, arrow2Node)
COMPONENT(UIBoxItem, SignalItem)
COMPONENT(UIPoisonItem, SignalItem, numText)
COMPONENT(UIAirdropItem, SignalItem)

// The arrow's image points up and to the right, at 45 degrees.
static void Point(const Ref<Object>& arrow, float angle) {
    if (arrow) Marks::Turn(*arrow, angle - 45);
}

void SignalItem::UpdateArrow(bool show) { SetShown(arrowTrans, show); }
void SignalItem::UpdateData(bool isInit, vec2 target, float angle) {
    m_targetLocalPosition = target;
    if (isInit) Owner().Rect->Position = target;
    Point(arrowTrans, angle);
}
void SignalItem::OnFrame() { Marks::Ease(Owner(), m_targetLocalPosition); }

// --- Shots

void UIShotItem::UpdateData(vec2 target, vec2 direction, Callback callback) {
    m_targetLocalPosition = target;
    if (callback) m_ac = std::move(callback);
    Point(arrowTrans, Marks::Angle(direction));
}
void UIShotItem::OnFrame() {
    SignalItem::OnFrame();
    m_tempTime -= engine::Time::Delta();
    if (m_tempTime <= 0)
        if (Callback end = std::exchange(m_ac, {})) end(*this);
}

// --- Gun sounds

void UIGunSoundItem::End() {
    if (Callback end = std::exchange(m_ac, {})) end(*this);
}

void UIGunSoundItem::UpdateData(lockstep::EntityHandle entity, Callback callback) {
    m_ac = std::move(callback);
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    lockstep::FixedVector3 sound;
    if (!frame || !frame->Exists(entity) || !sim::WeaponUtils::GetGunSoundPoint(*frame, entity, sound)) return End();
    Entity = entity;
    Owner().SetActive(true);
    vec3 at = ToScene(sound);
    at = vec3(at.x, 0, at.z) + v3;
    if (const RoomData* own = RoomData::GetData(-1)) {
        const vec3 offset = vec3(ToFloat(own->Point.X), 0, ToFloat(own->Point.Z)) - at;
        if (const float distance = glm::length(offset); distance > std::max(correctRadius, 1e-5f))
            at += offset * (correctRadius / distance);
    }
    m_targetPoint = at;
    Owner().Rect->Position = FindLocalPosition();
    if (killAn) {
        killAn->Rewind();
        killAn->Play();
    }
}

vec2 UIGunSoundItem::FindLocalPosition() {
    const vec2 seen = UIViewTools::WordToViewPoint(m_targetPoint, correctLeft, correctUp).value_or(vec2(0));
    const auto limited = UIViewTools::LimitV2(*Owner().Parent(), seen, uiCorrectRadius);
    m_isCorrected = limited.IsCorrected;
    return limited.Point;
}

void UIGunSoundItem::OnLateFrame() {
    Marks::Ease(Owner(), FindLocalPosition(), radio);
    Point(arrowTrans, Marks::Angle(Owner().Rect->Position));
    SetShown(arrowTrans, m_isCorrected);
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const RoomData* data = frame && frame->Exists(Entity) ? RoomData::GetData(Entity) : nullptr;
    lockstep::FixedVector3 sound;
    const bool isHidden = data && (!data->InCamera2 || data->IsHidden());
    if (!isHidden || !sim::WeaponUtils::GetGunSoundPoint(*frame, Entity, sound)) End();
}

// --- Steps

void UIFootItem::SetPoint(vec2 point, lockstep::EntityHandle entity) {
    SignalItem::SetPoint(point);
    EntityRef = entity;
    if (auto* team = Owner().Get<UITeamFootItem>()) team->InitBaseData(entity);
}
void UIFootItem::OnFrame() {
    SignalItem::OnFrame();
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !frame->Exists(EntityRef)) return Owner().SetActive(false);
    const auto* kda = frame->TryGet<sim::KdaRecord>(EntityRef);
    const bool hasBounty =
        sim::BirthConfig::GameModel1 == sim::GameModel::Reward && kda && kda->CurrData.IsBountyTarget;
    SetShown(arrow1Node, !hasBounty);
    SetShown(arrow2Node, hasBounty);
}

void UITeamFootItem::InitBaseData(lockstep::EntityHandle entity) {
    if (entity == m_entityRef) return;
    m_entityRef = entity;
    const RoomData* data = RoomData::GetData(entity);
    if (!data) return;
    if (bgColorItem) bgColorItem->SetColor(data->Index);
    constexpr int32_t MarkSprite = 6;
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (const auto* avatar = frame ? frame->TryGet<sim::Avatar>(entity) : nullptr)
        SetSprite(*icon, AvatarAssetConfig::Instance().GetAvatarSprite(avatar->AvatarId, MarkSprite));
}
void UITeamFootItem::OnFrame() {
    if (!VorlanTools::GetFrameVerified()) return;
    const RoomData* data = RoomData::GetData(m_entityRef);
    SetShown(fallNode, data && data->State == sim::CombatState::Fall);
}

void UIPoisonItem::UpdateData(bool isInit, vec2 target, float distance, float angle) {
    SignalItem::UpdateData(isInit, target, angle);
    if (numText) numText->SetText(std::to_string(int(std::round(distance))));
}

} // namespace client
